/*
 * Builds eight arpeggiated sounds and gathers them in one folder. A function gets a Patch and
 * fills it: blocks with their tone and envelopes, then patterns and the links between them, then
 * effects, level and controllers. Blocks are known by number alone, and the same numbers come back
 * in links, effect lists, macros and songs, so moving a block means changing them all. Most of the
 * musical design lies in how step lists of different blocks fit together.
 */
#include "instrument/links/link.h"
#include "instrument/numbers/block_params.h"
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
  // Sixteen steps of a quarter beat last four beats. The bells below have five steps of 0.75,
  // which is 3.75 beats, so with both lists starting over at their ends the two patterns meet at
  // their beginnings again only after 60 beats.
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
  // kSendTo takes a bit mask here, not a plain block number: 1 << 1 sets bit 1 and has the value
  // 2. A bare 1 would set bit 0.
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
  // Both bell blocks have the same steps from the loop above and are tied together as well, so
  // that the two sines strike as one bell. A new rhythm belongs in the loop, not in one of the
  // blocks.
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
    // Number 1, because block 4 already uses its LFO 0 for the cutoff. The "Swing" macro reaches
    // for the gain of LFO 1 in blocks 3 and 4, so the number has to stay the same in both places.
    p.SetLfo(block, 1, {.rate = 1, .wave = kLfoSawUp, .synced = true, .gain = 33}, {{P::kVolume, 0.15}});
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

  // The last lists of the chorus and the delay are block numbers: the chorus takes the two chord
  // blocks, the delay the plucked pattern and the first bell. The hall names none.
  p.Effects({{kEq, {0.3, 0, 1, 3, 100}},
             {kChorus, {0.35, 45, 14, 2, 35}, {3, 4}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 42, 24, 1, 3}, {0, 1}},
             Patch::Hall(4.2, 24, 55, 1.1)});
  p.Level(0.2);
  p.Macro(0, "Bright", Patch::In({0, 4}, {{P::kCutoff, 0.22}}));
  // One macro in two calls with the same number and name, because In joins one list of blocks with
  // one list of targets. Here the chords get more LFO gain while the pattern and the bells get
  // swing. Block 2 isn't named, as its arpeggiator follows that of block 1.
  p.Macro(1, "Swing", Patch::In({3, 4}, {{P::Lfo(1, P::kLfoGain), 0.4}}));
  p.Macro(1, "Swing", Patch::In({0, 1}, {{P::kArpSwing, 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.2));
  p.Macro(3, "Snap", Patch::In({0}, {{P::kFilterEnvAmount, 0.2}, {P::kResonance, 0.25}}));
  p.ModWheel(Patch::In({0, 4}, {{P::kCutoff, 0.45}, {P::kResonance, 0.25}}));
  p.Aftertouch(Patch::In({4}, {{P::kCutoff, 0.4}}));
  p.LastMacros(0.33);

  // And "Play" answers too.
  const std::vector chords = {Chord({53, 60, 64, 69}), Chord({52, 59, 62, 67}), Chord({57, 60, 64, 71}),
                              Chord({55, 60, 64, 71})};
  // The bass has one note for each of the four chords. 41, 40 and 45 lie an octave below the
  // lowest notes 53, 52 and 57; the last chord has 55 at the bottom, but its bass is 48, an octave
  // below the 60 in it.
  p.Song(116, {{0, chords},
               {1, chords},
               {2, chords},
               {3, chords},
               {4, chords},
               {5, {Chord({41}), Chord({40}), Chord({45}), Chord({48})}}});
}

void CopperWheel(Patch& p) {
  p.Sample(0, "Metal Bar.wav");
  // No waveform is set, since the sample of the line above is the source of this block.
  p.Block(0, {{P::kVolume, 45},
              {P::kAttack, 0.5},
              {P::kDecay, 700},
              {P::kSustain, 15},
              {P::kRelease, 350},
              {P::kVelSens, 80}});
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
  // One constant for both blocks, so that the metal and the square wave can't drift apart when a
  // step is changed. All three lists have eight entries, which makes a turn of two beats. The gate
  // of 0 is a rest: the fourth step is silent.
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
  p.Touch({0});
  p.Effects({{kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 35, 20, 1, 1}},
             Patch::Room(18),
             Patch::Hall(1.8, 12, 45),
             Patch::Limit(-7)});
  p.Level(6.1);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.Macro(1, "Limp", Patch::In({0}, {{P::kArpSwing, 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.2));
  p.Macro(3, "Spokes", Patch::In({1}, {{P::kVolume, 0.16}, {P::kFilterEnvAmount, 0.15}}));
  // Two calls, as the wheel opens the cutoff of both blocks but raises the volume of the square
  // wave alone.
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.1}}));
  p.LastMacros(0.33);
}

