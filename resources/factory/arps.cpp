#include "patch.h"

using P = BlockParam;

namespace {

// The first sound that anybody hears: a plucked pattern over soft chords, and bells that cross its rhythm.
void AuroraSteps(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 52},
              {P::kUnison, 4},
              {P::kDetune, 16},
              {P::kWidth, 75},
              {P::kAttack, 1},
              {P::kDecay, 520},
              {P::kSustain, 18},
              {P::kRelease, 420},
              {P::kVelSens, 88},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 2000},
              {P::kResonance, 22},
              {P::kFilterEnvAmount, 34},
              {P::kFilterKeyTrack, 35},
              {P::kFilterVelocity, 35},
              {P::kFilterAttack, 0.5},
              {P::kFilterDecay, 260},
              {P::kFilterSustain, 26},
              {P::kFilterRelease, 260}});
  p.SetArp(0, {.beats = 0.25,
               .type = 2,
               .pitches = {0, 0, 12, 0, 0, 12, 0, 0, 12, 0, 0, 12, 0, 12, 0, 24},
               .gates = {0.55, 0.35, 0.75, 0.4},
               .velocities = {1, 0.5, 0.8, 0.55, 0.7, 0.95, 0.5, 0.65}});
  // Bells: two sines, every three sixteenths.
  p.Block(1, {{P::kWaveform, kSine},
              {P::kVolume, 25},
              {P::kOctave, 1},
              {P::kAttack, 1},
              {P::kDecay, 1100},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 66},
              {P::kPan, 25}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 18},
              {P::kOctave, 2},
              {P::kTune, 10},
              {P::kFine, -14},
              {P::kAttack, 0.5},
              {P::kDecay, 380},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1 << 1}});
  for (const int block : {1, 2}) {
    p.SetArp(block, {.beats = 0.75,
                     .type = 1,
                     .pitches = {12, 0, 12, 12, 0},
                     .gates = {0.9},
                     .velocities = {0.9, 0.6, 0.75}});
  }
  p.FollowArp(2, 1);
  // The chord itself. It answers the keys at once, whatever the pattern waits for.
  p.Block(3, {{P::kWaveform, kTriangle},
              {P::kVolume, 15},
              {P::kUnison, 3},
              {P::kDetune, 18},
              {P::kWidth, 90},
              {P::kAttack, 4},
              {P::kDecay, 1100},
              {P::kSustain, 50},
              {P::kRelease, 1300},
              {P::kVelSens, 44}});
  p.Block(4, {{P::kWaveform, kSawDown},
              {P::kVolume, 9.5},
              {P::kUnison, 5},
              {P::kDetune, 24},
              {P::kWidth, 100},
              {P::kAttack, 900},
              {P::kDecay, 900},
              {P::kSustain, 85},
              {P::kRelease, 1500},
              {P::kVelSens, 44},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 2400},
              {P::kResonance, 8},
              {P::kFilterKeyTrack, 30}});
  p.SetLfo(4, 0, {.rate = 16, .wave = kLfoTriangle, .synced = true}, {{P::kCutoff, 0.22}});
  p.SetLfo(0, 0, {.rate = 8, .synced = true}, {{P::kCutoff, 0.13}});
  // Everything behind the pattern breathes with the beat.
  for (const int block : {3, 4}) {
    p.SetLfo(block, 1, {.rate = 1, .wave = kLfoSawUp, .synced = true}, {{P::kVolume, 0.05}});
  }
  // Low keys bring a bass along.
  p.Block(5, {{P::kWaveform, kTriangle},
              {P::kVolume, 21},
              {P::kOctave, -1},
              {P::kAttack, 3},
              {P::kDecay, 260},
              {P::kSustain, 25},
              {P::kRelease, 160},
              {P::kVelSens, 59},
              {P::kSplitOn, 1},
              {P::kSplitHigh, 50},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 700}});
  p.SetArp(5, {.beats = 0.5, .gates = {0.8, 0.5, 0.7, 0.6}, .velocities = {1, 0.7, 0.85, 0.75}});

  p.Effects({{kEq, {0.3, 0, 1, 3, 100}},
             {kChorus, {0.35, 45, 14, 2, 35}, {3, 4}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 42, 24, 1, 3}, {0, 1}},
             {kReverb, {4.2, 3.4, 24, 55, 0, 18, 65}}});
  p.Level(-0.2);
  p.Macro(0, "Bright", Patch::In({0, 4}, {{P::kCutoff, 0.22}}));
  p.Macro(1, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}, {Patch::FX(kDelay, kDelayMix), 0.2}});
  p.Macro(2, "Bells", Patch::In({1}, {{P::kVolume, 0.13}}));
  p.Macro(3, "Chords", Patch::In({3, 4}, {{P::kVolume, 0.055}}));
  p.ModWheel(Patch::In({0, 4}, {{P::kCutoff, 0.45}, {P::kResonance, 0.25}}));
  p.Aftertouch(Patch::In({4}, {{P::kCutoff, 0.4}}));
  // And "Play" answers too.
  const std::vector chords = {Chord({57, 60, 64, 71}), Chord({53, 60, 64, 69}), Chord({55, 60, 64, 67}),
                              Chord({55, 59, 62, 69})};
  p.Song(116, {{0, chords},
               {1, chords},
               {2, chords},
               {3, chords},
               {4, chords},
               {5, {Chord({45}), Chord({41}), Chord({48}), Chord({43})}}});
}

