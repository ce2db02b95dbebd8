#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "support/lasting_file.h"
#include "support/wav_writer.h"

// Stereo sound on its way into a WAV of 32-bit floats that is good at any moment: its header grows with it.
// What a killed program leaves can be opened again and finished. See LastingFile for where it lies.
class GrowingWav {
 public:
  static constexpr uint64_t kLongestPiece = 65536;  // frames
  // What a WAV can hold: 3.1 hours at 48 kHz.
  static uint64_t MostFrames() { return WavWriter::MaximumFrames(WavFormat::Float32, 2); }

  explicit GrowingWav(uint64_t mostFrames = MostFrames()) : mMost(mostFrames) {}

  bool Open(const std::filesystem::path& target, double sampleRate, std::string* error = nullptr);
  // One of those that LastingFile::FindLeft gives. False when it is in use, or none of these.
  bool OpenLeft(const std::filesystem::path& left);

  // At most kLongestPiece frames, interleaved. Those that aren't finite become silence. False when the disk
  // is full; what was written until then stays.
  bool Write(float* samples, uint64_t frames);
  bool Read(uint64_t from, float* samples, uint64_t frames) const;
  uint64_t Frames() const;
  bool IsFull() const { return Frames() + kLongestPiece > mMost; }  // the sound has to go on in another one
  double SampleRate() const { return mSampleRate; }
  const std::filesystem::path& Target() const { return mFile.Target(); }

  // As in LastingFile.
  std::optional<std::filesystem::path> Finish(std::string* error = nullptr);
  void Remove() { mFile.Remove(); }

 private:
  bool UpdateHeader();

  LastingFile mFile;
  uint64_t mMost;
  uint32_t mSampleRate = 0;
  uint64_t mInHeader = 0;  // frames
};
