#include "instrument/core/velmora.h"

#include <gtest/gtest.h>

TEST(Velmora, RendersBuffersOfAnySizeAndLeavesUnconnectedChannelsAlone) {
  const auto velmora = MakePlug({});
  velmora->SetSampleRate(48000);
  velmora->SetBlockSize(3000);
  velmora->OnReset();
  velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(60, 100));

  std::vector<double> left(3000, 7.0);
  double* inputs[2] = {};
  double* outputs[2] = {left.data(), nullptr};
  velmora->ProcessBlock(inputs, outputs, 2999);
  EXPECT_TRUE(
      std::all_of(left.begin(), left.end() - 1, [](double x) { return std::isfinite(x) && x < 7.0; }));
  EXPECT_EQ(left.back(), 7.0);
}

TEST(Velmora, EnvelopeTimesReadAsPeopleSayThem) {
  EXPECT_EQ(Velmora::FormatAdsrValue(1, 999.9), "A: 999.9 ms");
  EXPECT_EQ(Velmora::FormatAdsrValue(1, 1000), "A: 1.00 s");
  EXPECT_EQ(Velmora::FormatAdsrValue(3, 70), "S: 70%");
  EXPECT_EQ(Velmora::FormatAdsrValue(4, 300), "R: 300.0 ms");
  EXPECT_EQ(Velmora::FormatAdsrValue(0, 1), "");
}
