#include "patch.h"

using P = BlockParam;

namespace {

// For a bar.
std::vector<velmora_seq::Note> Chord(std::initializer_list<int> keys) {
  std::vector<velmora_seq::Note> notes;
  for (const int key : keys) notes.push_back(MakeNote(0, 3.95, key, 90));
  return notes;
}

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
  p.Level(0);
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
  p.Effects({{kEq, {0.3, -1, 2, 4, 100}},
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 35, 20, 1, 1}},
             {kReverb, {1.8, 1.6, 18, 45, 2, 6, 70}},
             Patch::Limit(-5)});
  p.Level(2.4);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.Macro(1, "Echoes", {{Patch::FX(kDelay, kDelayMix), 0.2}, {Patch::FX(kDelay, kDelayFeedback), 0.25}});
  p.Macro(2, "Ring", Patch::In({0, 1}, {{P::kDecay, 0.06}, {P::kRelease, 0.06}}));
  p.ModWheel(Patch::In({1}, {{P::kCutoff, 0.5}, {P::kVolume, 0.08}}));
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
             {kReverb, {3, 2.6, 24, 40, 2, 12, 75}},
             {kComp, {-8, 3, 1, 140, 100}}});
  p.Level(1.7);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.5}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}, {Patch::FX(kDelay, kDelayMix), 0.22}});
  p.Macro(2, "Sparkle", Patch::In({1, 2}, {{P::kVolume, 0.08}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.4}, {P::kDecay, 0.06}}));
}

// A whole night on eight blocks: "Play" starts it, and the keys play along.
void NeonAvenue(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 40},
              {P::kAttack, 1},
              {P::kDecay, 260},
              {P::kSustain, 35},
              {P::kRelease, 90},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kDiode},
              {P::kCutoff, 320},
              {P::kResonance, 30},
              {P::kFilterEnvAmount, 30},
              {P::kFilterDecay, 190},
              {P::kFilterSustain, 10},
              {P::kSplitOn, 1},
              {P::kSplitHigh, 51}});
  p.SetArp(0, {.beats = 0.25,
               .type = 0,
               .pitches = {0, 0, 12, 0, 0, 12, 0, 12},
               .gates = {0.6, 0.4, 0.5, 0.7},
               .velocities = {1, 0.6, 0.8, 0.7}});
  p.Block(1, {{P::kWaveform, kSquare}, {P::kVolume, 22},        {P::kPulseWidth, 30},
              {P::kUnison, 2},         {P::kDetune, 14},        {P::kWidth, 80},
              {P::kAttack, 2},         {P::kDecay, 420},        {P::kSustain, 30},
              {P::kRelease, 380},      {P::kVelSens, 80},       {P::kFilterType, kLowPass},
              {P::kCutoff, 2400},      {P::kResonance, 18},     {P::kFilterEnvAmount, 16},
              {P::kFilterDecay, 300},  {P::kFilterSustain, 20}, {P::kFilterKeyTrack, 40},
              {P::kSplitOn, 1},        {P::kSplitLow, 52}});
  p.SetArp(1, {.beats = 0.25,
               .type = 2,
               .pitches = {0, 12, 0, 0},
               .gates = {0.5, 0.3, 0.6, 0.4},
               .velocities = {1, 0.6, 0.85, 0.6, 0.75}});
  p.Block(2, {{P::kWaveform, kSawDown},
              {P::kVolume, 13},
              {P::kUnison, 5},
              {P::kDetune, 26},
              {P::kWidth, 100},
              {P::kAttack, 12},
              {P::kDecay, 800},
              {P::kSustain, 80},
              {P::kRelease, 900},
              {P::kVelSens, 52},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 4600},
              {P::kFilterKeyTrack, 30},
              {P::kSplitOn, 1},
              {P::kSplitLow, 52}});
  const struct {
    int block;
    const char* file;
    double volume;
  } drums[] = {{3, "Kick.wav", 50}, {4, "Snare.wav", 30}, {5, "Hat Closed.wav", 15}, {6, "Clap.wav", 18}};
  for (const auto& drum : drums) {  // on the highest keys, for the song
    p.Sample(drum.block, drum.file);
    const double key = 120 + drum.block;
    p.Block(drum.block, {{P::kVolume, drum.volume},
                         {P::kAttack, 0.1},
                         {P::kSustain, 100},
                         {P::kRelease, 400},
                         {P::kVelSens, 92},
                         {P::kKeyTracking, 0},
                         {P::kSampleBaseNote, 69},
                         {P::kSplitOn, 1},
                         {P::kSplitLow, key},
                         {P::kSplitHigh, key}});
  }
  p.Effects({{kChorus, {0.4, 40, 12, 2, 30}, {2}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 38, 22, 1, 3}, {1}},
             {kReverb, {2.6, 2.4, 20, 55, 0, 12, 65}, {1, 2, 4, 6}},
             {kComp, {-10, 3, 3, 120, 100}}});
  p.Level(-0.3);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0, 1, 2}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Space", {{Patch::FX(kReverb, kReverbMix), 0.18}, {Patch::FX(kDelay, kDelayMix), 0.2}});
  p.Macro(2, "Bite", Patch::In({0}, {{P::kResonance, 0.35}, {P::kFilterEnvAmount, 0.13}}));
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kCutoff, 0.4}}));

  const auto hats = [] {
    std::vector<velmora_seq::Note> notes;
    for (int i = 0; i < 16; ++i)
      notes.push_back(MakeNote(0.25 * i, 0.1, 125, i % 4 == 2 ? 115 : i % 2 ? 55 : 80));
    return notes;
  };
  const std::vector chords = {Chord({57, 60, 64, 71}), Chord({53, 57, 60, 64}), Chord({55, 60, 64, 67}),
                              Chord({55, 59, 62, 69})};
  p.Song(
      112,
      {{0,
        {{MakeNote(0, 3.95, 33)}, {MakeNote(0, 3.95, 29)}, {MakeNote(0, 3.95, 36)}, {MakeNote(0, 3.95, 31)}}},
       {1, chords},
       {2, chords},
       {3,
        {{MakeNote(0, 0.2, 123, 118), MakeNote(1, 0.2, 123, 110), MakeNote(2, 0.2, 123, 116),
          MakeNote(3, 0.2, 123, 110)}}},
       {4,
        {{MakeNote(1, 0.2, 124, 110), MakeNote(3, 0.2, 124, 112)},
         {MakeNote(1, 0.2, 124, 110), MakeNote(3, 0.2, 124, 112), MakeNote(3.75, 0.2, 124, 70)}}},
       {5, {hats()}},
       {6, {{MakeNote(3, 0.2, 126, 80)}}}});
}

