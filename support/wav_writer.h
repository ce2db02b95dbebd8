#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "support/files.h"

enum class WavFormat { Pcm16, Float32 };

// Writes a WAV file piece by piece. The file takes its place at Close; until then, and when anything fails,
// an older one stays. Samples come interleaved, full scale is 1; those that aren't finite become silence.
class WavWriter {
 public:
  // What a WAV can hold: its sizes have 32 bits, which is 6.7 hours of 16-bit stereo at 44.1 kHz.
  static uint64_t MaximumFrames(WavFormat format, int channels);

  bool Open(const std::filesystem::path& path, WavFormat format, int channels, double sampleRate);
  // After the first failure nothing more is written, and Close fails too.
  bool Write(const float* samples, uint64_t frames, float gain = 1);
  uint64_t FramesWritten() const { return mFrames; }
  bool Close();
  void Abandon() { mFile.Abandon(); }
  const std::string& Error() const { return mError.empty() ? mFile.Error() : mError; }

 private:
  std::string Header() const;

  SafeFile mFile;
  WavFormat mFormat = WavFormat::Pcm16;
  int mChannels = 1;
  uint32_t mSampleRate = 0;
  uint64_t mFrames = 0;
  std::string mError;
};

bool WriteWav(const std::filesystem::path& path, WavFormat format, int channels, double sampleRate,
              const float* samples, uint64_t frames, std::string* error = nullptr);
