// What can be done to a note while its key is held. A click is what sounds above 3 kHz while neither the old
// nor the new setting does: the note is a low sine.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/detuned.h"
#include "instrument/synth/lfo.h"
#include "instrument/synth/player.h"
#include "instrument/synth/spectrum.h"
#include "instrument/synth/waves/custom_waveform.h"
#include "instrument/synth/waves/wave_generator.h"

using P = BlockParam;

namespace {

// ClickOf plays half of this before the change and half after it, so the change falls in the
// middle of the window.
constexpr int kWindow = 4096;

// A parameter and the value it gets before the key goes down.
struct Setting {
  int param;
  double value;
};
using Settings = std::vector<Setting>;

// In dB below the note: the loudest thing above 3 kHz, or where else nothing belongs, around the moment at
// which something changes.
template <class Change>
double ClickOf(Player& p, int block, Change&& change, double low = 3000, double high = 20000) {
  // The two halves follow each other without a gap, so whatever the change does at the seam lands
  // in the spectrum.
  std::vector<float> sound = p.Play(kWindow / 2, block);
  change();
  const std::vector<float> after = p.Play(kWindow / 2, block);
  sound.insert(sound.end(), after.begin(), after.end());
  const Spectrum spectrum(sound, Player::kRate);
  // Both levels are in dB, so their difference doesn't depend on how loud the note is: a residue
  // at -80 beside a note at -10 gives -70.
  return spectrum.Loudest(low, high) - spectrum.Loudest(20, 3000);
}

// A parameter that is set to "from" before the note, leaps to "to" while it sounds and then leaps
// back.
struct Leap {
  int param;
  double from, to;
};

// Each leap gets a fresh Player, so nothing that one leap leaves behind can reach the next.
void ExpectNoClick(const char* sound, const Settings& settings, const std::vector<Leap>& leaps) {
  for (const Leap& leap : leaps) {
    Player p;
    p.Set(0, P::kSustain, 100);
    for (const Setting& s : settings) p.Set(0, s.param, s.value);
    // This comes after the settings and wins over them: with the cutoff at 1000 in the settings,
    // the leap {kCutoff, 20000, 200} still starts at 20000.
    p.Set(0, leap.param, leap.from);
    // Key 45 is two octaves below the 440 Hz of key 69, so the sine is at 110 Hz, far below the 3
    // kHz where ClickOf begins to listen.
    p.On(45, 0, 0, -1, 100);
    p.Play(24000);
    for (const double to : {leap.to, leap.from}) {
      EXPECT_LT(ClickOf(p, 0, [&] { p.Set(0, leap.param, to); }), -65)
          << sound << ", parameter " << leap.param << " to " << to;
      // Half a second for the first leap to settle. Without it the window of the way back would
      // begin with what is left of the way there.
      p.Play(24000);
    }
  }
}

}  // namespace

TEST(HeldNotes, TakeEveryLeapOfAKnobWithoutAClick) {
  // The offset in kNoteTuning + 9 matches the key that is played, as 45 % 12 is 9.
  const std::vector<Leap> all = {{P::kVolume, 50, 100},   {P::kTune, 0, 24},     {P::kOctave, 0, 1},
                                 {P::kKeyTracking, 1, 0}, {P::kUnison, 1, 8},    {P::kPan, -100, 100},
                                 {P::kPhase, 0, 180},     {P::kVelSens, 0, 100}, {P::kSustain, 100, 30},
                                 {P::kFilterType, 0, 1},  {P::kFXOn, 0, 1},      {P::kNoteTuning + 9, 0, 1},
                                 {P::kPulseWidth, 50, 45}};
  const std::vector<Leap> filter = {{P::kCutoff, 20000, 200},      {P::kResonance, 0, 60},
                                    {P::kFilterEnvAmount, 0, 100}, {P::kFilterVelocity, 0, 100},
                                    {P::kFilterKeyTrack, 0, 100},  {P::kFilterStyle, 0, 2},
                                    {P::kVolume, 50, 100}};
  // The type leaps are separate pairs, since each "from" is set before its note: 2 to 3 goes from
  // one effect straight to another without passing 0.
  const std::vector<Leap> drive = {{P::kFXDrive, 0, 10}, {P::kFXBias, 0, 50},       {P::kFXTone, 1, 0.1},
                                   {P::kFXMix, 0, 100},  {P::kAAFilter, 20000, 20}, {P::kFXType, 0, 1},
                                   {P::kFXType, 0, 3},   {P::kFXType, 2, 3}};
  const Settings ladder = {{P::kFilterType, 1}, {P::kCutoff, 1000}, {P::kResonance, 30}};
  ExpectNoClick("plain", {}, all);
  ExpectNoClick("LDDR", ladder, filter);
  ExpectNoClick("StVar", {{P::kFilterType, 1}, {P::kCutoff, 1000}, {P::kFilterStyle, 2}}, filter);
  // The two leaps of kDetune replace the 20 of the settings by their own start, so the way down to
  // 0 begins at 100.
  ExpectNoClick("unison", {{P::kUnison, 4}, {P::kDetune, 20}, {P::kFilterType, 1}, {P::kCutoff, 1000}},
                {{P::kWidth, 0, 100}, {P::kDetune, 20, 100}, {P::kDetune, 100, 0}});
  ExpectNoClick("drive", {{P::kFXOn, 1}, {P::kFXMix, 100}, {P::kCrushMix, 50}}, drive);
  // The steep filter takes harmonics out of even waves by itself, and leaves the others to a real one.
  ExpectNoClick("90DEG", {{P::kFilterType, 1}, {P::kCutoff, 1000}, {P::kFilterStyle, 3}},
                {{P::kCutoff, 20000, 1}, {P::kPulseWidth, 50, 45}, {P::kFilterStyle, 3, 0}});
}

