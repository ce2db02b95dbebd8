#include "patch.h"
#include "players.h"

using P = BlockParam;

namespace {

void ChoirOfAir(Patch& p) {
  p.Sample(0, "Vowel Loop.wav");
  p.Block(0, {{P::kVolume, 24},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 0.8},
              {P::kUnison, 3},
              {P::kDetune, 20},
              {P::kWidth, 90},
              {P::kAttack, 420},
              {P::kDecay, 900},
              {P::kSustain, 85},
              {P::kRelease, 1300},
              {P::kVelSens, 59},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 3000},
              {P::kFilterVelocity, 35}});
  p.Sample(1, "Breath Loop.wav");
  p.Block(1, {{P::kVolume, 10},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kAttack, 260},
              {P::kDecay, 900},
              {P::kSustain, 60},
              {P::kRelease, 900},
              {P::kVelSens, 73},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 69}});
  p.Sample(2, "Vowel Loop.wav");  // the children stand in front
  p.Block(2, {{P::kVolume, 11},
              {P::kOctave, 1},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 0.8},
              {P::kUnison, 2},
              {P::kDetune, 14},
              {P::kWidth, 60},
              {P::kAttack, 600},
              {P::kDecay, 900},
              {P::kSustain, 85},
              {P::kRelease, 1200},
              {P::kVelSens, 44}});
  p.SetLfo(0, 0, {.rate = 4.8, .wave = kLfoSine, .retrigger = 2}, {{P::kFine, 0.07}});
  p.SetLfo(0, 1, {.rate = 0.13, .wave = kLfoTriangle}, {{P::kCutoff, 0.2}});
  p.Effects({{kChorus, {0.35, 50, 16, 2, 35}}, {kReverb, {5, 3.8, 32, 50, 0, 22, 72}}});
  p.Level(5.2);
  p.Macro(0, "Open", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Air", Patch::In({1}, {{P::kVolume, 0.045}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.4}}));
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.1}}));
}

void SleepSinger(Patch& p) {
  p.Sample(0, "Vowel Loop.wav");
  p.Block(0, {{P::kVolume, 46},
              {P::kSampleLoop, 1},
              {P::kLegato, 1},
              {P::kGlissando, 110},
              {P::kAttack, 55},
              {P::kDecay, 500},
              {P::kSustain, 88},
              {P::kRelease, 320},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 4400},
              {P::kFilterVelocity, 45}});
  p.Block(1, {{P::kWaveform, kSine},
              {P::kVolume, 20},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kGlissando, 110},
              {P::kAttack, 70},
              {P::kDecay, 500},
              {P::kSustain, 85},
              {P::kRelease, 300},
              {P::kVelSens, 66}});
  p.Sample(2, "Breath Loop.wav");
  p.Block(2, {{P::kVolume, 17},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kLegato, 1},
              {P::kAttack, 40},
              {P::kSustain, 55},
              {P::kRelease, 260},
              {P::kVelSens, 80},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 64}});
  for (const int b : {0, 1}) {
    p.SetLfo(b, 0, {.rate = 5.1, .retrigger = 1}, {{P::kFine, 0.3}});
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 22);
  }
  p.Effects({{kChorus, {0.4, 35, 13, 2, 30}},
             {kDelay, {Patch::Echo(1), Patch::Echo(0.75), 35, 16, 1, 3}},
             {kReverb, {4.4, 3.4, 27, 50, 0, 24, 70}}});
  p.Level(-0.5);
  p.Macro(0, "Breath", Patch::In({2}, {{P::kVolume, 0.08}}));
  p.Macro(1, "Glide", Patch::In({0, 1}, {{P::kGlissando, 0.05}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.2}, {Patch::FX(kDelay, kDelayMix), 0.14}});
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.7}}));
  p.Aftertouch(Patch::In({0}, {{P::kCutoff, 0.3}}));
}

// A choir and a plain saw make a third voice: only the partials that both have remain, and the choir's
// breath moves through them.
void ThirdVoice(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 44},
              {P::kUnison, 3},
              {P::kDetune, 12},
              {P::kWidth, 90},
              {P::kAttack, 350},
              {P::kDecay, 900},
              {P::kSustain, 90},
              {P::kRelease, 1100},
              {P::kVelSens, 55},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 7000}});
  p.Sample(1, "Vowel Loop.wav");
  p.Block(1, {{P::kVolume, 60},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kAttack, 200},
              {P::kSustain, 95},
              {P::kRelease, 1200},
              {P::kVelSens, 40},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 1800},
              {P::kResonance, 30},
              {P::kBlend, 23},
              {P::kSendTo, 1}});
  p.Set(GlobalParam::kSpectralBlend + 1, 1);
  p.SetLfo(1, 0, {.rate = 0.19, .wave = kLfoTriangle}, {{P::kCutoff, 0.15}});
  p.Sample(2, "Breath Loop.wav");
  p.Block(2, {{P::kVolume, 7},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kAttack, 300},
              {P::kSustain, 90},
              {P::kRelease, 1000},
              {P::kVelSens, 60},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 62}});
  p.Effects({{kChorus, {0.25, 40, 14, 2, 30}},
             {kDelay, {Patch::Echo(1.5), Patch::Echo(1), 40, 16, 1, 3}},
             {kReverb, {5.5, 4.4, 30, 45, 0, 24, 74}}});
  p.Level(8.9);
  p.Macro(0, "Mouth", Patch::In({1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Breath", Patch::In({2}, {{P::kVolume, 0.07}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}});
  p.ModWheel(Patch::In({1}, {{P::kCutoff, 0.3}, {P::kResonance, 0.4}}));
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
  // Four cycles of one hundred and sixty.
  p.Block(1, {{P::kSampleLoop, 2}, {P::kSampleLoopStart, 0.0}, {P::kSampleLoopEnd, 4.0 / 160}});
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
  Vibrato(p, {0}, {.rate = 4.9, .depth = 0.25, .swell = 0.32, .gain = 24, .after = 600});
  p.Effects({{kChorus, {0.4, 40, 14, 2, 25}}, Patch::Room(16), Patch::Hall(3.8, 24)});
  p.Level(-5);
  p.Macro(0, "Mouth", Patch::In({1}, {{P::kSampleLoopShift, 0.225}}));
  p.Macro(1, "Crowd", Patch::In({0}, {{P::kDetune, 0.07}, {P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Breath", Patch::In({2}, {{P::kVolume, 0.08}}));
  p.ModWheel(Patch::In({1}, {{P::kSampleLoopShift, 0.9}}));
  p.LastMacros(0.35, 0.2);
}

// Hold a chord and speak into a microphone: the chord says it. While nobody speaks it hums with closed lips.
void BorrowedTongue(Patch& p) {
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
  p.Level(-6.8);
  p.Macro(0, "Hum", Patch::In({1}, {{P::kVolume, 0.08}}));
  p.Macro(1, "Crowd", Patch::In({0, 1}, {{P::kDetune, 0.06}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Lips", Patch::In({0}, {{P::kCutoff, 0.15}}));
  p.ModWheel(Patch::In({0}, {{P::kVolume, 0.08}, {P::kVocTrack, 0.3}}));
  p.LastMacros(0.2);
}

}  // namespace

PresetFolder Voices() {
  return {"Voices",
          {{"Borrowed Tongue", BorrowedTongue},
           {"Choir of Air", ChoirOfAir},
           {"Sleep Singer", SleepSinger},
           {"Third Voice", ThirdVoice},
           {"Wheel of Vowels", WheelOfVowels}}};
}
