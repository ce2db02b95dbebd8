/*
 * Records into a GrowingWav and then breaks off, by killing the writing process or by a file size
 * limit, to see how much can still be played. PlayableFrames judges by the header alone, as a
 * player would.
 */
#include "support/growing_wav.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <csignal>
#include <cstring>
#include <vector>

#include "support/files.h"
#include "support/full_disk.h"
#include "support/temporary_folder.h"
#include "support/wav_header.h"

namespace fs = std::filesystem;

namespace {

// A tenth of a second at 48 kHz.
constexpr uint64_t kPiece = 4800;

std::vector<float> Piece(int number) {
  return std::vector<float>(2 * kPiece, static_cast<float>(number + 1));
}

// How many frames a player of this file would play, as long as these are there.
uint64_t PlayableFrames(const fs::path& path) {
  std::string bytes;
  EXPECT_TRUE(ReadFile(path, 1 << 26, bytes));
  uint32_t data = 0;
  // The header takes 58 bytes and ends with the data's size. A frame is two floats, 8 bytes.
  std::memcpy(&data, &bytes.at(54), sizeof data);
  EXPECT_LE(58 + data, bytes.size());
  EXPECT_EQ(bytes.substr(0, 58), WavHeader(WavFormat::Float32, 2, 48000, data / 8));
  return data / 8;
}

}  // namespace

TEST(GrowingWav, WhatAKilledProgramRecordedIsThereToTheLastFrame) {
  const TemporaryFolder folder;
  int done[2];
  ASSERT_EQ(pipe(done), 0);
  const pid_t child = fork();
  if (child == 0) {
    GrowingWav wav;
    bool good = wav.Open(folder / "a.wav", 48000);
    for (int i = 0; i < 25; ++i) good = good && wav.Write(Piece(i).data(), kPiece);
    // Reports success through the pipe and then sleeps with the file still open, until the parent
    // kills it.
    if (write(done[1], &good, 1) == 1) pause();
  }
  bool good = false;
  ASSERT_EQ(read(done[0], &good, 1), 1);
  ASSERT_TRUE(good);
  const auto left = LastingFile::FindLeft(folder.Path());
  ASSERT_EQ(left.size(), 1u);
  GrowingWav wav;
  EXPECT_FALSE(wav.OpenLeft(left[0])) << "somebody still writes it";
  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);

  // 25 pieces were written, 120000 frames. The header has to admit at least 67200 of them.
  EXPECT_GE(PlayableFrames(left[0]), 24 * kPiece - 48000) << "as it is, all but the last second";
  ASSERT_TRUE(wav.OpenLeft(left[0]));
  EXPECT_EQ(wav.Frames(), 25 * kPiece);
  ASSERT_TRUE(WriteFile(folder / "a.wav", "somebody took the name"));
  EXPECT_EQ(wav.Finish(), folder / "a 2.wav");
  EXPECT_EQ(PlayableFrames(folder / "a 2.wav"), 25 * kPiece);
  EXPECT_TRUE(LastingFile::FindLeft(folder.Path()).empty());
}

TEST(GrowingWav, AFullDiskKeepsAllThatFoundRoom) {
  const TemporaryFolder folder;
  GrowingWav wav;
  ASSERT_TRUE(wav.Open(folder / "a.wav", 48000));
  {
    // Room for 12493 whole frames: two pieces of 4800 and part of the third, whose Write fails but
    // whose beginning is kept.
    const FullDisk disk(100'004);
    int written = 0;
    while (written < 5 && wav.Write(Piece(written).data(), kPiece)) ++written;
    EXPECT_EQ(written, 2);
    ASSERT_TRUE(wav.Finish());
  }
  EXPECT_EQ(PlayableFrames(folder / "a.wav"), (100'004u - 58) / 8);
}

TEST(GrowingWav, TakesNoOtherFileForOneOfItsOwn) {
  const TemporaryFolder folder;
  const fs::path left = folder / ".a.wav.recording";
  GrowingWav wav;
  // Nothing at all, a bare beginning, and enough bytes for a header but the wrong ones.
  for (const std::string& bytes : {std::string(), std::string("RIFF"), std::string(5000, 'x')}) {
    ASSERT_TRUE(WriteFile(left, bytes));
    EXPECT_FALSE(wav.OpenLeft(left));
  }
  EXPECT_TRUE(fs::exists(left));
}