// "Detune" is tried and turned back.
TEST(HeldNotes, AreAsFullAsBeforeOnceTheirWavesHaveOnePitchAgain) {
  for (const bool retrigger : {false, true}) {
    for (const int wave : {int(Wave::kSine), int(Wave::kSawDown)}) {
      for (const int key : {33, 57, 81}) {
        Player p;
        p.Set(0, P::kSustain, 100);
        p.Set(0, P::kWaveform, wave);
        p.Set(0, P::kRetrigger, retrigger);
        // The tolerance counts in both directions: a note that is left thinner fails just like one
        // that is left louder.
        EXPECT_NEAR(LouderAfterDetune(p, key), 0, 1) << retrigger << ' ' << wave << ' ' << key;
      }
    }
  }
}

// Here nothing is set while ClickOf listens, so its change is empty: the jumps of a square LFO
// take the place of the leap.
TEST(HeldNotes, AreMovedByAnLfoWithoutClicks) {
  const std::tuple<int, float, Settings> moved[] = {
      {P::kWidth, 0.5f, {{P::kUnison, 4}, {P::kWidth, 20}, {P::kFilterType, 1}, {P::kCutoff, 1000}}},
      {P::kUnison, 0.1f, {{P::kWidth, 50}}},
      {P::kPulseWidth, 0.1f, {{P::kFilterType, 1}, {P::kFilterStyle, 3}, {P::kCutoff, 1000}}}};
  for (const auto& [param, amount, settings] : moved) {
    Player p;
    p.Set(0, P::kSustain, 100);
    p.Set(0, P::Lfo(0, P::kLfoWave), LfoSettings::kSquare);
    // At 10 Hz the square jumps every 2400 frames. A window of 4096 therefore holds at least one
    // jump, wherever in the cycle it begins.
    p.Set(0, P::Lfo(0, P::kLfoRate), 10);
    for (const Setting& s : settings) p.Set(0, s.param, s.value);
    p.Link(0, {{ModSource::kLfo, param, amount}});
    p.On(45, 0, 0, -1, 100);
    p.Play(24000);
    EXPECT_LT(ClickOf(p, 0, [] {}), -80) << "parameter " << param;
  }
}

// Links come, go and change their depth. One that is undone while it comes waits for its turn.
TEST(HeldNotes, AreLinkedAndUnlinkedWithoutAClick) {
  for (const int source : {int{ModSource::kVelocity}, int{ModSource::kLfo}}) {
    for (const int param : {P::kVolume, P::kPan, P::kCutoff}) {
      Player p;
      for (const Setting& s : Settings{{P::kSustain, 100}, {P::kFilterType, 1}, {P::kCutoff, 1000}})
        p.Set(0, s.param, s.value);
      p.On(45, 0, 0, -1, 100);
      p.Play(24000);
      // The link comes from nothing to full depth, then goes to half and to zero. Each call of
      // Link gives the whole list anew, so the same source and parameter change their depth
      // instead of adding up.
      for (const float amount : {1.f, 0.5f, 0.f}) {
        const auto link = [&] { p.Link(0, {{source, param, amount}}); };
        EXPECT_LT(ClickOf(p, 0, link), -80) << source << " to " << param << ", " << amount;
        p.Play(4800);
      }
      p.Link(0, {{source, param, 1}});
      // Only 128 frames lie between link and unlink, so the second change arrives while the first
      // is still under way.
      p.Play(128);
      p.Link(0, {});
      p.Play(4800);
      // The sum has to be exactly 0, so a fade that only creeps towards 0 would fail here.
      EXPECT_EQ(p.engine.Block(0).GetTotalMod(param), 0);
    }
  }
}