// Two patterns on both sides: the second follows the steps of the first.
void GlassRelay(Patch& p) {
  // The octave also picks the volume: 0 gives 38 and 1 gives 33, so the higher voice is the softer
  // one. The int has to be converted by hand, because braces don't let an int variable narrow to a
  // double.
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
  // The two patterns interlock. Counted from 0, this one sounds on steps 0, 2, 3 and 5 and has
  // gates of 0 on 1 and 4, just where the answer below sounds. Both have six steps, 1.5 beats in
  // all. A gate changed in one list needs its counterpart in the other, or the voices collide or
  // leave a hole.
  p.SetArp(0,
           {.beats = 0.25, .type = 0, .pitches = {0, 12, 0, 0, 12, 0}, .gates = {0.6, 0, 0.6, 0.4, 0, 0.8}});
  const Patch::Arp answer{.beats = 0.25,
                          .type = 3,
                          .pitches = {0, 0, 0, 0, 12, 0},
                          .gates = {0, 0.7, 0, 0, 0.7, 0},
                          .velocities = {0.8}};
  p.SetArp(1, answer);
  // The high sine has the answer's steps and follows block 1, so it adds a glint to the answer and
  // not to the first voice.
  p.SetArp(2, answer);
  p.FollowArp(2, 1);
  p.SetLfo(0, 0, {.rate = 0.23, .wave = kLfoTriangle}, {{P::kCutoff, 0.2}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.75), 50, 28, 1, 3}},
             Patch::Room(12),
             Patch::Hall(3, 20, 40)});
  p.Level(2.7);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.5}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Stumble", Patch::In({0, 1}, {{P::kArpSwing, 0.2}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.15));
  p.Macro(2, "Space", Patch::In({0, 1}, {{P::kVolume, 0.08}}));  // dry, it would be louder
  p.Macro(3, "Ping", Patch::In({0, 1}, {{P::kResonance, 0.25}, {P::kFilterEnvAmount, 0.07}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.2}, {P::kDecay, 0.03}}));
  p.LastMacros();
  // This comes after LastMacros, as do the macros numbered 4 in other patches here. Keep that
  // order when adding one.
  p.Macro(5, "Length", Patch::In({0, 1}, {{P::kDecay, 0.08}}));
}

// Eight wheels, and only the first one knows the time: each of the others steps when the wheel that turns it
// plays a loud note, or any note at all.
void TowerClock(Patch& p) {
  // A wheel names one of these to say which notes of its driver move it on. The velocities in the
  // table leave a wide gap for that: the soft ones are 0.4 or 0.42, the loud ones 0.8 or more. A
  // value in between would make it unclear which wheels turn.
  constexpr int kLoudNotes = 2, kAllNotes = 3;  // of an arpeggiator's outputs
  // The place in the table is the block number, and turnedBy refers to it, with -1 for the wheel
  // that keeps the time. Wheel 0 turns 1 and 3, 1 turns 2, 2 turns 4, 3 turns 5 and 6, and 5 turns
  // 7. For example, wheel 0 has three loud notes in its eight steps, so wheel 1 moves three steps
  // in two beats; two of its own five are loud, and only these move wheel 2.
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
  // The bound has to match the number of rows above. A few settings in the loop also go by the
  // row's place: the slow attack for 4, the base note for 5, and for 6 a base note of its own and
  // no key tracking. If rows change places, these numbers have to go with them.
  for (int b = 0; b < 8; ++b) {
    const auto& wheel = wheels[b];
    if (wheel.file) p.Sample(b, wheel.file);
    const bool isShaker = b == 6;
    // The release is derived from the decay, so a wheel's length is set in one place: a decay of
    // 700 gives a release of 420, one of 300 gives 180. The sustain is 0, so a note dies away even
    // under a long gate.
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
    // The second call for the same block adds to the first one. Only the row without a file comes
    // here, and it needs a waveform in place of the sample.
    if (!wheel.file) p.Block(b, {{P::kWaveform, kTriangle}, {P::kRetrigger, 1}});
    p.SetArp(b, wheel.arp);
    // Wheel 0 is left out by its -1 and runs on its own beats. The other rows give no beats, as
    // their steps come from the driver named here.
    if (wheel.turnedBy >= 0) p.StepWith(b, LinkSource::Arp(wheel.turnedBy, wheel.by));
  }
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 30, 14, 1, 3}, {0, 1, 5, 7}},
             Patch::Room(16),
             Patch::Hall(2.6, 16, 40),
             Patch::Limit(-5)});
  p.Level(10);
  p.Macro(0, "Bronze", Patch::In({1}, {{P::kVolume, 0.45}}));
  // The other half of "Bronze": while the metal bar gets louder, the string and both pianos step
  // back, so that the macro shifts the balance and doesn't just add level.
  p.Macro(0, "Bronze", Patch::In({0, 5, 7}, {{P::kVolume, -0.2}}));
  // The rate of wheel 0 is enough. It drives all the others, directly or through another wheel, so
  // the whole clock speeds up with it and the ratios between the wheels stay as they are.
  p.Macro(1, "Speed", Patch::In({0}, {{P::kArpRate, 0.065}}));
  p.Macro(1, "Speed", Patch::In({0, 1, 3, 5}, {{P::kVolume, -0.1}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.16));
  p.Macro(3, "Small Wheels", Patch::In({3, 6}, {{P::kVolume, 0.5}}));
  p.Macro(3, "Small Wheels", Patch::In({0}, {{P::kVolume, -0.15}}));
  p.ModWheel(Patch::In({0}, {{P::kArpRate, 0.065}}));
  p.LastMacros(0.35, 0.25);
}

