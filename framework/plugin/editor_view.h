#pragma once

#include <memory>

#include "framework/plugin/midi_msg.h"

namespace iplug {
namespace igraphics {
class IGraphics;
}

// The open editor, as the plug-in sees it. The graphics context implements it. [UI thread]
class IEditorView {
 public:
  virtual ~IEditorView() = default;
  virtual igraphics::IGraphics* AsGraphics() = 0;
  virtual bool OpenWindow(void* parent) = 0;  // shows it, in the parent's window if there is one
  virtual void CloseWindow() = 0;             // ends drags, menus and text entries, then hides it
  // It is closed, and nobody asks for it any more. If it is in the middle of a call, it goes when that is
  // over.
  virtual void Retire(std::unique_ptr<IEditorView> self) {}
  virtual void OnParentWindowResize(int width, int height) {}
  // Every control that shows this parameter shows the new value.
  virtual void ShowParameterValue(int paramIdx, double normalized) = 0;
};

}  // namespace iplug
