/*
 * A thousand random acts press, pull, hide knobs, clear links and press Escape among twelve knobs,
 * five sources and two link overlays. In about a quarter of them the gesture is interrupted before
 * the release, and then no source may be in hand and the cursor must be visible. The last check
 * makes sure that links were really edited along the way, as a run without them would prove
 * little.
 */
#include <gtest/gtest.h>

#include <random>

#include "controls/knob.h"
#include "controls/link_host.h"
#include "controls/links/mod_intensity_overlay.h"
#include "controls/links/modulation_overlay.h"
#include "controls/links/source_controls.h"

namespace controls {
namespace {

// Whatever is pressed, pulled and interrupted, nothing stays in the hand.
TEST(RandomLinks, AnInterruptionEndsEveryGesture) {
  LinkHost host;
  std::vector<IControl*> knobs;
  for (int i = 0; i < 12; ++i) {
    const float x = 110 * static_cast<float>(i % 6), y = 150 + 120 * static_cast<float>(i / 6);
    // Two rows of six, with parameters 0 to 5 and 10 to 15: i = 7 is parameter 11 at (110, 270).
    knobs.push_back(
        new ModulatableKnob(host, IRECT::Sized(x, y, 104, 104), i / 6 * 10 + i % 6, "", COLOR_RED));
  }
  auto* depths = new ModIntensityOverlay(host);
  auto* lines = new ModulationOverlayControl(host);
  host.Open(new MacroLinkButton(host, IRECT::Sized(650, 10, 20, 20), 2));
  IGraphics& g = *host.Graphics();
  const LinkSource sources[] = {LinkSource::Macro(0), LinkSource::Macro(1), LinkSource::Lfo(0, 1),
                                kAnyOutput};
  for (int i = 0; i < 4; ++i) {
    const IRECT box = IRECT::Sized(10 + 110 * static_cast<float>(i), 10, 100, 20);
    g.AttachControl(new PerformanceSourceControl(host, box, "Source", sources[i]));
  }
  for (IControl* knob : knobs) g.AttachControl(knob);
  for (Control* layer : {static_cast<Control*>(depths), static_cast<Control*>(lines)}) {
    g.AttachControl(layer);
    layer->Place({0, 0, 800, 600});
  }
  // The fixed seed makes a run repeat the same acts, so a failure can be found again.
  std::mt19937 random(5);
  const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  const auto move = [&] {
    host.Window().MoveTo(static_cast<float>(below(700)), static_cast<float>(below(400)));
  };
  for (int act = 0; act < 1000; ++act) {
    if (below(3) == 0) {
      // About a third of the acts start at y = 20, in the row of sources, which a free move would
      // seldom hit.
      host.Window().MoveTo(static_cast<float>(20 + below(400)), 20);
    } else {
      move();
    }
    host.Window().Advance(0.05 * below(8));
    const IMouseMod mod{.L = true, .S = below(5) == 0, .A = below(5) == 0};
    float x, y;
    g.GetMouseLocation(x, y);
    host.Window().Press(x, y, mod);
    for (int i = below(4); i > 0; --i) move();
    if (below(6) == 0) knobs[static_cast<size_t>(below(12))]->Hide(below(2));
    if (below(6) == 0) host.model.Replace({});
    const bool isInterrupted = below(4) == 0;
    if (isInterrupted) {
      // The mouse button is still down during these calls, and the release below comes after the
      // gesture has ended.
      host.link.Cancel();
      depths->FinishEdits();
      g.FinishEdits();
      EXPECT_FALSE(host.link.InHand());
      EXPECT_FALSE(host.Window().cursorHidden);
    }
    host.Window().Release(mod);
    if (below(5) == 0) host.Window().Key(kVK_ESCAPE);
  }
  EXPECT_GT(host.edits, 5);
}

}  // namespace
}  // namespace controls