// Block 0 is the modulator and block 1 the one that is heard. The ways in which one can reach the
// other are switched on and off in turn while both notes sound.
TEST(HeldNotes, TakeUpAndLoseOtherBlocksWithoutAClick) {
  for (const int way : {P::kDFM, P::kAFM, P::kAM, P::kBlend}) {
    Player p;
    p.Set(1, P::kOscOn, 1);
    for (const int block : {0, 1}) p.Set(block, P::kSustain, 100);
    p.Set(0, P::kVolume, 10);
    // The value is a mask with one bit for each receiving block: 2 is 1 << 1, so it names block 1.
    p.Set(0, P::kSendTo, 2);
    p.Set(0, way, 1);
    // The way is on for a short run and for MakeRoom, then off again before the keys go down, so
    // that the notes begin without it.
    p.Play(128);
    p.MakeRoom();
    p.Set(0, way, 0);
    // Frames have already been played, so the notes start at p.now and not at 0 as in the tests
    // above.
    for (const int block : {0, 1}) p.On(45, p.now, block, 40);
    p.Play(24000);
    for (const int on : {1, 0}) {
      EXPECT_LT(ClickOf(p, 1, [&] { p.Set(0, way, on); }), -65) << "parameter " << way << " to " << on;
      p.Play(24000);
    }
  }
}

TEST(HeldNotes, AreTurnedOverByTheMirrorWithoutAClick) {
  Player p;
  p.Set(0, P::kSustain, 100);
  p.Set(0, P::kRetrigger, 1);
  p.On(45, 0, 0, -1, 100);
  p.Play(24000);
  EXPECT_LT(ClickOf(p, 0, [&] { p.engine.Block(0).SetOscillatorMirror(true); }), -65);
  // The same note with the same settings, but never mirrored, to compare with.
  Player upright;
  upright.Set(0, P::kSustain, 100);
  upright.Set(0, P::kRetrigger, 1);
  upright.On(45, 0, 0, -1, 100);
  // ClickOf has moved the other player on by kWindow frames, so this one needs as many more to
  // stand at the same frame.
  upright.Play(24000 + kWindow);
  // Equal size with the opposite sign shows that the mirror turned the wave without moving its
  // phase or changing its level.
  EXPECT_NEAR(p.Play(100)[99], -upright.Play(100)[99], 1e-3);
}

// The switches and numbers of the settings.
TEST(HeldNotes, TakeOtherSettingsWithoutAClick) {
  const std::pair<const char*, std::function<void(VelmoraDSP<double>&)>> changes[] = {
      {"lower DC blocker", [](auto& block) { block.SetDCBlocker(2); }},
      {"higher DC blocker", [](auto& block) { block.SetDCBlocker(60); }},
      {"finer filter", [](auto& block) { block.SetOversampling(1, 4); }},
      {"finer oscillators", [](auto& block) { block.SetOversampling(4, 4); }},
      {"another tuning", [](auto& block) { block.SetTuning(415); }}};
  // One note goes through the whole list, so the changes build on each other: "finer oscillators"
  // goes from (1, 4) to (4, 4) and thereby changes the first number alone.
  Player p;
  for (const Setting& s : Settings{{P::kSustain, 100}, {P::kFilterType, 1}, {P::kCutoff, 1000}})
    p.Set(0, s.param, s.value);
  p.On(45, 0, 0, -1, 100);
  p.Play(24000);
  for (const auto& [name, change] : changes) {
    EXPECT_LT(ClickOf(p, 0, [&] { change(p.engine.Block(0)); }), -70) << name;
    p.Play(9600);
  }
}

