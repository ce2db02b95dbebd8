#include <gtest/gtest.h>

#include "editor/canvas/scroll_control.h"
#include "editor/layout/tables.h"
#include "editor/open_window.h"

namespace editor {
namespace {

struct CanvasTest : ::testing::Test {
  PluginScrollControl& Canvas() {
    return *static_cast<PluginScrollControl*>(open.Graphics().GetControlWithTag(PluginScrollControl::kTag));
  }
  iplug::igraphics::IControl& KnobOf(int param) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      if (open.Graphics().GetControl(i)->GetParamIdx() == param) return *open.Graphics().GetControl(i);
    }
    throw std::runtime_error("no knob");
  }
  OpenVelmora open;
};

TEST_F(CanvasTest, TheTabOfABlockBringsIt) {
  const IRECT strip = Canvas().View().BlockStrip();
  open.Window().Click(strip.L + strip.W() * 5.5f / 8, strip.MidY());
  open.Window().Advance(1);
  const IControl& knob = KnobOf(BlockParamIndex(5, BlockParam::kTune));
  EXPECT_FALSE(knob.IsHidden());
  EXPECT_TRUE(Canvas().View().area.Contains(knob.GetRECT()));
}

TEST_F(CanvasTest, ATitleZoomsItsSectionAndTheCloseBoxLeadsBack) {
  const int cut = BlockParamIndex(0, BlockParam::kCutoff);
  const IRECT before = KnobOf(cut).GetRECT();
  open.Window().Click(45, 692);
  EXPECT_EQ(Canvas().View().group, 1);
  EXPECT_NEAR(KnobOf(cut).GetRECT().W(), before.W() * Canvas().View().Zoom(), 0.01f);
  EXPECT_TRUE(KnobOf(BlockParamIndex(0, BlockParam::kTune)).IsHidden());
  open.Window().Click(16 + 20, 130 + 20);
  EXPECT_EQ(KnobOf(cut).GetRECT(), before);
}

}  // namespace
}  // namespace editor
