#include "editor/velmora/velmora_window.h"

#include <algorithm>
#include <cmath>

#include "blocks/window/even_size.h"
#include "blocks/window/first_scale.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"

namespace editor {

namespace {

// A maximized window wants more than any screen has. Settings call that its size, and keep the one to return
// to as for full screen.
constexpr float kWholeScreen = 20000;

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
  if (!FillsScreen() && mNormal.Follow({mGraphics.Width(), mGraphics.Height()}, Pixels()))
    mChosenAt = mMadeAt = Scale();
}

// Size and state come one after the other, in an order that is the desktop's: they count when both rest.
void VelmoraWindow::Follow() {
  const Shape now{Pixels(), FillsScreen()};
  if (now != mSeen) {
    if (now.pixels != mSeen.pixels) mRest = kRest;
    mSeen = now;
    mSeenSince = mGraphics.Now();
    mIsNoted = false;
  }
  if (mIsNoted || mGraphics.Now() - mSeenSince < mRest) return;
  mIsNoted = true;
  mRest = kRest;
  TakeNote();
  // It has come back with the pixels of another scale.
  if (!FillsScreen() && mMadeAt != Scale()) return Resize(mNormal.Get(), Scale());
  Remember();
}

void VelmoraWindow::Remember() {
  TakeNote();
  mVelmora.ChangeSettings([this](Settings& settings) {
    const auto [width, height] = mNormal.Get();
    const bool isMaximized = settings.fullScreen ? settings.width >= kWholeScreen : IsMaximized();
    settings.prevWidth = static_cast<float>(width);
    settings.prevHeight = static_cast<float>(height) - Settings::kBottomArea;
    settings.prevScale = settings.scale = Scale();
    settings.width = isMaximized ? kWholeScreen : settings.prevWidth;
    settings.height = isMaximized ? kWholeScreen : settings.prevHeight;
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
  const bool wasMaximized = last.width >= kWholeScreen;
  if (wasMaximized || last.fullScreen) {
    mNormal.Want({static_cast<int>(last.prevWidth), WithPiano(last.prevHeight)});
  } else {
    mNormal.Want({static_cast<int>(last.width), WithPiano(last.height)});
    mMadeAt = Scale();
  }
  mNormal.Made(Pixels());
  mChosenAt = Scale();
  if (wasMaximized) {
    const auto [width, height] = mGraphics.Window().RoomOnScreen();
    mGraphics.Window().Resize(2 * width, 2 * height);
    mRest = 3;  // or until the desktop answers with another size
    mSeen = {Pixels(), true};
  }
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
