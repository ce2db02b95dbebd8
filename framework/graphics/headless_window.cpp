/*
 * Plays the part of a window in memory: it records what the graphics ask for and feeds them input
 * as a user would. Positions come in UI units and are multiplied by the backing scale on their way
 * to IGraphics. The hand's position is kept here, and the place where a locked pointer stands is
 * kept beside it. The clock given to the graphics reads mNow, which moves only in Advance.
 */
#include "framework/graphics/headless_window.h"

#include <cstring>

#include "framework/graphics/utf8.h"

namespace iplug::igraphics {

std::unique_ptr<IGraphics> HeadlessWindow::MakeGraphics(Plugin* delegate, const IGraphics::Setup& setup) {
  auto window = std::make_unique<HeadlessWindow>();
  HeadlessWindow* self = window.get();
  auto graphics = std::make_unique<IGraphics>(delegate, std::move(window), setup);
  // The raw pointer stays good after the move because the graphics now own the window.
  graphics->SetClock([self] { return self->mNow; });
  self->mGraphics = graphics.get();
  return graphics;
}

bool HeadlessWindow::Open(IGraphics& graphics, void*) {
  mGraphics = &graphics;
  mOpen = true;
  return true;
}

void HeadlessWindow::Show(const Surface& picture, std::span<const PixelRect> parts) {
  if (shown.Width() != picture.Width() || shown.Height() != picture.Height()) {
    // A new size starts a new surface, so the parts must then cover the whole picture for shown to
    // be complete.
    shown = Surface(picture.Width(), picture.Height());
  }
  for (const PixelRect& part : parts) shown.Copy(picture, part);
  ++framesShown;
}

bool HeadlessWindow::SetFullScreen(bool on) {
  if (on) mGraphics->OnWindowResized(screen.width, screen.height);
  return on;
}

void HeadlessWindow::HideCursor(bool hide, bool lock) {
  if (lock && !cursorLocked) {
    mHeldX = mX;
    mHeldY = mY;
  } else if (!lock && cursorLocked) {  // it is back where it was
    mX = mHeldX;
    mY = mHeldY;
  }
  cursorHidden = hide;
  cursorLocked = lock;
}

bool HeadlessWindow::OpenWithDesktop(const std::string& target) {
  openedWithDesktop.push_back(target);
  return true;
}

void HeadlessWindow::MoveTo(float x, float y, IMouseMod mod) {
  const float s = mGraphics->GetBackingPixelScale(), dX = x - mX, dY = y - mY;
  // A locked pointer stands still, so only the way is sent: from 100 to 130 at scale 2 gives 60.
  if (cursorLocked) {
    mGraphics->OnMouseMoveBy(dX * s, dY * s, mod);
  } else {
    mGraphics->OnMouseMove(x * s, y * s, mod);
  }
  mX = x;
  mY = y;
}

void HeadlessWindow::Press(float x, float y, IMouseMod mod) {
  const float s = mGraphics->GetBackingPixelScale();
  // Set before the event, so a lock begun during the press holds the pointer at the place pressed.
  mX = x;
  mY = y;
  mGraphics->OnMouseDown(x * s, y * s, mod);
}

void HeadlessWindow::Release(IMouseMod mod) {
  const float s = mGraphics->GetBackingPixelScale();
  mGraphics->OnMouseUp((cursorLocked ? mHeldX : mX) * s, (cursorLocked ? mHeldY : mY) * s, mod);
}

void HeadlessWindow::Click(float x, float y, IMouseMod mod) {
  // The move goes first and without buttons, so the control is hovered before it is pressed.
  MoveTo(x, y);
  Press(x, y, mod);
  Release(mod);
}

void HeadlessWindow::Wheel(float x, float y, float delta, IMouseMod mod) {
  const float s = mGraphics->GetBackingPixelScale();
  mGraphics->OnMouseWheel(x * s, y * s, mod, delta);
}

bool HeadlessWindow::Key(int vk, IKeyPress key) {
  key.VK = vk;
  const bool handled = mGraphics->OnKeyDown(key);
  mGraphics->OnKeyUp(key);
  return handled;
}

void HeadlessWindow::Type(const std::string& text) {
  std::string_view rest = text;
  while (!rest.empty()) {
    std::string character;
    AppendCharacter(character, TakeCharacter(rest));
    IKeyPress key;
    // The extra byte is the closing zero.
    std::memcpy(key.utf8, character.c_str(), character.size() + 1);
    mGraphics->OnKeyDown(key);
  }
}

void HeadlessWindow::Advance(double seconds) {
  constexpr double kFrame = 1.0 / 60;
  // Half a frame of tolerance keeps rounding from adding a tiny last frame. 0.045 s is 2.7 frames
  // and runs three, the last one cut short at end; 0.005 s runs none.
  for (const double end = mNow + seconds; mNow + kFrame / 2 < end;) {
    mNow = std::min(mNow + kFrame, end);
    mGraphics->RunFrame();
  }
}

}  // namespace iplug::igraphics