// The left hand drives: its loud notes, and only these, let the right hand's chord answer.
void TwoHands(Patch& p) {
  constexpr int kLoudNotes = 2;  // of an arpeggiator's outputs
  // The first key of the right hand. The left one ends at kMiddle - 1, so 56 belongs to the left
  // and 57 to the right: no key sounds in both hands and none falls between them.
  constexpr double kMiddle = 57;
  p.Block(0, {{P::kWaveform, kSawDown},
              {P::kRetrigger, 1},
              {P::kVolume, 54},
              {P::kAttack, 1},
              {P::kDecay, 330},
              {P::kSustain, 10},
              {P::kRelease, 120},
              {P::kVelSens, 70},
              {P::kResonance, 28},
              {P::kFilterAttack, 0.5},
              {P::kFilterDecay, 160},
              {P::kFilterSustain, 0},
              {P::kFilterEnvAmount, 24},
              {P::kSplitOn, 1},
              {P::kSplitHigh, kMiddle - 1}});
  // The cutoff and the filter style come in through Touch here, while the filter's envelope is in
  // the block's own list above.
  p.Touch({0}, {.cutoff = 240, .reach = 0.35, .style = kDiode});
  // Eight steps of a quarter beat make two beats. The velocities 1, 0.95 and 0.9 on steps 0, 3 and
  // 6 are the loud notes, the others are 0.4 at most. So the right hand is moved on three times in
  // two beats, and raising a soft step would give it one more answer.
  p.SetArp(0, {.beats = 0.25,
               .pitches = {0, 0, 12, 0, 0, 12, 0, 7},
               .gates = {0.7, 0.4, 0.5},
               .velocities = {1, 0.35, 0.4, 0.95, 0.35, 0.4, 0.9, 0.35}});
  p.Sample(1, "Metal Bar.wav");
  // These lines hold just what differs between the two voices of the answer; the loop adds what
  // they share. No setting except the pan, which the loop picks by number, has to be looked for in
  // both places.
  p.Block(1, {{P::kVolume, 34}, {P::kDecay, 1100}});
  p.Block(2, {{P::kWaveform, kSquare}, {P::kPulseWidth, 30}, {P::kVolume, 22}, {P::kDecay, 420}});
  for (const int b : {1, 2}) {
    p.Block(b, {{P::kAttack, 0.5},
                {P::kSustain, 0},
                {P::kRelease, 500},
                {P::kVelSens, 70},
                {P::kPan, b == 1 ? 35.0 : -20.0},
                {P::kSplitOn, 1},
                {P::kSplitLow, kMiddle}});
    p.Touch({b}, {.cutoff = 700});
    // No beats are given, as the steps come from the left hand through StepWith. The right hand's
    // pattern therefore stands still as long as the left one plays no loud note.
    p.SetArp(b, {.type = 2, .pitches = {0, 0, 12, 0, 0}, .gates = {0.9}, .velocities = {0.95, 0.7, 0.8}});
    p.StepWith(b, LinkSource::Arp(0, kLoudNotes));
  }
  p.FollowArp(2, 1);
  // The right hand alone is heard too, very softly.
  p.Block(3, {{P::kWaveform, kTriangle},
              {P::kVolume, 15},
              {P::kAttack, 3},
              {P::kDecay, 1600},
              {P::kSustain, 30},
              {P::kRelease, 700},
              {P::kVelSens, 60},
              {P::kSplitOn, 1},
              {P::kSplitLow, kMiddle}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 36, 18, 1, 3}, {1, 2}},
             Patch::Room(14),
             Patch::Hall(2.4, 14, 45),
             Patch::Limit(-5)});
  p.Level(2.4);
  p.Macro(0, "Bright", Patch::In({0, 1, 2}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Answer", Patch::In({1, 2}, {{P::kVolume, 0.14}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.18));
  p.Macro(3, "Drive Belt", Patch::In({0}, {{P::kResonance, 0.3}, {P::kFilterEnvAmount, 0.2}}));
  // The right hand runs free, an octave higher and higher.
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.25);
}

