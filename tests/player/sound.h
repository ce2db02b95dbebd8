#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <vector>

#include "instrument/core/velmora.h"
#include "support/wav_writer.h"

// What the instrument played, as the device got it.
struct Sound {
  double sampleRate = 48000;
  std::vector<double> left, right;

  int64_t Frames() const { return static_cast<int64_t>(left.size()); }
  // The largest magnitude on both sides from one frame to before another.
  double Peak(int64_t from, int64_t to) const {
    double peak = 0;
    for (int64_t i = std::max<int64_t>(from, 0); i < std::min(to, Frames()); ++i)
      peak = std::max({peak, std::fabs(left[i]), std::fabs(right[i])});
    return peak;
  }
  double Peak() const { return Peak(0, Frames()); }
  // Cycles per second of a plain tone on the left side, from its zero crossings.
  double Frequency(int64_t from, int64_t to) const;
  void WriteWav(const std::filesystem::path& path) const;
};

// What an instrument plays in so many seconds, in whole buffers. Other things happen after each of them.
inline Sound Listen(Velmora& velmora, double seconds, const std::function<void()>& others = {}) {
  constexpr int kFrames = 512;
  Sound sound{velmora.SampleRate()};
  std::vector<double> silence(kFrames), left(kFrames), right(kFrames);
  double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
  while (static_cast<double>(sound.Frames()) < seconds * sound.sampleRate) {
    velmora.AppProcess(in, out, kFrames);
    sound.left.insert(sound.left.end(), left.begin(), left.end());
    sound.right.insert(sound.right.end(), right.begin(), right.end());
    if (others) others();
  }
  return sound;
}

inline double Sound::Frequency(int64_t from, int64_t to) const {
  double first = -1, last = -1;
  int periods = -1;
  for (int64_t i = from + 1; i < to; ++i) {
    if (!(left[i - 1] < 0 && left[i] >= 0)) continue;
    last = i - left[i] / (left[i] - left[i - 1]);
    if (++periods == 0) first = last;
  }
  return periods > 0 ? periods * sampleRate / (last - first) : 0;
}

inline void Sound::WriteWav(const std::filesystem::path& path) const {
  std::vector<float> samples;
  for (int64_t i = 0; i < Frames(); ++i)
    samples.insert(samples.end(), {static_cast<float>(left[i]), static_cast<float>(right[i])});
  ASSERT_TRUE(::WriteWav(path, WavFormat::Float32, 2, sampleRate, samples.data(), left.size()));
}
