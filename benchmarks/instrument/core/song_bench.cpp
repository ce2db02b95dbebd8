/*
 * Measures how much of a 64-frame buffer's time the plug-in needs for two heavy songs. Each
 * benchmark makes a plug-in, wraps it in a Device that sets rate and block size, installs a
 * project, starts the transport and collects the load of each Play call for Print to sum up. The
 * first plays against the clock while a second thread keeps committing edits; the second plays its
 * buffers back to back.
 */
#include "instrument/core/song_bench.h"
#include "instrument/core/song/song_desk.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <numeric>
#include <thread>

#include "instrument/core/velmora.h"
#include "instrument/sequencer/limits.h"
#include "support/measure.h"
#include "support/random.h"
#include "support/wav_writer.h"

using velmora_seq::Project;

namespace {

constexpr int kFrames = 64;
constexpr double kRate = 48000, kBufferTime = kFrames / kRate;

class Device {
 public:
  explicit Device(Velmora& velmora) : mVelmora(velmora) {
    velmora.SetSampleRate(kRate);
    velmora.SetBlockSize(kFrames);
    velmora.OnReset();
  }
  // Share of the buffer's time.
  double Play() {
    double* outputs[2] = {mLeft, mRight};
    const double start = CpuSeconds();
    mVelmora.ProcessBlock(nullptr, outputs, kFrames);
    // A load of 1 is the whole buffer: 64 frames at 48 kHz last 1.33 ms, so 0.4 ms of work gives
    // 0.3.
    return (CpuSeconds() - start) / kBufferTime;
  }

 private:
  Velmora& mVelmora;
  double mLeft[kFrames], mRight[kFrames];
};

// Takes the loads by value because it sorts them. There must be at least one, since the mean
// divides by their number and the longest is the last. Of 8000 loads, the 99 of 100 mark is the
// one at index 7920.
void Print(const char* name, std::vector<double> loads, double most = 0) {
  std::sort(loads.begin(), loads.end());
  const auto late = std::count_if(loads.begin(), loads.end(), [](double load) { return load > 1; });
  std::printf(
      "%-34s mean %5.1f %%, 99 of 100 below %5.1f %%, longest %5.1f %% of a buffer, late: %d of %zu\n", name,
      100 * std::accumulate(loads.begin(), loads.end(), 0.0) / loads.size(),
      100 * loads[loads.size() * 99 / 100], 100 * loads.back(), static_cast<int>(late), loads.size());
}

// As many notes as a song may hold. Few of them sound, so that the song is measured and not the voices.
Project FullSong() {
  Random random(1);
  Project song;
  song.length = velmora_seq::kMaxSongLength;
  // Eight tracks of 16 items make 128 items, hence kMaxNotes / 128 notes in each. The items lie
  // end to end: item 3 covers 96 to 128 and so holds the loop set below.
  for (int t = 0; t < 8; ++t) {
    song.tracks[t].items.resize(16);
    for (int i = 0; i < 16; ++i) {
      auto& item = song.tracks[t].items[i];
      item.start = 32.f * i;
      item.length = 32;
      item.notes.resize(velmora_seq::kMaxNotes / 128);
      for (auto& note : item.notes) {
        note.start = static_cast<float>(random.Uniform(0, 32));
        note.length = 0.02f;
        note.pitch = random.Below(128);
      }
    }
  }
  song.loopStart = 100;
  song.loopEnd = 101;
  return song;
}

void BenchmarkFullSong() {
  const auto velmora = MakePlug({});
  Device device(*velmora);
  const Project song = FullSong();
  std::vector<double> commits, loads;
  std::atomic<bool> done{false};
  velmora->Song().UpdateMidiSequencerProject(song, 0);
  velmora->Song().SetMidiSequencerTransport(true, 100);
  // Plays 200 buffers whose loads are dropped, so that the start of the song does not count.
  for (int i = 0; i < 200; ++i) device.Play();
  velmora->mStateLock.TakeLongestHold();
  // Until the join below only this thread touches commits, and only the main thread touches loads,
  // so neither needs a lock; the atomic flag is what ends the loop.
  std::thread editor([&] {
    while (!done) {
      // The copy is made before the clock starts, and is then moved in, so that the figure covers
      // the commit alone.
      Project edited = song;
      const double start = CpuSeconds();
      velmora->Song().UpdateMidiSequencerProject(std::move(edited), 0);
      commits.push_back(CpuSeconds() - start);
      velmora->IdleTick();
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  });
  // The deadlines follow from the first one and not from the end of the last buffer, so a late
  // buffer does not shift those after it. 8000 buffers are about 10.7 s.
  for (double next = SteadySeconds(); loads.size() < 8000; next += kBufferTime) {
    while (SteadySeconds() < next) std::this_thread::yield();
    loads.push_back(device.Play());
  }
  done = true;
  editor.join();
  std::sort(commits.begin(), commits.end());
  std::printf("commit of %d notes:          %5.1f ms, lock held for %.3f ms\n", velmora_seq::kMaxNotes,
              1e3 * commits[commits.size() / 2], 1e3 * velmora->mStateLock.TakeLongestHold());
  Print("the same song, looped and edited:", loads);
}

void BenchmarkClips(const std::filesystem::path& folder) {
  Random random(2);
  std::vector<float> samples(2 * 48000 * 4);
  for (size_t i = 0; i < samples.size(); ++i)
    samples[i] = static_cast<float>(0.2 * std::sin(i * 0.01) + 0.05 * random.Bipolar());
  const std::string file = folder / "clip.wav";
  WriteWav(file, WavFormat::Float32, 2, kRate, samples.data(), samples.size() / 2);
  for (const bool resample : {true, false}) {
    const auto velmora = MakePlug({});
    Device device(*velmora);
    velmora->Song().GetAudioTrackSampleBuffer(file);
    Project song;
    song.audioTracks.resize(velmora_seq::kMaxAudioTracks);
    for (int t = 1; t < velmora_seq::kMaxAudioTracks; ++t) {
      auto& clip = song.audioTracks[t].items.emplace_back();
      clip.length = 4;
      clip.samplePath = file;
      clip.rate = 0.8f;
      clip.resample = resample;
    }
    velmora->Song().UpdateMidiSequencerProject(song, 0);
    velmora->Song().SetMidiSequencerTransport(true, 0);
    std::vector<double> loads;
    // 1500 buffers of 64 frames are 2 s of sound.
    for (int i = 0; i < 1500; ++i) loads.push_back(device.Play());
    Print(resample ? "64 stereo clips on one beat:" : "the same, stretched:", loads);
  }
}

}  // namespace

void BenchmarkSongs() {
  BenchmarkFullSong();
  // VELMORA_DATA_ROOT has to name a writable folder, because clip.wav is written there first.
  BenchmarkClips(std::getenv("VELMORA_DATA_ROOT"));
}
