/*
 * Builds the presets that bring a whole song with them. Each function first sets up its blocks,
 * effects and macros, then fills a Project with bars of notes and clips, and hands it to the patch
 * at the end. A song's track has the number of the block it plays, so the enums name both. Key
 * splits keep the parts apart: keys for the player below, and often some at the top that only the
 * song uses. Positions and lengths are in beats, four to a bar, and notes count from the start of
 * their own bar.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "samples.h"

using P = BlockParam;

// Here "Play" answers too. These are the heaviest sounds.

namespace {

using Notes = std::vector<velmora_seq::Note>;

// Bar 3 starts at beat 12. The notes keep their own times from 0 to 4 and are not moved.
void AddBar(velmora_seq::Track& track, int bar, const Notes& notes) {
  auto& item = track.items.emplace_back();
  item.start = 4.f * static_cast<float>(bar);
  item.length = 4;
  item.notes = notes;
}
void AddClip(velmora_seq::AudioTrack& track, double beat, double length, const char* file) {
  auto& clip = track.items.emplace_back();
  clip.start = static_cast<float>(beat);
  clip.length = static_cast<float>(length);
  clip.samplePath = std::string("Factory Samples/") + file;
}
// Works on its own copy, so the chord it was given can be used again for other tracks.
Notes Moved(Notes notes, int semitones) {
  for (velmora_seq::Note& note : notes) note.pitch += semitones;
  return notes;
}

// A whole night on eight blocks: "Play" starts it, and the keys play along.
void NeonAvenue(Patch& p) {
  // The bass has the keys up to 51; the arp and the pad begin at 52. The song keeps to this: its
  // roots go no higher than 38, its chords no lower than 53.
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
  p.Block(1, {{P::kWaveform, kSquare}, {P::kVolume, 29},        {P::kPulseWidth, 30},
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
              {P::kVolume, 17},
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
  } drums[] = {{3, "Kick.wav", 33}, {4, "Snare.wav", 19}, {5, "Hat Closed.wav", 10}, {6, "Clap.wav", 20}};
  // The key follows from the block: kick 123, snare 124, hat 125, clap 126. The song below writes
  // these numbers out, so a drum that changes its block needs new notes too. Each has just one
  // key, and key tracking is off, as a key so high would otherwise shift the sample far up.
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
  // At a gain of 0 nothing moves. "Pump" raises it, and the arp and the pad then swell once with
  // each turn of the synced saw.
  for (const int b : {1, 2})
    p.SetLfo(b, 0, {.rate = 1, .wave = kLfoSawUp, .synced = true, .gain = 0},
             {{P::kVolume, b == 1 ? 0.25 : 0.15}});
  // The last list of an effect names the blocks that go into it. Here the bass, the kick and the
  // hat stay out of the reverb, so the low end and the beat remain dry.
  p.Effects({{kChorus, {0.4, 40, 12, 2, 30}, {2}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 38, 22, 1, 3}, {1}},
             {kReverb, {2.6, 1.2, 20, 55, 0, 0.1, 85}, {1, 2, 4, 6}}});
  p.Level(-3.5);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0, 1, 2}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Pump", Patch::In({1, 2}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18, 0.2));
  p.Macro(3, "Bite", Patch::In({0, 1, 2}, {{P::kResonance, 0.35}, {P::kFilterEnvAmount, 0.13}}));
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kCutoff, 0.4}}));
  p.LastMacros(0.16);

  // Eight bars on the avenue, then eight through a quieter street that finds its way back.
  enum { kBass, kArp, kPad, kKick, kSnare, kHat, kClap };
  velmora_seq::Project song;
  song.tempo = 112;
  song.regions = {{0, 32, "Avenue"}, {32, 64, "Side Street"}};
  song.length = 64;
  // One entry for each of the sixteen bars: the note of the bass, and the chord for arp and pad.
  // The length of 64 beats and the loop below rest on that number.
  const struct {
    int root;
    Notes chord;
  } bars[] = {{33, Chord({57, 60, 64, 71})}, {29, Chord({53, 57, 60, 64})}, {36, Chord({55, 60, 64, 67})},
              {31, Chord({55, 59, 62, 69})}, {33, Chord({57, 60, 64, 71})}, {29, Chord({53, 57, 60, 64})},
              {36, Chord({55, 60, 64, 67})}, {31, Chord({55, 59, 62, 69})}, {29, Chord({57, 60, 64, 67})},
              {31, Chord({55, 59, 62, 69})}, {28, Chord({55, 59, 64, 71})}, {33, Chord({57, 60, 64, 72})},
              {29, Chord({57, 60, 65, 72})}, {31, Chord({55, 59, 62, 71})}, {38, Chord({57, 60, 65, 69})},
              {31, Chord({55, 59, 62, 67})}};
  for (int bar = 0; bar < 16; ++bar) {
    // Only the first four bars of the second half are quiet: no arp, no snare, half the hats. The
    // last bar is the fill that leads back to the start.
    const bool quiet = bar >= 8 && bar < 12, turns = bar == 15;
    const auto& [root, chord] = bars[bar];
    AddBar(song.tracks[kBass], bar, {MakeNote(0, 3.95, root, quiet ? 80 : 100)});
    if (!quiet) AddBar(song.tracks[kArp], bar, chord);
    AddBar(song.tracks[kPad], bar, chord);
    Notes kick, snare, hats;
    // Quiet bars have a kick on beats 0 and 2, the others on all four. The last bar leaves out its
    // fourth, to make room for the snare.
    for (int beat = 0; beat < (turns ? 3 : 4); beat += quiet ? 2 : 1)
      kick.push_back(MakeNote(beat, 0.2, 123, beat % 2 ? 110 : 117));
    if (!quiet) snare = {MakeNote(1, 0.2, 124, 110), MakeNote(3, 0.2, 124, 112)};
    if (bar % 2 && !quiet) snare.push_back(MakeNote(3.75, 0.2, 124, 70));
    // These go to the end of the list, so bar 15 holds its snares as 1, 3, 3.75, 2.5, 3.5: the
    // notes of a bar are not sorted by time.
    if (turns) snare.insert(snare.end(), {MakeNote(2.5, 0.2, 124, 84), MakeNote(3.5, 0.2, 124, 100)});
    // Sixteenths, loudest halfway between the beats: 80, 55, 115, 55. In steps of two, a quiet bar
    // keeps just the 80 and the 115.
    for (int i = 0; i < 16; i += quiet ? 2 : 1)
      hats.push_back(MakeNote(0.25 * i, 0.1, 125, i % 4 == 2 ? 115 : i % 2 ? 55 : 80));
    AddBar(song.tracks[kKick], bar, kick);
    // In quiet bars there is no snare, and an empty bar is not added to the track.
    if (!snare.empty()) AddBar(song.tracks[kSnare], bar, snare);
    AddBar(song.tracks[kHat], bar, hats);
    AddBar(song.tracks[kClap], bar,
           quiet ? Notes{MakeNote(1, 0.2, 126, 84), MakeNote(3, 0.2, 126, 88)}
                 : Notes{MakeNote(3.5, 0.2, 126, 92)});
  }
  p.Song(std::move(song));
}

// Counts to four with a mouth of wires. The voice plays in the song's first audio track, which the vocoder
// hears; whoever holds other keys changes its chords.
void MutteringWires(Patch& p) {
  // The one block with the vocoder on: its square waves are what the voice shapes. Two detuned
  // voices make it wide, and the narrow pulse gives many harmonics for the bands to pick from.
  p.Block(0, {{P::kWaveform, kSquare},
              {P::kPulseWidth, 14},
              {P::kVolume, 23},
              {P::kUnison, 2},
              {P::kDetune, 9},
              {P::kWidth, 60},
              {P::kAttack, 8},
              {P::kSustain, 100},
              {P::kRelease, 260},
              {P::kVelSens, 50},
              {P::kVocoder, 1},
              {P::kVocBands, 28},
              {P::kVocSibilance, 25},
              {P::kVocLow, 5},
              {P::kVocMid, 5},
              {P::kVocHigh, 10},
              {P::kVocSmooth, 25}});
  // Plain and an octave lower, without the vocoder, so the chord keeps its ground between the
  // words.
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 14},
              {P::kOctave, -1},
              {P::kAttack, 30},
              {P::kSustain, 90},
              {P::kRelease, 400},
              {P::kVelSens, 50}});
  // The wires chatter by themselves too, while nobody speaks.
  p.SetLfo(0, 0, {.rate = 0.25, .wave = kLfoRandom, .synced = true}, {{P::kPulseWidth, 0.7}});
  p.Effects({{kChorus, {0.4, 35, 11, 2, 25}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 30, 14, 1, 3}, {0}},
             Patch::Hall(2.2, 16, 40, 1.1)});
  p.Level(-3.2);
  p.Macro(0, "Ground", Patch::In({1}, {{P::kVolume, 0.065}}));
  p.Macro(1, "Crowd", Patch::In({0}, {{P::kDetune, 0.12}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.16));
  p.Macro(3, "Sparks", Patch::In({0}, {{P::kCrushMix, 0.4}, {P::kRateRedux, 0.1}}));
  p.ModWheel(Patch::In({0}, {{P::kDetune, 0.2}}));
  p.LastMacros(0.16);

  velmora_seq::Project song;
  // The recording lasts exactly one bar at this tempo. At another one, the words would drift from
  // the chords or leave gaps between the clips.
  song.tempo = kCountingTempo;
  // Sixteen beats are the four bars written below, and the loop ends with them, so the counting
  // goes round.
  song.length = song.loopEnd = 16;
  // From chord to chord, most of the wires stay as they are.
  const std::vector chords = {Chord({57, 62, 65, 69}), Chord({57, 60, 65, 69}), Chord({57, 60, 64, 69}),
                              Chord({55, 59, 62, 67})};
  for (int bar = 0; bar < 4; ++bar) {
    // Both blocks hold the same chord: one is spoken through, the other sounds below it.
    for (const int block : {0, 1}) AddBar(song.tracks[block], bar, chords[bar]);
    AddClip(song.audioTracks[0], 4 * bar, 4, "Counting.wav");
  }
  p.Song(std::move(song));
}

// A song from its first second to its last: a rocket of tin counts down the bars, lifts off, floats, and
// comes home. The keys play its piano and its bass.
void LittleRocket(Patch& p) {
  // These are numbers of blocks and tracks at once. The drums come last and get their keys from
  // their numbers, 120 + 5 to 120 + 7, which is 127, the highest key there is. The song below
  // writes out 125, 126 and 127, so a new order here needs new notes there.
  enum { kRobot, kBass, kPad, kBells, kPiano, kKick, kClap, kHat };
  // They divide the keyboard: bass below 52, then pad, bells and piano together up to 95, and the
  // robot from 96 to 122, below the drums.
  constexpr double kFirstPlayed = 52, kLastPlayed = 95;
  // The highest keys are the song's own: the robot lives four octaves up, and is tuned down again.
  p.Block(kRobot, {{P::kWaveform, kSawUp},
                   {P::kVolume, 46},
                   {P::kOctave, -4},
                   {P::kUnison, 3},
                   {P::kDetune, 12},
                   {P::kWidth, 60},
                   {P::kAttack, 8},
                   {P::kSustain, 100},
                   {P::kRelease, 200},
                   {P::kVelSens, 50},
                   {P::kVocoder, 1},
                   {P::kVocBands, 28},
                   {P::kVocSibilance, 25},
                   {P::kVocHigh, 5},
                   {P::kVocSmooth, 25},
                   {P::kSplitOn, 1},
                   {P::kSplitLow, 96},
                   {P::kSplitHigh, 122}});
  p.Block(kBass, {{P::kWaveform, kSawDown},
                  {P::kRetrigger, 1},
                  {P::kVolume, 42},
                  {P::kAttack, 1},
                  {P::kDecay, 420},
                  {P::kSustain, 45},
                  {P::kRelease, 110},
                  {P::kVelSens, 70},
                  {P::kFilterType, kLowPass},
                  {P::kCutoff, 700},
                  {P::kResonance, 22},
                  {P::kFilterEnvAmount, 24},
                  {P::kFilterDecay, 210},
                  {P::kFilterSustain, 15},
                  {P::kFilterKeyTrack, 40},
                  {P::kSplitOn, 1},
                  {P::kSplitHigh, kFirstPlayed - 1}});
  // A slow attack of 260, so that the pad grows in behind the piano, which shares its keys and
  // starts at once.
  p.Block(kPad, {{P::kWaveform, kSawUp},
                 {P::kVolume, 11},
                 {P::kUnison, 5},
                 {P::kDetune, 22},
                 {P::kWidth, 100},
                 {P::kAttack, 260},
                 {P::kSustain, 85},
                 {P::kRelease, 900},
                 {P::kVelSens, 50},
                 {P::kFilterType, kLowPass},
                 {P::kCutoff, 2600},
                 {P::kFilterKeyTrack, 30},
                 {P::kSplitOn, 1},
                 {P::kSplitLow, kFirstPlayed},
                 {P::kSplitHigh, kLastPlayed}});
  p.Sample(kBells, "Metal Bar.wav");
  p.Block(kBells, {{P::kVolume, 17},
                   {P::kOctave, 1},
                   {P::kAttack, 0.5},
                   {P::kDecay, 900},
                   {P::kSustain, 0},
                   {P::kRelease, 600},
                   {P::kVelSens, 90},
                   {P::kSplitOn, 1},
                   {P::kSplitLow, kFirstPlayed},
                   {P::kSplitHigh, kLastPlayed}});
  // The song gives the bells the same held chords as the pad; this breaks them into sixteenths.
  // The uneven velocities make a figure of it.
  p.SetArp(kBells, {.beats = 0.25,
                    .type = 2,
                    .pitches = {0, 0, 12, 0, 0, 12, 0, 12},
                    .gates = {0.7},
                    .velocities = {0.9, 0.4, 0.6, 0.8, 0.4, 0.7, 0.5, 0.6}});
  p.Sample(kPiano, "Piano Middle.wav");
  p.Block(kPiano, {{P::kVolume, 62},
                   {P::kAttack, 0.5},
                   {P::kDecay, 6000},
                   {P::kSustain, 50},
                   {P::kRelease, 260},
                   {P::kVelSens, 84},
                   {P::kSplitOn, 1},
                   {P::kSplitLow, kFirstPlayed},
                   {P::kSplitHigh, kLastPlayed}});
  const struct {
    int block;
    const char* file;
    double volume;
  } drums[] = {{kKick, "Kick.wav", 46}, {kClap, "Snare.wav", 24}, {kHat, "Hat Closed.wav", 12}};
  for (const auto& drum : drums) {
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
  // Silent until "Engine" opens it, together with the piano's below. Volume and cutoff fall
  // together, so the pad grows darker as it grows softer.
  p.SetLfo(kPad, 0, {.rate = 0.5, .wave = kLfoSawDown, .synced = true, .gain = 0},
           {{P::kVolume, 0.11}, {P::kCutoff, 0.2}});
  p.SetLfo(kPiano, 0, {.rate = 5, .gain = 0}, {{P::kVolume, 0.4}, {P::kPan, 0.6}});
  // The blocks in the lists are those that go in. Bass, kick and hat are in none of them and stay
  // dry and in the middle.
  p.Effects({{kChorus, {0.4, 40, 12, 2, 28}, {kRobot, kPad}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 36, 18, 1, 3}, {kRobot, kBells}},
             {kReverb, {3, 1.6, 20, 45, 0, 0.1, 85}, {kRobot, kPad, kBells, kPiano, kClap}},
             Patch::Limit(-4)});
  p.Level(-3.8);
  p.Macro(0, "Bright", Patch::In({kBass, kPad}, {{P::kCutoff, 0.18}, {P::kVolume, -0.02}}));
  p.Macro(1, "Engine", Patch::In({kPad, kPiano}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.16));
  p.Macro(3, "Bells", Patch::In({kBells}, {{P::kVolume, 0.26}}));
  p.ModWheel(Patch::In({kBass, kPad}, {{P::kCutoff, 0.35}, {P::kVolume, -0.04}}));
  p.LastMacros(0.35, 0.13);

  velmora_seq::Project song;
  song.tempo = kCountingTempo;
  // In bars of four beats: 0 to 3, 4 to 11, 12 to 15 and 16 to 23. One more bar, from 96 to 100,
  // holds the last chord, which is why the length is 100.
  song.regions = {{0, 16, "Countdown"}, {16, 48, "Lift-off"}, {48, 64, "Weightless"}, {64, 96, "Home"}};
  song.length = 100;
  // Chords, roots and melody are all four bars long and go round with bar % 4, so they have to
  // stay the same length.
  const std::vector chords = {Chord({57, 60, 64, 69}), Chord({57, 60, 65, 69}), Chord({55, 60, 64, 67}),
                              Chord({55, 59, 62, 67})};
  const int roots[] = {33, 29, 36, 31};
  const std::vector<Notes> melody = {
      {MakeNote(0, 1.4, 76, 96), MakeNote(1.5, 0.4, 74, 80), MakeNote(2, 1.9, 72, 92)},
      {MakeNote(0.5, 0.9, 72, 84), MakeNote(1.5, 0.9, 74, 88), MakeNote(2.5, 1.4, 77, 100)},
      {MakeNote(0, 1.4, 76, 100), MakeNote(1.5, 0.4, 79, 92), MakeNote(2, 1.9, 84, 104)},
      {MakeNote(0, 0.9, 83, 96), MakeNote(1, 0.9, 79, 86), MakeNote(2, 1.9, 74, 80)}};
  for (int bar = 0; bar < 24; ++bar) {
    // Three states that exclude each other: counting in bars 0 to 3, floating in 12 to 15, and
    // flying with bass and drums in the rest.
    const bool counts = bar < 4, floats = bar >= 12 && bar < 16, flies = !counts && !floats;
    const auto& chord = chords[bar % 4];
    const int root = roots[bar % 4];
    AddBar(song.tracks[kPad], bar, chord);
    if (bar >= 2) AddBar(song.tracks[kBells], bar, chord);
    // He counts through the first four bars, then in the last bar of each four, and through the
    // last four again.
    if (counts || bar % 4 == 3 || bar >= 20) {  // the robot
      // Four octaves up, into his own range: the lowest note, 55, becomes 103 and the highest, 69,
      // becomes 117. The block's octave of -4 brings the sound back to where the chord was
      // written.
      AddBar(song.tracks[kRobot], bar, Moved(chord, 48));
      AddClip(song.audioTracks[0], 4 * bar, 4, "Counting.wav");
    }
    if (floats || bar >= 8) AddBar(song.tracks[kPiano], bar, melody[bar % 4]);
    if (flies) {
      Notes bass, hats;
      // Eighths on the root, each fourth one an octave up. The highest root is 36, so the jump
      // reaches 48 and stays within the bass's keys, which end at 51.
      for (int i = 0; i < 8; ++i)
        bass.push_back(MakeNote(0.5 * i, 0.4, root + (i % 4 == 3 ? 12 : 0), i % 2 ? 84 : 108));
      for (int i = 0; i < 16; ++i)
        hats.push_back(MakeNote(0.25 * i, 0.1, 127, i % 4 == 2 ? 112 : i % 2 ? 50 : 76));
      AddBar(song.tracks[kBass], bar, bass);
      AddBar(song.tracks[kHat], bar, hats);
      AddBar(song.tracks[kKick], bar,
             {MakeNote(0, 0.2, 125, 118), MakeNote(1.5, 0.2, 125, 92), MakeNote(2, 0.2, 125, 112)});
      AddBar(song.tracks[kClap], bar, {MakeNote(1, 0.2, 126, 106), MakeNote(3, 0.2, 126, 110)});
    } else if (floats) {
      AddBar(song.tracks[kBass], bar, {MakeNote(0, 3.9, root, 96)});
    }
  }
  // The closing bar, after the loop: pad and piano alone come to rest on the first chord.
  AddBar(song.tracks[kPad], 24, chords[0]);
  AddBar(song.tracks[kPiano], 24,
         {MakeNote(0, 3.9, 57, 80), MakeNote(0, 3.9, 64, 80), MakeNote(0, 3.9, 81, 90)});

  // The bass opens as the rocket climbs, and the pad as it floats; both end where they began.
  const auto moves = [&](int block, int param, std::vector<velmora_seq::AutomationPoint> points) {
    // The points are given as distances from where the knob stands, on its scale from 0 to 1, and
    // are moved onto it here. So 0 means the sound as it was set up. The knob is read now, which
    // is why the blocks must have their values before this is called. Nothing is clamped: a point
    // that leaves the scale has to be avoided in the lists below.
    const int target = BlockParamIndex(block, param);
    const iplug::IParam& knob = *p.velmora.GetParam(target);
    for (auto& point : points) point.value += static_cast<float>(knob.ToNormalized(knob.Value()));
    song.tracks[block].envelopes.push_back({target, knob.GetName(), std::move(points)});
  };
  // The filter opens from lift-off at beat 16 until 44, closes in the last bar before the
  // floating, and opens again on the way home.
  moves(kBass, P::kCutoff, {{16, 0}, {44, 0.22f}, {48, 0}, {64, 0.05f}, {88, 0.25f}, {96, 0}});
  moves(kPad, P::kCutoff, {{0, -0.2f}, {16, 0}, {48, 0}, {60, 0.2f}, {64, 0}});

  // While it floats, the city below is heard: the one that was drawn.
  auto& city = song.audioTracks.emplace_back();
  city.name = "CITY BELOW";
  city.gain = 0.45f;
  // Begins one beat before the floating does and ends with it, at 64. The envelope fades it in
  // until beat 50 and out from 60, so neither edge of the clip is heard.
  AddClip(city, 47, 17, "Night Skyline.wav");
  city.envelopes.push_back(
      {velmora_seq::kTargetVolume, "Volume", {{47, 0}, {50, 0.5f}, {60, 0.5f}, {64, 0}}});
  p.Song(std::move(song));
}

// For piano and strings, slowly. The keys play the piano.
void SnowLetter(Patch& p) {
  // Blocks and tracks again. The three registers of the piano come first, so that a loop from kLow
  // to kHigh finds them, and their numbers are also the index into `registers`.
  enum { kLow, kMiddle, kHigh, kStrings, kViolins, kGround };
  constexpr double kLastPlayed = 95;  // above, the song has the strings to itself
  constexpr int kUp = 48;
  // The ranges join without a gap: 0 to 47, 48 to 71, 72 to 95. They are used twice, for the
  // splits of the blocks and to share out the song's notes, so the two can't disagree.
  const struct {
    const char* file;
    double base, low, high;
  } registers[] = {{"Piano Low.wav", 36, 0, 47},
                   {"Piano Middle.wav", 60, 48, 71},
                   {"Piano High.wav", 84, 72, kLastPlayed}};
  for (int b = kLow; b <= kHigh; ++b) {
    p.Sample(b, registers[b].file);
    p.Block(b, {{P::kVolume, b == kHigh ? 42.0 : 56.0},
                {P::kSampleBaseNote, registers[b].base},
                {P::kSplitOn, 1},
                {P::kSplitLow, registers[b].low},
                {P::kSplitHigh, registers[b].high},
                {P::kAttack, 1},
                {P::kDecay, 9000},
                {P::kSustain, 55},
                {P::kRelease, 420},
                {P::kVelSens, 70}});
  }
  p.Touch({kLow, kMiddle, kHigh}, {.cutoff = 330});
  p.SpreadKeys({kLow, kMiddle, kHigh});
  for (const int b : {kStrings, kViolins}) {  // they live four octaves up, and are tuned down again
    p.Sample(b, "Strings Loop.wav");
    // The same loop for both, so everything else sets them apart: random starting points, a few
    // cents down or up, right or left, a slower or a faster attack. Otherwise they would melt into
    // one sound.
    p.Block(b, {{P::kVolume, 30},
                {P::kOctave, -4},
                {P::kSampleLoop, 1},
                {P::kSampleStartRandom, 1},
                {P::kFine, b == kStrings ? -3.0 : 4.0},
                {P::kPan, b == kStrings ? 30.0 : -34.0},
                {P::kUnison, 2},
                {P::kDetune, 8},
                {P::kWidth, 70},
                {P::kAttack, b == kStrings ? 520.0 : 380.0},
                {P::kSustain, 90},
                {P::kRelease, 1300},
                {P::kVelSens, 60},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 3200},
                {P::kSplitOn, 1},
                {P::kSplitLow, kLastPlayed + 1}});
    // Two different rates, so that the two sections don't tremble in step.
    p.SetLfo(b, 0, {.rate = b == kStrings ? 4.9 : 5.4, .gain = 30}, {{P::kFine, 0.14}});
  }
  // A few strings stand behind the keys as well.
  p.Sample(kGround, "Strings Loop.wav");
  // It lies on the same keys as the piano and is quiet, with a slow attack, so it rises only
  // behind notes that are held. The song writes no notes for this block.
  p.Block(kGround, {{P::kVolume, 15},
                    {P::kSampleLoop, 1},
                    {P::kSampleStartRandom, 1},
                    {P::kUnison, 2},
                    {P::kDetune, 9},
                    {P::kWidth, 90},
                    {P::kAttack, 1400},
                    {P::kSustain, 90},
                    {P::kRelease, 1500},
                    {P::kVelSens, 40},
                    {P::kFilterType, kLowPass},
                    {P::kCutoff, 1800},
                    {P::kSplitOn, 1},
                    {P::kSplitHigh, kLastPlayed}});
  // A gain of 0 keeps the bows still; "Tremble" raises it and makes the strings louder as well.
  p.SetLfo(kGround, 0, {.rate = 9.5, .wave = kLfoNoise, .retrigger = 2, .gain = 0}, {{P::kVolume, 0.25}});
  p.Effects({Patch::Room(14), Patch::Hall(3.6, 24, 45), Patch::Limit(-5)});
  p.Level(1);
  p.Macro(0, "Lid", Patch::In({kLow, kMiddle, kHigh}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Tremble", Patch::In({kGround}, {{P::Lfo(0, P::kLfoGain), 0.5}, {P::kVolume, 0.22}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Bows", Patch::In({kGround}, {{P::kCutoff, 0.25}, {P::kVolume, 0.16}}));
  p.ModWheel(Patch::In({kGround}, {{P::kVolume, 0.28}, {P::kCutoff, 0.15}}));
  p.LastMacros(0.35, 0.13);

  velmora_seq::Project song;
  song.tempo = 66;
  song.regions = {{0, 16, "Alone"}, {16, 48, "Snow"}, {48, 64, "Home"}};
  // Sixteen bars and one more for the last chord: 17 times 4 beats.
  song.length = 68;
  // Eight bars, gone through twice. The chord needs three notes: the lower two go to the strings,
  // the highest to the violins. Four octaves up, the top one, 74, becomes 122 and is still a key.
  const struct {
    int root;
    std::vector<int> chord;  // of the strings, from below
  } harmony[] = {{45, {57, 64, 72}}, {41, {57, 65, 72}}, {36, {55, 64, 72}}, {43, {55, 62, 71}},
                 {45, {57, 64, 72}}, {38, {57, 65, 74}}, {40, {56, 64, 71}}, {40, {56, 62, 71}}};
  const std::vector<Notes> melody = {
      {MakeNote(0, 1.9, 76, 104), MakeNote(2, 0.9, 74, 92), MakeNote(3, 0.9, 72, 88)},
      {MakeNote(0, 2.8, 72, 100), MakeNote(3, 0.9, 69, 84)},
      {MakeNote(0, 1.4, 67, 92), MakeNote(1.5, 0.4, 72, 90), MakeNote(2, 1.9, 76, 106)},
      {MakeNote(0, 2.4, 74, 102), MakeNote(2.5, 0.4, 71, 82), MakeNote(3, 0.9, 67, 84)},
      {MakeNote(0, 1.9, 76, 110), MakeNote(2, 0.9, 81, 116), MakeNote(3, 0.9, 79, 104)},
      {MakeNote(0, 1.4, 77, 110), MakeNote(1.5, 0.4, 76, 96), MakeNote(2, 1.9, 74, 100)},
      {MakeNote(0, 2.8, 71, 96), MakeNote(3, 0.9, 72, 84)},
      {MakeNote(0, 1.9, 71, 88), MakeNote(2, 1.9, 68, 80)}};
  // A note belongs to the block whose keys it lies on.
  const auto piano = [&](int bar, const Notes& notes) {
    // A note lands in one register only, as the ranges don't overlap, and one above 95 would be
    // dropped. A register with nothing to play gets no bar.
    for (int b = kLow; b <= kHigh; ++b) {
      Notes own;
      for (const velmora_seq::Note& note : notes) {
        if (note.pitch >= registers[b].low && note.pitch <= registers[b].high) own.push_back(note);
      }
      if (!own.empty()) AddBar(song.tracks[b], bar, own);
    }
  };
  for (int bar = 0; bar < 16; ++bar) {
    const auto& [root, chord] = harmony[bar % 8];
    Notes keys = melody[bar % 8];
    // The left hand's eighths, from the root over its fifth into the chord and back. The first bar
    // gives 45, 52, 57, 64, 57, 52, 57, 64.
    const int broken[] = {root, root + 7, chord[0], chord[1], chord[0], root + 7, chord[0], chord[1]};
    // The first note is held for nearly the bar, like a bass under the pedal. The others last 0.9
    // at a distance of 0.5, so they ring into each other. Their velocities go 72, 78, 66 in turn,
    // a round of three against the eight notes, which keeps the pattern from sounding stiff.
    for (int i = 0; i < 8; ++i)
      keys.push_back(MakeNote(0.5 * i, i ? 0.9 : 3.8, broken[i], i ? 66 + 6 * (i % 3) : 92));
    piano(bar, keys);
    // The strings enter with "Snow" at beat 16, the violins four bars later; before that, the
    // piano is alone.
    if (bar >= 4) {
      AddBar(song.tracks[kStrings], bar,
             {MakeNote(0, 3.98, chord[0] + kUp, 66), MakeNote(0, 3.98, chord[1] + kUp, 60)});
    }
    if (bar >= 8) AddBar(song.tracks[kViolins], bar, {MakeNote(0, 3.98, chord[2] + kUp, 72)});
  }
  // Rolled from below, a tenth of a beat apart, which is about 0.09 s at this tempo. The four
  // notes lie in all three registers, and `piano` shares them out.
  piano(16, {MakeNote(0, 4, 45, 82), MakeNote(0.1, 4, 57, 76), MakeNote(0.2, 4, 64, 76),
             MakeNote(0.3, 4, 72, 88)});
  p.Song(std::move(song));
}

}  // namespace

// Hands over the functions themselves with their names; no song is built here.
PresetFolder Songs() {
  return {"Songs",
          {{"Little Rocket", LittleRocket},
           {"Muttering Wires", MutteringWires},
           {"Neon Avenue", NeonAvenue},
           {"Snow Letter", SnowLetter}}};
}
