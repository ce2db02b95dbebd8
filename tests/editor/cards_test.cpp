/*
 * Opens the about card from the logo and closes it with Escape, checking that letter keys play
 * only while it is closed.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"

namespace editor {
namespace {

TEST(Cards, TheLogoOpensTheAboutCardAndEscapeClosesIt) {
  OpenVelmora open;
  auto& g = open.Graphics();
  // Whichever control is topmost at this point tells whether a card covers the canvas.
  const auto onTop = [&] { return g.GetMouseControl(870, 600, false); };
  const iplug::igraphics::IControl* canvas = onTop();
  const iplug::igraphics::IRECT logo = g.GetControlWithTag(Tag::kLogo)->GetRECT();
  open.Window().Click(logo.MidX(), logo.MidY());
  EXPECT_NE(onTop(), canvas);
  EXPECT_FALSE(open.Window().Key('A')) << "letters play nothing while it is open";
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_EQ(onTop(), canvas);
  EXPECT_TRUE(open.Window().Key('A'));
}

}  // namespace
}  // namespace editor
