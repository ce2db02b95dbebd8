#include <gtest/gtest.h>

#include <map>

#include "blocks/window/corner.h"
#include "blocks/window/scale_menu.h"
#include "editor/open_window.h"
#include "instrument/core/settings.h"

namespace editor {
namespace {

using iplug::igraphics::IControl;

// On the screen of a small laptop.
class WindowSizeTest : public ::testing::Test {
 protected:
  WindowSizeTest() { open.Window().screen = {1366, 740}; }
  void ChooseScale(const std::string& text) {
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::ScaleMenuButton::kTag));
    open.Window().Advance(0.05);
    open.Choose(text);
    if (open.Window().isMaximized) BecomeAsLargeAs(kMaximized);  // it refuses any other size
    open.Window().Advance(0.05);
  }
  using Pixels = std::pair<int, int>;
  static constexpr Pixels kMaximized{1366, 749};
  void BecomeAsLargeAs(const Pixels& size) {  // as the desktop wants it
    open.Graphics().OnWindowResized(size.first, size.second);
    open.Window().Advance(0.5);
  }
  // Between size and state, whichever comes first, the window lives on for a few frames.
  void Maximize() {
    open.Graphics().OnWindowResized(kMaximized.first, kMaximized.second);
    open.Window().Advance(0.05);
    open.Window().isMaximized = true;
    open.Window().Advance(0.5);
  }
  void Restore(const Pixels& before) {
    open.Window().isMaximized = false;
    open.Window().Advance(0.05);
    BecomeAsLargeAs(before);
  }
  Pixels Size() { return {open.Graphics().Picture().Width(), open.Graphics().Picture().Height()}; }

  OpenVelmora open{{1740, 960, 0.75f, "resources"}};
};

TEST_F(WindowSizeTest, ADoubleClickOnTheCornerLeavesAllOfItOnTheScreen) {
  IControl& corner = *open.Graphics().GetControlWithTag(blocks::CustomCornerResizer::kTag);
  const float x = corner.GetRECT().R - 3, y = corner.GetRECT().B - 3;
  for (int i = 0; i < 2; ++i) open.Window().Click(x, y);
  EXPECT_EQ(open.Graphics().Width(), 1600);
  EXPECT_LE(Size().second, 740);
  EXPECT_GT(Size().second, 700);
}

// A desktop gives a window its old pixels back, whatever its scale has become.
TEST_F(WindowSizeTest, AScaleHasOneSizeHoweverAHandGetsThere) {
  const std::vector<std::string> scales{"100%", "150%", "200%", "300%"};
  // The second is smaller than the least size of larger scales.
  for (const Pixels& chosen : {Pixels(1305, 720), Pixels(525, 525)}) {
    ChooseScale("150%");
    BecomeAsLargeAs(chosen);
    std::map<std::string, Pixels> sizes;
    for (const std::string& scale : scales) {
      ChooseScale(scale);
      sizes[scale] = Size();
    }
    for (const std::string& from : scales) {
      for (const std::string& to : scales) {
        ChooseScale(from);
        Maximize();
        ChooseScale(to);
        EXPECT_EQ(Size(), kMaximized);
        Restore(sizes[from]);
        EXPECT_EQ(Size(), sizes[to]) << from << " to " << to;
      }
    }
  }
}

TEST_F(WindowSizeTest, AHandOnTheFrameChoosesASizeForAllScales) {
  BecomeAsLargeAs({901, 603});
  ChooseScale("300%");
  ChooseScale("150%");
  EXPECT_EQ(Size(), Pixels(901, 603));
  open.Window().Key(iplug::kVK_RETURN, {.C = true});
  open.Window().Advance(0.5);
  open.Window().Key(iplug::kVK_ESCAPE);
  open.Window().Advance(0.5);
  EXPECT_EQ(Size(), Pixels(901, 603));
}

// The program may be killed at any moment: what counts is what has been saved by then.
TEST_F(WindowSizeTest, TheNextStartKnowsTheSizeBehindAMaximizedWindow) {
  BecomeAsLargeAs({900, 600});
  Maximize();
  ChooseScale("100%");
  const Settings& left = open.velmora.mSettings;
  EXPECT_TRUE(left.maximized);

  OpenVelmora next{{1200, 800, 0.5f, "resources"}, [&left](Velmora& velmora) {
                     velmora.ChangeSettings([&left](Settings& settings) {
                       settings.width = left.width;
                       settings.height = left.height;
                       settings.scale = left.scale;
                       settings.maximized = left.maximized;
                     });
                   }};
  EXPECT_TRUE(next.Window().isMaximized);
  next.Graphics().OnWindowResized(kMaximized.first, kMaximized.second);
  next.Window().Advance(0.5);
  const Settings& now = next.velmora.mSettings;
  EXPECT_TRUE(now.maximized);
  EXPECT_EQ(now.width, 1200);
  EXPECT_EQ(now.height + Settings::kBottomArea, 800);
}

}  // namespace
}  // namespace editor
