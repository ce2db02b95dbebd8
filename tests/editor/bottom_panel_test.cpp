/*
 * Checks the layout of the bottom panel by calculation alone, without a window. A WindowState goes
 * through PlaceRows, and the places that come back are compared with given widths or with each
 * other.
 */
#include <gtest/gtest.h>

#include "editor/layout/window_places.h"
#include "editor/services/tags.h"

namespace editor {
namespace {

std::vector<Place> Shown(const WindowState& window) {
  std::vector<Place> places = PlaceRows(BottomPanelTable(), window);
  std::erase_if(places, [](const Place& place) { return !place.shown; });
  return places;
}

Place PlaceOf(int tag, const WindowState& window) {
  const PanelTable table = BottomPanelTable();
  for (size_t i = 0; i < table.rows.size(); ++i) {
    // Relies on PlaceRows giving one place for each row, in the same order, hidden ones included.
    if (table.rows[i].tag == tag) return PlaceRows(table, window)[i];
  }
  throw std::runtime_error("no such control");
}

TEST(BottomPanel, ShowsAsManySourcesAsThereIsRoomFor) {
  // The widths lie on both sides of each limit: the matrix needs 1545 and the last source 1534.
  // Without the matrix the button for more links takes over.
  const struct {
    float width;
    bool last, matrix;
  } kCases[] = {{1545, true, true}, {1544, true, false}, {1534, true, false}, {1533, false, false}};
  for (const auto& [width, last, matrix] : kCases) {
    EXPECT_EQ(PlaceOf(Tag::kAnyOutputLink, {.width = width}).shown, last) << width;
    EXPECT_EQ(PlaceOf(Tag::kLinkMatrix, {.width = width}).shown, matrix) << width;
    EXPECT_EQ(PlaceOf(Tag::kMoreLinks, {.width = width}).shown, !matrix) << width;
  }
  const IRECT more = PlaceOf(Tag::kMoreLinks, {.width = 1200}).box;
  EXPECT_EQ(more.L, 527);
  EXPECT_EQ(more.R, 602);
}

// Whatever the window's size, everything lies inside, and nothing on something else.
TEST(BottomPanel, NothingOverlaps) {
  for (const bool collapsed : {false, true}) {
    for (float width = 400; width < 2600; width += 7) {
      const WindowState window{.width = width, .bottomCollapsed = collapsed};
      const std::vector<Place> places = Shown(window);
      // The first shown place is the ground of the panel, so the loop starts at 1. The corner, 22
      // by 22, has to stay free.
      const IRECT ground = places[0].box, corner{width - 22, 1154 - 22, width, 1154};
      for (size_t i = 1; i < places.size(); ++i) {
        // Taking off a hundredth lets neighbours share an edge and absorbs rounding.
        const IRECT box = places[i].box.Inset(0.01f);
        EXPECT_TRUE(ground.Contains(box)) << width << " " << i;
        EXPECT_FALSE(box.Intersects(corner)) << width << " " << i;
        for (size_t j = 1; j < i; ++j)
          EXPECT_FALSE(box.Intersects(places[j].box.Inset(0.01f))) << width << " " << i << " " << j;
      }
    }
  }
}

}  // namespace
}  // namespace editor
