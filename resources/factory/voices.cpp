/*
 * Builds five presets that sing, most of them from a bright saw as the vocal cords and a mouth
 * sample set beside it. StandStill ties the sample's block to the saw's, so the saw is set up
 * first, and breath noise is laid over some of them from a further block. The macros and the wheel
 * then open the mouth, deepen the vibrato or trade one voice for another, finding their targets by
 * block number. Voices() hands the functions out by name without calling them.
 */
#include "instrument/numbers/block_params.h"
#include "patch.h"
#include "players.h"

using P = BlockParam;

namespace {

// Turns a block into looped breath noise. Only loudness, attack and release are left to the
// caller, since these must fit the voice it goes with: 260 and 900 for a slow choir, 40 and 260
// for a single singer.
void Breath(Patch& p, int block, double volume, double attack, double release) {
  p.Sample(block, "Breath Loop.wav");
  // The random start keeps the notes of a chord from breathing in unison, and without key tracking
  // the breath keeps its pitch while the melody moves, as air does.
  p.Block(block, {{P::kVolume, volume},
                  {P::kSampleLoop, 1},
                  {P::kSampleStartRandom, 1},
                  {P::kAttack, attack},
                  {P::kDecay, 900},
                  {P::kSustain, 60},
                  {P::kRelease, release},
                  {P::kVelSens, 75},
                  {P::kKeyTracking, 0},
                  {P::kSampleBaseNote, 67}});
}

// Three rows of singers, all on "ah".
void ChoirOfAir(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 34},
              {P::kUnison, 4},
              {P::kDetune, 24},
              {P::kWidth, 95},
              {P::kAttack, 420},
              {P::kDecay, 900},
              {P::kSustain, 85},
              {P::kRelease, 1300},
              {P::kVelSens, 55}});
  p.Touch({0}, {.cutoff = 900, .reach = 0.55, .keyTrack = 30});
  p.SetLfo(0, 0, {.rate = 4.8, .retrigger = 2, .gain = 25}, {{P::kFine, 0.35}, {P::kVolume, 0.05}});
  StandStill(p, 1, "Mouth Ah.wav", {0});
  Breath(p, 2, 10, 260, 900);
  p.Effects({{kChorus, {0.35, 50, 16, 2, 35}}, Patch::Hall(5, 32, 50, 1.1)});
  p.Level(-0.1);
  p.Macro(0, "Open", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Vibrato", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.4}, {P::kDetune, 0.06}}));
  p.Macro(2, "Space", Patch::Space(0.24));
  p.Macro(3, "Air", Patch::In({2}, {{P::kVolume, 0.12}}));
  // Two calls, because the depths in one In list hold for all of its blocks: the voices get a
  // brighter cutoff, the breath more volume.
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.4}}));
  p.ModWheel(Patch::In({2}, {{P::kVolume, 0.1}}));
  p.LastMacros(0.35, 0.13);
}

// One singer, half asleep, with her lips nearly closed. Notes that overlap slide into each other.
void SleepSinger(Patch& p) {
  // One voice, so no unison is asked for here, unlike in the choirs. A glissando of 110 is long
  // enough to hear the slide, and the Glide macro makes it longer.
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 46},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kGlissando, 110},
              {P::kAttack, 55},
              {P::kDecay, 500},
              {P::kSustain, 88},
              {P::kRelease, 320},
              {P::kVelSens, 65}});
  p.Touch({0}, {.cutoff = 800, .reach = 0.5, .keyTrack = 30});
  p.SetLfo(0, 0, {.rate = 5.1, .retrigger = 1, .gain = 22}, {{P::kFine, 0.5}, {P::kVolume, 0.1}});
  StandStill(p, 1, "Mouth Oo.wav", {0});
  Breath(p, 2, 17, 40, 260);
  p.Effects({{kDelay, {Patch::Echo(1), Patch::Echo(0.75), 35, 14, 1, 3}},
             Patch::Room(16),
             Patch::Hall(4.4, 22, 50)});
  p.Level(-4.4);
  p.Macro(0, "Lips", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Glide", Patch::In({0}, {{P::kGlissando, 0.12}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.14));
  p.Macro(3, "Breath", Patch::In({2}, {{P::kVolume, 0.2}}));
  // The wheel wakes her: more vibrato from its low gain of 22, a more open mouth, and in the next
  // call more breath.
  p.ModWheel(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.7}, {P::kCutoff, 0.4}}));
  p.ModWheel(Patch::In({2}, {{P::kVolume, 0.15}}));
  p.Aftertouch(Patch::In({0}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.16);
}

