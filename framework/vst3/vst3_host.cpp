/*
 * Passes the plug-in's edits and announcements on to the host's handler, with one counter a
 * parameter, so that nested gestures reach the host as a single begin and end.
 */
#include "framework/vst3/vst3_host.h"

#include "framework/vst3/vst3_view.h"

namespace iplug::vst3 {

void Vst3Host::Connect(v3_component_handler** handler) {
  mHandler = Ref<v3_component_handler>(handler);
  mProject = Ref<v3_component_handler2>(handler, v3_component_handler2_iid);
}

void Vst3Host::BeginEdit(int paramIdx) {
  if (mHeld[paramIdx].fetch_add(1) == 0 && mHandler)
    mHandler->begin_edit(mHandler.Get(), static_cast<v3_param_id>(paramIdx));
}

void Vst3Host::ParamEdited(int paramIdx, double normalized) {
  if (!mHandler) return;
  // An edit outside a gesture gets its own begin and end: the counter goes 0, 1, 0 around
  // perform_edit.
  const bool isAlone = !IsHeld(paramIdx);
  if (isAlone) BeginEdit(paramIdx);
  mHandler->perform_edit(mHandler.Get(), static_cast<v3_param_id>(paramIdx), normalized);
  if (isAlone) EndEdit(paramIdx);
}

void Vst3Host::EndEdit(int paramIdx) {
  // An end without a begin stops here, else the counter would fall below zero and swallow the next
  // begin.
  if (!IsHeld(paramIdx)) return;
  if (mHeld[paramIdx].fetch_sub(1) == 1 && mHandler)
    mHandler->end_edit(mHandler.Get(), static_cast<v3_param_id>(paramIdx));
}

void Vst3Host::Restart(int32_t what) {
  if (mHandler) mHandler->restart_component(mHandler.Get(), what);
}

void Vst3Host::StateChanged() {
  if (mProject) mProject->set_dirty(mProject.Get(), 1);
}

bool Vst3Host::ResizeEditor(int width, int height) {
  return mView && mView->AskForSize(width, height);
}

}  // namespace iplug::vst3
