/*
 * Opens an editor through OpenVelmora, drives it by mouse, keys, menus and dialogs, and reads back
 * sizes, values and settings. The fixture builds a new window for each of its tests, so none
 * depends on what another left. Where something takes time, a test moves it on with IdleTick() or
 * Advance() before it looks. The last test needs no window and checks the rounding that also shows
 * in the sizes expected above it.
 */
#include <gtest/gtest.h>

#include "blocks/window/even_size.h"
#include "editor/layout/window_places.h"
#include "editor/open_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using iplug::igraphics::IControl;

// The window's life beside its panels: what it is told, asked, and what is left when it closes.
struct LifeTest : ::testing::Test {
  std::filesystem::path Data() const { return getenv("VELMORA_DATA_ROOT"); }
  // Gives the first control that shows this parameter and isn't hidden. The exception ends a test
  // that asks for a missing knob, so callers can use the reference unchecked.
  IControl& KnobOf(int param) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      IControl* control = open.Graphics().GetControl(i);
      if (control->GetParamIdx() == param && !control->IsHidden()) return *control;
    }
    throw std::runtime_error("no such knob");
  }
  OpenVelmora open;
};

TEST_F(LifeTest, MessagesWaitForEachOther) {
  open.velmora.Tell("First", "one");
  open.velmora.Tell("Second", "two");
  // One idle tick opens one dialog. The second message may come only after the first is answered,
  // and after two rounds none is left.
  for (int i = 0; i < 2; ++i) {
    open.velmora.IdleTick();
    ASSERT_TRUE(open.Graphics().IsDialogOpen());
    EXPECT_TRUE(open.Graphics().AnswerDialog("OK"));
  }
  EXPECT_FALSE(open.Graphics().IsDialogOpen());
}

TEST_F(LifeTest, AnExportAsksWhereToAndWritesThere) {
  const auto target = Data() / "sent.fxp";
  ASSERT_TRUE(open.velmora.Presets().SavePreset("Sound"));
  ASSERT_TRUE(open.velmora.ExportPresetFilePath(open.velmora.Presets().GetCurrentPresetPath()));
  ASSERT_TRUE(open.Graphics().IsDialogOpen());
  EXPECT_FALSE(std::filesystem::exists(target));
  EXPECT_TRUE(open.Graphics().AnswerDialog(target));
  EXPECT_TRUE(open.velmora.Presets().GetTransfers().Finish().isDone);
  EXPECT_TRUE(std::filesystem::exists(target));
}

// The undo arrives while the button is still down. A move after it must not write the value again,
// which would also cost the redo checked at the end.
TEST_F(LifeTest, UndoTakesBackTheDragThatGoesOn) {
  const int cutoff = BlockParamIndex(0, BlockParam::kCutoff);
  const double before = open.Value(cutoff);
  const auto box = KnobOf(cutoff).GetRECT();
  open.Window().Press(box.MidX(), box.T + 49);
  open.Window().MoveTo(box.MidX(), box.T + 90);
  ASSERT_NE(open.Value(cutoff), before);
  open.Graphics().OnKeyDown({'Z', "z", false, true, false});
  EXPECT_EQ(open.Value(cutoff), before);
  open.Window().MoveTo(box.MidX(), box.T + 150);  // the hand hasn't noticed yet
  open.Window().Release();
  EXPECT_EQ(open.Value(cutoff), before);
  EXPECT_TRUE(open.velmora.CanRedo());
}

// --- Size

TEST_F(LifeTest, TheCornerResizesTheWindowWhenItIsLetGo) {
  open.Window().screen = {2560, 1440};
  // Grabs the point 5 inside the lower right corner. g is a reference, so the positions follow the
  // size the window has now. With a dX of 0 nothing moves, whatever dY says.
  const auto drag = [&](float dX, float dY) {
    const auto& g = open.Graphics();
    open.Window().MoveTo(static_cast<float>(g.Width()) - 5, static_cast<float>(g.Height()) - 5);
    open.Window().Press(static_cast<float>(g.Width()) - 5, static_cast<float>(g.Height()) - 5);
    if (dX != 0)
      open.Window().MoveTo(static_cast<float>(g.Width()) - 5 + dX, static_cast<float>(g.Height()) - 5 + dY);
    // Checked with the button still down: window and stored width must agree in mid-drag too.
    EXPECT_EQ(g.Width(), open.velmora.mSettings.width);
    open.Window().Release();
    open.Window().Advance(1);
    return std::pair(g.Width(), g.Height());
  };
  open.velmora.ChangeSettings([](Settings& settings) { settings.width = 1740; });
  EXPECT_EQ(drag(0, 0), std::pair(1740, 1154));  // a click changes nothing
  // 1740 - 139 is 1601, which comes out even as 1602; 1154 + 50 is 1204 and stays.
  EXPECT_EQ(drag(-139, 50), std::pair(1602, 1204));
  // A pull far past the opposite corner stops at the smallest size, 400 by 300.
  EXPECT_EQ(drag(-3000, -3000), std::pair(400, 300));
  EXPECT_EQ(open.velmora.mSettings.width, 400);
  // The stored height isn't the height of the window: 170 is kept for a window 300 high.
  EXPECT_EQ(open.velmora.mSettings.height, 170);
}

