/*
 * Lets a seeded random user click, pull, turn the wheel and press Escape in one area of the
 * window, and checks that the whole run can be undone and redone exactly. Play() empties the
 * history, keeps the sound, lets Act() work, then walks back to the kept sound and forward again
 * to the last one. The two tests differ in the area, the number of acts and what they restore
 * before an act.
 */
#include <gtest/gtest.h>

#include <random>

#include "blocks/canvas/scroll_control.h"
#include "editor/open_window.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using iplug::igraphics::IMouseMod;
using iplug::igraphics::IRECT;

// Somebody who presses, pulls and turns whatever there is, and takes it back in the middle. Every edit has to
// be a step of its own that leads back, and no drag outlives what it was dragging.
class RandomHands : public testing::TestWithParam<int> {
 protected:
  struct Sound {
    std::vector<double> params;
    FXStages pedals;
    std::vector<Link> links;
  };
  // The comparison covers what is copied here, so another kind of undoable state has to be added
  // to Sound, Now() and Compare() alike.
  Sound Now() {
    Sound sound;
    for (int i = 0; i < kNumParams; ++i) sound.params.push_back(open.velmora.GetParam(i)->Value());
    sound.pedals = open.velmora.GetFXStages();
    sound.links = open.velmora.Links().List();
    return sound;
  }
  static void Compare(const Sound& wanted, const Sound& now) {
    // The values must match exactly, so an undo may not bring back a number that was rounded on
    // the way.
    for (size_t i = 0; i < wanted.params.size(); ++i)
      ASSERT_EQ(wanted.params[i], now.params[i]) << "parameter " << i;
    EXPECT_EQ(wanted.pedals, now.pedals);
    EXPECT_TRUE(wanted.links == now.links);
  }
  int Below(int n) { return static_cast<int>(mRandom() % static_cast<unsigned>(n)); }
  // The area has to be at least 1 wide and high, since Below(0) would divide by zero.
  std::pair<float, float> In(const IRECT& area) {
    return {area.L + static_cast<float>(Below(static_cast<int>(area.W()))),
            area.T + static_cast<float>(Below(static_cast<int>(area.H())))};
  }
  void Act(const IRECT& area) {
    const IMouseMod mod{.L = true, .S = Below(4) == 0, .C = Below(8) == 0, .A = Below(8) == 0};
    const auto [x, y] = In(area);
    // Of eight equal draws one turns the wheel, one clicks twice, two click once and four begin a
    // drag.
    switch (Below(8)) {
      case 0:
        return open.Window().Wheel(x, y, Below(2) ? 1.f : -1.f, {.S = mod.S, .C = mod.C});
      case 1:
        return open.Window().Click(x, y, mod), open.Window().Click(x, y, mod);
      case 2:
      case 3:
        return open.Window().Click(x, y, mod);
      default:
        open.Window().Press(x, y, mod);
    }
    // Below(6) gives 0 to 5 and i runs down to 0 inclusive, so a drag makes one to six moves.
    for (int i = Below(6); i >= 0; --i) {
      const auto [toX, toY] = In(area);
      open.Window().MoveTo(toX, toY, mod);
      open.Window().Advance(1.0 / 60);
      if (Below(60) == 0) open.velmora.UndoParamChange();
      if (Below(25) == 0) open.Window().Key(iplug::kVK_ESCAPE);
    }
    open.Window().Release(mod);
  }
  void Play(const IRECT& area, int acts, const std::function<void()>& before) {
    open.velmora.ClearHistory();
    const Sound first = Now();
    for (int i = 0; i < acts; ++i) {
      before();
      Act(area);
      // Pauses of 0 to 0.7 seconds let edits follow each other both closely and far apart.
      open.Window().Advance(0.1 * Below(8));
    }
    // An edit that is still open has to be finished before the last sound is kept and the steps
    // are counted.
    open.Window().Key(iplug::kVK_ESCAPE);
    open.Graphics().FinishEdits();
    const Sound last = Now();
    int steps = 0;
    while (open.velmora.UndoParamChange()) ++steps;
    EXPECT_GT(steps, 5);
    Compare(first, Now());
    for (int i = 0; i < steps; ++i) open.velmora.RedoParamChange();
    Compare(last, Now());
  }

  OpenVelmora open;
  std::mt19937 mRandom{static_cast<unsigned>(GetParam())};
};

TEST_P(RandomHands, OnTheRoutingCardEveryEditLeadsBack) {
  auto& card = *open.Graphics().GetControlWithTag(Tag::kRoutingCard);
  const IRECT box = card.GetRECT();
  Play({box.L, box.T + 36, box.L + 1000, box.B - 30}, 300, [&] {
    if (!card.IsHidden()) return;
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu));
    open.Choose("Routing Matrix");
  });
}

TEST_P(RandomHands, InTheLowerHalfOfABlockEveryEditLeadsBack) {
  auto& canvas = static_cast<blocks::PluginScrollControl&>(
      *open.Graphics().GetControlWithTag(blocks::PluginScrollControl::kTag));
  const IRECT area = canvas.View().Pane();
  Play({area.L, area.T, area.R, area.B - 60}, 150, [&] {
    canvas.ClearFocusGroup();
    // An act may scroll or zoom the canvas, so it is sent back to its left and lower end before
    // the next one.
    canvas.ScrollBy(-5000, 5000);
    open.Window().Advance(0.5);
  });
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomHands, testing::Values(1, 2));

}  // namespace
}  // namespace editor