void CopperWheel(Patch& p) {
  p.Sample(0, "Metal Bar.wav");
  p.Block(0, {{P::kFilterType, kLowPass},
              {P::kCutoff, 4500},
              {P::kFilterKeyTrack, 50},
              {P::kVolume, 45},
              {P::kAttack, 0.5},
              {P::kDecay, 700},
              {P::kSustain, 15},
              {P::kRelease, 350},
              {P::kVelSens, 92}});
  p.Block(1, {{P::kWaveform, kSquare},
              {P::kVolume, 14},
              {P::kOctave, -1},
              {P::kPulseWidth, 32},
              {P::kAttack, 1},
              {P::kDecay, 240},
              {P::kSustain, 0},
              {P::kRelease, 160},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kDiode},
              {P::kCutoff, 2600},
              {P::kResonance, 35},
              {P::kFilterEnvAmount, 28},
              {P::kFilterDecay, 170},
              {P::kFilterSustain, 0}});
  // The keys themselves, at once; the wheel keeps the time.
  p.Block(2, {{P::kWaveform, kTriangle},
              {P::kVolume, 11},
              {P::kAttack, 2},
              {P::kDecay, 900},
              {P::kSustain, 12},
              {P::kRelease, 400},
              {P::kVelSens, 80}});
  const Patch::Arp arp{.beats = 0.25,
                       .type = 6,
                       .swing = 55,
                       .pitches = {0, 0, 12, 0, 0, -12, 0, 12},
                       .gates = {0.8, 0.4, 0.6, 0, 0.7, 0.4, 0.9, 0.5},
                       .velocities = {1, 0.5, 0.75, 0.5, 0.85, 0.55, 0.9, 0.65},
                       .ties = {6}};
  p.SetArp(0, arp);
  p.SetArp(1, arp);
  p.FollowArp(1, 0);
  p.SetLfo(0, 0, {.rate = 3, .synced = true}, {{P::kPan, 0.5}});
  p.Effects({{kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 35, 20, 1, 1}},
             {kReverb, {1.8, 1.6, 18, 45, 2, 6, 70}},
             Patch::Limit(-7)});
  p.Level(3.1);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.Macro(1, "Echoes", {{Patch::FX(kDelay, kDelayMix), 0.2}, {Patch::FX(kDelay, kDelayFeedback), 0.25}});
  p.Macro(2, "Ring", Patch::In({0, 1}, {{P::kDecay, 0.06}, {P::kRelease, 0.06}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.05}}));
}

// Two patterns on both sides: the second follows the steps of the first.
void GlassRelay(Patch& p) {
  const auto glass = [&](int block, int octave, double pan) {
    p.Block(block, {{P::kWaveform, kSquare},
                    {P::kPulseWidth, 28},
                    {P::kVolume, octave ? 33.0 : 38.0},
                    {P::kOctave, double(octave)},
                    {P::kPan, pan},
                    {P::kAttack, 1.5},
                    {P::kDecay, 480},
                    {P::kSustain, 8},
                    {P::kRelease, 500},
                    {P::kVelSens, 80},
                    {P::kFilterType, kLowPass},
                    {P::kFilterStyle, kStateVariable},
                    {P::kCutoff, 1050},
                    {P::kResonance, 28},
                    {P::kFilterEnvAmount, 18},
                    {P::kFilterKeyTrack, 60},
                    {P::kFilterDecay, 200},
                    {P::kFilterSustain, 0}});
  };
  glass(0, 0, -45);
  glass(1, 1, 45);
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 9},
              {P::kOctave, 2},
              {P::kAttack, 0.5},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 350},
              {P::kVelSens, 92}});
  // The keys themselves, at once.
  p.Block(3, {{P::kWaveform, kTriangle},
              {P::kVolume, 13},
              {P::kAttack, 2},
              {P::kDecay, 1200},
              {P::kSustain, 15},
              {P::kRelease, 700},
              {P::kVelSens, 80}});
  p.SetArp(0,
           {.beats = 0.25, .type = 0, .pitches = {0, 12, 0, 0, 12, 0}, .gates = {0.6, 0, 0.6, 0.4, 0, 0.8}});
  const Patch::Arp answer{.beats = 0.25,
                          .type = 3,
                          .pitches = {0, 0, 0, 0, 12, 0},
                          .gates = {0, 0.7, 0, 0, 0.7, 0},
                          .velocities = {0.8}};
  p.SetArp(1, answer);
  p.SetArp(2, answer);
  p.FollowArp(2, 1);
  p.SetLfo(0, 0, {.rate = 0.23, .wave = kLfoTriangle}, {{P::kCutoff, 0.2}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.75), 50, 28, 1, 3}},
             {kReverb, {3, 2.6, 24, 40, 2, 12, 75}}});
  p.Level(1.4);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.5}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}, {Patch::FX(kDelay, kDelayMix), 0.22}});
  p.Macro(2, "Sparkle", Patch::In({1, 2}, {{P::kVolume, 0.08}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.2}, {P::kDecay, 0.03}}));
}

