// How many times faster than real time the effects run on one core, at 48 kHz in pieces of 128 frames.
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "instrument/effects/chain/fx_chain.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/synth_engine.h"
#include "support/dsp/denormals.h"
#include "support/random.h"
#include "support/steady_clock.h"

namespace {

// kSecond is rounded down to whole pieces. Here 375 pieces of 128 fit exactly, so it equals 48000.
constexpr int kRate = 48000, kPiece = 128, kSecond = kRate / kPiece * kPiece;

// The best of several runs of a second of sound: others use the machine too.
template <class F>
double TimesRealTime(F&& playPiece) {
  double best = 1e9;
  for (int run = 0; run < 8; ++run) {
    const double start = SteadySeconds();
    for (int i = 0; i < kSecond; i += kPiece) playPiece();
    best = std::min(best, SteadySeconds() - start);
  }
  // Sound time over the best time: 1 s of sound played in 4 ms gives 250.
  return double(kSecond) / kRate / best;
}

// Everything mixed in, and the rest as a new instrument has it.
FXValues Wet() {
  FXValues values;
  // Finds the mix parameters by their names, so a new pedal is included as long as its parameter's
  // name contains " Mix" with the space in front.
  for (int slot = 0; slot < kFXSlots; ++slot)
    for (int i = 0; i < FXValues::ParamCount(slot); ++i)
      if (std::strstr(FXValues::Row(slot, i).name, " Mix")) values.at[slot][i] = 50;
  return values;
}

// Eight voices of one block, as the benchmark of the blocks has them.
struct Voices {
  SynthEngine engine;

  Voices() {
    using P = BlockParam;
    constexpr int kPolyphony = 2213;
    engine.Reset(kRate);
    // Only block 0 keeps its oscillator on.
    for (int b = 0; b < SynthEngine::kBlocks; ++b) engine.Block(b).SetParam(P::kOscOn, b == 0);
    VelmoraDSP<double>& block = engine.Block(0);
    for (const auto& [param, value] : {std::pair<int, double>(P::kWaveform, 2),
                                       {P::kFilterType, 1},
                                       {P::kCutoff, 1200},
                                       {P::kResonance, 30},
                                       {P::kFilterEnvAmount, 40},
                                       {P::kDecay, 9999},
                                       {P::kFilterDecay, 9999},
                                       {kPolyphony, 8}})
      block.SetParam(param, value);
    // Eight notes a fifth apart, from 36 to 85. No note-off follows, so they stay held for as long
    // as the benchmark plays.
    for (int i = 0; i < 8; ++i) block.ProcessMidiMsg(iplug::IMidiMsg::NoteOn(36 + 7 * i, 100), i);
  }
  void Play(double* left, double* right) {
    engine.Process({}, kPiece);
    // The engine renders into buffers of its own; the piece is copied out to where the chain's
    // input points.
    std::copy_n(engine.Output(0, 0), kPiece, left);
    std::copy_n(engine.Output(0, 1), kPiece, right);
  }
};

double ResidentMegabytes() {
  long pages = 0, resident = 0;
  // The second field of statm is the number of resident pages. If the file can't be opened or
  // parsed, the result is 0.
  if (FILE* file = std::fopen("/proc/self/statm", "r")) {
    if (std::fscanf(file, "%ld %ld", &pages, &resident) != 2) resident = 0;
    std::fclose(file);
  }
  return double(resident) * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

// What a chain takes when it is made, and after it has played for a while.
void Memory(const char* name, const FXStages& stages, const std::vector<double>& noise) {
  // The figure is the growth of the whole process, so other allocations between the two readings
  // would count as the chain's. Memory that an earlier chain gave back may be used again without
  // showing.
  const double before = ResidentMegabytes();
  FXChain chain({kRate, 1024, 2}, stages, Wet());
  const double made = ResidentMegabytes();
  FXSends sends;
  // Block 0 feeds each pedal at full gain; it is also the only block given an input.
  for (auto& pedal : sends.gain) pedal[0] = 1;
  FXInput input;
  input.blocks[0] = {noise.data(), noise.data(), true};
  std::vector<double> out(kPiece);
  // 1125 pieces make the 3 s. Left and right go to the same buffer, since only the memory matters
  // here and not the sound.
  for (int i = 0; i < 3 * kRate; i += kPiece) chain.Render(sends, input, 0, kPiece, out.data(), out.data());
  std::printf("%s: %.1f MB when made, %.1f MB after 3 s with one block\n", name, made - before,
              ResidentMegabytes() - before);
}

}  // namespace

int main() {
  // Has to live through all of main, so that decaying tails are not slowed by denormal numbers.
  const NoDenormals guard;
  Random random;
  std::vector<double> noise(kPiece), left(kPiece), right(kPiece), outLeft(kPiece), outRight(kPiece);
  for (double& x : noise) x = random.Bipolar();
  const FXValues wet = Wet();

  Memory("default pedals", kDefaultFXStages, noise);
  FXStages all;
  for (int slot = 0; slot < kFXSlots; ++slot) all.push_back({slot});
  Memory("all 88 pedals", all, noise);

  // Each kind gets a chain with that one stage, and its unit is called directly, so the figure
  // leaves out the chain's own mixing.
  for (int kind = 0; kind < kFXKinds; ++kind) {
    FXChain chain({kRate, kPiece, 2}, {{kind}}, wet);
    FXBase& unit = *chain.Unit(kind, FXPedal::kShared);
    std::printf("%-9s %6.0f x real time\n", FXRegistry()[kind].caption, TimesRealTime([&] {
                  // Process works in place. Without fresh noise for each piece the effect would be
                  // fed its own output; the small cost of the copy is part of the figure.
                  left = right = noise;
                  unit.Process(left.data(), right.data(), kPiece);
                }));
  }

  constexpr int kChorus = 6, kDelay = 8, kReverb = 9;
  // All blocks read the same left and right buffers. With voices these are filled anew before each
  // Render, which adds the synth to the measured time; without them the same piece of noise
  // repeats.
  const auto play = [&](int blocks, bool shared, Voices* voices) {
    FXChain chain({kRate, kPiece, 2}, {{kChorus}, {kDelay}, {kReverb}}, wet);
    FXSends sends;
    FXInput input;
    for (const int slot : {kChorus, kDelay, kReverb}) {
      // Decides between one pedal that the blocks share and pedals of their own, which is the
      // difference between the last two figures.
      sends.shared[slot] = shared;
      for (int b = 0; b < blocks; ++b) sends.gain[slot][b] = 1;
    }
    for (int b = 0; b < blocks; ++b) input.blocks[b] = {left.data(), right.data(), true};
    // Runs before the clock starts, so that what it does is not measured.
    chain.Warm(sends, 0);
    // The inputs above hold pointers into left and right. They stay valid because noise has the
    // same size, so the assignment needs no new storage.
    left = right = noise;
    return TimesRealTime([&] {
      if (voices) voices->Play(left.data(), right.data());
      chain.Render(sends, input, 0, kPiece, outLeft.data(), outRight.data());
    });
  };
  Voices voices;
  std::printf("chorus, delay and reverb together:\n");
  std::printf("  %6.0f x  for one sound (at least 200)\n", play(1, true, nullptr));
  std::printf("  %6.0f x  with eight voices (at least 66, aim 120)\n", play(1, true, &voices));
  std::printf("  %6.0f x  eight blocks that share them\n", play(8, true, nullptr));
  std::printf("  %6.0f x  eight blocks with pedals of their own\n", play(8, false, nullptr));
}
