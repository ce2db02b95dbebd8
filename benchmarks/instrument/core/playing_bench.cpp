/*
 * Measures how many times faster than real time the instrument plays in a row of cases, from idle
 * to eight busy blocks. Each case describes a sound; Playing builds a new instrument from it, sets
 * it up and presses the keys, then times stretches of buffers. As no instrument is reused, no case
 * hears what another left behind.
 */
#include "instrument/core/playing_bench.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <vector>

#include "instrument/core/velmora.h"
#include "instrument/effects/chain/fx_values.h"
#include "support/measure.h"

using P = BlockParam;

namespace {

constexpr double kRate = 48000;
constexpr int kFrames = 128;

struct Case {
  const char* name;
  // Only printed beside the result; missing it fails nothing.
  int aim;  // times real time
  // Voices is the number of keys pressed, whatever the number of blocks.
  int blocks, voices, unison;
  std::vector<int> pedals;
};

class Playing {
 public:
  explicit Playing(const Case& sound) {
    mVelmora->SetSampleRate(kRate);
    mVelmora->SetBlockSize(kFrames);
    mVelmora->OnReset();
    // Room for the largest case, which holds 32 keys; set before any key is pressed.
    Set(GlobalParam::kPolyphony, 32);
    for (int b = 0; b < sound.blocks; ++b) {
      // The first pair spells out its type, and the bare braces after it take theirs from it. The
      // long decays keep the envelopes moving during the measurement.
      for (const auto& [param, value] : {std::pair<int, double>(P::kOscOn, 1),
                                         {P::kWaveform, 2},
                                         {P::kFilterType, 1},
                                         {P::kFilterStyle, 0},
                                         {P::kCutoff, 1200},
                                         {P::kResonance, 30},
                                         {P::kFilterEnvAmount, 40},
                                         {P::kDecay, 9999},
                                         {P::kFilterDecay, 9999},
                                         {P::kUnison, sound.unison},
                                         {P::kWidth, sound.unison > 1 ? 100 : 0},
                                         {P::kDetune, 30}})
        Set(BlockParamIndex(b, param), value);
    }
    FXStages stages;
    for (const int slot : sound.pedals) {
      stages.push_back({slot});
      Set(FXSendParamNumber(slot, 0), 1);
      // Goes through the pedal's parameters by name, so each one with Mix in it is at 50 whatever
      // its place in the list.
      for (int i = 0; i < FXValues::ParamCount(slot); ++i)
        if (std::strstr(FXValues::Row(slot, i).name, " Mix")) Set(FXParamNumber(slot, i), 50);
    }
    mVelmora->SetFXStages(stages);
    // 100 buffers, some 0.27 s, pass with the new settings before the first key.
    Play(100);
    for (int i = 0; i < sound.voices; ++i)
      mVelmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(36 + i * 7 % 60, 100));
    // Another 0.53 s, so that the start of the notes stays out of the timing.
    Play(200);
  }

  // The best of many short stretches: others use this machine too. All envelopes move meanwhile.
  double TimesRealTime() {
    constexpr int kBuffers = 250;
    double best = 0;
    for (int run = 0; run < 12; ++run) {
      const double start = CpuSeconds();
      Play(kBuffers);
      // A run is 250 * 128 / 48000 = 0.667 s of sound; done in 2 ms it gives 333. Higher is better
      // here, hence the maximum.
      best = std::max(best, kBuffers * kFrames / kRate / (CpuSeconds() - start));
    }
    return best;
  }

 private:
  void Set(int param, double value) {
    mVelmora->SendParameterValueFromUI(param, mVelmora->GetParam(param)->ToNormalized(value));
  }
  // Counts buffers, not frames.
  void Play(int buffers) {
    double* inputs[2] = {};
    double* outputs[2] = {mLeft.data(), mRight.data()};
    for (int i = 0; i < buffers; ++i) mVelmora->ProcessBlock(inputs, outputs, kFrames);
  }

  // Made before the constructor's body runs, which relies on it from its first line.
  const std::unique_ptr<Velmora> mVelmora = MakePlug({});
  std::vector<double> mLeft = std::vector<double>(kFrames), mRight = mLeft;
};

}  // namespace

// The whole instrument through its callback.
void BenchmarkPlaying() {
  constexpr int kChorus = 6, kDelay = 8, kReverb = 9;
  const Case cases[] = {{"idle", 3000, 1, 0, 1, {}},
                        {"1 voice", 450, 1, 1, 1, {}},
                        {"8 voices", 250, 1, 8, 1, {}},
                        {"32 voices", 100, 1, 32, 1, {}},
                        {"8 voices, unison 8", 160, 1, 8, 8, {}},
                        {"8 voices, chorus, delay, reverb", 160, 1, 8, 1, {kChorus, kDelay, kReverb}},
                        {"8 blocks with 8 voices each", 35, 8, 8, 1, {}}};
  std::printf("Times real time on one core, in buffers of %d frames\n", kFrames);
  // The temporary Playing ends with its line, so only one instrument exists at a time.
  for (const Case& sound : cases)
    std::printf("%-34s %6.0f  (aim %d)\n", sound.name, Playing(sound).TimesRealTime(), sound.aim);
  std::printf("\n");
}
