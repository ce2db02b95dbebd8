/*
 * Measures what it costs to swap one very full sound for another while audio runs. FillSound makes
 * two such sounds with their sample files, which are written to byte chunks once. Reading and
 * decoding are first timed alone; then a Player calls the instrument from its own thread at the
 * pace of a sound card while the main thread restores the chunks in turn. The threads share the
 * instrument and the Player's atomic counters, which are emptied before each restore.
 */
#include "instrument/core/restore_bench.h"
#include "instrument/core/state/sample_desk.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "framework/plugin/byte_chunk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "support/measure.h"
#include "support/random.h"
#include "support/wav_writer.h"

namespace {

constexpr double kRate = 48000;
// 30 seconds at 48 kHz: 1,440,000 frames, or 2.88 MB for each 16-bit mono file.
constexpr int kSampleFrames = 30 * 48000;

template <class Rows>
void FillRows(Rows& rows, Random& random) {
  for (auto& row : rows)
    for (double& amount : row) amount = 0.01 * random.Bipolar();
}

template <int N>
void Fill(OwnedLinks<N>& links, Random& random) {
  FillRows(links.amounts, random);
  for (auto& row : links.slots)
    for (int& slot : row) slot = random.Below(8);
}

// As much as a sound can hold: full link tables, waves of as many points as are stored, and a sample of half
// a minute in each block.
void FillSound(SoundRecord& sound, const std::string& folder, uint64_t seed) {
  // The seed fixes the content and also begins the file names, so the two sounds never share a
  // sample file.
  Random random(seed);
  for (int b = 0; b < kNumBlocks; ++b) {
    BlockLinks& links = sound.links.blocks[b];
    FillRows(links.mLfoLinks, random);
    FillRows(links.mArpLinks, random);
    FillRows(links.mMacroLinks, random);
    FillRows(links.mPerfLinks, random);
    for (WaveRecord& wave : sound.details.blocks[b].waves) {
      // The record comes from the current sound and may already hold points; adding to them would
      // exceed the most that is stored.
      wave.points.clear();
      for (int i = 0; i < WaveRecord::kMostPoints; ++i) {
        // Rises evenly from 0 and stays below 1: with four points it would be 0, 0.25, 0.5 and
        // 0.75.
        const double x = static_cast<double>(i) / WaveRecord::kMostPoints;
        wave.points.push_back({x, random.Bipolar(), random.Bipolar(), i % 2 == 0});
      }
    }
    // The block has to be on and set to the sample wave, or its sample would not be played.
    sound.params[BlockParamIndex(b, BlockParam::kOscOn)] = 1;
    sound.params[BlockParamIndex(b, BlockParam::kWaveform)] = kSampleWave;
    const std::string path = folder + "/" + std::to_string(seed) + "-" + std::to_string(b) + ".wav";
    std::vector<float> samples(kSampleFrames);
    for (float& sample : samples) sample = static_cast<float>(0.1 * random.Bipolar());
    WriteWav(path, WavFormat::Pcm16, 1, kRate, samples.data(), samples.size());
    // Clears what the former sample left in the record, so that only the path is set.
    sound.samples[b] = {};
    sound.samples[b].samplePath = path;
  }
  GlobalLinks& global = sound.links.global;
  FillRows(global.mMacroGlobalRoutes, random);
  FillRows(global.mPerfGlobalRoutes, random);
  Fill(global.lfoToGlobal, random);
  Fill(global.arpToGlobal, random);
  Fill(global.lfoToMacro, random);
  Fill(global.arpToMacro, random);
}

// Plays in real time on its own thread and counts buffers that found the sound taken. Sound is never zero
// otherwise: a key is held, and pressed again when a new sound has ended it.
class Player {
 public:
  Player(Velmora& velmora, int frames) : mVelmora(velmora), mFrames(frames) {
    velmora.SetSampleRate(kRate);
    velmora.SetBlockSize(frames);
    velmora.OnReset();
    // Started last, when the instrument is set up and the members that Run reads have their
    // values.
    mThread = std::thread([this] { Run(); });
  }
  ~Player() {
    // Must come before the join, which would otherwise wait for a loop that never ends.
    mDone = true;
    mThread.join();
  }
  // Reads and clears in one step, so a buffer counted in between is not lost.
  int TakeSilent() { return mSilent.exchange(0); }
  double TakeLongest() { return mLongest.exchange(0); }  // share of a buffer's time

