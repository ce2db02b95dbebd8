/*
 * Plays through one editing session in the whole editor: it routes one oscillator into another,
 * sends to two pedals, and drops one pedal beside the other, all while a key is held. Each gesture
 * is counted in steps, and the history has to hold exactly that many. At the end the rendered
 * phrase is compared before undo, after it and after redo.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"
#include "editor/phrase.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/pedal_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "instrument/numbers/param_ids.h"
#include "pedals/pedal_body.h"
#include "pedals/pedal_table.h"

namespace editor {
namespace {

using namespace iplug;
using namespace iplug::igraphics;
using P = BlockParam;

constexpr int kDelay = 8, kReverb = 9;

// One sitting: a sound is built by hand under a held key, undone, made again, and kept.
TEST(Architecture, IsBuiltByHandUndoneAndKept) {
  OpenVelmora open;
  HeadlessWindow& window = open.Window();
  IGraphics& g = open.Graphics();
  open.velmora.OnReset();
  g.OnKeyDown({'A'});
  window.Advance(0.1);
  window.Click(*g.GetControlWithTag(blocks::BlockTag::kSendMenu));
  open.Choose("Routing Matrix");
  window.Advance(0.2);
  auto& card = *static_cast<RoutingMatrixOverlay*>(g.GetControlWithTag(Tag::kRoutingCard));
  // Looks the card up anew at each call, since a new route rearranges the cards and an old
  // rectangle would miss.
  const auto blockAt = [&](int block) {
    for (const OscCard& place : static_cast<OscPart&>(card.Part(0)).Places().cards)
      if (place.block == block) return card.OnWindow(place.box);
    return IRECT();
  };
  int steps = 0;

  const IRECT second = blockAt(1), first = blockAt(0);
  window.Press(second.MidX(), second.T + 10);
  window.MoveTo(second.MidX() + 20, second.T + 50);
  window.MoveTo(first.L + 20, first.T + 60);
  window.Release();
  window.Advance(0.6);
  ++steps;
  // The targets are bits: 1 is the first block. The card also moves below the one it feeds.
  EXPECT_EQ(open.Value(BlockParamIndex(1, P::kSendTo)), 1);
  EXPECT_GT(blockAt(1).T, blockAt(0).B);

  for (const int slot : {kDelay, kReverb}) {
    const auto& places = static_cast<PedalPart&>(card.Part(1)).Places();
    const auto send = [&] { return card.OnWindow(places.BoxOf({PedalTarget::kSend, slot, 0})); };
    // Scrolls until the button is clear of the lower edge by 40. It is measured again after each
    // turn, and 20 turns are the limit, so a card that does not scroll cannot hang the test.
    for (int i = 0; i < 20 && send().B > card.GetRECT().B - 40; ++i) {
      window.Wheel(card.GetRECT().MidX(), card.GetRECT().MidY(), -1);
      window.Advance(0.5);
    }
    window.Click(send().MidX(), send().MidY());
    window.Advance(0.6);
    ++steps;
    EXPECT_EQ(open.Value(pedals::MixParamOf(slot)), 50);
  }

  window.Key(kVK_ESCAPE);
  EXPECT_TRUE(card.IsHidden());
  window.Click(*g.GetControlWithTag(Tag::kEffects));
  window.Advance(0.5);
  const auto pedalAt = [&](int slot) {
    for (int i = 0; i < g.NControls(); ++i) {
      auto* body = dynamic_cast<pedals::FXPedalBody*>(g.GetControl(i));
      if (body && !body->IsHidden() && body->Slot() == slot) return body->GetRECT();
    }
    return IRECT();
  };
  const IRECT reverb = pedalAt(kReverb);
  window.Press(reverb.MidX(), reverb.T + 12);
  window.MoveTo(reverb.MidX(), reverb.T + 40);
  window.Advance(0.5);
  // Dropping the reverb just below the delay puts both into the last stage, side by side.
  window.MoveTo(pedalAt(kDelay).MidX(), pedalAt(kDelay).B + 8);
  window.Release();
  window.Advance(0.5);
  ++steps;
  EXPECT_EQ(open.velmora.GetFXStages().back(), (std::vector<int>{kDelay, kReverb}));
  g.OnKeyUp({'A'});

  const std::vector<double> built = Phrase(open.velmora);
  // Four gestures make four steps: one route, two sends, one move. A gesture that left two entries
  // would still have something to undo on the next line.
  for (int i = 0; i < steps; ++i) EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_EQ(open.velmora.GetFXStages(), kDefaultFXStages);
  EXPECT_NE(Phrase(open.velmora), built);
  for (int i = 0; i < steps; ++i) open.velmora.RedoParamChange();
  EXPECT_EQ(Phrase(open.velmora), built);
}

}  // namespace
}  // namespace editor