TEST_F(LifeTest, ScalesLeadBackToTheSizeThatWasChosen) {
  open.Window().screen = {1920, 1156};
  const auto choose = [&](int item) {
    IControl& button = *open.Graphics().GetControlWithTag(blocks::BlockTag::kScale);
    open.Window().Click(button);
    ASSERT_TRUE(open.Graphics().IsMenuOpen());
    const auto cell =
        open.Graphics().GetPopupMenuControl()->Panels()[0].cells[static_cast<size_t>(item)].rect;
    open.Window().Click(cell.MidX(), cell.MidY());
  };
  const auto size = [&] { return std::pair(open.Graphics().Width(), open.Graphics().Height()); };
  // Positions in the scale menu, counted from 0, not scales.
  constexpr int k100 = 0, k200 = 5, k300 = 6;
  choose(k300);
  EXPECT_EQ(open.Graphics().DrawScale(), 1.5f);
  // The screen sets the limit here: 1920 / 1.5 is 1280, and 768 * 1.5 is 1152, which fits into
  // 1156.
  EXPECT_EQ(size(), std::pair(1280, 768));
  choose(k100);
  EXPECT_EQ(open.Graphics().DrawScale(), 0.5f);
  // At half scale 1154 would give 577 pixels, an odd number, so the height becomes 1152, or 576
  // pixels. The 1154 expected further down shows that this rounding doesn't replace the chosen
  // size.
  EXPECT_EQ(size(), std::pair(1740, 1152));
  EXPECT_EQ(open.velmora.mSettings.scale, 0.5f);
  choose(k300);
  choose(k200);
  EXPECT_EQ(size(), std::pair(1740, 1154));

  // A size of one's own stays, and is what the others lead back to.
  open.Graphics().Resize(1400, 904, 1);
  choose(k200);
  EXPECT_EQ(size(), std::pair(1400, 904));
  choose(k300);
  EXPECT_EQ(size(), std::pair(1280, 768));
  choose(k200);
  EXPECT_EQ(size(), std::pair(1400, 904));
}

TEST_F(LifeTest, FullScreenLeadsBackToTheSizeBefore) {
  open.Window().screen = {2560, 1440};
  open.Window().Key(iplug::kVK_RETURN, {.C = true});
  open.Window().Advance(0.1);
  EXPECT_EQ(open.Graphics().Width(), 2560);
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_EQ(open.Graphics().Width(), 1740);
  EXPECT_EQ(open.Graphics().Height(), 1154);
  EXPECT_FALSE(open.velmora.mSettings.fullScreen);
}

TEST_F(LifeTest, EscapeClosesACardBeforeItLeavesFullScreen) {
  struct Card : IControl {
    using IControl::IControl;
    void Draw(iplug::igraphics::IGraphics&) override {}
    // Returning true uses the key up, so Escape must not reach full screen while the card is
    // there.
    bool OnKeyDown(float, float, const iplug::IKeyPress&) override { return heard = true; }
    bool heard = false;
  };
  open.Window().Key(iplug::kVK_RETURN, {.C = true});
  open.Window().Advance(0.1);
  auto* card = open.Graphics().AttachControl(new Card(open.Graphics().GetBounds()));
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_TRUE(card->heard);
  EXPECT_TRUE(open.velmora.mSettings.fullScreen);
  open.Graphics().RemoveControl(card);
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_FALSE(open.velmora.mSettings.fullScreen);
}

// The second Ctrl+Return leaves full screen again, and a height of 400 must come back unchanged.
TEST_F(LifeTest, FullScreenLeadsBackToALowWindowToo) {
  open.Graphics().Resize(800, 400, 1);
  open.Window().Key(iplug::kVK_RETURN, {.C = true});
  open.Window().Key(iplug::kVK_RETURN, {.C = true});
  EXPECT_EQ(open.Graphics().Width(), 800);
  EXPECT_EQ(open.Graphics().Height(), 400);
}

TEST(EvenSize, PixelsComeOutEven) {
  // A size is right when size * scale is an even whole number. At 0.5 that means multiples of 4,
  // so 1601 goes to 1600. At 1 it lies halfway between 1600 and 1602 and goes up.
  EXPECT_EQ(EvenSizeNear(1601, 0.5f), 1600);
  EXPECT_EQ(EvenSizeNear(1601, 1), 1602);
  const struct {
    float scale;
    int width, height;
  } defaults[] = {
      {0.5f, 1600, 1032}, {0.55f, 1600, 1040}, {0.7f, 1600, 1040}, {0.6f, 1600, 1030}, {1, 1600, 1030}};
  for (const auto& c : defaults) {
    EXPECT_EQ(EvenSizeNear(1600, c.scale), c.width) << c.scale;
    EXPECT_EQ(EvenSizeNear(1030, c.scale), c.height) << c.scale;
  }
  EXPECT_EQ(EvenSizeBelow(1153, 1), 1152);
}

}  // namespace
}  // namespace editor
