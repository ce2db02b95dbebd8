#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "support/waveform_peaks.h"

// A sample without its highest octaves, to be played fast: high notes would fold them back into hearing.
struct SampleOctave {
  std::vector<float> left, right;
  int halvings = 0;  // how often its length has been halved
};

// One decoded sample. Filled completely by whoever makes it, then shared and never changed again, so the
// audio thread reads it without a lock.
struct SampleBuffer {
  WaveformPeaks peaks;                // of the left channel
  std::vector<float> left;            // the first channel, or all channels folded to one
  std::vector<float> right;           // empty when only one channel is kept
  std::vector<SampleOctave> octaves;  // one less in each; none for sounds that nobody plays as notes
  int32_t frameCount = 0;
  int32_t channelCount = 1;  // for an audio track, that of its file, even above 2
  double sampleRate = 44100;
};

// A finished sample from its frames; right may be empty.
inline std::shared_ptr<SampleBuffer> MakeSampleBuffer(std::vector<float> left, std::vector<float> right,
                                                      double sampleRate) {
  auto buffer = std::make_shared<SampleBuffer>();
  buffer->left = std::move(left);
  buffer->right = std::move(right);
  buffer->frameCount = static_cast<int32_t>(buffer->left.size());
  buffer->channelCount = buffer->right.empty() ? 1 : 2;
  buffer->sampleRate = sampleRate;
  buffer->peaks.Build(buffer->left);
  return buffer;
}
