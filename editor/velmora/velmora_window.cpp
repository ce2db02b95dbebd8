#include "editor/velmora/velmora_window.h"

#include <algorithm>
#include <cmath>

#include "blocks/window/even_size.h"
#include "blocks/window/first_scale.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"

namespace editor {

namespace {

int WithPiano(float height) {
  return static_cast<int>(std::lround(height + Settings::kBottomArea));
}

}  // namespace

// --- Size

VelmoraWindow::Size VelmoraWindow::Pixels() const {
  return {mGraphics.Picture().Width(), mGraphics.Picture().Height()};
}

bool VelmoraWindow::IsMaximized() const {
  return mGraphics.Window().IsMaximized();
}

// A hand on its frame may have given the window another size.
void VelmoraWindow::TakeNote() {
  using iplug::igraphics::IGraphics;
  if (FillsScreen()) return;
  const auto pixels = [&](int units) {
    return static_cast<int>(static_cast<float>(units) * mGraphics.GetBackingPixelScale());
  };
  const Size least{pixels(IGraphics::kMinWidth), pixels(IGraphics::kMinHeight)};
  if (mNormal.Follow({mGraphics.Width(), mGraphics.Height()}, Pixels(), least)) mChosenAt = mMadeAt = Scale();
}

// Size and state come one after the other, in an order that is the desktop's: they count when both rest.
void VelmoraWindow::Follow() {
  constexpr double kRest = 0.2;  // seconds
  const Shape now{Pixels(), FillsScreen()};
  if (now != mSeen) {
    mSeen = now;
    mSeenSince = mGraphics.Now();
    mIsNoted = false;
  }
  if (mIsNoted || mGraphics.Now() - mSeenSince < kRest) return;
  mIsNoted = true;
  TakeNote();
  // It has come back with the pixels of another scale.
  if (!FillsScreen() && mMadeAt != Scale()) return Resize(mNormal.Get(), Scale());
  Remember();
}

void VelmoraWindow::Remember() {
  TakeNote();
  mVelmora.ChangeSettings([this](Settings& settings) {
    const auto [width, height] = mNormal.Get();
    if (!settings.fullScreen) settings.maximized = IsMaximized();
    settings.width = static_cast<float>(width);
    settings.height = static_cast<float>(height) - Settings::kBottomArea;
    settings.scale = Scale();
  });
}

// As far as the screen has room. At the scale where it was chosen, it is as it was; others come out even. A
// maximized window keeps its size, and takes this one when it is restored.
void VelmoraWindow::Resize(const Size& wanted, float scale) {
  if (IsFullScreen()) {
    mVelmora.ChangeSettings(
        [this](Settings& settings) { settings.fullScreen = mGraphics.Window().SetFullScreen(false); });
  }
  mNormal.Want(wanted);
  const bool isMaximized = IsMaximized();
  const auto [roomWidth, roomHeight] = mGraphics.Window().RoomOnScreen();
  const auto fit = [&](int room, int units) {
    const int most = static_cast<int>(static_cast<float>(room) / (scale * mGraphics.ScreenScale()));
    const int size = room > 0 ? std::min(units, most) : units;
    return scale == mChosenAt ? size : blocks::EvenSizeBelow(size, scale);
  };
  mGraphics.Resize(fit(roomWidth, wanted.width), fit(roomHeight, wanted.height), scale);
  if (!isMaximized) {
    mNormal.Made(Pixels());
    mMadeAt = Scale();
  }
  Remember();
}

void VelmoraWindow::SetScale(float scale) {
  TakeNote();
  Resize(mNormal.Get(), scale);
}

float VelmoraWindow::FirstScale() const {
  const auto [width, height] = mGraphics.Window().RoomOnScreen();
  return width > 0 ? blocks::FirstScale(width, height, mGraphics.Window().DesktopFactor()) : 1;
}

void VelmoraWindow::SetFirstSize() {
  mChosenAt = FirstScale();
  Resize({blocks::kFirstWidth, blocks::kFirstHeight}, mChosenAt);
}

void VelmoraWindow::SetSize(int width, int height) {
  if (IsMaximized()) return;
  mChosenAt = Scale();
  Resize({blocks::EvenSizeNear(width, mChosenAt), blocks::EvenSizeNear(height, mChosenAt)}, mChosenAt);
}

// --- Full screen

bool VelmoraWindow::IsFullScreen() const {
  return mVelmora.mSettings.fullScreen;
}

void VelmoraWindow::ToggleFullScreen() {
  if (IsFullScreen()) return Resize(mNormal.Get(), Scale());
  Remember();
  mVelmora.ChangeSettings(
      [this](Settings& settings) { settings.fullScreen = mGraphics.Window().SetFullScreen(true); });
}

void VelmoraWindow::OnOpened() {
  const Settings& last = mVelmora.mSettings;
  mNormal.Want({static_cast<int>(last.width), WithPiano(last.height)});
  if (!last.fullScreen) mMadeAt = Scale();
  mNormal.Made(Pixels());
  mChosenAt = Scale();
  if (last.maximized) mGraphics.Window().Maximize();
  if (last.fullScreen) {
    mVelmora.ChangeSettings(
        [this](Settings& settings) { settings.fullScreen = mGraphics.Window().SetFullScreen(true); });
  }
  Remember();  // the size of a first start, even if the session breaks off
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
