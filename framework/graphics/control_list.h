#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "framework/graphics/control.h"

namespace iplug::igraphics {

// The controls of a context in drawing order, found at once by tag and by parameter. What is removed lives on
// until Bury, since it may be the one whose handler is running.
class ControlList {
 public:
  int Size() const { return static_cast<int>(mControls.size()); }
  IControl* At(int idx) const { return idx >= 0 && idx < Size() ? mControls[idx].get() : nullptr; }
  IControl* WithTag(int tag) const;
  bool Holds(const IControl* control) const;
  IControl* Under(float x, float y) const;  // the topmost that is shown, takes the mouse and is hit

  void Add(IControl* control);
  void Remove(IControl* control);
  void Bury() { mRemoved.clear(); }

  void OnBindingChanged() { mParamsKnown = false; }
  // Calls show(control, valIdx) for every value that shows this parameter.
  template <class Show>
  void ForParam(int paramIdx, Show show) {
    if (!mParamsKnown) IndexParams();
    const auto at = mByParam.find(paramIdx);
    if (at == mByParam.end()) return;
    const std::vector<Binding> bindings = at->second;  // showing may attach and remove
    for (const Binding& binding : bindings) {
      if (binding.control->Graphics()) show(*binding.control, binding.valIdx);
    }
  }

 private:
  struct Binding {
    IControl* control;
    int valIdx;
  };
  void IndexParams();

  std::vector<std::unique_ptr<IControl>> mControls, mRemoved;
  std::unordered_map<int, IControl*> mByTag;
  std::unordered_map<int, std::vector<Binding>> mByParam;
  bool mParamsKnown = false;
};

}  // namespace iplug::igraphics
