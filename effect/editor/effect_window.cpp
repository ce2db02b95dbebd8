/*
 * Sizes the effect's window and hands its look to the plug-in for later windows. Resizing is a
 * request, so the size is read back from the graphics afterwards, and the wanted size is tracked
 * apart from the one received. OnIdle() watches for changes and calls Remember() once they have
 * stopped.
 */
#include "effect/editor/effect_window.h"

#include "blocks/window/even_size.h"

namespace velmora_fx {

// LookNow() reads mGraphics, so that member must stay declared before mKept and mSeen. Both begin
// with the opening look, which is why an untouched window has nothing to remember.
EffectWindow::EffectWindow(VelmoraFX& plugin, iplug::igraphics::IGraphics& graphics)
    : mPlugin(plugin), mGraphics(graphics), mKept(LookNow()), mSeen(mKept) {
  const EditorSettings last = plugin.WindowSettings();
  // Zero in either one means that no wanted size was kept.
  if (last.wantedWidth > 0 && last.wantedHeight > 0) {
    mWanted.Want({static_cast<int>(last.wantedWidth), static_cast<int>(last.wantedHeight)});
    mWanted.Made(SizeNow());
  }
}

blocks::WantedSize::Size EffectWindow::SizeNow() const {
  return {mGraphics.Width(), mGraphics.Height()};
}

blocks::WantedSize::Size EffectWindow::Wanted() {
  mWanted.Follow(SizeNow(), SizeNow(), {});
  return mWanted.Get();
}

EditorSettings EffectWindow::First() const {
  const auto [width, height] = mGraphics.Window().RoomOnScreen();
  // Without a known screen width there is nothing to fit into, and only the scale is set.
  return width > 0 ? FirstSettings(width, height, mGraphics.Window().DesktopFactor())
                   : EditorSettings{.scale = 1};
}

void EffectWindow::ResizeWithin(int width, int height, float scale) {
  const auto [screenWidth, screenHeight] = mGraphics.Window().RoomOnScreen();
  mGraphics.Resize(blocks::EvenSizeWithin(screenWidth, width, scale),
                   blocks::EvenSizeWithin(screenHeight, height, scale), scale);
}

void EffectWindow::SetScale(float scale) {
  const auto [width, height] = Wanted();
  ResizeWithin(width, height, scale);
  // Tells mWanted what size came out, which the screen or the host may have made differ from the
  // wish.
  mWanted.Made(SizeNow());
}

void EffectWindow::SetFirstSize() {
  const EditorSettings first = First();
  // The settings count the height without the header, so it is added here and taken off again in
  // Remember().
  ResizeWithin(static_cast<int>(first.width), static_cast<int>(first.height) + EditorSettings::kHeader,
               first.scale);
}

void EffectWindow::SetSize(int width, int height) {
  const float scale = Scale();
  mGraphics.Resize(blocks::EvenSizeNear(width, scale), blocks::EvenSizeNear(height, scale), scale);
}

void EffectWindow::OnIdle() {
  // While the window is being dragged, each new look restarts the wait, so the sizes passed on the
  // way are not kept, only the one it rests at.
  constexpr double kRest = 0.3;
  if (const Look now = LookNow(); now != mSeen) {
    mSeen = now;
    mSeenAt = mGraphics.Now();
  } else if (mGraphics.Now() - mSeenAt > kRest) {
    Remember();
  }
}

void EffectWindow::Remember() {
  const Look now = LookNow();
  // Also ends the repeated calls from OnIdle(), which go on for as long as the window rests.
  if (now == mKept) return;
  mKept = now;
  const auto [width, height] = Wanted();
  mPlugin.RememberWindow({.width = static_cast<float>(mGraphics.Width()),
                          .height = static_cast<float>(mGraphics.Height() - EditorSettings::kHeader),
                          .scale = Scale(),
                          .isChosen = true,
                          .wantedWidth = static_cast<float>(width),
                          .wantedHeight = static_cast<float>(height)});
}

}  // namespace velmora_fx
