#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "editor/open_window.h"

namespace editor {
namespace {

using iplug::igraphics::IControl;
using iplug::igraphics::IGraphics;
using iplug::igraphics::Surface;

int DifferentPixels(const Surface& a, const Surface& b) {
  if (a.Width() != b.Width() || a.Height() != b.Height()) return -1;
  int different = 0;
  for (int y = 0; y < a.Height(); ++y) {
    for (int x = 0; x < a.Width(); ++x) different += a.At(x, y) != b.At(x, y);
  }
  return different;
}

TEST(LastingWindow, LooksLikeAFreshOneAfterManySizesScalesAndPanels) {
  std::mt19937 random(7);
  const auto pick = [&random](int from, int to) {
    return from + static_cast<int>(random() % static_cast<unsigned>(to - from + 1));
  };
  OpenVelmora worn;
  const int controls = worn.Graphics().NControls();
  for (int round = 0; round < 5; ++round) {
    IGraphics::Setup setup;
    for (int change = 0; change < 40; ++change) {
      setup = {pick(400, 2000), pick(300, 1300), static_cast<float>(pick(50, 150)) / 100, "resources"};
      worn.velmora.mSettings.hideTopPanel = pick(0, 2);
      worn.velmora.mSettings.hideBottomPanel = pick(0, 1);
      worn.Graphics().Resize(setup.width, setup.height, setup.scale);
      if (change % 8 == 0) worn.Window().Advance(1.0 / 60);
    }
    worn.Window().Advance(1);
    OpenVelmora fresh(setup, [&worn](Velmora& velmora) {
      velmora.mSettings.hideTopPanel = worn.velmora.mSettings.hideTopPanel;
      velmora.mSettings.hideBottomPanel = worn.velmora.mSettings.hideBottomPanel;
    });
    fresh.Window().Advance(1);
    EXPECT_EQ(DifferentPixels(worn.Graphics().Picture(), fresh.Graphics().Picture()), 0)
        << setup.width << " x " << setup.height << " at " << setup.scale << ", top panel "
        << worn.velmora.mSettings.hideTopPanel << ", bottom hidden "
        << worn.velmora.mSettings.hideBottomPanel;
    EXPECT_EQ(worn.Graphics().NControls(), controls);
  }
}

TEST(LastingWindow, RedrawsNothingWhileNothingHappens) {
  OpenVelmora open;
  open.Window().Advance(2);
  const int frames = open.Window().framesShown;
  for (int i = 0; i < 50; ++i) {
    open.velmora.IdleTick();
    open.Window().Advance(0.02);
  }
  EXPECT_EQ(open.Window().framesShown, frames);
}

// The loudest sample of the next buffers.
double Loudness(Velmora& velmora, int buffers) {
  std::vector<double> silence(512), left(512), right(512);
  double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
  double peak = 0;
  for (int i = 0; i < buffers; ++i) {
    velmora.AppProcess(in, out, 512);
    for (const double x : left) peak = std::max(peak, std::fabs(x));
  }
  return peak;
}

TEST(LastingWindow, ClosesInTheMiddleOfAnythingAndNoNoteHangs) {
  OpenVelmora open({800, 600, 0.5f, "resources"});
  open.velmora.OnReset();
  IControl* control = nullptr;
  const std::function<void(IGraphics&)> actions[] = {
      [&](IGraphics&) { open.Window().Click(*control); },  // its menu
      [](IGraphics& g) { g.ShowMessageBox("Really?", "Question", iplug::igraphics::kMB_YESNO); },
      [](IGraphics& g) { g.PromptForFile("", "/", iplug::igraphics::EFileAction::Open, "", nullptr); },
      [&](IGraphics& g) { g.CreateTextEntry(*control, {14}, control->GetRECT(), "half a na"); },
      [](IGraphics& g) { g.OnKeyDown({'A'}); },
      [&](IGraphics& g) { open.Window().Press(400, static_cast<float>(g.Height()) - 20); }};  // a piano key
  int sounds = 0;
  for (int i = 0; i < 50; ++i) {
    control = open.Graphics().GetControlWithTag(9998);
    ASSERT_TRUE(control);
    actions[static_cast<size_t>(i) % std::size(actions)](open.Graphics());
    sounds += Loudness(open.velmora, 2) > 0.01;
    open.velmora.CloseWindow();
    open.velmora.IdleTick();
    ASSERT_TRUE(open.velmora.OpenWindow(nullptr));
  }
  EXPECT_GE(sounds, 16);
  Loudness(open.velmora, 200);
  EXPECT_LT(Loudness(open.velmora, 10), 1e-4);
}

// Nothing is there: no presets, samples or devices, not even letters.
TEST(LastingWindow, OpensWithEmptyFoldersAndEveryControlCanBeTouched) {
  OpenVelmora open({1740, 1154, 0.5f, "/nowhere"});
  open.Window().Advance(0.1);
  int menus = 0;
  for (int i = 0; i < open.Graphics().NControls(); ++i) {
    const IControl& control = *open.Graphics().GetControl(i);
    if (control.IsHidden() || control.IsDisabled() || control.GetIgnoreMouse()) continue;
    open.Window().Click(control);
    open.Window().Advance(1.0 / 60);
    menus += open.Graphics().IsMenuOpen();
    for (int tries = 0; tries < 3; ++tries) open.Window().Key(iplug::kVK_ESCAPE);
    ASSERT_FALSE(open.Graphics().IsMenuOpen() || open.Graphics().IsDialogOpen()) << i;
  }
  EXPECT_GE(menus, 1);
}

}  // namespace
}  // namespace editor
