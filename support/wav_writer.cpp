/*
 * Writes WAV files as 16-bit integers or 32-bit floats. Open puts down a header for zero frames,
 * Write converts samples in pieces and counts the frames, and Close writes the header again with
 * the final count before it commits the file. WriteWav does all three for samples that are already
 * in memory. The writer's own complaints go to mError, which blocks further writing until the next
 * Open.
 */
#include "support/wav_writer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "support/wav_header.h"

namespace {

static_assert(std::endian::native == std::endian::little, "samples are stored as they lie in memory");

// The float header: 12 bytes for RIFF and WAVE, 26 for the format, 12 for the fact chunk and 8
// before the data. The 16-bit one has 44.
constexpr uint64_t kLongestHeader = 58;

uint32_t BytesPerFrame(WavFormat format, int channels) {
  return (format == WavFormat::Pcm16 ? 2u : 4u) * channels;
}

template <class T>
void Put(std::string& bytes, T value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
}

float Clean(float sample) {
  return std::isfinite(sample) ? sample : 0;
}

}  // namespace

uint64_t WavWriter::MaximumFrames(WavFormat format, int channels) {
  // Leaving room for the header keeps both 32-bit sizes from overflowing: 16-bit stereo may have
  // 1,073,741,809 frames.
  return (UINT32_MAX - kLongestHeader) / BytesPerFrame(format, std::max(channels, 1));
}

std::string WavHeader(WavFormat format, int channels, uint32_t sampleRate, uint64_t frames) {
  const bool isFloat = format == WavFormat::Float32;
  const uint32_t frameSize = BytesPerFrame(format, channels);
  const auto dataSize = static_cast<uint32_t>(frames * frameSize);
  std::string header = "RIFF";
  // This size leaves out the first 8 bytes of the file, hence 58 - 8 or 44 - 8 on top of the data.
  Put<uint32_t>(header, dataSize + (isFloat ? 50 : 36));
  header += "WAVEfmt ";
  Put<uint32_t>(header, isFloat ? 18 : 16);
  Put<uint16_t>(header, isFloat ? 3 : 1);
  Put<uint16_t>(header, static_cast<uint16_t>(channels));
  Put<uint32_t>(header, sampleRate);
  Put<uint32_t>(header, sampleRate * frameSize);
  Put<uint16_t>(header, static_cast<uint16_t>(frameSize));
  Put<uint16_t>(header, isFloat ? 32 : 16);
  if (isFloat) {
    Put<uint16_t>(header, 0);  // no more format data
    header += "fact";
    Put<uint32_t>(header, 4);
    Put<uint32_t>(header, static_cast<uint32_t>(frames));
  }
  header += "data";
  Put<uint32_t>(header, dataSize);
  return header;
}

std::string WavWriter::Header() const {
  return WavHeader(mFormat, mChannels, mSampleRate, mFrames);
}

bool WavWriter::Open(const std::filesystem::path& path, WavFormat format, int channels, double sampleRate) {
  mFile.Abandon();
  mFormat = format;
  mChannels = channels;
  mFrames = 0;
  mError.clear();
  // The range of the rate is tested in the positive and then negated, so that NaN is refused too.
  if (channels < 1 || channels > 64 || !(sampleRate >= 1 && sampleRate <= 1e6)) {
    mError = "A WAV file can't have this sample rate or number of channels.";
    return false;
  }
  mSampleRate = static_cast<uint32_t>(sampleRate);
  return mFile.Open(path) && mFile.Write(Header());
}

bool WavWriter::Write(const float* samples, uint64_t frames, float gain) {
  if (!mError.empty()) return false;
  // Subtracting can't wrap, because mFrames never exceeds the maximum; adding a huge count to it
  // could.
  if (frames > MaximumFrames(mFormat, mChannels) - mFrames) {
    mError = "A WAV file can't be larger than 4 GB.";
    return false;
  }
  constexpr uint64_t kPiece = 4096;
  char piece[kPiece * sizeof(float)];
  const uint64_t count = frames * mChannels;
  for (uint64_t done = 0; done < count; done += kPiece) {
    const uint64_t size = std::min(kPiece, count - done);
    for (uint64_t i = 0; i < size; ++i) {
      // Cleaned again after the gain, since a finite sample times a large gain can still become
      // infinite.
      const float sample = Clean(Clean(samples[done + i]) * gain);
      if (mFormat == WavFormat::Pcm16) {
        // Scaling by 32767 keeps both ends within 16 bits. The cast drops the fraction: 0.5 gives
        // 16383.
        const auto value = static_cast<int16_t>(std::clamp(sample, -1.0f, 1.0f) * 32767);
        std::memcpy(piece + i * sizeof(value), &value, sizeof(value));
      } else {
        std::memcpy(piece + i * sizeof(sample), &sample, sizeof(sample));
      }
    }
    if (!mFile.Write(piece, size * BytesPerFrame(mFormat, 1))) return false;
  }
  mFrames += frames;
  return true;
}

bool WavWriter::Close() {
  const std::string header = Header();
  // The format and channels haven't changed since Open, so this header is as long as the first and
  // covers exactly its bytes.
  if (mError.empty() && mFile.WriteAt(0, header.data(), header.size()) && mFile.Commit()) return true;
  mFile.Abandon();
  return false;
}

bool WriteWav(const std::filesystem::path& path, WavFormat format, int channels, double sampleRate,
              const float* samples, uint64_t frames, std::string* error) {
  WavWriter writer;
  if (writer.Open(path, format, channels, sampleRate) && writer.Write(samples, frames) && writer.Close())
    return true;
  if (error) *error = writer.Error();
  return false;
}
