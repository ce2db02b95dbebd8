/*
 * Renders one frame less than the buffer holds, with the right channel unconnected.
 */
#include "instrument/core/velmora.h"

#include <gtest/gtest.h>

TEST(Velmora, RendersBuffersOfAnySizeAndLeavesUnconnectedChannelsAlone) {
  const auto velmora = MakePlug({});
  velmora->SetSampleRate(48000);
  velmora->SetBlockSize(3000);
  velmora->OnReset();
  velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(60, 100));

  // Marks what stays unwritten: of 3000 samples, 2999 are rendered and the last keeps its 7.
  std::vector<double> left(3000, 7.0);
  double* inputs[2] = {};
  double* outputs[2] = {left.data(), nullptr};
  velmora->ProcessBlock(inputs, outputs, 2999);
  EXPECT_TRUE(
      std::all_of(left.begin(), left.end() - 1, [](double x) { return std::isfinite(x) && x < 7.0; }));
  EXPECT_EQ(left.back(), 7.0);
}