// A deep voice on "oh", and above it the whistle that some singers find among their own partials. The wheel
// leads it from one to the next: a melody over a note that stays.
void ThirdVoice(Patch& p) {
  // The numbers of the two blocks double as a switch: 0 is the voice and 3, being true, the
  // whistle. The whistle gets volume 5 against 44, one voice instead of two, and an attack of 700
  // against 160, so it appears once the note is already standing. Both are an octave down, as the
  // whistle is to be picked from the same partials.
  for (const int b : {0, 3}) {
    p.Block(b, {{P::kWaveform, kSawUp},
                {P::kVolume, b ? 5.0 : 44.0},
                {P::kUnison, b ? 1.0 : 2.0},
                {P::kDetune, 8},
                {P::kWidth, 60},
                {P::kOctave, -1},
                {P::kAttack, b ? 700.0 : 160.0},
                {P::kDecay, 900},
                {P::kSustain, 90},
                {P::kRelease, 900},
                {P::kVelSens, 50}});
  }
  // The loop above has set what both blocks share. These later calls add what sets them apart, the
  // filters, and have to name only that.
  p.Block(0, {{P::kFilterType, kLowPass}, {P::kCutoff, 2400}, {P::kFilterVelocity, 30}});
  StandStill(p, 1, "Mouth Oh.wav", {0});
  // A narrow band that lets through little more than one partial. For a note at 110 Hz with the
  // cutoff at 900, the nearest is the eighth, at 880. Full key tracking moves the band along with
  // the note, so that the wheel finds the same partials on every key.
  p.Block(3, {{P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 900},
              {P::kResonance, 78},
              {P::kFilterKeyTrack, 100}});
  // A slight, slow drift of the band, so the whistle does not stand quite still even when the
  // wheel does.
  p.SetLfo(3, 0, {.rate = 0.4, .wave = kLfoNoise, .gain = 15}, {{P::kCutoff, 0.45}});
  Breath(p, 2, 7, 300, 1000);
  p.Effects({{kDelay, {Patch::Echo(1.5), Patch::Echo(1), 40, 14, 1, 3}},
             Patch::Hall(5.5, 28, 45, 1.2),
             Patch::Limit(-9)});
  p.Level(-8.1);
  // The same macro twice, under one number and one name: the whistle comes up while the voice
  // steps back. The second call must add to the first, and both have to keep the same slot.
  p.Macro(0, "Whistle", Patch::In({3}, {{P::kVolume, 0.014}}));
  p.Macro(0, "Whistle", Patch::In({0}, {{P::kVolume, -0.035}}));
  p.Macro(1, "Wander", Patch::In({3}, {{P::Lfo(0, P::kLfoGain), 0.5}, {P::Lfo(0, P::kLfoRate), 0.3}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.16));
  p.Macro(3, "Throat", Patch::In({0}, {{P::kCutoff, 0.15}, {P::kResonance, 0.3}}));
  p.ModWheel(Patch::In({3}, {{P::kCutoff, 0.35}}));
  p.LastMacros(0.35);
}

// A choir whose mouth is the wheel: from "oo" over "ah" to "ee". Every key keeps the same throat.
void WheelOfVowels(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 50},
              {P::kUnison, 4},
              {P::kDetune, 13},
              {P::kWidth, 90},
              {P::kAttack, 190},
              {P::kDecay, 800},
              {P::kSustain, 90},
              {P::kRelease, 650},
              {P::kVelSens, 50}});
  p.Touch({0}, {.cutoff = 4200, .reach = 0.35, .keyTrack = 30});
  StandStill(p, 1, "Mouth Oo Ah Ee.wav", {0});
  // Four cycles of two hundred.
  p.Block(1, {{P::kSampleLoop, 2}, {P::kSampleLoopStart, 76.0 / 200}, {P::kSampleLoopEnd, 80.0 / 200}});
  // Not made with Breath(), as this one holds more of its level, 80 against 60, and sits on a
  // different base note.
  p.Sample(2, "Breath Loop.wav");
  p.Block(2, {{P::kVolume, 7},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kAttack, 120},
              {P::kSustain, 80},
              {P::kRelease, 500},
              {P::kVelSens, 60},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 66}});
  Vibrato(p, {0}, {.rate = 4.9, .depth = 0.25, .swell = 0.2, .gain = 24, .after = 600});
  p.Effects({{kChorus, {0.4, 40, 14, 2, 25}}, Patch::Room(16), Patch::Hall(3.8, 24)});
  p.Level(-6);
  // Moves the loop through the recording, and with it the vowel. The loop spans 0.38 to 0.40 at
  // rest; it keeps its length as it is shifted, so it still holds whole cycles and joins without a
  // break wherever it stands.
  p.Macro(0, "Mouth", Patch::In({1}, {{P::kSampleLoopShift, 0.17}}));
  p.Macro(1, "Crowd", Patch::In({0}, {{P::kDetune, 0.04}, {P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Breath", Patch::In({2}, {{P::kVolume, 0.08}}));
  p.ModWheel(Patch::In({1}, {{P::kSampleLoopShift, 0.58}}));
  p.LastMacros(0.35, 0.2);
}

// Hold a chord and speak into a microphone: the chord says it. While nobody speaks it hums with closed lips.
void BorrowedTongue(Patch& p) {
  // The saw lends its tone to the vocoder, which shapes it by the speech. The cutoff of 5500 given
  // below is high for this folder, because consonants need the upper partials.
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 24},
              {P::kUnison, 3},
              {P::kDetune, 12},
              {P::kWidth, 80},
              {P::kAttack, 12},
              {P::kSustain, 100},
              {P::kRelease, 420},
              {P::kVelSens, 45},
              {P::kVocoder, 1},
              {P::kVocBands, 32},
              {P::kVocSibilance, 30},
              {P::kVocLow, 4},
              {P::kVocMid, 8},
              {P::kVocHigh, 12},
              {P::kVocSmooth, 25}});
  p.Touch({0}, {.cutoff = 5500, .reach = 0.35});
  // The closed lips are a second voice with a mouth of its own in block 2, so the chord can hum
  // while the vocoder has nothing to say.
  p.Block(1, {{P::kWaveform, kSawDown},
              {P::kVolume, 34},
              {P::kUnison, 2},
              {P::kDetune, 9},
              {P::kWidth, 60},
              {P::kAttack, 160},
              {P::kSustain, 90},
              {P::kRelease, 500},
              {P::kVelSens, 45}});
  StandStill(p, 2, "Mouth Oo.wav", {1});
  p.Effects({{kChorus, {0.35, 40, 12, 2, 25}}, Patch::Room(18), Patch::Hall(2.6, 15)});
  p.Level(-6.9);
  // Hum goes up in block 1 as the speaking voice in block 0 goes down, which takes two calls with
  // opposite signs on the same macro.
  p.Macro(0, "Hum", Patch::In({1}, {{P::kVolume, 0.06}}));
  p.Macro(0, "Hum", Patch::In({0}, {{P::kVolume, -0.028}}));
  p.Macro(1, "Crowd", Patch::In({0, 1}, {{P::kDetune, 0.03}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Lips", Patch::In({0}, {{P::kCutoff, 0.15}}));
  p.ModWheel(Patch::In({0}, {{P::kVolume, 0.08}, {P::kVocTrack, 0.3}}));
  p.LastMacros(0.2);
}

}  // namespace

// Entries are sorted by name and hold the functions uncalled. A new voice needs its line here,
// since nothing outside can name the functions themselves.
PresetFolder Voices() {
  return {"Voices",
          {{"Borrowed Tongue", BorrowedTongue},
           {"Choir of Air", ChoirOfAir},
           {"Sleep Singer", SleepSinger},
           {"Third Voice", ThirdVoice},
           {"Wheel of Vowels", WheelOfVowels}}};
}
