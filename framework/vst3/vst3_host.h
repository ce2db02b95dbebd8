#pragma once

#include <atomic>
#include <memory>

#include "framework/plugin/hosted_plugin.h"
#include "framework/vst3/interface.h"

namespace iplug::vst3 {

class Vst3View;

// What the plug-in tells its host. [UI thread] but IsHeld
class Vst3Host final : public IProjectHost {
 public:
  void SetParamCount(int count) { mHeld.reset(new std::atomic<int>[count]()); }
  void Connect(v3_component_handler** handler);  // null ends it
  void SetView(Vst3View* view) { mView = view; }

  // True while the user holds a control of this parameter. [any thread]
  bool IsHeld(int paramIdx) const { return mHeld[paramIdx].load(std::memory_order_relaxed) > 0; }

  // The host sees each change as one edit, also when no gesture surrounds it.
  void BeginEdit(int paramIdx) override;
  void ParamEdited(int paramIdx, double normalized) override;
  void EndEdit(int paramIdx) override;
  void ValuesChanged() override { Restart(V3_RESTART_PARAM_VALUES_CHANGED); }
  void NamesChanged() override { Restart(V3_RESTART_PARAM_TITLES_CHANGED); }
  void LatencyChanged(int) override { Restart(V3_RESTART_LATENCY_CHANGED); }
  void StateChanged() override;
  bool ResizeEditor(int width, int height) override;

 private:
  void Restart(int32_t what);

  std::unique_ptr<std::atomic<int>[]> mHeld;
  Ref<v3_component_handler> mHandler;
  Ref<v3_component_handler2> mProject;
  Vst3View* mView = nullptr;
};

}  // namespace iplug::vst3
