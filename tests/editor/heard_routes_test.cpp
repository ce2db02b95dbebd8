#include <gtest/gtest.h>

#include <cmath>

#include "editor/open_window.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/routing_matrix_overlay.h"

namespace editor {
namespace {

using P = BlockParam;
using iplug::igraphics::IRECT;

constexpr int kFrames = 512;

struct Heard {
  double level = 0, edge = 0;  // edge: how much of it are overtones
};
Heard Hear(Velmora& velmora, int buffers) {
  std::vector<double> silence(kFrames), left(kFrames), right(kFrames);
  double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
  double power = 0, steps = 0, last = 0;
  for (int i = 0; i < buffers; ++i) {
    velmora.AppProcess(in, out, kFrames);
    for (const double sample : left) {
      power += sample * sample;
      steps += std::pow(sample - std::exchange(last, sample), 2);
    }
  }
  return {std::sqrt(power / (kFrames * buffers)), std::sqrt(steps / (power + 1e-20))};
}

// A key is held while one block is dropped onto another, and then its gain is pulled down.
TEST(HeardRoutes, ADroppedBlockAddsOvertonesUntilItsGainIsDown) {
  OpenVelmora open;
  open.velmora.SetSampleRate(48000);
  open.velmora.OnReset();
  open.Window().Advance(0.1);
  open.velmora.ClearHistory();
  open.Graphics().OnKeyDown({'A'});
  Hear(open.velmora, 20);
  const Heard plain = Hear(open.velmora, 40);
  ASSERT_GT(plain.level, 0.001);

  // The card opens at the block that asked for it.
  open.Window().Click(*open.Graphics().GetControlWithTag(4000));
  open.Choose("Routing Matrix");
  open.Window().Advance(0.1);
  auto& card = *static_cast<RoutingMatrixOverlay*>(open.Graphics().GetControlWithTag(9963));
  const auto block = [&](int number) -> const OscCard& {
    for (const OscCard& place : static_cast<OscPart&>(card.Part(0)).Places().cards)
      if (place.block == number) return place;
    throw std::runtime_error("no such block");
  };
  const auto pull = [&](const IRECT& from, float x, float y) {
    open.Window().Press(from.MidX(), from.MidY());
    for (int i = 1; i <= 5; ++i) {
      open.Window().MoveTo(from.MidX() + (x - from.MidX()) * static_cast<float>(i) / 5,
                           from.MidY() + (y - from.MidY()) * static_cast<float>(i) / 5);
      open.Window().Advance(0.05);
    }
    EXPECT_GT(Hear(open.velmora, 5).level, 0.001);
    open.Window().Release();
    open.Window().Advance(0.6);
    Hear(open.velmora, 20);
  };
  EXPECT_TRUE(block(0).isOpen);
  const IRECT first = card.OnWindow(block(0).box);
  pull(card.OnWindow(block(1).Header()), first.MidX(), first.MidY());
  const Heard shaped = Hear(open.velmora, 40);
  EXPECT_GT(shaped.edge, 1.3 * plain.edge) << "the second oscillator adds overtones";

  const IRECT second = card.OnWindow(block(1).Badge());
  open.Window().Click(second.MidX(), second.MidY());
  open.Window().Advance(0.6);
  const IRECT gain = card.OnWindow(block(1).Row(kModulationRows + 1));
  pull({gain.R - 20, gain.T, gain.R - 10, gain.B}, gain.R - 600, gain.MidY());
  EXPECT_NEAR(open.Value(BlockParamIndex(1, P::kDFMGain)), 0, 0.01);
  EXPECT_NEAR(Hear(open.velmora, 40).edge, plain.edge, 0.1 * plain.edge) << "and they go";
}

}  // namespace
}  // namespace editor
