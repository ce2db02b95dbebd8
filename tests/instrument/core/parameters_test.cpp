/*
 * Holds the parameter table of a freshly made instrument to fixed numbers, names, start values and
 * shown texts. The fixture builds a new plug for each test, so a value set in one test can't reach
 * another. Numbers are checked directly through GetParam; TextOf asks a parameter how it would
 * show a value without setting it.
 */
#include <gtest/gtest.h>

#include "instrument/core/velmora.h"

namespace {

class Parameters : public ::testing::Test {
 protected:
  std::string TextOf(int param, double value) { return mVelmora->GetParam(param)->DisplayText(value); }

  std::unique_ptr<Velmora> mVelmora = MakePlug({});
};

// Saved sounds find their values by these numbers.
TEST_F(Parameters, KeepTheirNumbers) {
  int declared = 0;
  // A number without a name still takes its place in the table: 3503 - 3046 = 457 of them are
  // empty, 214 and 1752 among them.
  for (int i = 0; i < mVelmora->ParamCount(); ++i) declared += *mVelmora->GetParam(i)->GetName() != 0;
  EXPECT_EQ(mVelmora->ParamCount(), 3503);
  EXPECT_EQ(declared, 3046);

  // Blocks lie 219 numbers apart, so the eighth starts at 7 * 219 = 1533. AM Gain goes from 218 to
  // 218 + 1533 = 1751 that way.
  const struct {
    int number;
    const char* name;
  } cases[] = {
      {0, "Volume 1"},
      {214, ""},
      {218, "AM Gain 1"},
      {7 * 219 + 52 + 20, "Rate LFO 3 8"},
      {7 * 219 + 115, "Gate 16 8"},
      {7 * 219 + 189, "B 8"},
      {7 * 219 + 197, "Hold LFO 4 8"},
      {1751, "AM Gain 8"},
      {1752, ""},
      {2200, "Master Vol"},
      {2210, "Macro 8"},
      {2269, "Reverb Tab"},
      {2290, "FX3_OSC5"},
      {2350, ""},
      {2383, "Arp Rnd Vel 8"},
      {2391, "Spectral Blend 8"},
      {2400, "Sample Resample 8"},
      {2413, "Volume 2 OSC 5"},
      {2472, "Volume 8 Sum"},
      {2696, "Reverb Tab 5"},
      {2865, "FX19_OSC1"},
      {3494, "FX88 Sum"},
      {3502, "ARP/SEQ 8 step trigger"},
  };
  for (const auto& c : cases) EXPECT_STREQ(mVelmora->GetParam(c.number)->GetName(), c.name) << c.number;
}

TEST_F(Parameters, OfANewInstrumentLetOneOscillatorSound) {
  for (int block = 0; block < kNumBlocks; ++block) {
    EXPECT_EQ(mVelmora->BlockSwitch(block, BlockParam::kOscOn), block == 0);
  }
  EXPECT_EQ(mVelmora->GetParam(GlobalParam::kPolyphony)->Int(), 8);
  EXPECT_EQ(mVelmora->GetParam(GlobalParam::kTune)->Value(), 440);
}

TEST_F(Parameters, ReadAsMusiciansSayThem) {
  const int blend = BlockParam::kBlend;
  EXPECT_EQ(TextOf(blend, 0), "Off");
  // The fraction is the share of the next mode: 1.4 lies 40% of the way from mode 1 to mode 2. At
  // 1.995 the text is already that of mode 2 alone.
  EXPECT_EQ(TextOf(blend, 1.4), "Mult 40% Darkn");
  EXPECT_EQ(TextOf(blend, 1.995), "Darken");
  EXPECT_EQ(TextOf(blend, 23), "Spectral");
  EXPECT_EQ(TextOf(BlockParam::kNoteTuning, -0.5), "-50.0");
}

// Each rate looks at its own switch: of its LFO, its block, its effect.
TEST_F(Parameters, ASyncedRateShowsItsNoteValue) {
  const struct {
    int rate, sync;
    double value;
    const char *free, *synced;
  } cases[] = {
      {BlockParamIndex(3, 62), BlockParamIndex(3, 64), 2, "2.00 Hz", "1/4 D"},
      {BlockParamIndex(7, 93), BlockParamIndex(7, 94), 100, "100.00 Hz", "1/1024"},
      {2254, 2257, 1, "1.0 ms", "32/1"},
      {2512, 2516, 500, "500.0 ms", "1/1 D"},  // the second delay's first time
  };
  for (const auto& c : cases) {
    // The same value is read with the switch off and then on, so the difference in text can come
    // from this switch alone.
    mVelmora->GetParam(c.sync)->Set(0);
    EXPECT_EQ(TextOf(c.rate, c.value), c.free) << c.rate;
    mVelmora->GetParam(c.sync)->Set(1);
    EXPECT_EQ(TextOf(c.rate, c.value), c.synced) << c.rate;
  }
}

}  // namespace
