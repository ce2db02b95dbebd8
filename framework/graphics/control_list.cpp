/*
 * Owns the controls in drawing order and keeps two lookups beside them, by tag and by parameter.
 * Add and Remove keep the tag map in step at once, but only mark the parameter index as outdated;
 * IndexParams rebuilds it whole when ForParam next needs it. A removed control moves to mRemoved
 * and stays alive until Bury.
 */
#include "framework/graphics/control_list.h"

#include <cassert>

#include "framework/graphics/scroll_pane.h"

namespace iplug::igraphics {

IControl* ControlList::WithTag(int tag) const {
  const auto at = mByTag.find(tag);
  return at == mByTag.end() ? nullptr : at->second;
}

bool ControlList::Holds(const IControl* control) const {
  return std::any_of(mControls.begin(), mControls.end(), [&](const auto& c) { return c.get() == control; });
}

IControl* ControlList::Under(float x, float y) const {
  // Backwards, since what is drawn last lies on top. A control in a scroll pane counts only inside
  // the pane's area.
  for (int i = Size() - 1; i >= 0; --i) {
    IControl& control = *mControls[static_cast<size_t>(i)];
    const bool isSeen = !control.IsHidden() && (!control.mPane || control.mPane->Area().Contains(x, y));
    if (isSeen && !control.GetIgnoreMouse() && control.IsHit(x, y)) return &control;
  }
  return nullptr;
}

void ControlList::Add(IControl* control) {
  mControls.emplace_back(control);
  if (control->GetTag() >= 0) {
    [[maybe_unused]] const bool isFree = mByTag.try_emplace(control->GetTag(), control).second;
    assert(isFree && "Another control has this tag: it would never be found by it.");
  }
  mParamsKnown = false;
}

void ControlList::Remove(IControl* control) {
  for (size_t i = mControls.size(); i-- > 0;) {
    if (mControls[i].get() != control) continue;
    mRemoved.push_back(std::move(mControls[i]));
    mControls.erase(mControls.begin() + static_cast<ptrdiff_t>(i));
    break;
  }
  const auto tag = mByTag.find(control->GetTag());
  // With a tag given twice the map holds the first control, so removing the second must leave that
  // entry.
  if (tag != mByTag.end() && tag->second == control) mByTag.erase(tag);
  mParamsKnown = false;
}

void ControlList::IndexParams() {
  mByParam.clear();
  for (const auto& control : mControls) {
    for (int i = 0; i < control->NVals(); ++i) {
      if (control->GetParamIdx(i) >= 0) mByParam[control->GetParamIdx(i)].push_back({control.get(), i});
    }
  }
  mParamsKnown = true;
}

}  // namespace iplug::igraphics
