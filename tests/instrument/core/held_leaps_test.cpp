// Whatever is turned or switched under a held note, only the new setting is heard. A new parameter is covered
// from the day it is declared.

#include <gtest/gtest.h>

#include "instrument/numbers/block_params.h"
#include "instrument/params/parameters.h"
#include "instrument/synth/click.h"
#include "instrument/synth/player.h"

using P = BlockParam;

namespace {

struct Setting {
  int block, param;
  double value;
};
// The parameters of block turned are moved and the sound of block heard is judged. They differ
// when one block modulates another: the modulator is turned, the carrier is heard.
struct Held {
  const char* name;
  std::vector<Setting> settings;
  int turned = 0, heard = 0;     // blocks
  std::vector<int> params = {};  // none: all of them
};

// kSendTo counts from 1, so 2 sends block 0 into block 1.
const Setting kRoute{0, P::kSendTo, 2}, kCarrier{1, P::kOscOn, 1}, kLoud{0, P::kVolume, 60};
const Held kHeld[] = {
    {"alone", {}},
    {"LDDR", {{0, P::kFilterType, 1}, {0, P::kCutoff, 1000}, {0, P::kResonance, 30}}},
    {"resonant StVar",
     {{0, P::kFilterType, 1}, {0, P::kCutoff, 1000}, {0, P::kResonance, 95}, {0, P::kFilterStyle, 2}},
     0,
     0,
     {P::kWaveform, P::kFilterType, P::kFilterStyle, P::kResonance, P::kFXOn}},
    {"modulator",
     {kRoute, kCarrier, kLoud, {0, P::kDFM, 1}},
     0,
     1,
     {P::kOscOn, P::kDFM, P::kSendTo, P::kBlend}},
    {"blended", {kRoute, kCarrier, kLoud, {0, P::kBlend, 1}}, 0, 1, {P::kBlend}},
};

// Where the parameter stands before it is turned. A value of the case itself wins, so the cutoff
// of LDDR starts at 1000 and not at its default.
double HomeOf(const Held& held, const ParamRow& row) {
  for (const Setting& s : held.settings) {
    if (s.block == held.turned && s.param == row.number) return s.value;
  }
  return row.number == P::kOscOn || row.number == P::kUnison ? 1 : row.defaultValue;
}

TEST(HeldLeaps, LeaveNothingBesideTheNewSetting) {
  for (const Held& held : kHeld) {
    for (const ParamRow& row : BlockParamRows()) {
      if (row.number == P::kOctave) continue;  // it glides through all that can be heard
      if (!held.params.empty() && !std::ranges::count(held.params, row.number)) continue;
      Player p;
      // The farther end of the range makes the larger leap: an oscillator that is on, at 1 of 0 to
      // 1, goes to 0.
      const double home = HomeOf(held, row), away = home < (row.min + row.max) / 2 ? row.max : row.min;
      for (const Setting& s : held.settings) p.Set(s.block, s.param, s.value);
      p.Set(held.turned, row.number, home);
      p.Play(128);
      p.MakeRoom();
      // The carrier needs a note as well as the modulator, or there would be nothing to hear.
      for (int block = 0; block <= held.heard; ++block) p.On(45, p.now, block, 3, 100);
      p.Play(12000);
      // Away and back again under the same held note, since switching on and switching off can
      // each click.
      for (const double to : {away, home}) {
        const auto play = [&](int frames) {
          p.MakeRoom();
          return p.Play(frames, held.heard);
        };
        // Handed over as a function, so that ClickOf can turn the parameter between two stretches
        // of sound.
        const auto turn = [&] { p.Set(held.turned, row.number, to); };
        EXPECT_LT(ClickOf(play, turn), -65) << held.name << ": " << row.name << " to " << to;
      }
    }
  }
}

}  // namespace