// A hand that strums: down on the beat, up between them.
void CampfireHand(Patch& p) {
  p.Sample(0, "Steel Middle.wav");
  p.Block(0, {{P::kSampleBaseNote, 58},
              {P::kSampleStartRandom, 0.003},  // or strokes on one string would add up on some keys only
              {P::kVolume, 46},
              {P::kAttack, 0.5},
              {P::kDecay, 2400},
              {P::kSustain, 0},
              {P::kRelease, 700},
              {P::kVelSens, 75},
              {P::kFilterAttack, 0.5},
              {P::kFilterDecay, 200},
              {P::kFilterSustain, 0}});
  p.Touch({0}, {.cutoff = 650});
  // Twelve steps in half a beat: one for each string, and then the hand is in the air.
  p.SetArp(0, {.beats = 1.0 / 24,
               .type = 2,
               .pitches = {0},
               .gates = {1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0},
               .velocities = {0.95, 0.8, 0.75, 0.7, 0.65, 0.6}});
  p.SetLfo(0, 0, {.rate = 1, .wave = kLfoSquare, .synced = true}, {{P::kVolume, 0.1}, {P::kCutoff, 0.06}});
  p.Effects({Patch::Room(22), Patch::Hall(1.6, 9, 50), Patch::Limit(-6)});
  p.Level(-1.2);
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.15}}));
  // The amount is negative, so turning "Pace" up takes the rate down.
  p.Macro(1, "Pace", Patch::In({0}, {{P::kArpRate, -0.065}}));
  p.Macro(2, "Space", Patch::Space(0.25));
  p.Macro(3, "Pick", Patch::In({0}, {{P::kFilterEnvAmount, 0.25}, {P::kResonance, 0.15}}));
  // The ball of the hand lies down on the strings.
  p.ModWheel(Patch::In({0}, {{P::kDecay, -0.2}, {P::kRelease, -0.2}, {P::kCutoff, -0.12}}));
  p.LastMacros(0.16);
  p.Macro(4, "Attack", Patch::In({0}, {{P::kAttack, 0.06}}));
}

// Whole chords, cut into a rhythm.
void PaperCutter(Patch& p) {
  // b is used as a switch as well as a block number: 0 is the wide saw with five voices, 1 the
  // softer square an octave above it with two.
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, b ? kSquare : kSawUp},
                {P::kVolume, b ? 17.0 : 24.0},
                {P::kOctave, b ? 1.0 : 0.0},
                {P::kUnison, b ? 2.0 : 5.0},
                {P::kDetune, 22},
                {P::kWidth, 100},
                {P::kAttack, 2},
                {P::kDecay, 500},
                {P::kSustain, 70},
                {P::kRelease, 60},
                {P::kVelSens, 60},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 1300},
                {P::kResonance, 18},
                {P::kFilterKeyTrack, 35}});
    // The square sounds on steps 2, 5 and 7, where the saw sounds too, so it only puts an edge on
    // some of the chords. Steps 1 and 4 are silent in both, and these are the cuts. The zeros are
    // written as 0.0 because the vector's type is deduced from its entries: mixed with a plain 0
    // it wouldn't compile.
    p.SetArp(b, {.beats = 0.25,
                 .type = 7,
                 .pitches = {0},
                 .gates = b ? std::vector{0.0, 0.0, 0.5, 0.0, 0.0, 0.5, 0.0, 0.3}
                            : std::vector{0.8, 0.0, 0.4, 0.8, 0.0, 0.3, 0.9, 0.4},
                 .velocities = {1, 0.6, 0.7, 0.95, 0.6, 0.7, 0.9, 0.6}});
    p.SetLfo(b, 0, {.rate = 16, .wave = kLfoTriangle, .synced = true}, {{P::kCutoff, 0.2}});
  }
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 34, 18, 1, 3}},
             Patch::Hall(2.2, 18, 45, 1),
             Patch::Limit(-6)});
  p.Level(1.5);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Limp", Patch::In({0, 1}, {{P::kArpSwing, 0.6}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.2));
  p.Macro(3, "Blade", Patch::In({0, 1}, {{P::kResonance, 0.35}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.4}}));
  p.LastMacros(0.35, 0.26);
  p.Macro(4, "Attack", Patch::In({0, 1}, {{P::kAttack, 0.07}}));
}

