#pragma once

#include <utility>
#include <vector>

#include "framework/graphics/control.h"
#include "framework/plugin/plugin.h"

namespace iplug::igraphics {

// Tells the plug-in where a change by hand begins and ends, so that it becomes one undo step. A press opens
// it; when that press opens a menu, the menu takes it over.
class EditGesture {
 public:
  EditGesture() = default;
  explicit EditGesture(const IControl& control) : mDelegate(control.Delegate()) {
    for (int i = 0; mDelegate && i < control.NVals(); ++i) {
      const int param = control.GetParamIdx(i);
      if (param < 0) continue;
      mParams.push_back(param);
      mDelegate->BeginInformHostOfParamChangeFromUI(param);
    }
  }
  EditGesture(Plugin& delegate, int param) : mDelegate(&delegate), mParams{param} {
    delegate.BeginInformHostOfParamChangeFromUI(param);
  }
  ~EditGesture() { End(); }
  EditGesture(EditGesture&& other) noexcept { *this = std::move(other); }
  EditGesture& operator=(EditGesture&& other) noexcept {
    std::swap(mDelegate, other.mDelegate);
    std::swap(mParams, other.mParams);
    return *this;
  }

  bool IsOpen() const { return !mParams.empty(); }
  void End() {
    for (const int param : std::exchange(mParams, {})) mDelegate->EndInformHostOfParamChangeFromUI(param);
  }

 private:
  Plugin* mDelegate = nullptr;
  std::vector<int> mParams;
};

}  // namespace iplug::igraphics
