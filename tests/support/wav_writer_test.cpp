/*
 * Tests the WAV writer by reading finished files back and comparing header fields and samples at
 * fixed offsets. It covers whole files written in one call, files that grow by pieces, and
 * failures, after which the folder must be empty.
 */
#include "support/wav_writer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "support/full_disk.h"
#include "support/temporary_folder.h"

namespace {

template <class T>
T At(const std::string& bytes, size_t position) {
  // Copying avoids unaligned reads, and a position too near the end gives zero instead of reading
  // beyond the bytes.
  T value{};
  if (position + sizeof(T) <= bytes.size()) std::memcpy(&value, bytes.data() + position, sizeof(T));
  return value;
}

}  // namespace

TEST(WavWriter, WritesSixteenBitsFromAnyFloats) {
  const TemporaryFolder folder;
  const float samples[] = {0, 0.5f, 1, -1, 1.5f, -9, NAN, INFINITY};
  std::string bytes;
  ASSERT_TRUE(WriteWav(folder / "a.wav", WavFormat::Pcm16, 2, 44100, samples, 4));
  ASSERT_TRUE(ReadFile(folder / "a.wav", 1000, bytes));
  // Four frames of two channels at two bytes are 16 bytes behind a 44-byte header.
  ASSERT_EQ(bytes.size(), 44u + 16);
  EXPECT_EQ(At<uint32_t>(bytes, 4), bytes.size() - 8);
  EXPECT_EQ(At<uint16_t>(bytes, 20), 1);       // PCM
  EXPECT_EQ(At<uint32_t>(bytes, 24), 44100u);  // rate
  EXPECT_EQ(At<uint32_t>(bytes, 28), 44100u * 4);
  EXPECT_EQ(At<uint32_t>(bytes, 40), 16u);
  // Full scale is 32767 both ways, and 0.5 gives 16383.5, cut to 16383. Louder values are clipped;
  // NAN and INFINITY become silence.
  const int16_t expected[] = {0, 16383, 32767, -32767, 32767, -32767, 0, 0};
  for (int i = 0; i < 8; ++i) EXPECT_EQ(At<int16_t>(bytes, 44 + 2 * i), expected[i]) << i;
}

TEST(WavWriter, GrowsPieceByPieceAndKnowsItsLength) {
  const TemporaryFolder folder;
  const std::vector<float> samples(10000, 0.25f);
  WavWriter writer;
  ASSERT_TRUE(writer.Open(folder / "a.wav", WavFormat::Float32, 1, 48000));
  // The last argument is a gain: 0.25 * 2 is the 0.5 expected at byte 58. The single frame written
  // next without it lies 10000 * 4 bytes further on.
  EXPECT_TRUE(writer.Write(samples.data(), 10000, 2));
  EXPECT_TRUE(writer.Write(samples.data(), 1));
  // The file gets its real name only on Close, so nobody finds a half-written one under it.
  EXPECT_FALSE(std::filesystem::exists(folder / "a.wav"));
  EXPECT_EQ(writer.FramesWritten(), 10001u);
  ASSERT_TRUE(writer.Close());
  std::string bytes;
  ASSERT_TRUE(ReadFile(folder / "a.wav", 100000, bytes));
  // 10001 frames of four bytes are 40004, behind a header of 58 bytes.
  ASSERT_EQ(bytes.size(), 58u + 40004);
  EXPECT_EQ(At<uint32_t>(bytes, 4), bytes.size() - 8);
  EXPECT_EQ(At<uint32_t>(bytes, 46), 10001u);  // frames
  EXPECT_EQ(At<uint32_t>(bytes, 54), 40004u);
  EXPECT_EQ(At<float>(bytes, 58), 0.5f);
  EXPECT_EQ(At<float>(bytes, 58 + 40000), 0.25f);
}

TEST(WavWriter, FailsLoudlyAndLeavesNothing) {
  const TemporaryFolder folder;
  const std::vector<float> samples(100000);
  std::string error;
  {
    // The samples need 200,000 bytes, twice the number given here. The block ends the shortage
    // before the next writer opens.
    const FullDisk disk(100000);
    EXPECT_FALSE(WriteWav(folder / "a.wav", WavFormat::Pcm16, 1, 44100, samples.data(), 100000, &error));
  }
  EXPECT_FALSE(error.empty());
  EXPECT_EQ(folder.Count(), 0);
  WavWriter writer;
  EXPECT_FALSE(writer.Open(folder / "a.wav", WavFormat::Pcm16, 2, NAN));
  ASSERT_TRUE(writer.Open(folder / "a.wav", WavFormat::Pcm16, 2, 44100));
  // One frame above the limit is refused, and the failure lasts: Close fails too and leaves no
  // file.
  EXPECT_FALSE(writer.Write(samples.data(), WavWriter::MaximumFrames(WavFormat::Pcm16, 2) + 1));
  EXPECT_FALSE(writer.Close());
  EXPECT_EQ(folder.Count(), 0);
}