void RainGate(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 26},
              {P::kUnison, 7},
              {P::kDetune, 30},
              {P::kWidth, 100},
              {P::kAttack, 4},
              {P::kDecay, 300},
              {P::kSustain, 70},
              {P::kRelease, 130},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 3800},
              {P::kResonance, 15},
              {P::kFilterEnvAmount, 10},
              {P::kFilterDecay, 160},
              {P::kFilterSustain, 30},
              {P::kFilterKeyTrack, 25}});
  p.SetArp(0, {.beats = 0.25,
               .type = 7,
               .gates = {0.8, 0.35, 0, 0.7, 0.35, 0, 0.8, 0.45},
               .velocities = {1, 0.55, 0.5, 0.85, 0.6, 0.5, 0.95, 0.7}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 7},
              {P::kAttack, 5},
              {P::kDecay, 500},
              {P::kSustain, 80},
              {P::kRelease, 900},
              {P::kVelSens, 52}});
  p.SetLfo(0, 0, {.rate = 16, .wave = kLfoTriangle, .synced = true}, {{P::kCutoff, 0.3}});
  p.Effects({{kEq, {0.3, -1.5, 3, 3, 100}},
             {kPhaser, {0.15, 55, 25, 30}, {0}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 35, 18, 1, 3}, {0}},
             {kReverb, {4, 3.5, 22, 55, 0, 20, 65}}});
  p.Level(-0.6);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.25}}));
  p.Macro(1, "Space", {{Patch::FX(kReverb, kReverbMix), 0.2}, {Patch::FX(kDelay, kDelayMix), 0.16}});
  p.Macro(2, "Ground", Patch::In({1}, {{P::kVolume, 0.035}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.4}, {P::kResonance, 0.3}}));
}

}  // namespace

PresetFolder Arps() {
  return {"Arps",
          {{"Aurora Steps", AuroraSteps},
           {"Copper Wheel", CopperWheel},
           {"Glass Relay", GlassRelay},
           {"Neon Avenue", NeonAvenue},
           {"Rain Gate", RainGate}}};
}
