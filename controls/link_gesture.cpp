/*
 * Carries a link from the handle of its source to the control that takes it, or arms the source so
 * that clicks do the linking. Press, Pull and Release move mState on; Aim keeps the last point and
 * the target there, and Link acts on a target. mSource is set from Press until Cancel, and Aim and
 * Link read it unchecked, so they may run only in between. Cancel also closes a carry that Pull
 * has begun.
 */
#include "controls/link_gesture.h"

#include <cmath>

#include "controls/card.h"

namespace controls {
namespace {

constexpr float kReach = 40;  // from the middle of a target that isn't hit

}  // namespace

void Host::ToggleLink(const LinkSource& source, int param) {
  const std::vector<Link>& links = LinksTo(param);
  const bool has =
      std::any_of(links.begin(), links.end(), [&](const Link& link) { return link.source == source; });
  SetLink(source, param, has ? 0 : 1);
}

LinkTarget FindLinkTarget(IGraphics& graphics, float x, float y) {
  LinkTarget nearest;
  float distance = kReach;
  std::vector<const Card*> cards;  // that lie over what comes next
  for (int i = graphics.NControls() - 1; i >= 0; --i) {
    IControl* below = graphics.GetControl(i);
    if (below->IsHidden()) continue;
    auto* control = below->As<Control>();
    if (!control) continue;
    if (const auto* card = control->As<Card>()) {
      // A card under the point hides what lies lower, so the search ends with the nearest target
      // found above it.
      if (card->IsHit(x, y)) break;
      cards.push_back(card);
    }
    if (control->IsHit(x, y)) {
      if (const int param = control->TakesLink(x, y); param >= 0) return {control, param};
    }
    const IRECT place = control->LinkPlace();
    const float midX = place.MidX(), midY = place.MidY();
    const float away = std::hypot(midX - x, midY - y);
    // A near target counts within 40 units, and only if its own middle can be hit. Of two that are
    // 30 and 12 away the second wins, but a direct hit further down beats both.
    if (away >= distance || !control->IsHit(midX, midY)) continue;
    const int param = control->TakesLink(midX, midY);
    const bool isCovered =
        std::any_of(cards.begin(), cards.end(), [&](const Card* card) { return card->IsHit(midX, midY); });
    if (param < 0 || isCovered) continue;
    nearest = {control, param};
    distance = away;
  }
  return nearest;
}

bool LinkGesture::CanLink(const LinkSource& source, int param) const {
  return mHost.CanLink(source == kAnyOutput ? LinkSource::Performance(kFirstOutputSource) : source, param);
}

// --- From a source's handle

void LinkGesture::Press(const IControl& handle, const LinkSource& source) {
  // Has to be read before the new state and source are written. Release uses it to tell a second
  // click on the same source, which disarms it.
  mWasArmed = mState == kArmed && mSource == source;
  mState = kPressed;
  mHandle = &handle;
  mSource = source;
  mTarget = {};
}

void LinkGesture::Pull(const IControl& handle, float x, float y) {
  if (mHandle != &handle || !handle.Graphics()) return;
  mState = kPulled;
  Carry(handle, x, y);
  Aim(*handle.Graphics(), x, y);
}

void LinkGesture::Carry(const IControl& handle, float x, float y) {
  Card* below = nullptr;
  for (int i = handle.Graphics()->NControls() - 1; i >= 0 && !below; --i) {
    Card* card = handle.Graphics()->GetControl(i)->As<Card>();
    if (card && !card->IsHidden() && card->IsHit(x, y)) below = card;
  }
  // EndCarry knows the old place by mBelow, so it has to run before the new one is stored.
  if (below != mBelow) EndCarry();
  mBelow = below;
  if (below) {
    below->CarryLink(x, y);
  } else {
    mHost.CarryOverCanvas(x, y);
  }
}

void LinkGesture::EndCarry() {
  if (mBelow) {
    mBelow->EndCarryLink();
  } else {
    mHost.EndCarry();
  }
  mBelow = nullptr;
}

void LinkGesture::Release(const IControl& handle) {
  if (mHandle != &handle) return;
  const LinkTarget target = mTarget;
  if (mState == kPulled) Link(target);
  // A click without a pull arms the source and lets go of the handle, so Pull does nothing until
  // the next press.
  if (mState == kPressed && !mWasArmed) {
    mState = kArmed;
    mHandle = nullptr;
  } else {
    Cancel();
  }
}

void LinkGesture::Cancel() {
  if (mState == kPulled) EndCarry();
  mState = kIdle;
  mHandle = nullptr;
  mSource.reset();
  mTarget = {};
}

void LinkGesture::Leave(const LinkSource& source) {
  // The pointer may rest on another source by now, and that one has to stay.
  if (mRestedOn == source) mRestedOn.reset();
}

// --- Over the targets

void LinkGesture::Aim(IGraphics& graphics, float x, float y) {
  mX = x;
  mY = y;
  mTarget = FindLinkTarget(graphics, x, y);
  if (mTarget && !CanLink(*mSource, mTarget.param)) mTarget = {};
  // What slides out under a pointer does so for a link too.
  for (int i = graphics.NControls() - 1; i >= 0; --i) {
    auto* control = graphics.GetControl(i)->As<Control>();
    if (!control || control->IsHidden() || control->GetIgnoreMouse() || control->IsSeeThroughLayer())
      continue;
    if (!control->IsHit(x, y)) continue;
    mHost.hovered = control->WhatItIs();
    break;
  }
}

void LinkGesture::Click(IGraphics& graphics, float x, float y) {
  if (mState != kArmed) return;
  Aim(graphics, x, y);
  if (!mTarget) return Cancel();
  // The source stays armed, so the next click can take another target.
  Link(mTarget);
}

void LinkGesture::Follow(IGraphics& graphics) {
  float x = mX, y = mY;
  // A pull goes on from its last point, while an armed source has to ask where the pointer is.
  if (mState == kArmed) graphics.GetMouseLocation(x, y);
  if (mState == kPulled || mState == kArmed) Aim(graphics, x, y);
}

void LinkGesture::Link(const LinkTarget& target) {
  if (!target) return;
  showDepthOf = target.control;
  if (*mSource != kAnyOutput) return mHost.ToggleLink(*mSource, target.param);
  if (askForOutput) askForOutput(target.param, mX, mY);
}

}  // namespace controls
