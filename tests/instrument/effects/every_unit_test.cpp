// What must hold for every effect. A new one is covered from the day it is registered.
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <string_view>

#include "allocations.h"
#include "instrument/effects/pedal.h"
#include "instrument/synth/click.h"
#include "support/dsp/denormals.h"

namespace {

// Each test runs once for every kind of effect, the parameter being its index in FXRegistry().
// Nothing here knows a particular effect: settings come from the rows' own ranges and names.
class EveryUnit : public testing::TestWithParam<int> {
 protected:
  // Anything but the defaults, so that all of the unit is at work.
  static void SetSomething(Pedal& pedal, double place) {
    for (size_t i = 0; i < pedal.Rows().size(); ++i) {
      const FXParamRow& row = pedal.Rows()[i];
      // The step carries neighbouring rows far apart and wraps below 1: from 0, the rows sit at
      // about 0.38, 0.76 and 0.15 of their ranges. The same starting place gives the same settings
      // again, which the tests that compare two runs rely on.
      place = std::fmod(place + 0.381966, 1);
      const double value = row.min + (row.max - row.min) * (std::strstr(row.name, " Mix") ? 0.6 : place);
      // Rows that step by whole units get whole values, so a list is never set between two
      // entries.
      pedal.Unit().SetParam(static_cast<int>(i), row.step >= 1 ? std::round(value) : value);
    }
  }
};

TEST_P(EveryUnit, StaysFiniteWhateverComesIn) {
  const NoDenormals guard;
  const double huge = std::numeric_limits<double>::max(), nan = std::numeric_limits<double>::quiet_NaN();
  const int slices[] = {1, 31, 257, 1024};
  int round = 0;
  // One pedal goes through all rates and corners without being rebuilt, so damage from one round
  // would show in the next.
  Pedal pedal(GetParam());
  for (const double rate : {8000., 44100., 192000., 48000.}) {
    pedal.Unit().Reset(rate);
    for (int corner = 0; corner < 32; ++corner) {
      Random ends(corner);
      for (size_t i = 0; i < pedal.Rows().size(); ++i) {
        const FXParamRow& row = pedal.Rows()[i];
        // Corner 0 puts all rows at their minimum and corner 1 at their maximum. The other thirty
        // mix the two ends by a draw seeded with the corner, so a failing corner can be repeated.
        pedal.Unit().SetParam(static_cast<int>(i), corner > 1 ? (ends.Below(2) ? row.max : row.min)
                                                   : corner   ? row.max
                                                              : row.min);
      }
      pedal.Unit().SetTempo(corner % 3 ? 120 : 5, corner % 2);
      pedal.Unit().SetTransportSwing(corner % 4 ? 0 : 1);
      // The closing 1 sends ordinary noise after the huge and NaN rounds, to catch a unit that
      // stays broken once the bad input is over.
      for (const double level : {1., 0., 1e9, -1e9, huge, nan, 1.}) {
        Sound sound = Sound::Noise(1100, level, ++round);
        if (std::isnan(level)) sound.right[500] = -std::numeric_limits<double>::infinity();
        // Seven levels against four slice sizes shift the pairing from corner to corner: level 1
        // comes first in slices of 31, then in slices of 1.
        pedal.Play(sound, slices[round % 4]);
        ASSERT_TRUE(sound.Finite()) << "rate " << rate << " corner " << corner << " level " << level;
      }
    }
  }
  // And it still works: what went wrong is forgotten.
  Sound fresh = Sound::Noise(48000 / 2);
  pedal.FullyWet();
  // FullyWet() ends in a reset, as does Settle(), so both runs must start alike. Whatever survived
  // the first reset makes them differ, and a leftover NaN fails too because it equals nothing,
  // itself included.
  const Sound first = pedal.Played(fresh);
  pedal.Settle();
  EXPECT_EQ(pedal.Played(fresh), first);
}

TEST_P(EveryUnit, FallsSilentWhenNothingComesIn) {
  const NoDenormals guard;
  Pedal pedal(GetParam());
  pedal.FullyWet();
  pedal.Played(Sound::Noise(48000));
  // No reset in between: the ten silent seconds must let the tail of the noise die away, and only
  // the last tenth of a second is measured.
  const Sound after = pedal.Played(Sound(48000 * 10));
  EXPECT_LT(after.Peak(48000 * 10 - 4800), 1e-4);
}

TEST_P(EveryUnit, SoundsTheSameInSlicesOfAnySize) {
  const auto play = [&](int slice) {
    Pedal pedal(GetParam());
    Sound all;
    for (int part = 0; part < 4; ++part) {
      SetSomething(pedal, 0.2 * part);
      // 3001 is no multiple of the larger slices, so each part ends in a short one: 31 goes in 96
      // times and leaves 25. The settings change at the same frame whatever the slice.
      const Sound sound = pedal.Played(Sound::Noise(3001, 0.5, part + 1), slice);
      all.left.insert(all.left.end(), sound.left.begin(), sound.left.end());
      all.right.insert(all.right.end(), sound.right.begin(), sound.right.end());
    }
    return all;
  };
  const Sound frames = play(1);
  // Without this, a unit that gave only silence would pass the comparison.
  EXPECT_GT(frames.Peak(), 0.1);
  for (const int slice : {31, 64, 1024}) EXPECT_EQ(play(slice), frames) << slice;
}

// Repeating a value must not restart anything, and a NaN or a parameter number beyond the rows
// must be ignored. The sound has to match the undisturbed run bit for bit.
TEST_P(EveryUnit, IsNotDisturbedByValuesThatItHas) {
  const auto play = [&](bool resend) {
    Pedal pedal(GetParam());
    SetSomething(pedal, 0.5);
    Sound sound = Sound::Noise(20000);
    for (int i = 0; i < sound.Frames(); i += 100) {
      if (resend) SetSomething(pedal, 0.5);
      if (resend) pedal.Unit().SetParam(0, std::nan(""));
      if (resend) pedal.Unit().SetParam(77, 3);
      pedal.Unit().Process(&sound.left[i], &sound.right[i], 100);
    }
    return sound;
  };
  EXPECT_EQ(play(true), play(false));
}

// Each knob and list leaps to its other end and back.
TEST_P(EveryUnit, TakesEveryLeapWithoutAClick) {
  // Leaps of these rows aren't held to the limit. As string_views they are compared by their text,
  // not by pointer.
  const std::string_view bendsThePitch[] = {"Delay Time 1", "Delay Time 2", "Delay Sync", "Reverb Size"};
  const NoDenormals guard;
  for (size_t i = 0; i < FXRegistry()[GetParam()].params.size(); ++i) {
    const FXParamRow& row = FXRegistry()[GetParam()].params[i];
    if (std::ranges::count(bendsThePitch, row.name)) continue;
    Pedal pedal(GetParam());
    pedal.FullyWet();
    // Counts on across calls, so that the tone continues in phase. Starting again at 0 would put a
    // click into the input itself.
    int64_t now = 0;
    const auto play = [&](int frames) {
      Sound tone(frames);
      for (double& x : tone.left) x = 0.3 * std::sin(2 * M_PI * 110 / 48000 * static_cast<double>(now++));
      tone.right = tone.left;
      pedal.Play(tone);
      return std::vector<float>(tone.left.begin(), tone.left.end());
    };
    play(24000);
    const double home = std::strstr(row.name, " Mix") ? 100 : row.defaultValue;
    // The end farther from home, for the widest leap: in a range of 0 to 100, home 20 goes to 100
    // and home 50 goes to 0.
    const double away = home < (row.min + row.max) / 2 ? row.max : row.min;
    for (const double to : {away, home}) {
      const auto turn = [&] { pedal.Unit().SetParam(static_cast<int>(i), to); };
      EXPECT_LT(ClickOf(play, turn), -60) << row.name << " to " << to;
    }
  }
}

TEST_P(EveryUnit, NeverAllocatesWhileItPlays) {
  Pedal pedal(GetParam(), 96000);
  Sound sound = Sound::Noise(64);
  // Counting starts only after the pedal and the sound exist, since building them allocates.
  const AllocationCount allocations;
  for (int i = 0; i < 300; ++i) {
    SetSomething(pedal, i / 300.);
    pedal.Unit().SetTempo(60 + i, i % 2);
    pedal.Unit().Process(sound.left.data(), sound.right.data(), 64);
    if (i % 50 == 0) pedal.Unit().Reset(96000);
  }
  EXPECT_EQ(allocations.Count(), 0);
  // The volatile pointer keeps the compiler from dropping the pair. Both malloc and free count,
  // hence 2.
  void* volatile block = std::malloc(1);
  std::free(block);
  EXPECT_EQ(allocations.Count(), 2);  // it does count
}

// The captions become test names, so they have to be unique and free of spaces.
INSTANTIATE_TEST_SUITE_P(FX, EveryUnit, testing::Range(0, kFXKinds),
                         [](const auto& info) { return std::string(FXRegistry()[info.param].caption); });

}  // namespace
