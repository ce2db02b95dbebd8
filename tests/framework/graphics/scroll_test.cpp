/*
 * Checks that scrolling by moving pixels already drawn gives the same picture as drawing
 * everything anew, and that it saves drawing. A plugin with a window in memory fills a scroll pane
 * with two rows of blobs, framed by fixed bars and crossed by a text that does not move. ScrollTo
 * tells the pane its new position and then moves the blobs to match; the next RunFrame brings the
 * picture up to date. The tests compare such pictures pixel by pixel or count how often the blobs
 * were drawn.
 */
#include <gtest/gtest.h>

#include "framework/graphics/controls/simple_controls.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/scroll_pane.h"
#include "framework/plugin/plugin.h"

namespace iplug::igraphics {
namespace {

// Draws beyond its box, as knobs with rings do.
class Blob : public IControl {
 public:
  using IControl::IControl;
  void Draw(IGraphics& g) override {
    ++drawn;
    g.FillRect(color, mRECT);
    // For a box 30 wide the radius is 24, so the circle reaches 9 beyond each side. Redrawing the
    // bare box would leave traces of it.
    g.FillCircle(color.WithAlpha(90), mRECT.MidX(), mRECT.MidY(), mRECT.W() * 0.8f);
    g.DrawText({12}, "gliding", mRECT);
  }
  IColor color = COLOR_RED;
  int drawn = 0;
};

class ScrolledPlugin : public Plugin {
 public:
  explicit ScrolledPlugin(float scale) : Plugin(InstanceInfo{}, Config{}) {
    mMakeGraphicsFunc = [this, scale] {
      return HeadlessWindow::MakeGraphics(this, {600, 400, scale, "resources"});
    };
    mLayoutFunc = [this](IGraphics* g) {
      // A layout may run again on a window that has its controls; attaching them twice would
      // double the blobs.
      if (g->NControls() > 0) return;
      g->AttachControl(new IPanelControl(g->GetBounds(), {255, 20, 25, 35}));
      pane.SetArea({0, 50, 600, 350});
      for (int i = 0; i < 60; ++i) {
        const float x = 37 * static_cast<float>(i % 30), y = 60 + 130 * static_cast<float>(i / 30);
        blobs.push_back(g->AttachControl(new Blob(IRECT::Sized(x, y, 30, 90))));
        blobs.back()->SetScrollPane(&pane);
        places.push_back(blobs.back()->GetRECT());
      }
      IControl* closed = g->AttachControl(new Blob({0, 50, 30, 90}));  // of a card with a pane of its own
      closed->SetScrollPane(&other);
      closed->Hide(true);
      // The bars are attached after the blobs and so cover what sticks out of the pane above and
      // below.
      g->AttachControl(new IPanelControl({0, 0, 600, 50}, {255, 90, 40, 60}));
      g->AttachControl(new IPanelControl({0, 350, 600, 400}, {255, 40, 90, 60}));
      // Lies over the pane without belonging to it, so its pixels must not travel along with the
      // scrolled ones.
      g->AttachControl(new ITextControl({200, 180, 320, 200}, "stands still"));
    };
    OpenWindow(nullptr);
  }
  // Closes the window while the panes are still alive, since the controls hold pointers to them
  // and members go before the base class does.
  ~ScrolledPlugin() override { CloseWindow(); }

  // Takes pixels, while the boxes are in layout units: 3 pixels at a scale of 1.5 are 2 units. The
  // boxes are always derived from their first places, so rounding cannot add up over many steps.
  void ScrollTo(int x, int y) {
    const float scale = Graphics()->DrawScale();
    pane.ScrollTo(x, y);
    for (size_t i = 0; i < blobs.size(); ++i) {
      const IRECT place = places[i].Moved(-static_cast<float>(x) / scale, -static_cast<float>(y) / scale);
      blobs[i]->SetRECT(place);
      const bool near = place.Intersects(pane.Area().Grown(50));
      // Acts only on a change: near and hidden means show, far and shown means hide. The margin of
      // 50 is wider than the 9 a circle sticks out, so no visible part vanishes.
      if (near == blobs[i]->IsHidden()) blobs[i]->Hide(!near);
    }
  }
  int Drawings() const {
    int sum = 0;
    for (const Blob* blob : blobs) sum += blob->drawn;
    return sum;
  }

  ScrollPane pane, other;
  std::vector<Blob*> blobs;
  std::vector<IRECT> places;
};

// Returns the largest difference in any of the four 8-bit channels of any pixel. The second
// surface must be at least as large as the first.
int Difference(const Surface& a, const Surface& b) {
  int most = 0;
  for (int y = 0; y < a.Height(); ++y) {
    for (int x = 0; x < a.Width(); ++x) {
      for (int shift = 0; shift < 32; shift += 8) {
        const int p = static_cast<int>(a.At(x, y) >> shift & 255),
                  q = static_cast<int>(b.At(x, y) >> shift & 255);
        most = std::max(most, std::abs(p - q));
      }
    }
  }
  return most;
}

TEST(ScrollPane, AScrolledPictureIsTheOneThatWouldBeDrawnAnew) {
  for (const float scale : {1.f, 0.85f, 1.5f}) {
    ScrolledPlugin plugin(scale);
    IGraphics& g = *plugin.Graphics();
    // A fixed seed makes each run repeat the same steps, so a failing step can be found again.
    uint32_t random = 7;
    const auto next = [&random](int below) {
      random = random * 1664525u + 1013904223u;
      // Drops the low bits, which repeat after short periods in such a generator. The result lies
      // between 0 and below - 1.
      return static_cast<int>((random >> 8) % static_cast<uint32_t>(below));
    };
    Surface drawn(g.Picture().Width(), g.Picture().Height());
    for (int step = 0; step < 40; ++step) {
      plugin.ScrollTo(next(500), next(120));
      Blob& changed = *plugin.blobs[static_cast<size_t>(next(60))];
      changed.color = {255, next(255), next(255), 100};
      changed.SetDirty(false);
      g.RunFrame();
      // The copy is needed because the forced frame draws into the same picture. A difference of 1
      // is allowed for rounding.
      drawn.Copy(g.Picture(), drawn.Bounds());
      g.ForceRedrawFrames(1);
      g.RunFrame();
      ASSERT_LE(Difference(drawn, g.Picture()), 1) << "scale " << scale << " step " << step;
    }
  }
}

TEST(ScrollPane, OnlyWhatComesIntoViewIsDrawn) {
  ScrolledPlugin plugin(1);
  const int before = plugin.Drawings();
  plugin.ScrollTo(3, 0);
  plugin.Graphics()->RunFrame();
  // About 34 blobs are in view, 17 columns in two rows, so staying below 12 shows that most were
  // moved and not drawn.
  EXPECT_LT(plugin.Drawings() - before, 12);
}

}  // namespace
}  // namespace iplug::igraphics
