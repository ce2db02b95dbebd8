/*
 * Times the sequencer alone: compiling, writing and reading a song with the most notes, playing it
 * in a short loop, and reading 64 stretched clips at once. Song hands its results on, so the plan
 * it compiles is the one the transport plays, and the chunk it writes is the one it reads. Song
 * and Clips both leave the timing of playback to Buffers, which sets it against the 1.33 ms that a
 * buffer lasts.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "framework/plugin/byte_chunk.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/project_chunk.h"
#include "instrument/sequencer/time_stretch.h"
#include "instrument/sequencer/transport.h"
#include "support/random.h"
#include "support/steady_clock.h"

using namespace velmora_seq;

namespace {

constexpr double kRate = 48000;
constexpr int kFrames = 64;
constexpr double kBufferSeconds = kFrames / kRate;

template <class F>
double Seconds(F&& call) {
  const double start = SteadySeconds();
  call();
  return SteadySeconds() - start;
}

// Runs a row of buffers several times and keeps the best time of each, so that other programs don't count.
class Buffers {
 public:
  template <class Start, class Buffer>
  Buffers(int count, Start start, Buffer buffer) : mBest(count, 1e9) {
    for (int run = 0; run < 5; ++run) {
      // Brings the state back before each run. Buffer i then does the same work each time, without
      // which the best of its times would mean nothing.
      start();
      for (int i = 0; i < count; ++i) mBest[i] = std::min(mBest[i], Seconds([&] { buffer(i); }));
    }
  }
  double TimesRealTime() const {
    // 4000 buffers are 5.33 s of sound; if their best times add up to 53 ms, the result is about
    // 100.
    return kBufferSeconds * static_cast<double>(mBest.size()) /
           std::accumulate(mBest.begin(), mBest.end(), 0.0);
  }
  // The worst among the best times, so a buffer counts as slow only if it was slow in all five
  // runs.
  double WorstPercent() const { return 100 * *std::max_element(mBest.begin(), mBest.end()) / kBufferSeconds; }

 private:
  std::vector<double> mBest;
};

Project FullSong() {
  Random random(1);
  Project song;
  song.length = kMaxSongLength;
  for (int n = 0; n < kMaxNotes; ++n) {
    auto& items = song.tracks[n % kOscTracks].items;
    // The notes go round the tracks in turn, so the first kOscTracks of them each find an empty
    // track and give it the one item that spans the song. From then on items[0] exists.
    if (n < kOscTracks) items.emplace_back().length = kMaxSongLength;
    Note& note = items[0].notes.emplace_back();
    note.start = static_cast<float>(random.Uniform() * kMaxSongLength);
    note.length = static_cast<float>(0.1 + random.Uniform());
    note.pitch = static_cast<int>(random.Uniform() * 127);
  }
  return song;
}

void Song() {
  const Project song = FullSong();
  Plan plan;
  // The best of five runs, in milliseconds.
  const auto best = [](auto&& call) {
    double seconds = 1e9;
    for (int run = 0; run < 5; ++run) seconds = std::min(seconds, Seconds(call));
    return seconds * 1e3;
  };
  std::printf("compile %d notes: %.1f ms\n", kMaxNotes, best([&] { plan = Compile(song, true); }));
  iplug::IByteChunk chunk;
  std::printf("write them: %.1f ms\n", best([&] {
                // Without this each run would append to the last one's data. The chunk is left
                // holding one song for the reading below.
                chunk.Clear();
                Write(chunk, song);
              }));
  Project read;
  std::printf("read them: %.1f ms\n", best([&] { Read(chunk, 0, read); }));

  Transport transport;
  transport.Install(plan);
  transport.SetLoop({100, 101}, 4);
  int notes = 0;
  std::vector<double> beats(kFrames);
  // Only counts the notes, so that the callback adds next to nothing to the transport's time.
  const Buffers buffers(
      4000, [&] { transport.Start(100); },
      [&](int) {
        transport.Process(
            kFrames, 140, kRate, [&](int, const iplug::IMidiMsg&, int, NoteEntry) { ++notes; }, beats.data());
      });
  std::printf("play them in a loop of one beat: %.0f times real time, worst buffer %.0f %% of its time\n",
              buffers.TimesRealTime(), buffers.WorstPercent());
}

void Clips(const char* name, bool isTone, double rate) {
  constexpr int kClips = 64, kSeconds = 4;
  const int frames = static_cast<int>(kSeconds * kRate);
  Random random(1);
  std::vector<float> left(frames), right(frames);
  for (int i = 0; i < frames; ++i) {
    // A burst of noise each 6000 frames, 8 in a second, that falls to 37 % after 800 frames. The
    // sharp starts are there for FindAttacks to find.
    const double hit = std::exp(-(i % 6000) / 800.0) * random.Bipolar();
    left[i] = static_cast<float>(isTone ? 0.5 * std::sin(i * 0.0576) : hit);
    right[i] = static_cast<float>(isTone ? 0.5 * std::sin(i * 0.0576 + 1) : 0.5 * hit);
  }
  ClipSource source{left.data(), right.data(), frames, kRate};
  std::vector<int32_t> attacks;
  // The attacks are searched for once and given to the source before any clip reads it; their cost
  // is printed apart from playback.
  const double search = Seconds([&] { attacks = FindAttacks(source); });
  source.attacks = attacks;

  std::vector<AudioTimeStretch> clips(kClips);
  float sum = 0;
  // Stops a buffer early, so that reading stays inside the source. At rate 1.4 there are 2141
  // buffers, which reach frame 191834 of 192000.
  const Buffers buffers(
      static_cast<int>(frames / rate / kFrames) - 1,
      [&] {
        for (AudioTimeStretch& clip : clips) clip.Reset();
      },
      [&](int buffer) {
        for (AudioTimeStretch& clip : clips) {
          for (int i = 0; i < kFrames; ++i) {
            float l, r;
            clip.Read(source, buffer * kFrames + i, 1, 0, rate, l, r);
            // Using the output keeps the compiler from dropping the reads, and a value that is not
            // finite shows as an exclamation mark in the line printed.
            sum += l + r;
          }
        }
      });
  std::printf(
      "%d stretched clips, %s, rate %.1f: %.1f times real time, worst buffer %.0f %% of its time; "
      "attacks found in %.1f ms%s\n",
      kClips, name, rate, buffers.TimesRealTime(), buffers.WorstPercent(), search * 1e3,
      std::isfinite(sum) ? "" : "!");
}

}  // namespace

int main() {
  Song();
  // One rate slower than the recording and one faster.
  for (const double rate : {0.5, 1.4}) {
    Clips("tones", true, rate);
    Clips("drums", false, rate);
  }
}