TEST(HeldNotes, AreReadMoreFinelyWithoutAClick) {
  // The depth goes to the gain of whichever way is used, and low and high are the band in which
  // ClickOf looks for the click.
  struct Case {
    int way, octave;  // of the modulator
    double depth, low, high;
  };
  // Four octaves above 110 Hz the modulator is at 1760 Hz, so the last case listens between the
  // two notes, from 300 to 1400 Hz, instead of above them.
  for (const Case& c :
       {Case{P::kDFM, 0, 100, 3000, 20000}, {P::kAFM, 0, 100, 3000, 20000}, {P::kDFM, 4, 20, 300, 1400}}) {
    const auto start = [&](Player& p) {
      p.Set(1, P::kOscOn, 1);
      for (const int block : {0, 1}) p.Set(block, P::kSustain, 100);
      p.Set(0, P::kSendTo, 2);
      p.Set(0, c.way, 1);
      p.Set(0, c.way == P::kDFM ? P::kDFMGain : P::kAFMGain, c.depth);
      p.Set(0, P::kOctave, c.octave);
      for (const int block : {0, 1}) p.engine.Block(block).SetOversampling(1, 2);
      p.Play(128);
      p.MakeRoom();
      for (const int block : {0, 1}) p.On(45, p.now, block, 40);
      p.Play(24000);
    };
    // Both players start alike, but only p has its oversampling changed. The other one shows how
    // the note would have gone on.
    Player p, still;
    start(p);
    start(still);
    // The factors go up and down in small and large steps. They end at 1, where start() began, so
    // both players are read equally finely when they are compared.
    for (const int factor : {4, 16, 2, 8, 1, 2, 16, 1}) {
      const auto change = [&] {
        for (const int block : {0, 1}) p.engine.Block(block).SetOversampling(factor, 2);
      };
      const double click = ClickOf(p, 1, change, c.low, c.high);
      EXPECT_LT(click, -80) << "parameter " << c.way << ", " << c.octave << " octaves, x" << factor;
      p.Play(9600);
    }
    if (c.way != P::kDFM) continue;
    // Each factor has cost p 4096 + 9600 frames, 109568 for the eight of them. The other player
    // catches up by that much, or the two sounds would be compared at different moments.
    still.Play(p.now - still.now, 1);  // it is the same note as ever
    const std::vector<float> sound = p.Play(4800, 1), same = still.Play(4800, 1);
    float difference = 0;
    // Sample by sample, a small shift in phase shows up too, which a comparison of levels would
    // miss.
    for (int i = 0; i < 4800; ++i) difference = std::max(difference, std::fabs(sound[i] - same[i]));
    EXPECT_LT(difference, 0.005) << c.octave << " octaves";
  }
}

// Whoever draws while a key is held hears the wave change, and nothing beside it.
TEST(HeldNotes, FollowAWaveThatIsDrawnWithoutABuzz) {
  Player p;
  p.Set(0, P::kSustain, 100);
  p.Set(0, P::kWaveform, static_cast<int>(Wave::kCustom));
  p.On(69, 0, 0, -1, 100);
  p.Play(9600);
  std::vector<float> sound;
  // Each stroke is 800 frames long, so 82 of them give 65600 samples, and the resize below cuts
  // off the 64 that are too many.
  for (int stroke = 0; sound.size() < 65536; ++stroke) {  // 60 a second
    CustomWaveform wave;
    // The point goes back and forth, so a trace of the change would repeat every 1600 frames, 30
    // times a second, and show up beside the harmonics of 440 Hz.
    wave.points[1].y -= 0.001 * (stroke % 2);
    wave.RenderTable();
    p.engine.Block(0).SetDrawnWave(4, wave);
    for (const float x : p.Play(800)) sound.push_back(x);
  }
  sound.resize(65536);
  const Spectrum spectrum(sound, Player::kRate);
  EXPECT_LT(spectrum.LoudestBesideHarmonics(440, 20, 20000) - spectrum.Tone(440), -60);

  CustomWaveform upsideDown;
  for (auto& point : upsideDown.points) point.y = -point.y;
  upsideDown.RenderTable();
  const double before = p.Play(1)[0];
  p.engine.Block(0).SetDrawnWave(4, upsideDown);
  // Swapped at once, a sample of 0.3 would be followed by about -0.3. One frame after the change
  // the sound must still be close to the old wave, so the new one has to come in gradually.
  EXPECT_NEAR(p.Play(1)[0], before, 0.05);
  p.Play(4800);
}
