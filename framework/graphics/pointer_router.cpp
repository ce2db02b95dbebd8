/*
 * Turns pointer events into calls on controls. Down records a press for its touch and captures the
 * control that Find names, Begin opens the edit and tells the control, Move leads to Drag or to a
 * pinch, and Up and the cancelling calls finish in End, which takes the press off the list. Tick
 * has to run regularly, because it begins presses that were held back for a second finger.
 * Handlers and edits can call back in here and change mPresses, so a press is looked up again by
 * its touch wherever it is needed after such a call.
 */
#include "framework/graphics/pointer_router.h"

#include <cmath>

#include "framework/graphics/graphics.h"
#include "framework/graphics/graphics_parts.h"

namespace iplug::igraphics {
namespace {

constexpr double kDoubleClickSeconds = 0.451;  // from press to press
constexpr float kDoubleClickReach = 35;
constexpr float kClickSlack = 3, kFingerSlack = 10;  // further, and a press is a pull
constexpr double kFingersApart = 0.09;               // seconds in which a second finger may still come

float Distance(float x1, float y1, float x2, float y2) {
  return std::hypot(x2 - x1, y2 - y1);
}

}  // namespace

// The result points into mPresses, so it holds only until a press is added or removed.
PointerRouter::Press* PointerRouter::PressOf(uint64_t touch) {
  for (Press& press : mPresses) {
    if (press.touch == touch) return &press;
  }
  return nullptr;
}

IControl* PointerRouter::Captured(uint64_t touch) const {
  for (const Press& press : mPresses) {
    if (press.touch == touch) return press.control;
  }
  return nullptr;
}

bool PointerRouter::AnyCaptured() const {
  return std::any_of(mPresses.begin(), mPresses.end(), [](const Press& press) { return press.control; });
}

// End erases a press only after OnMouseUp has returned, so a control can still ask this from
// within its release.
bool PointerRouter::IsPull(uint64_t touch) const {
  return std::any_of(mPresses.begin(), mPresses.end(),
                     [touch](const Press& press) { return press.touch == touch && press.pulls; });
}

bool PointerRouter::Captures(const IControl* control) const {
  return std::any_of(mPresses.begin(), mPresses.end(),
                     [&](const Press& press) { return press.control == control; });
}

IControl* PointerRouter::Find(float x, float y, uint64_t touch) const {
  if (IControl* captured = Captured(touch)) return captured;
  const FloatingControls& floats = mGraphics.mParts->floats;
  IControl* below = mGraphics.mParts->controls.Under(x, y);
  if (floats.IsMenuOpen()) {
    // Keys can be played while a menu is open.
    const bool plays = below && (below->IsPlayableKeyboardHit(x, y) || below->IsKeyboardControl());
    // Outside its own area the menu still gets the event, unless keys lie there; where the menu
    // covers keys, the menu wins.
    return plays && !floats.menu->IsHit(x, y) ? below : floats.menu.get();
  }
  if (floats.IsEntryOpen()) return floats.entry.get();
  if (floats.dialog) return floats.dialog.get();
  return below;
}

IControl* PointerRouter::Capture(float x, float y, uint64_t touch) {
  IControl* found = Find(x, y, touch);
  if (!found) return nullptr;
  for (const Press& press : mPresses) {
    if (press.control == found && press.touch != touch && !found->GetWantsMultiTouch()) return nullptr;
  }
  Press* press = PressOf(touch);
  if (!press) press = &mPresses.emplace_back(Press{.touch = touch, .x = x, .y = y});
  // From here on control is either the same as pressed or null. pressed stays behind when the
  // pointer is given up, so that Forget and TakeEdit still find the press.
  press->control = press->pressed = found;
  return found;
}

// The first press of two must have been the same button on the same control, near, lately and held still.
bool PointerRouter::IsSecondOfTwo(const IControl* control, float x, float y, const IMouseMod& mod) {
  const double now = mGraphics.Now();
  const bool second = mLast.control == control && mLast.time >= 0 && mLast.right == mod.R &&
                      mLast.touch == mod.IsTouch() && now - mLast.time <= kDoubleClickSeconds &&
                      !mLast.dragged && Distance(mLast.x, mLast.y, x, y) <= kDoubleClickReach;
  // A second press stores -1, which cannot be the first of another pair. Presses at 0, 0.3 and 0.6
  // seconds give a single, a double and a single click, and the third may start a new pair.
  mLast = {control, mod.R, mod.IsTouch(), x, y, second ? -1 : now, false};
  return second;
}

void PointerRouter::Down(float x, float y, const IMouseMod& mod) {
  mX = x;
  mY = y;
  // A touch has one entry at most. A finger that goes down again without a release gets its old
  // press cancelled first.
  if (Press* old = PressOf(mod.touch)) {
    if (!mod.IsTouch()) return;  // another button while one is held
    End(*old, true, x, y, mod);
  }
  if (mod.IsTouch() && BeginPinch(mod, x, y)) return;

  // In a dialog, a press beside the text ends the typing and does what it is meant to do.
  const FloatingControls& floats = mGraphics.mParts->floats;
  // Comes before Capture, since Find prefers an open entry to the dialog and to the controls
  // below.
  if (floats.dialog && floats.IsEntryOpen() && !floats.entry->IsHit(x, y)) floats.entry->LeaveEdit();

  IControl* control = Capture(x, y, mod.touch);
  if (!control) {
    mPresses.push_back({.touch = mod.touch, .x = x, .y = y, .mod = mod, .swallowed = true});
    return;
  }
  Press* press = PressOf(mod.touch);
  press->mod = mod;
  if (control->IsDisabled()) {
    press->control = press->pressed = nullptr;
    press->swallowed = true;
    return;
  }
  press->time = mGraphics.Now();
  // IsSecondOfTwo stands first in the condition because it also records this press; the other
  // order would skip that for controls that take double clicks as single ones.
  press->isSecond = IsSecondOfTwo(control, x, y, mod) && !control->GetDblAsSingleClick();
  // A pull by nothing merely asks whether the control follows two fingers. If so, the press is
  // held back until Tick, a real movement or the release begins it.
  press->waits = mod.IsTouch() && control->OnTwoFingers(0, 0);
  if (!press->waits) Begin(*press);
}

void PointerRouter::Begin(Press& begun) {
  begun.waits = false;
  // Copied before the edit opens, because that may change mPresses and leave begun dangling.
  const uint64_t touch = begun.touch;
  IControl* control = begun.control;
  if (!control) return;  // gone meanwhile
  EditGesture edit(*control);
  Press* press = PressOf(touch);
  if (!press || press->control != control) return;  // the plug-in changed its mind
  press->edit = std::move(edit);
  // Where the finger went down, not where it is now: pressed at 100 and moved to 112 while
  // waiting, x is 112 - 12 = 100.
  const float x = press->x - press->wayX, y = press->y - press->wayY;
  const IMouseMod mod = press->mod;
  // Set before the handler runs, so that Pass, called from inside it, knows which press is meant.
  mActing = touch;
  if (press->isSecond) {
    control->OnMouseDblClick(x, y, mod);
  } else {
    control->OnMouseDown(x, y, mod);
  }
}

void PointerRouter::Tick() {
  const double now = mGraphics.Now();
  const auto isDue = [now](const Press& press) { return press.waits && now - press.time >= kFingersApart; };
  // Searches from the start after each Begin, which may have changed the list. It comes to an end
  // because Begin clears waits first.
  for (auto at = mPresses.begin();
       (at = std::find_if(mPresses.begin(), mPresses.end(), isDue)) != mPresses.end();)
    Begin(*at);
}

// When a press is given up, a menu that it opened hears the rest. Other controls would take its way for a
// drag of their own, and never heard where that began.
IControl* PointerRouter::Listener(const Press& press, float x, float y) const {
  if (press.control) return press.control;
  IControl* found = Find(x, y, press.touch);
  return mGraphics.mParts->floats.Holds(found) ? found : nullptr;
}

void PointerRouter::Drag(Press& press, float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (press.swallowed) return;
  const uint64_t touch = press.touch;
  if (!press.pulls) {
    press.wayX += dX;
    press.wayY += dY;
    // What is played, and the menu that a long press has opened, hear every movement.
    const bool hearsAll = !press.control || press.control->IsKeyboardControl();
    const float slack = hearsAll ? 0 : mod.IsTouch() ? kFingerSlack : kClickSlack;
    if (std::hypot(press.wayX, press.wayY) <= slack) return;
    // From here on the press is a pull, and its first drag carries the way held back. With the
    // mouse, steps of 2 and 2 give nothing, then one drag by 4. Marking mLast keeps the next press
    // from being the second of a double click.
    press.pulls = mLast.dragged = true;
    dX = press.wayX;
    dY = press.wayY;
    if (press.waits) Begin(press);
  }
  // Begin may have changed the list, so press must not be used any more.
  const Press* pulled = PressOf(touch);
  if (!pulled || pulled->swallowed) return;
  mActing = touch;
  if (IControl* control = Listener(*pulled, x, y)) control->OnMouseDrag(x, y, dX, dY, mod);
}

void PointerRouter::Move(float x, float y, const IMouseMod& mod) {
  mX = x;
  mY = y;
  Press* press = PressOf(mod.touch);
  if (press) {
    const float dX = x - press->x, dY = y - press->y;
    press->x = x;
    press->y = y;
    if (mPinch.control && (mod.touch == mPinch.first || mod.touch == mPinch.second)) {
      ContinuePinch(EGestureState::InProgress);
    } else {
      Drag(*press, x, y, dX, dY, mod);
    }
  } else if (!mod.IsTouch()) {
    Hover(x, y, mod);
  }
}

void PointerRouter::MoveBy(float dX, float dY, const IMouseMod& mod) {
  if (Press* press = PressOf(mod.touch)) Drag(*press, press->x, press->y, dX, dY, mod);
}

void PointerRouter::Up(float x, float y, const IMouseMod& mod) {
  Press* press = PressOf(mod.touch);
  if (!press || (!mod.IsTouch() && press->mod.R != mod.R)) return;  // of a button that was ignored
  End(*press, false, x, y, mod);
  if (mHovered && Find(x, y, 0) != mHovered) std::exchange(mHovered, nullptr)->OnMouseOut();
}

void PointerRouter::Cancel(uint64_t touch) {
  if (Press* press = PressOf(touch)) End(*press, true, press->x, press->y, press->mod);
}

void PointerRouter::CancelAll() {
  while (!mPresses.empty()) Cancel(mPresses.back().touch);
}

void PointerRouter::CancelEdits() {
  const auto edits = [](const Press& press) { return press.edit.IsOpen(); };
  for (auto at = mPresses.begin();
       (at = std::find_if(mPresses.begin(), mPresses.end(), edits)) != mPresses.end();)
    Cancel(at->touch);
}

void PointerRouter::End(Press& ending, bool cancelled, float x, float y, const IMouseMod& mod) {
  const uint64_t touch = ending.touch;
  // Told while both presses are still listed, or ContinuePinch would find one finger missing and
  // say nothing.
  if (mPinch.control && (touch == mPinch.first || touch == mPinch.second)) {
    ContinuePinch(EGestureState::Ended);
    mPinch.control = nullptr;
  }
  Press* press = PressOf(touch);
  // A tap shorter than the wait: the control gets its press now and the release right after. A
  // cancelled one is dropped unheard, as nobody knew of it.
  if (press && press->waits && !cancelled) {
    Begin(*press);
    press = PressOf(touch);
  }
  if (press && !press->swallowed && !press->waits) {
    if (!cancelled) {
      if (IControl* control = Listener(*press, x, y)) control->OnMouseUp(x, y, mod);
    } else if (press->control) {
      press->control->OnTouchCancelled(x, y, mod);
    }
  }
  // The handler may have changed the list of presses.
  EditGesture edit;
  // The edit is moved out and ended last, after the release was told and the press erased, so
  // whatever it sets off finds the list without this press.
  for (size_t i = 0; i < mPresses.size(); ++i) {
    if (mPresses[i].touch != touch) continue;
    edit = std::move(mPresses[i].edit);
    mPresses.erase(mPresses.begin() + static_cast<ptrdiff_t>(i));
    break;
  }
  edit.End();
  if (mPresses.empty()) mGraphics.HideMouseCursor(false);
}

void PointerRouter::Hover(float x, float y, const IMouseMod& mod) {
  IControl* control = Find(x, y, 0);
  if (control && control->IsDisabled()) control = nullptr;
  if (control != mHovered) {
    // mHovered changes before OnMouseOut runs, and is read again afterwards, because that handler
    // may lead to Forget.
    IControl* old = std::exchange(mHovered, control);
    if (old) old->OnMouseOut();
  }
  if (mHovered) mHovered->OnMouseOver(x, y, mod);
}

void PointerRouter::Leave() {
  mX = mY = -1;
  if (IControl* old = std::exchange(mHovered, nullptr)) old->OnMouseOut();
}

void PointerRouter::Wheel(float x, float y, const IMouseMod& mod, float delta) {
  IControl* control = Find(x, y, 0);  // also a disabled one may pass it on to what scrolls
  const FloatingControls& floats = mGraphics.mParts->floats;
  if (floats.dialog && control == floats.entry.get()) control = floats.dialog.get();  // its list scrolls
  const double now = mGraphics.Now();
  // What began as scrolling turns nothing that comes under the pointer.
  const bool goesOn = mWheel.control && now - mWheel.time < kWheelPause && !floats.Holds(control) &&
                      !floats.Holds(mWheel.control);
  if (!goesOn) mWheel.control = control;
  mWheel.time = now;
  if (mWheel.control) mWheel.control->OnMouseWheel(x, y, mod, delta);
}

// Keyboards keep their fingers, or notes would hang.
void PointerRouter::ReleaseCaptures() {
  for (Press& press : mPresses) {
    // pressed and the edit stay, so End still closes the edit, and Listener offers the rest of the
    // way to what floats.
    if (press.control && !press.control->IsKeyboardControl()) press.control = nullptr;
  }
  mGraphics.HideMouseCursor(false);
}

// One edit ends before the next one begins, or ending it would end both.
void PointerRouter::Pass(IControl& control) {
  // Noted first, since ending one edit and opening the other can both run code that sets mActing
  // or drops the press.
  const uint64_t touch = mActing;
  if (Press* press = PressOf(touch)) EditGesture(std::move(press->edit)).End();
  if (!PressOf(touch)) return;
  EditGesture edit(control);
  Press* press = PressOf(touch);
  if (!press) return;  // the plug-in changed its mind
  press->control = press->pressed = &control;
  press->edit = std::move(edit);
}

void PointerRouter::Forget(IControl* control) {
  if (mHovered == control) mHovered = nullptr;
  if (mLast.control == control) mLast = {};
  if (mPinch.control == control) mPinch.control = nullptr;
  if (mWheel.control == control) mWheel.control = nullptr;
  for (size_t i = 0; i < mPresses.size(); ++i) {
    // Compared with pressed, not control, which may be null already while the entry still refers
    // to the control.
    if (mPresses[i].pressed != control) continue;
    mPresses[i].control = mPresses[i].pressed = nullptr;
    mPresses[i].swallowed = true;
    EditGesture edit = std::move(mPresses[i].edit);
    edit.End();
    mGraphics.HideMouseCursor(false);
  }
}

std::optional<EditGesture> PointerRouter::TakeEdit(IControl* control) {
  for (Press& press : mPresses) {
    if (press.pressed == control && press.edit.IsOpen()) return std::move(press.edit);
  }
  return std::nullopt;
}

// --- Two fingers: they pinch a control that wants gestures, or pull what scrolls

// Only while the first one has done nothing yet: two hands may turn two knobs.
IControl* PointerRouter::ScrolledByTwo(const Press& first, const IMouseMod& mod, float x, float y) const {
  const IControl* second = Find(x, y, mod.touch);
  const bool can = first.control && !first.pulls && second && !mGraphics.mParts->floats.Holds(second) &&
                   first.control->OnTwoFingers(0, 0) && const_cast<IControl*>(second)->OnTwoFingers(0, 0);
  return can ? first.control : nullptr;
}

bool PointerRouter::BeginPinch(const IMouseMod& mod, float x, float y) {
  if (mPinch.control) return false;
  Press* first = nullptr;
  // Touch 0, the mouse, takes no part. Of several fingers the last in the list is paired.
  for (Press& press : mPresses) {
    if (press.touch != 0) first = &press;
  }
  if (!first) return false;
  IControl* control = mWantsPinches ? Find((first->x + x) / 2, (first->y + y) / 2, mod.touch) : nullptr;
  const bool scrolls = !control || !control->GetWantsGestures();
  if (scrolls) control = ScrolledByTwo(*first, mod, x, y);
  if (!control) return false;

  const uint64_t firstTouch = first->touch;
  // ContinuePinch needs both presses in the list. Adding one may move the others, hence the new
  // lookup of first.
  mPresses.push_back({.touch = mod.touch, .x = x, .y = y, .mod = mod, .swallowed = true});
  first = PressOf(firstTouch);
  // The distance is at least 1, as it is divided by later: fingers 80 apart that move to 120 give
  // a scale of 1.5.
  mPinch = {.control = control,
            .first = firstTouch,
            .second = mod.touch,
            .distance = std::max(Distance(first->x, first->y, x, y), 1.f),
            .time = mGraphics.Now(),
            .scrolls = scrolls,
            .midX = (first->x + x) / 2,
            .midY = (first->y + y) / 2};
  if (!ContinuePinch(EGestureState::Began)) {
    mPinch.control = nullptr;
    mPresses.pop_back();
    return false;
  }
  // The first finger's press turns out to have been the beginning of this.
  first = PressOf(firstTouch);
  if (first && !first->swallowed) {
    IControl* pressed = std::exchange(first->control, nullptr);
    first->swallowed = true;
    mLast = {};
    EditGesture edit = std::move(first->edit);
    // A press that still waited was never told, so there is nothing to cancel for it.
    if (pressed && !first->waits) pressed->OnTouchCancelled(first->x, first->y, first->mod);
    edit.End();
  }
  return true;
}

bool PointerRouter::ContinuePinch(EGestureState state) {
  const Press *a = PressOf(mPinch.first), *b = PressOf(mPinch.second);
  if (!a || !b || !mPinch.control) return false;
  if (mPinch.scrolls) {
    const float midX = (a->x + b->x) / 2, midY = (a->y + b->y) / 2;
    const float dX = midX - std::exchange(mPinch.midX, midX), dY = midY - std::exchange(mPinch.midY, midY);
    return mPinch.control->OnTwoFingers(dX, dY);
  }
  const float distance = std::max(Distance(a->x, a->y, b->x, b->y), 1.f);
  const double now = mGraphics.Now();
  IGestureInfo info;
  info.x = (a->x + b->x) / 2;
  info.y = (a->y + b->y) / 2;
  info.secondX = b->x;
  info.secondY = b->y;
  info.scale = distance / mPinch.distance;
  if (now > mPinch.time) info.velocity = (info.scale - mPinch.scale) / static_cast<float>(now - mPinch.time);
  // Degrees from 0 for fingers side by side to 90 for one above the other; which of them is higher
  // makes no difference.
  info.angle = std::atan2(std::abs(b->y - a->y), std::abs(b->x - a->x)) * 57.29578f;
  info.state = state;
  mPinch.scale = info.scale;
  mPinch.time = now;
  return mPinch.control->OnGesture(info);
}

}  // namespace iplug::igraphics