// Eight wheels, and only the first one knows the time: each of the others steps when the wheel that turns it
// plays a loud note, or any note at all.
void TowerClock(Patch& p) {
  constexpr int kLoudNotes = 2, kAllNotes = 3;  // of an arpeggiator's outputs
  const struct {
    const char* file;  // null: a triangle
    double volume, octave, pan, decay;
    int turnedBy, by;
    Patch::Arp arp;
  } wheels[] = {
      {"String.wav",
       34,
       0,
       -15,
       700,
       -1,
       0,
       {.beats = 0.25,
        .pitches = {0, 12, 0, 0, 12, 0, 0, 12},
        .gates = {0.8},
        .velocities = {1, 0.4, 0.42, 0.95, 0.4, 0.42, 0.9, 0.4}}},
      {"Metal Bar.wav",
       21,
       1,
       35,
       1500,
       0,
       kLoudNotes,
       {.type = 1, .pitches = {0, 0, 12, 0, 0}, .gates = {0.9}, .velocities = {0.9, 0.4, 0.42, 0.8, 0.4}}},
      {nullptr, 34, -2, 0, 900, 1, kLoudNotes, {.pitches = {0}, .gates = {1}, .velocities = {1, 0.42}}},
      {"Wood Block.wav",
       13,
       1,
       -45,
       160,
       0,
       kAllNotes,
       {.type = 2,
        .pitches = {0, 0, 12},
        .gates = {0.5},
        .velocities = {0.4, 0.4, 0.9, 0.4, 0.8, 0.42, 0.4}}},
      {"Vowel Loop.wav",
       13,
       0,
       20,
       1800,
       2,
       kAllNotes,
       {.type = 1, .pitches = {0}, .gates = {1}, .velocities = {0.8}}},
      {"Piano High.wav",
       20,
       0,
       50,
       900,
       3,
       kLoudNotes,
       {.pitches = {0, 12, 0}, .gates = {0.8}, .velocities = {0.8, 0.42, 0.42}}},
      {"Shaker.wav",
       12,
       0,
       -30,
       300,
       3,
       kAllNotes,
       {.pitches = {0}, .gates = {0.5}, .velocities = {0.4, 0.8, 0.42}}},
      {"Piano Middle.wav",
       23,
       0,
       -50,
       1600,
       5,
       kLoudNotes,
       {.type = 1, .pitches = {0, 0, 12}, .gates = {0.9}, .velocities = {0.9}}}};
  for (int b = 0; b < 8; ++b) {
    const auto& wheel = wheels[b];
    if (wheel.file) p.Sample(b, wheel.file);
    const bool isShaker = b == 6;
    p.Block(b, {{P::kVolume, wheel.volume},
                {P::kOctave, wheel.octave},
                {P::kPan, wheel.pan},
                {P::kAttack, b == 4 ? 90.0 : 0.5},
                {P::kDecay, wheel.decay},
                {P::kSustain, 0},
                {P::kRelease, 0.6 * wheel.decay},
                {P::kVelSens, 90},
                {P::kKeyTracking, double(!isShaker)},
                {P::kSampleBaseNote, isShaker ? 69.0
                                     : b == 5 ? 84.0
                                              : 60.0}});
    if (!wheel.file) p.Block(b, {{P::kWaveform, kTriangle}, {P::kRetrigger, 1}});
    p.SetArp(b, wheel.arp);
    if (wheel.turnedBy >= 0) p.StepWith(b, LinkSource::Arp(wheel.turnedBy, wheel.by));
  }
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 30, 14, 1, 3}, {0, 1, 5, 7}},
             {kReverb, {2.6, 2.8, 20, 40, 2, 10, 72}},
             Patch::Limit(-5)});
  p.Level(8.5);
  p.Macro(0, "Speed", Patch::In({0}, {{P::kArpRate, 0.065}}));
  p.Macro(1, "Small Wheels", Patch::In({1, 3, 5, 6}, {{P::kVolume, 0.22}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.2}, {Patch::FX(kDelay, kDelayMix), 0.16}});
  p.ModWheel(Patch::In({0}, {{P::kArpRate, 0.065}}));
}

}  // namespace

PresetFolder Arps() {
  return {"Arps",
          {{"Aurora Steps", AuroraSteps},
           {"Copper Wheel", CopperWheel},
           {"Glass Relay", GlassRelay},
           {"Tower Clock", TowerClock}}};
}
