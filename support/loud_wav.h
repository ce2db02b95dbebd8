#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "support/files.h"
#include "support/wav_writer.h"

// Stereo sound that is to become a WAV file, as loud as can be. Its loudest sample is known last, so until
// then the sound waits on the disk.
class LoudWav {
 public:
  // In this folder: choose the one where the file will go.
  bool Open(const std::filesystem::path& folder, std::string* error = nullptr) {
    return mSound.Open(folder, error);
  }
  // Interleaved samples. Those that aren't finite don't count for the peak. False when the disk is full.
  bool Add(const float* samples, uint64_t frames);
  uint64_t Frames() const { return mSound.Size() / kFrameBytes; }
  float Peak() const { return mPeak; }  // the loudest sample so far
  // Brings frames from one to before another into the file, with the loudest sample of all at `peak`. False
  // when they can't be read again, or the file has failed.
  bool Write(WavWriter& file, uint64_t from, uint64_t to, float peak) const;

 private:
  static constexpr uint64_t kFrameBytes = 2 * sizeof(float);

  ScratchFile mSound;
  float mPeak = 0;
};
