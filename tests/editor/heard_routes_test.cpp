/*
 * Listens to what routing between two oscillators does to a held or ringing note. Each test works
 * the window or the parameters as a player would, then compares level and overtones with those
 * measured before the change. Hear both measures and lets the sound move on, so calls whose result
 * is dropped are there to pass the time until the tone has settled.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "editor/open_window.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using P = BlockParam;
using iplug::igraphics::IRECT;

struct Heard {
  double level = 0, edge = 0;  // edge: how much of it are overtones
};
// Level is the root mean square of the left side. Edge is the size of the steps between
// neighbouring samples divided by the size of the samples, so loudness cancels out. A pure 440 Hz
// tone at 48 kHz gives about 0.058, and overtones raise that because they move faster.
Heard Hear(Velmora& velmora, double seconds) {
  const Sound sound = Listen(velmora, seconds);
  double power = 0, steps = 0, last = 0;
  for (const double sample : sound.left) {
    power += sample * sample;
    // The exchange hands back the former sample and stores this one in the same step. The first
    // sample is compared with 0.
    steps += std::pow(sample - std::exchange(last, sample), 2);
  }
  // The tiny addend gives silence an edge of 0 where it would otherwise divide by zero.
  return {std::sqrt(power / static_cast<double>(sound.Frames())), std::sqrt(steps / (power + 1e-20))};
}

// A key is held while one block is dropped onto another, and then its gain is pulled down.
TEST(HeardRoutes, ADroppedBlockAddsOvertonesUntilItsGainIsDown) {
  OpenVelmora open;
  open.velmora.SetSampleRate(48000);
  open.velmora.OnReset();
  open.Window().Advance(0.1);
  open.velmora.ClearHistory();
  open.Graphics().OnKeyDown({'A'});
  // Lets the start of the note pass, so that plain describes the steady tone.
  Hear(open.velmora, 0.21);
  const Heard plain = Hear(open.velmora, 0.42);
  ASSERT_GT(plain.level, 0.001);

  // The card opens at the block that asked for it.
  open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu));
  open.Choose("Routing Matrix");
  open.Window().Advance(0.1);
  auto& card = *static_cast<RoutingMatrixOverlay*>(open.Graphics().GetControlWithTag(Tag::kRoutingCard));
  // Looked up by number at each call, since a drop or a click can move the cards.
  const auto block = [&](int number) -> const OscCard& {
    for (const OscCard& place : static_cast<OscPart&>(card.Part(0)).Places().cards)
      if (place.block == number) return place;
    throw std::runtime_error("no such block");
  };
  // Goes from the middle of a box to a point in five equal moves: from 100 to 200 it stops at 120,
  // 140, 160, 180 and 200. The note has to be heard before the button is let go, and the waiting
  // afterwards gives both the card and the tone time to settle.
  const auto pull = [&](const IRECT& from, float x, float y) {
    open.Window().Press(from.MidX(), from.MidY());
    for (int i = 1; i <= 5; ++i) {
      open.Window().MoveTo(from.MidX() + (x - from.MidX()) * static_cast<float>(i) / 5,
                           from.MidY() + (y - from.MidY()) * static_cast<float>(i) / 5);
      open.Window().Advance(0.05);
    }
    EXPECT_GT(Hear(open.velmora, 0.05).level, 0.001);
    open.Window().Release();
    open.Window().Advance(0.6);
    Hear(open.velmora, 0.21);
  };
  EXPECT_TRUE(block(0).isOpen);
  const IRECT first = card.OnWindow(block(0).box);
  pull(card.OnWindow(block(1).Header()), first.MidX(), first.MidY());
  const Heard shaped = Hear(open.velmora, 0.42);
  EXPECT_GT(shaped.edge, 1.3 * plain.edge) << "the second oscillator adds overtones";

  const IRECT second = card.OnWindow(block(1).Badge());
  open.Window().Click(second.MidX(), second.MidY());
  open.Window().Advance(0.6);
  const IRECT gain = card.OnWindow(block(1).Row(kModulationRows + 1));
  // Just the middle of the first box counts, so the pull starts 15 from the right end of the row.
  // It goes far enough left to bring the gain down to 0.
  pull({gain.R - 20, gain.T, gain.R - 10, gain.B}, gain.R - 600, gain.MidY());
  EXPECT_NEAR(open.Value(BlockParamIndex(1, P::kDFMGain)), 0, 0.01);
  EXPECT_NEAR(Hear(open.velmora, 0.42).edge, plain.edge, 0.1 * plain.edge) << "and they go";
}

// Under a held key, an oscillator begins to shape one that is off. The tone changes, and never stops.
TEST(HeardRoutes, ACarrierThatWasOffSoundsOnInTheSameTone) {
  // Each way gets a window of its own, so the second oscillator is off again at the start.
  for (const std::string way : {"drop", "switch", "blend"}) {
    OpenVelmora open;
    open.velmora.SetSampleRate(48000);
    open.velmora.OnReset();
    open.Window().Advance(0.1);
    open.velmora.ClearHistory();
    open.Graphics().OnKeyDown({'A'});
    Hear(open.velmora, 0.21);
    const Heard plain = Hear(open.velmora, 0.42);
    // Starts at the plain level and can only fall. Pieces of 20 ms are measured one by one,
    // because a short gap would vanish in the average of a longer one. Sixty of them cover 1.2
    // seconds.
    double least = plain.level;
    const auto listen = [&](int times) {
      for (int i = 0; i < times; ++i) {
        least = std::min(least, Hear(open.velmora, 0.02).level);
        open.velmora.OnIdle();  // a blend gets its room there
      }
    };
    const auto click = [&](int param) {
      for (int i = 0;; ++i) {
        const auto& control = *open.Graphics().GetControl(i);
        if (control.GetParamIdx() != BlockParamIndex(0, param)) continue;
        open.Window().Click(control.GetRECT().L + 20, control.GetRECT().MidY());
        return open.Window().Advance(0.6);
      }
    };
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu));
    open.Choose(way == "drop" ? "Routing Matrix" : "OSC 2");
    open.Window().Advance(0.6);
    listen(10);
    if (way == "drop") {
      auto& card = *static_cast<RoutingMatrixOverlay*>(open.Graphics().GetControlWithTag(Tag::kRoutingCard));
      const auto& cards = static_cast<OscPart&>(card.Part(0)).Places().cards;
      const IRECT from = card.OnWindow(cards[0].Header()), to = card.OnWindow(cards[1].box);
      open.Window().Press(from.MidX(), from.MidY());
      open.Window().MoveTo(from.MidX() + 20, from.MidY() + 20);
      open.Window().MoveTo(to.MidX(), to.MidY());
      open.Window().Release();
    } else if (way == "switch") {
      click(P::kDFM);
    } else {
      click(P::kBlend);
      open.Rest("Multiply");  // tried, the carrier is still off
      listen(60);
      open.Choose("Multiply");
    }
    listen(60);
    // Nobody switched the second oscillator on by hand: the new route has to do it.
    EXPECT_EQ(open.Value(BlockParamIndex(1, P::kOscOn)), 1) << way;
    EXPECT_GT(least, 0.1 * plain.level) << way;
    const double edge = Hear(open.velmora, 0.42).edge;
    // Without this a route that changes nothing would pass, as the level would hold then too.
    EXPECT_GT(std::fabs(edge - plain.edge), 0.02 * plain.edge) << way;
    // One undo has to take back the route together with the switch that came with it.
    EXPECT_TRUE(open.velmora.UndoParamChange());
    EXPECT_EQ(open.Value(BlockParamIndex(1, P::kOscOn)), 0) << way << ": one step";
  }
}

TEST(HeardRoutes, TheReverbStaysWhenModulatorAndCarrierChangePlaces) {
  OpenVelmora open;
  Velmora& velmora = open.velmora;
  velmora.SetSampleRate(48000);
  velmora.OnReset();
  // The value comes in the parameter's own units, while the call wants it between 0 and 1.
  const auto set = [&](int param, double value) {
    velmora.SendParameterValueFromUI(param, velmora.GetParam(param)->ToNormalized(value));
  };
  set(BlockParamIndex(1, P::kOscOn), 1);
  set(BlockParamIndex(1, P::kDFM), 1);
  set(BlockParamIndex(1, P::kSendTo), 1);
  set(FXSendParamNumber(9, 0), 1);
  set(FXParamNumber(9, 2), 50);
  // Plays a note for 0.63 seconds, lets its release pass, and measures 0.21 seconds of what still
  // rings. The long wait at the end lets that die away, so the next call doesn't hear the rest of
  // this one.
  const auto tail = [&] {
    velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
    Hear(velmora, 0.63);
    velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
    Hear(velmora, 0.47);  // longer than the release
    const double level = Hear(velmora, 0.21).level;
    Hear(velmora, 9.59);
    return level;
  };
  const double before = tail();
  // With no reverb to begin with, the comparisons below would say nothing.
  ASSERT_GT(before, 1e-4);
  velmora.SwapCarrierModulatorRouting(1, 0);
  // The swapped pair has another tone, so a quarter of the level is enough here. Swapped back, the
  // old level must return more closely.
  EXPECT_GT(tail(), before / 4);
  velmora.SwapCarrierModulatorRouting(0, 1);
  EXPECT_NEAR(tail(), before, before / 4);
}

}  // namespace
}  // namespace editor
