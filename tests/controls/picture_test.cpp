/*
 * A control that keeps its picture is moved, hidden, shown, changed and rescaled, while pixels of
 * the window tell what is seen and a counter tells how often Paint ran. Moving and hiding must
 * reuse the picture; a new value must replace it, and a new scale must still show it in the right
 * place.
 */
#include <gtest/gtest.h>

#include "controls/control.h"
#include "controls/test_window.h"

namespace controls {
namespace {

class Dear final : public Control {
 public:
  explicit Dear(Host& host) : Control(host, {100, 100, 200, 150}, 0) { KeepPicture(); }
  void Paint(IGraphics& g, const IRECT& box) override {
    ++painted;
    g.FillRect(GetValue() > 0.5 ? COLOR_RED : COLOR_WHITE, box);
  }
  int painted = 0;
};

TEST(KeptPicture, IsPaintedAnewOnlyWhenSomethingHasChanged) {
  TestHost host;
  auto* dear = new Dear(host);
  host.Open(dear);
  const auto shows = [&](float x, float y) {
    host.Window().Advance(0.1);
    return host.Window().shown.At(static_cast<int>(x), static_cast<int>(y));
  };
  EXPECT_EQ(shows(150, 120), 0xffffffffu);
  const int first = dear->painted;
  dear->PlaceZoomed({300, 300, 400, 350}, 1);  // as the canvas does when it scrolls
  EXPECT_EQ(shows(350, 320), 0xffffffffu);
  dear->Hide(true);
  EXPECT_EQ(shows(350, 320), 0xff000000u);
  dear->Hide(false);
  EXPECT_EQ(shows(350, 320), 0xffffffffu);
  EXPECT_EQ(dear->painted, first);
  host.SendParameterValueFromDelegate(0, 1, true);
  EXPECT_EQ(shows(350, 320), 0xffff0000u);
  host.Graphics()->Resize(800, 600, 1.5f);
  // At scale 1.5 the same point is pixel (525, 480).
  EXPECT_EQ(shows(350 * 1.5f, 320 * 1.5f), 0xffff0000u);
}

}  // namespace
}  // namespace controls
