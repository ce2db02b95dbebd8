/*
 * Sends one white column among black ones through the scrolling picture and checks, frame by
 * frame, that it keeps its width and full brightness and never moves back to the right.
 */
#include "editor/spectrum/spectrum_picture.h"

#include <gtest/gtest.h>

#include "framework/graphics/headless_window.h"

namespace editor {
namespace {

struct Shown final : IControl {
  Shown() : IControl({0, 0, 700, 100}) {}
  void Draw(IGraphics& g) override { picture.Draw(g, 0, 0); }
  SpectrumPicture picture;
};

// Whether a column is wider or narrower than a pixel.
TEST(SpectrumPicture, AClickKeepsItsBrightnessAllTheWay) {
  for (const int columns : {512, 1024, 2048}) {
    const auto g = HeadlessWindow::MakeGraphics(nullptr, {700, 100, 1, "resources"});
    ASSERT_TRUE(g->OpenWindow(nullptr));
    Shown& shown = *g->AttachControl(new Shown);
    shown.picture.SetSize(700, 100, columns);
    const WaterfallColumns quiet{.rows = 64, .colours = std::vector<uint32_t>(64)};
    const WaterfallColumns click{.rows = 64, .colours = std::vector<uint32_t>(64, 0xFFFFFFFF)};
    int width = 0, last = 700;
    for (int i = 0; i < columns - 4; ++i) {
      shown.picture.Add(i == 3 ? click : quiet);
      // The click goes in as column 3, and looking starts at 6, when it is surely inside.
      if (i < 6) continue;
      shown.SetDirty(false);
      HeadlessWindow::Of(*g).Advance(1. / 60);
      int white = 0, first = 700;
      for (int x = 0; x < 700; ++x) {
        const uint32_t colour = g->Picture().Row(50)[x] & 0xFFFFFF;
        ASSERT_TRUE(colour == 0 || colour == 0xFFFFFF) << "nothing in between";
        if (colour != 0) ++white, first = std::min(first, x);
      }
      // The first width seen is the measure for all later frames.
      if (width == 0) width = white;
      ASSERT_EQ(white, width) << "after " << i << " of " << columns;
      ASSERT_LE(first, last);
      last = first;
    }
    EXPECT_LE(width, 2);
    // The click ends up seven columns from the left edge. With 512 columns on 700 pixels that is
    // about 9.6 pixels, the widest case.
    EXPECT_LT(last, 12) << "it has crossed all of it";
  }
}

}  // namespace
}  // namespace editor
