#pragma once

#include <cstdint>
#include <string>

#include "framework/plugin/midi_msg.h"

namespace iplug {

enum class ERoute { kInput, kOutput };

// Who changed a parameter.
enum EParamSource { kReset = 0, kHost = 1, kPresetRecall = 2, kUI = 3, kDelegate = 4 };

struct Config {
  int nParams = 0;
  int nPresets = 1;
  const char* channelIO = "2-2";
  const char* pluginName = "";
  const char* productName = "";
  const char* mfrName = "";
  int vendorVersion = 0x10000;  // major in the high 16 bits, then minor and patch with 8 bits each
  int uniqueID = 0;
  int mfrID = 0;
  int latency = 0;
  bool doesMidiIn = false, doesMidiOut = false, doesMPE = false;
  bool doesStateChunks = true;
  bool isInstrument = false;
  bool hasEditor = true;
  bool hostResizes = false;
  int editorWidth = 600, editorHeight = 400;
  int editorMinWidth = 0, editorMaxWidth = 0, editorMinHeight = 0, editorMaxHeight = 0;
  const char* bundleID = "";
};

// Where the music stands, as the host tells it before each buffer.
struct TimeInfo {
  double tempo = 120.0;
  double beat = 0.0;  // quarter notes since the song's start
  bool playing = false;
  int numerator = 4, denominator = 4;
};

// What a plug-in asks of the program that runs it. Every answer here is that of a host that can't.
class IPluginHost {
 public:
  virtual ~IPluginHost() = default;
  virtual void BeginEdit(int paramIdx) {}
  virtual void ParamEdited(int paramIdx, double normalized) {}
  virtual void EndEdit(int paramIdx) {}
  virtual void LatencyChanged(int frames) {}
  virtual bool RestartAudio() { return false; }
  virtual void SendMidiMsg(const IMidiMsg& msg) {}
  virtual bool ResizeEditor(int width, int height) { return false; }
};

struct InstanceInfo {
  IPluginHost* host = nullptr;  // must outlive the plug-in
};

}  // namespace iplug
