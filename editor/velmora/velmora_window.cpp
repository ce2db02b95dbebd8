#include "editor/velmora/velmora_window.h"

#include <algorithm>
#include <cmath>

#include "blocks/window/even_size.h"
#include "blocks/window/first_scale.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"

namespace editor {

// --- Size

VelmoraWindow::Size VelmoraWindow::SizeNow() const {
  return {mGraphics.Width(), mGraphics.Height()};
}

VelmoraWindow::Size VelmoraWindow::Pixels() const {
  return {mGraphics.Picture().Width(), mGraphics.Picture().Height()};
}

// The one that was chosen, though the screen may have no room for all of it now.
VelmoraWindow::Size VelmoraWindow::Wanted() {
  return mGraphics.Window().IsMaximized() ? SizeNow() : mWanted.From(SizeNow(), Pixels());
}

void VelmoraWindow::TakeSize(Settings& settings) {
  const auto [width, height] = Wanted();
  settings.width = static_cast<float>(width);
  settings.height = static_cast<float>(height) - Settings::kBottomArea;
  settings.scale = mGraphics.DrawScale();
}

void VelmoraWindow::Remember() {
  mVelmora.ChangeSettings([this](Settings& settings) { TakeSize(settings); });
}

void VelmoraWindow::Resize(const Size& size, float scale, const Size& wanted) {
  mVelmora.ChangeSettings([&](Settings& settings) {
    if (std::exchange(settings.fullScreen, false)) mGraphics.Window().SetFullScreen(false);
    mGraphics.Resize(size.width, size.height, scale);
    if (!mGraphics.Window().IsMaximized()) mWanted.Begin(wanted, Pixels());
    TakeSize(settings);
  });
}

void VelmoraWindow::ResizeWithin(int width, int height, float scale) {
  const auto [screenWidth, screenHeight] = mGraphics.Window().RoomOnScreen();
  const auto fit = [&](int units, int screen) {
    return blocks::EvenSizeWithin(screen, units, scale, mGraphics.ScreenScale());
  };
  Resize({fit(width, screenWidth), fit(height, screenHeight)}, scale, {width, height});
}

void VelmoraWindow::SetScale(float scale) {
  const auto [width, height] = Wanted();
  ResizeWithin(width, height, scale);
}

float VelmoraWindow::FirstScale() const {
  const auto [width, height] = mGraphics.Window().RoomOnScreen();
  return width > 0 ? blocks::FirstScale(width, height, mGraphics.Window().DesktopFactor()) : 1;
}

void VelmoraWindow::SetFirstSize() {
  ResizeWithin(blocks::kFirstWidth, blocks::kFirstHeight, FirstScale());
}

void VelmoraWindow::SetSize(int width, int height) {
  const float scale = Scale();
  const Size size{blocks::EvenSizeNear(width, scale), blocks::EvenSizeNear(height, scale)};
  Resize(size, scale, size);
}

// --- Full screen

bool VelmoraWindow::IsFullScreen() const {
  return mVelmora.mSettings.fullScreen;
}

void VelmoraWindow::ToggleFullScreen() {
  const Settings& now = mVelmora.mSettings;
  if (now.fullScreen) {
    return ResizeWithin(static_cast<int>(std::lround(now.prevWidth)),
                        static_cast<int>(std::lround(now.prevHeight + Settings::kBottomArea)), now.prevScale);
  }
  mVelmora.ChangeSettings([this](Settings& settings) {
    TakeSize(settings);
    settings.prevWidth = settings.width;
    settings.prevHeight = settings.height;
    settings.prevScale = settings.scale;
    settings.fullScreen = mGraphics.Window().SetFullScreen(true);
  });
}

void VelmoraWindow::OnOpened() {
  const Settings& last = mVelmora.mSettings;
  mWanted.Begin({static_cast<int>(last.width), static_cast<int>(last.height + Settings::kBottomArea)},
                Pixels());
  if (!IsFullScreen()) return Remember();  // the size of a first start, even if the session breaks off
  mVelmora.ChangeSettings(
      [this](Settings& settings) { settings.fullScreen = mGraphics.Window().SetFullScreen(true); });
}

// --- Panels

TopPanel VelmoraWindow::ShownTopPanel() const {
  return static_cast<TopPanel>(std::clamp(mVelmora.mSettings.hideTopPanel, 0, 2));
}

void VelmoraWindow::ShowTopPanel(TopPanel panel) {
  mVelmora.ChangeSettings([panel](Settings& settings) { settings.hideTopPanel = static_cast<int>(panel); });
  mGraphics.RunLayout();
}

bool VelmoraWindow::IsBottomCollapsed() const {
  return mVelmora.mSettings.hideBottomPanel;
}

void VelmoraWindow::CollapseBottom(bool collapse) {
  mVelmora.ChangeSettings([collapse](Settings& settings) { settings.hideBottomPanel = collapse; });
  mGraphics.RunLayout();
}

}  // namespace editor
