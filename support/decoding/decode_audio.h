#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "support/sample_buffer.h"

// Sound of WAV, AIFF, MP3, M4A, FLAC, Ogg and CAF files and of films, at the file's own rate. What encoders
// add before the first and behind the last sample is left out; samples that aren't finite become silence. A
// damaged file gives what can be heard of it. Errors are sentences for the user. Not for the audio thread.

struct DecodedAudio {
  std::vector<float> samples;  // interleaved
  int channels = 0;
  int32_t frames = 0;
  double sampleRate = 44100;
};
bool DecodeAudio(const std::filesystem::path& path, DecodedAudio& audio, std::string* error = nullptr);

// The same piece by piece, for whoever needs less than all of it in memory. The sink gives false to stop,
// which counts as success. Channels and rate are those of the first piece throughout.
struct AudioPiece {
  const float* samples;  // interleaved
  int channels;
  int32_t frames;
  double sampleRate;
  double fileSeconds;  // that the whole file says it lasts; 0 when it doesn't
};
bool DecodeAudio(const std::filesystem::path& path, const std::function<bool(const AudioPiece&)>& sink,
                 std::string* error = nullptr);

enum class KeepChannels { Mean, FirstTwo, Stereo };
// A finished sample: the mean of all channels for a block, the first two for an audio track. In stereo, what
// is neither left nor right is heard on both sides, like the voices of many films. Null on failure. Progress
// runs from 0 to 1, as far as the file tells its length.
std::shared_ptr<SampleBuffer> LoadSampleBuffer(const std::filesystem::path& path, KeepChannels keep,
                                               std::string* error = nullptr,
                                               std::atomic<float>* progress = nullptr);
