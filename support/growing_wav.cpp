/*
 * Puts a header and interleaved float samples into a LastingFile, which does the naming and
 * locking. Open or OpenLeft comes first; Write then appends sound and from time to time rewrites
 * the header in place. The length is known twice: Frames() takes it from the file's size,
 * mInHeader is what the header last said. Finish brings both together before the file gets its
 * final name.
 */
#include "support/growing_wav.h"

#include <cmath>
#include <cstring>

#include "support/files.h"
#include "support/wav_header.h"

namespace {

constexpr uint64_t kFrameBytes = 2 * sizeof(float);

std::string HeaderOf(uint32_t sampleRate, uint64_t frames) {
  return WavHeader(WavFormat::Float32, 2, sampleRate, frames);
}
const uint64_t kHeaderBytes = HeaderOf(0, 0).size();

}  // namespace

bool GrowingWav::Open(const std::filesystem::path& target, double sampleRate, std::string* error) {
  mSampleRate = static_cast<uint32_t>(sampleRate);
  mInHeader = 0;
  if (!mFile.Open(target, error)) return false;
  const std::string header = HeaderOf(mSampleRate, 0);
  if (mFile.Write(header.data(), header.size())) return true;
  if (error) *error = FileError("write", target, errno);
  mFile.Remove();
  return false;
}

bool GrowingWav::OpenLeft(const std::filesystem::path& left) {
  if (!mFile.OpenLeft(left)) return false;
  std::string header(kHeaderBytes, 0);
  uint32_t dataSize = 0;
  // The header is built again from the rate and size it states, and has to match byte for byte, so
  // other kinds of WAV are refused.
  if (mFile.ReadAt(0, header.data(), header.size())) {
    std::memcpy(&mSampleRate, &header[24], sizeof mSampleRate);
    std::memcpy(&dataSize, &header[kHeaderBytes - 4], sizeof dataSize);
    mInHeader = dataSize / kFrameBytes;
    if (mSampleRate > 0 && header == HeaderOf(mSampleRate, mInHeader)) return true;
  }
  mFile.Close();
  return false;
}

// Goes by the file's size, so sound behind the last header update is found again. A frame cut off
// doesn't count: 20 bytes of sound are 2 frames.
uint64_t GrowingWav::Frames() const {
  return mFile.Size() > kHeaderBytes ? (mFile.Size() - kHeaderBytes) / kFrameBytes : 0;
}

bool GrowingWav::UpdateHeader() {
  mInHeader = Frames();
  const std::string header = HeaderOf(mSampleRate, mInHeader);
  return mFile.WriteAt(0, header.data(), header.size());
}

bool GrowingWav::Write(float* samples, uint64_t frames) {
  for (uint64_t i = 0; i < 2 * frames; ++i) {
    if (!std::isfinite(samples[i])) samples[i] = 0;
  }
  const bool written = mFile.Write(samples, frames * kFrameBytes);
  // After a failed write too, so that the header covers what did arrive.
  if (!written || Frames() >= mInHeader + mSampleRate) UpdateHeader();  // once a second
  return written;
}

bool GrowingWav::Read(uint64_t from, float* samples, uint64_t frames) const {
  return mFile.ReadAt(kHeaderBytes + from * kFrameBytes, samples, frames * kFrameBytes);
}

std::optional<std::filesystem::path> GrowingWav::Finish(std::string* error) {
  if (UpdateHeader()) return mFile.Finish(error);
  if (error) *error = FileError("write", Target(), errno);
  return std::nullopt;
}
