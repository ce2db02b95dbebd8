/*
 * Takes mouse, touch, key and drop events from the window and hands them to whatever should
 * answer. Positions are divided by Scale() before the pointer router or a control sees them. Keys
 * go out with the pointer's last position: first to an open text entry, then to the menu, the
 * dialog, the key handler, the control under the pointer and finally the delegate. OnKeyDown fills
 * heldKeys, while OnKeyUp and OnFocusLost clear it, so that repeats are recognised and releases
 * aren't lost.
 */
#include "framework/graphics/graphics.h"
#include "framework/graphics/graphics_busy.h"

// What the user does, on its way from the window to the controls.
namespace iplug::igraphics {

void IGraphics::OnMouseDown(float x, float y, const IMouseMod& mod) {
  Busy busy(*this);
  mParts->floats.tooltip->Hide(true);
  mParts->pointer.Down(x / Scale(), y / Scale(), mod);
}

void IGraphics::OnMouseUp(float x, float y, const IMouseMod& mod) {
  Busy busy(*this);
  mParts->pointer.Up(x / Scale(), y / Scale(), mod);
}

void IGraphics::OnMouseMove(float x, float y, const IMouseMod& mod) {
  Busy busy(*this);
  mParts->pointer.Move(x / Scale(), y / Scale(), mod);
}

void IGraphics::OnMouseMoveBy(float dX, float dY, const IMouseMod& mod) {
  Busy busy(*this);
  mParts->pointer.MoveBy(dX / Scale(), dY / Scale(), mod);
}

void IGraphics::OnMouseWheel(float x, float y, const IMouseMod& mod, float delta) {
  Busy busy(*this);
  mParts->pointer.Wheel(x / Scale(), y / Scale(), mod, delta);
}

void IGraphics::OnMouseLeave() {
  Busy busy(*this);
  mParts->pointer.Leave();
}

void IGraphics::OnTouchCancelled(uint64_t touch) {
  Busy busy(*this);
  mParts->pointer.Cancel(touch);
}

void IGraphics::OnFocusLost() {
  Busy busy(*this);
  mParts->pointer.CancelAll();
  HideMouseCursor(false);
  // The list is emptied before the loop because OnKeyUp erases from heldKeys, which would upset a
  // walk over the member itself. The handler hears a release for each key still down, so no note
  // hangs.
  for (const IKeyPress& key : std::exchange(mParts->heldKeys, {})) OnKeyUp(key);
}

bool IGraphics::OnKeyDown(const IKeyPress& key) {
  Busy busy(*this);
  std::vector<IKeyPress>& held = mParts->heldKeys;
  const bool repeats =
      std::any_of(held.begin(), held.end(), [&](const IKeyPress& k) { return k.IsSameKey(key); });
  // A key with neither a code nor a place isn't remembered.
  if (!repeats && (key.VK != 0 || key.place > 0)) held.push_back(key);

  const float x = mParts->pointer.X(), y = mParts->pointer.Y();
  if (IsTextEntryActive()) {
    // Asked before the entry gets the key, since Return may close the entry.
    const bool answers = key.VK == kVK_RETURN && IsDialogOpen();  // with what was typed into the dialog
    mParts->floats.entry->OnKeyDown(x, y, key);
    // An open entry swallows its keys. Only a Return that closed it, with the dialog still open,
    // goes on to the dialog, so one press both ends the typing and answers.
    return !answers || IsTextEntryActive() || !IsDialogOpen() || mParts->floats.dialog->OnKeyDown(x, y, key);
  }
  if (IsMenuOpen() && key.VK == kVK_ESCAPE) {
    DismissMenu();
    return true;
  }
  if (IsMenuOpen() && mParts->floats.menu->OnKeyDown(x, y, key)) return true;
  // The dialog has the last word: handler, controls and delegate don't hear keys while it is open.
  if (IsDialogOpen()) return mParts->floats.dialog->OnKeyDown(x, y, key);
  // Comes after entry, menu and dialog, so those still get repeats, as when a held key deletes or
  // scrolls.
  if (repeats) return true;  // a held key is one note and one command
  // Works on a copy, so the handler may replace mKeyHandler while it runs.
  if (const KeyHandlerFunc handler = mKeyHandler; handler && handler(key, false)) return true;
  // What covers the window also hears keys while the pointer is elsewhere.
  IControl* control = mParts->pointer.Find(std::clamp(x, 0.f, static_cast<float>(Width() - 1)),
                                           std::clamp(y, 0.f, static_cast<float>(Height() - 1)), 0);
  // The control gets the true position, not the clamped one that found it: in a window 800 wide, a
  // pointer at 820 is looked up at 799 but passed on as 820.
  if (control && control->OnKeyDown(x, y, key)) return true;
  return mDelegate && mDelegate->OnKeyDown(key);
}

// Releases reach the handler whatever is open: letters play notes.
bool IGraphics::OnKeyUp(const IKeyPress& key) {
  Busy busy(*this);
  std::erase_if(mParts->heldKeys, [&](const IKeyPress& k) { return k.IsSameKey(key); });
  const KeyHandlerFunc handler = mKeyHandler;
  return handler && handler(key, true);
}

void IGraphics::OnDrop(const std::vector<std::string>& paths, float x, float y) {
  Busy busy(*this);
  OnDragHover(false);
  if (paths.empty() || IsDialogOpen()) return;  // it may ask about what the files would replace
  x /= Scale();
  y /= Scale();
  // The handler is asked first; the control under the drop gets the files only if it declines.
  if (const auto handler = mDropHandlerFunc; handler && handler(paths, x, y)) return;
  IControl* control = mParts->controls.Under(x, y);
  if (!control) return;
  std::vector<const char*> names;
  // These point into the strings of paths, so they last no longer than this call.
  for (const std::string& path : paths) names.push_back(path.c_str());
  if (names.size() == 1) {
    control->OnDrop(names.front());
  } else {
    control->OnDropMultiple(names);
  }
}

void IGraphics::OnDragHover(bool over) {
  if (over == mDragHovering) return;
  mDragHovering = over;
  SetAllControlsDirty();
}

void IGraphics::GetMouseLocation(float& x, float& y) const {
  x = mParts->pointer.X();
  y = mParts->pointer.Y();
}

IControl* IGraphics::GetCapturedControl(uint64_t touch) const {
  return mParts->pointer.Captured(touch);
}

bool IGraphics::ControlIsCaptured() const {
  return mParts->pointer.AnyCaptured();
}

bool IGraphics::IsPull(uint64_t touch) const {
  return mParts->pointer.IsPull(touch);
}

void IGraphics::ReleaseMouseCapture() {
  mParts->pointer.ReleaseCaptures();
}

void IGraphics::PassMouseTo(IControl& control) {
  mParts->pointer.Pass(control);
}

IControl* IGraphics::GetMouseControl(float x, float y, bool capture, bool mouseOver, uint64_t touch) {
  IControl* control = capture ? mParts->pointer.Capture(x, y, touch) : mParts->pointer.Find(x, y, touch);
  // A floating control or null clears the hover, yet the control found is still returned.
  if (mouseOver) mParts->pointer.SetHovered(mParts->controls.Holds(control) ? control : nullptr);
  return control;
}

void IGraphics::AttachGestureRecognizer(EGestureType) {
  mParts->pointer.WantPinches();
}

void IGraphics::SetMouseCursor(ECursor cursor) {
  mWindow->SetCursor(cursor);
}

// Whoever hid the pointer for its drag might never show it again.
void IGraphics::OnControlHidden(IControl& control) {
  if (mParts->cursorHidden && mParts->pointer.Captures(&control)) HideMouseCursor(false);
}

void IGraphics::HideMouseCursor(bool hide, bool lock) {
  // A call that changes only the lock does nothing: the pointer must be shown before it can be
  // hidden with another lock.
  if (hide == mParts->cursorHidden) return;
  mParts->cursorHidden = hide;
  mWindow->HideCursor(hide, hide && lock);
}

}  // namespace iplug::igraphics
