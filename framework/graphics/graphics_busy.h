#pragma once

#include "framework/graphics/graphics_parts.h"

namespace iplug::igraphics {

// Around every call into controls. They may remove each other and themselves; what is gone from the list is
// deleted when the outermost call is over. So is the context, when one of them has closed it.
class IGraphics::Busy {
 public:
  explicit Busy(IGraphics& g) : mParts(*g.mParts) { ++mParts.busy; }
  ~Busy() {
    if (--mParts.busy > 0) return;
    mParts.controls.Bury();
    const std::unique_ptr<IEditorView> retired = std::move(mParts.retired);  // goes last
    auto finished = std::move(mParts.finished);
    mParts.finished.clear();
  }
  Busy(const Busy&) = delete;
  Busy& operator=(const Busy&) = delete;

 private:
  Parts& mParts;
};

// While controls are built and placed they send nothing: the values are the plug-in's own.
class IGraphics::Quiet {
 public:
  explicit Quiet(IGraphics& g) : mParts(*g.mParts) { ++mParts.quiet; }
  ~Quiet() { --mParts.quiet; }
  Quiet(const Quiet&) = delete;
  Quiet& operator=(const Quiet&) = delete;

 private:
  Parts& mParts;
};

}  // namespace iplug::igraphics