// The wheel is the crank of a barrel organ: each bit of its way plays the next pins. While it stands still,
// the barrel creeps on by itself.
void CrankOrgan(Patch& p) {
  // Both pipes have sixteen pins, and their octave jumps never fall on the same step: the first
  // jumps on 3, 6, 9, 13 and 15, the second on 1, 5, 8, 11 and 14. So one pipe stays down while
  // the other goes up. Keep the lists equally long, or they slide against each other.
  const struct {
    Wave wave;
    int octave;
    double volume, pan;
    std::vector<int> pins;
  } pipes[] = {{kSquare, 0, 20, -30, {0, 0, 0, 12, 0, 0, 12, 0, 0, 12, 0, 0, 0, 12, 0, 12}},
               {kTriangle, 1, 34, 30, {0, 12, 0, 0, 0, 12, 0, 0, 12, 0, 0, 12, 0, 0, 12, 0}}};
  for (int b = 0; b < 2; ++b) {
    p.Block(b, {{P::kWaveform, pipes[b].wave},
                {P::kPulseWidth, 38},
                {P::kVolume, pipes[b].volume},
                {P::kOctave, double(pipes[b].octave)},
                {P::kPan, pipes[b].pan},
                {P::kAttack, 8},
                {P::kDecay, 400},
                {P::kSustain, 75},
                {P::kRelease, 90},
                {P::kVelSens, 50},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 2200},
                {P::kFilterKeyTrack, 60}});
    p.SetArp(b, {.type = 9, .pitches = pipes[b].pins, .gates = {0.85}, .velocities = {1, 0.7, 0.8, 0.7}});
    // One of two sources of steps for the same block. The modulation wheel turns the barrel by
    // hand, and the LFO set up below keeps it creeping, which is why the pattern has no beats of
    // its own.
    p.StepWith(b, LinkSource::Performance(LinkSource::kModWheel), 0.5);
    // The list of targets is empty on purpose: this LFO moves no parameter and is there to be
    // counted by StepWith in the next line. Without it, the barrel would stand still whenever the
    // wheel does.
    p.SetLfo(b, 0, {.rate = 4, .wave = kLfoSawUp, .synced = true}, {});
    p.StepWith(b, LinkSource::Lfo(b, 0), 0.5);
    // The tremble of the pipes in volume and pitch. It has to stay LFO 1, as "Loose Pipes" turns
    // up the gain of that number.
    p.SetLfo(b, 1, {.rate = 5.4, .gain = 25}, {{P::kVolume, 0.22}, {P::kFine, 0.4}});
  }
  p.Sample(2, "Breath Loop.wav");  // the bellows
  // The bellows get no arpeggiator, so the noise goes on in a loop under the pins while a key is
  // down. Without key tracking it doesn't change with the key.
  p.Block(2, {{P::kVolume, 1.5},
              {P::kSampleLoop, 1},
              {P::kAttack, 60},
              {P::kSustain, 90},
              {P::kRelease, 200},
              {P::kVelSens, 50},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 72}});
  p.Effects({Patch::Room(22), Patch::Hall(1.8, 10, 50)});
  p.Level(-2.6);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Loose Pipes", Patch::In({0, 1}, {{P::Lfo(1, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.25));
  p.Macro(3, "Bellows", Patch::In({2}, {{P::kVolume, 0.1}}));
  p.Aftertouch(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.33);
  p.Macro(4, "Attack", Patch::In({0, 1}, {{P::kAttack, 0.08}}));
}

}  // namespace

// The functions above are local to this file, so this list is the only way to them. A new sound
// has to be entered here, in the alphabetical order of the titles, which isn't the order of the
// functions.
PresetFolder Arps() {
  return {"Arps",
          {{"Aurora Steps", AuroraSteps},
           {"Campfire Hand", CampfireHand},
           {"Copper Wheel", CopperWheel},
           {"Crank Organ", CrankOrgan},
           {"Glass Relay", GlassRelay},
           {"Paper Cutter", PaperCutter},
           {"Tower Clock", TowerClock},
           {"Two Hands", TwoHands}}};
}
