/*
 * Follows one long session on a block's column with a single key held: an LFO gets a drawn wave
 * and is linked to the volume, then the arpeggiator is switched on and edited. After each part the
 * sound or the values are checked, and at the end everything is undone and redone. The parts build
 * on one another, so their order matters, and an added edit changes the number of undo steps
 * expected at the end.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "blocks/canvas/scroll_control.h"
#include "blocks/lfo/lfo_tabs.h"
#include "editor/open_window.h"
#include "editor/phrase.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using namespace blocks;
using namespace iplug;
using namespace iplug::igraphics;
using P = BlockParam;

// One sitting: an LFO gets a drawn wave and moves the loudness, an arpeggiator plays changed steps, and all
// of it can be taken back and lasts.
TEST(Column, IsWorkedOnFromTheWaveToTheSteps) {
  OpenVelmora open;
  HeadlessWindow& window = open.Window();
  IGraphics& g = open.Graphics();
  Velmora& velmora = open.velmora;
  velmora.SetSampleRate(48000);
  velmora.OnReset();
  window.Advance(0.1);
  // The undo loop below runs until nothing is left, so what setting up may have recorded has to go
  // first.
  velmora.ClearHistory();
  // The loudest and the softest of its buffers.
  const auto hear = [&](double seconds) {
    const Sound sound = open.Play(seconds);
    double softest = 1, loudest = 0;
    // Takes the root mean square of each 512 samples. The loop ends only on an exact hit, so the
    // length has to be a multiple of 512.
    for (auto at = sound.left.begin(); at != sound.left.end(); at += 512) {
      const double power = std::inner_product(at, at + 512, at, 0.) / 512;
      softest = std::min(softest, std::sqrt(power));
      loudest = std::max(loudest, std::sqrt(power));
    }
    velmora.IdleTick();
    window.Advance(0.1);
    return std::pair{softest, loudest};
  };
  // Skips hidden controls and has no upper bound, so the wanted one must be visible somewhere or
  // the search runs past the last control.
  const auto control = [&](int param) -> IControl& {
    for (int i = 0;; ++i)
      if (g.GetControl(i)->GetParamIdx() == param && !g.GetControl(i)->IsHidden()) return *g.GetControl(i);
  };
  auto& canvas = *static_cast<PluginScrollControl*>(g.GetControlWithTag(PluginScrollControl::kTag));
  const auto scroll = [&](float way) {
    canvas.ScrollBy(0, way);
    window.Advance(1);
  };
  g.OnKeyDown({'A'});
  // The start of the note is played but not judged, so that its onset doesn't count as the softest
  // part.
  hear(0.31);
  const auto [soft, loud] = hear(1.06);
  EXPECT_GT(soft, 0.9 * loud) << "an even note";

  // "Custom" opens the editor of the wave.
  scroll(5000);
  const auto points = [&] { return velmora.mDetails->blocks[0].waves[0].points.size(); };
  const size_t before = points();
  window.Click(control(BlockParamIndex(0, P::Lfo(0, P::kLfoWave))));
  open.Choose("Custom");
  window.Advance(0.6);
  window.Click(110, 164 + 20);  // "Line"
  // One stroke from press to release, which is also one step in the history.
  window.Press(400, 400);
  window.MoveTo(1500, 700);
  window.Release();
  window.Advance(0.6);
  EXPECT_NE(points(), before);
  // Closes the editor, as the next parts need the controls of the column again.
  window.Key(kVK_ESCAPE);
  window.Advance(0.1);

  // The tab's "L" is pulled onto "Vol".
  scroll(-5000);
  const IRECT link = LFOTabSelector::LayOut(g.GetControlWithTag(BlockTag::kLfoTabs)->GetRECT(), 0, 0).link;
  const IRECT volume = control(BlockParamIndex(0, P::kVolume)).GetRECT();
  window.Press(link.MidX(), link.MidY());
  // Goes in ten equal parts with a frame after each, like a hand, and ends 48 below the top of the
  // volume knob.
  for (int i = 1; i <= 10; ++i) {
    window.MoveTo(link.MidX() + (volume.MidX() - link.MidX()) * static_cast<float>(i) / 10,
                  link.MidY() + (volume.T + 48 - link.MidY()) * static_cast<float>(i) / 10);
    window.Advance(0.02);
  }
  window.Release();
  EXPECT_TRUE(velmora.Links().Has(LinkSource::Lfo(0, 0), BlockParamIndex(0, P::kVolume)));
  hear(0.31);
  const auto [softer, louder] = hear(2.13);
  EXPECT_LT(softer, 0.7 * louder) << "the drawn wave is in the loudness";

  // Steps of the arpeggiator: two are tied, one is raised.
  scroll(5000);
  window.Click(control(BlockParamIndex(0, P::kArpOn)));
  IRECT grid;
  for (int i = 0; grid.Empty(); ++i)
    if (g.GetControl(i)->IsArpGridControl()) grid = g.GetControl(i)->GetRECT();
  // The grid keeps 16 pixels free at its left; the rest is divided among 16 steps.
  const float step = (grid.W() - 16) / 16;
  window.Advance(0.6);
  // One step width in is the border between the first two steps, so the click ties them, which
  // sets the first joint.
  window.Click(grid.L + 16 + step, grid.T + 10);
  window.Advance(0.6);
  // 3.5 widths in is the middle of the step with index 3. Going up 35 pixels raises it by 7, at 5
  // pixels each.
  window.Press(grid.L + 16 + 3.5f * step, grid.T + 70);
  window.MoveTo(grid.L + 16 + 3.5f * step, grid.T + 35);
  window.Release();
  EXPECT_EQ(open.Value(BlockParamIndex(0, P::kArpPitch + 3)), 7);
  EXPECT_EQ(open.Value(BlockParamIndex(0, P::kArpJoint)), 1);
  hear(2.13);
  g.OnKeyUp({'A'});
  hear(0.53);

  // The phrase as built is kept so that undoing can be shown to change it and redoing to restore
  // it.
  const std::vector<double> built = Phrase(velmora);
  int steps = 0;
  while (velmora.UndoParamChange()) ++steps;
  EXPECT_EQ(steps, 6) << "wave, stroke, link, switch, tie, pitch";
  EXPECT_EQ(points(), before);
  EXPECT_NE(Phrase(velmora), built);
  // Redoes exactly as many steps as were undone.
  for (int i = 0; i < steps; ++i) velmora.RedoParamChange();
  EXPECT_EQ(Phrase(velmora), built);
}

}  // namespace
}  // namespace editor