 private:
  void Run() {
    std::vector<double> left(mFrames), right(mFrames);
    double* outputs[2] = {left.data(), right.data()};
    const double time = mFrames / kRate;
    // The time for a buffer is 1.33 ms at 64 frames and 10.67 ms at 512. The next start is counted
    // from the last planned one, so after a late buffer the following ones come at once until the
    // delay is made up.
    for (double next = SteadySeconds(); !mDone; next += time) {
      while (SteadySeconds() < next) std::this_thread::sleep_for(std::chrono::microseconds(50));
      // Sent before each buffer, so a note ended by a restore starts again with the next one.
      mVelmora.ProcessMidiMsg(iplug::IMidiMsg::NoteOn(60, 100));
      const double start = CpuSeconds();
      mVelmora.ProcessBlock(nullptr, outputs, mFrames);
      mLongest = std::max(mLongest.load(), (CpuSeconds() - start) / time);
      const auto isZero = [](double sample) { return sample == 0; };
      // Looks at the left channel, and one sample other than zero is enough for the buffer to
      // count as sounding.
      if (std::all_of(left.begin(), left.end(), isZero)) ++mSilent;
    }
  }

  Velmora& mVelmora;
  const int mFrames;
  std::atomic<bool> mDone{false};
  std::atomic<int> mSilent{0};
  std::atomic<double> mLongest{0};
  std::thread mThread;
};

}  // namespace

// Restores two large sounds in turn while the instrument plays.
void BenchmarkRestore() {
  const std::filesystem::path folder = std::filesystem::path(getenv("VELMORA_DATA_ROOT")) / "bench-samples";
  std::filesystem::create_directories(folder);
  const auto velmora = MakePlug({});
  iplug::IByteChunk sounds[2];
  for (int i = 0; i < 2; ++i) {
    const auto sound = velmora->CurrentSound();
    FillSound(*sound, folder.string(), i + 1);
    WriteSound(*sound, sounds[i]);
  }
  std::printf("\na sound of %.1f MB with eight samples of 30 s\n", sounds[0].Size() / 1e6);
  std::printf("read the bytes:         %8.2f ms\n",
              Measure([&] { ReadSound(sounds[0], 0, *velmora); }) * 1e3);
  std::printf("decode its samples:     %8.2f ms\n",
              Measure([&] {
                // The files of the first sound, whose seed is 1; the names must match those
                // FillSound gives.
                for (int b = 0; b < kNumBlocks; ++b)
                  velmora->Samples().LoadSampleBufferFromFile(
                      (folder / ("1-" + std::to_string(b) + ".wav")).string());
              }) * 1e3);
  for (const int frames : {64, 512}) {
    // Its destructor joins the thread at the end of each pass, so the next size is set while
    // nothing plays.
    Player player(*velmora, frames);
    std::vector<double> restores;
    std::vector<int> silent;
    double longest = 0, load = 1e9;
    for (int run = 0; run < 12; ++run) {
      // Lets the previous restore settle. The three calls after the tick drop what was recorded
      // until now, so the figures belong to this restore and the 100 ms after it.
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      velmora->IdleTick();
      velmora->mStateLock.TakeLongestHold();
      player.TakeSilent();
      player.TakeLongest();
      const double start = SteadySeconds();
      velmora->RestoreState(sounds[run % 2]);
      restores.push_back(SteadySeconds() - start);
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      silent.push_back(player.TakeSilent());
      // The longest buffer of each run, and the least of these over all runs: a disturbance from
      // outside would have to hit all twelve to show. The hold of the lock is instead the worst of
      // all runs.
      load = std::min(load, player.TakeLongest());  // others use this machine too
      longest = std::max(longest, velmora->mStateLock.TakeLongestHold());
    }
    // Once sorted, the entry at 12 / 2 = 6 serves as the median and the last one is the maximum.
    std::sort(restores.begin(), restores.end());
    std::sort(silent.begin(), silent.end());
    std::printf(
        "restore at %3d frames:  %8.2f ms, lock held for %.3f ms at most, longest buffer %.0f %% of its "
        "time, "
        "silent: %d, at most %d\n",
        frames, restores[restores.size() / 2] * 1e3, longest * 1e3, load * 100, silent[silent.size() / 2],
        silent.back());
  }
}
