/*
 * Changes settings of the whole instrument, such as its tuning, oversampling and DC blocker, while
 * notes sound, and measures clicks, pitch and offset in what is played. A single player goes
 * through the list of changes under one held note, so each change meets the settings left by those
 * before it.
 */
#include <gtest/gtest.h>

#include <numeric>

#include <utility>

#include "instrument/core/settings.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/spectrum.h"
#include "player/instrument_player.h"

namespace {

using P = BlockParam;

constexpr int kWindow = 4096;

using Change = std::function<void(Settings&)>;
// The order counts. "Back" undoes the frequency before it, and the tuning comes last because it
// stays changed and moves the note itself.
const std::pair<const char*, Change> kChanges[] = {
    {"DC blocker off", [](Settings& s) { s.enableDCBlocker = false; }},
    {"DC blocker on", [](Settings& s) { s.enableDCBlocker = true; }},
    {"its frequency", [](Settings& s) { s.dcBlockerFrequency = 200; }},
    {"back", [](Settings& s) { s.dcBlockerFrequency = 30; }},
    {"filter oversampling off", [](Settings& s) { s.enableFilterOversampling = false; }},
    {"x8", [](Settings& s) { s.enableFilterOversampling = true, s.filterOversampling = 8; }},
    {"LQ on", [](Settings& s) { s.lqMode = true; }},
    {"LQ off", [](Settings& s) { s.lqMode = false; }},
    {"oversampling x4", [](Settings& s) { s.oversampling = 4; }},
    {"tuning", [](Settings& s) { s.globalTuning = 432; }},
};

// Everything above 4 kHz is a click: the held note is a low sine.
void ExpectNoClicks(const char* sound, const std::function<void(InstrumentPlayer&)>& prepare) {
  InstrumentPlayer player;
  player.Turn(0, P::kSustain, 100);
  prepare(player);
  player.Press(45, 1024);
  // A second for the attack to pass, so that its own high partials are not taken for a click.
  player.Play(48000);
  for (const auto& [name, change] : kChanges) {
    player.Play(24000);
    // Half a window before the change and half after it, so that a click falls in the middle of
    // the spectrum.
    Sound around = player.Play(kWindow / 2);
    player.velmora->ChangeSettings(change);
    const Sound after = player.Play(kWindow / 2);
    around.left.insert(around.left.end(), after.left.begin(), after.left.end());
    const Spectrum spectrum(std::vector<float>(around.left.begin(), around.left.end()), 48000);
    EXPECT_LT(spectrum.Loudest(4000, 20000) - spectrum.Loudest(20, 4000), -70) << sound << ", " << name;
  }
}

TEST(HeldSettings, ChangeUnderAHeldNoteWithoutAClick) {
  ExpectNoClicks("alone", [](InstrumentPlayer&) {});
  ExpectNoClicks("filtered", [](InstrumentPlayer& player) {
    player.Turn(0, P::kFilterType, 1);
    player.Turn(0, P::kCutoff, 1000);
  });
  // Block 1 modulates block 0, for kSendTo counts from 1.
  ExpectNoClicks("with DFM", [](InstrumentPlayer& player) {
    player.Turn(1, P::kOscOn, 1);
    player.Turn(1, P::kDFM, 1);
    player.Turn(1, P::kVolume, 5);
    player.Turn(1, P::kSustain, 100);
    player.Turn(1, P::kSendTo, 1);
  });
}

TEST(HeldSettings, KeySixtyNineSoundsAtTheTypedPitch) {
  InstrumentPlayer player;
  player.velmora->ChangeSettings([](Settings& settings) { settings.globalTuning = 432; });
  player.Press(69);
  // Measured in the second half of the sound, where the start of the note no longer disturbs it.
  EXPECT_NEAR(player.Play(48000).Frequency(24000, 48000), 432, 0.1);
}

// Short pulses, whose halves differ, into a long reverb.
TEST(HeldSettings, NothingStandsStillWithoutTheDCBlocker) {
  constexpr int kReverb = 9;
  InstrumentPlayer player;
  player.velmora->ChangeSettings([](Settings& settings) { settings.enableDCBlocker = false; });
  player.Turn(0, BlockParam::kWaveform, 4);
  player.Turn(0, BlockParam::kPulseWidth, 20);
  player.Turn(FXParamNumber(kReverb, 0), 8);
  player.Turn(FXParamNumber(kReverb, 2), 50);
  player.Turn(FXSendParamNumber(kReverb, 0), 1);
  for (int i = 0; i < 40; ++i) {
    // All 40 notes are scheduled ahead while now stands still: one each 6000 frames, held for
    // 3000. They fill the 240000 frames played below.
    player.Press(60, player.now + 6000 * i);
    player.Release(60, player.now + 6000 * i + 3000);
  }
  for (int i = 0; i < 10; ++i) {
    const Sound sound = player.Play(24000);
    // Silence has no offset either, so the sound must be there for the next check to mean
    // something. The mean over 24000 frames is the offset that the DC blocker would have taken
    // out.
    EXPECT_GT(sound.Peak(), 0.1);
    EXPECT_NEAR(std::accumulate(sound.left.begin(), sound.left.end(), 0.0) / 24000, 0, 0.015) << i;
  }
}

}  // namespace
