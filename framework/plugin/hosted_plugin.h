#pragma once

#include <utility>

#include "framework/plugin/plugin.h"

namespace iplug {

// What a host that keeps plug-ins in a project is told besides.
class IProjectHost : public IPluginHost {
 public:
  virtual void ValuesChanged() {}  // of many parameters at once, as by a preset
  virtual void NamesChanged() {}   // of parameters
  virtual void StateChanged() {}   // something that is saved with the project and is no parameter
};

// A plug-in that lives in such a host, next to others.
class HostedPlugin : public Plugin {
 public:
  HostedPlugin(IProjectHost& host, const Config& config) : Plugin({&host}, config), mProject(host) {}

  virtual int TailFrames() const { return 0; }  // that sound goes on after the input has ended; any thread
  // The size in pixels that the editor will open with.
  virtual std::pair<int, int> EditorSize() const {
    return {GetConfig().editorWidth, GetConfig().editorHeight};
  }

  // The host has set a value outside the sound: what needs memory can be made here. [UI thread]
  virtual void OnValueFromHost(int /*paramIdx*/) {}
  // Somebody has turned it among the host's own controls. Automation doesn't count. [any thread]
  virtual void OnTurnedInHost(int /*paramIdx*/) {}

  bool IsRenderingOffline() const override { return mOffline; }   // nobody listens: it may take its time
  void SetRenderingOffline(bool offline) { mOffline = offline; }  // while no callback runs

  IProjectHost& Project() { return mProject; }
  void DirtyParametersFromUI() { mProject.ValuesChanged(); }  // one message instead of thousands

 private:
  IProjectHost& mProject;
  bool mOffline = false;
};

}  // namespace iplug
