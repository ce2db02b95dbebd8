/*
 * Writes small films with a Writer and reads them back as pictures and as sound. Pictures are
 * handed over with their number, sound with the position of its first sample, in turns and in
 * small pieces. Only Finish puts the film in place; a writer that fails, is aborted or is
 * destroyed before that has to leave the target and its folder as they were. Numbered pictures and
 * clicks at full seconds show whether both still belong together after the way through the file.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "instrument/media/film_files.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/full_disk.h"
#include "support/temporary_folder.h"

namespace {

using namespace VelmoraVideoMedia;

constexpr int kRate = 30;  // pictures a second

// Pictures with their numbers and a click at each second, as callers do it: all in small pieces.
bool Append(Writer& writer, int pictures, int sampleRate, int channels, std::string& error) {
  // Divides evenly at the rates used here, such as 44100 / 30 = 1470. A remainder would let the
  // sound fall behind the pictures.
  const int perPicture = sampleRate / kRate;
  for (int i = 0; i < pictures; ++i) {
    std::vector<float> sound(size_t(perPicture) * channels);
    if (i % kRate == 0) std::fill_n(sound.begin(), 200 * channels, 0.9f);
    if (writer.AppendVideoFrame(NumberedFrame(i, 320, 180), i, error) != AppendResult::Accepted) return false;
    // The position counts samples of one channel, not floats: at 48000, picture 30 starts at 48000
    // with one channel as with two.
    if (writer.AppendAudio(sound.data(), perPicture, int64_t{i} * perPicture, error) !=
        AppendResult::Accepted)
      return false;
  }
  return true;
}

bool WriteFilm(const std::filesystem::path& path, int pictures, int sampleRate, int channels,
               std::string& error) {
  const auto writer = CreateWriter(path, 320, 180, kRate, sampleRate, channels, error);
  // Finishing twice is part of the check: the second call has to succeed as well.
  return writer && Append(*writer, pictures, sampleRate, channels, error) && writer->Finish(error) &&
         writer->Finish(error);
}

class FilmWriting : public testing::Test {
 protected:
  TemporaryFolder mFolder;
  std::string mError;
};

TEST_F(FilmWriting, PicturesAndSoundStayTogetherAtEveryRate) {
  for (const int rate : {44100, 48000, 96000, 192000}) {
    SCOPED_TRACE(rate);
    const int channels = rate == 48000 ? 1 : 2;
    const auto path = mFolder / "film.mp4";
    ASSERT_TRUE(WriteFilm(path, 90, rate, channels, mError)) << mError;

    const auto reader = CreateReader(path, mError, 0, false);
    ASSERT_TRUE(reader) << mError;
    const Info& info = reader->GetInfo();
    EXPECT_EQ(info.width, 320);
    EXPECT_EQ(info.height, 180);
    EXPECT_DOUBLE_EQ(info.frameRate, kRate);
    EXPECT_NEAR(info.duration, 3, 1e-3);
    EXPECT_NEAR(info.videoDuration, 3, 1e-6);
    Frame frame;
    for (int i = 0; i < 90; ++i) {
      ASSERT_TRUE(reader->ReadFrame(i / 30., frame, mError)) << mError;
      ASSERT_EQ(NumberIn(frame), i);
    }

    DecodedAudio sound;
    ASSERT_TRUE(DecodeAudio(path, sound, &mError)) << mError;
    EXPECT_EQ(sound.channels, channels);
    // Sound above 96000 samples a second comes back at 96000, lower rates unchanged.
    EXPECT_EQ(sound.sampleRate, std::min(rate, 96000));
    for (int second = 0; second < 3; ++second) {
      // Begins a tenth of a second early, so a click that comes too soon is found as well; the one
      // before is long over by then. Without a click the search runs to the end, and the
      // comparison below fails.
      int at = static_cast<int>(sound.sampleRate * std::max(0.0, second - 0.1));
      while (at < sound.frames && std::fabs(sound.samples[size_t(at) * channels]) < 0.45f) ++at;
      const double norm = static_cast<double>(at) / sound.frames;
      EXPECT_NEAR(info.SourceSecondsForAudioNorm(norm), second, 0.002);
    }
  }
}

TEST_F(FilmWriting, AFullDiskIsToldAndTheOlderFilmStays) {
  ASSERT_TRUE(WriteFilm(mFolder / "whole.mp4", 30, 48000, 2, mError)) << mError;
  const auto whole = std::filesystem::file_size(mFolder / "whole.mp4");
  const auto path = mFolder / "film.mp4";
  ASSERT_TRUE(WriteFile(path, "the older film"));
  // At once, in the middle, and as late as in the list of pictures that comes last.
  for (const auto room : {uintmax_t{20}, whole / 2, whole - 20}) {
    std::string error;
    {
      // Declared before the writer and so destroyed after it: the disk is still full while the
      // writer clears up.
      const FullDisk full(room);
      const auto writer = CreateWriter(path, 320, 180, kRate, 48000, 2, error);
      // With very little room the writer may not even come into being; the reason is then already
      // in error.
      if (writer) {
        Append(*writer, 30, 48000, 2, error);
        // Appending may have failed and left its reason here. Finish has to give one of its own,
        // even when the trouble came earlier.
        error.clear();
        EXPECT_FALSE(writer->Finish(error)) << room;
      }
    }
    EXPECT_FALSE(error.empty()) << room;
    std::string bytes;
    ASSERT_TRUE(ReadFile(path, 1 << 20, bytes));
    EXPECT_EQ(bytes, "the older film");
    // The whole film and the older one, and no half-written file beside them.
    EXPECT_EQ(mFolder.Count(), 2);
  }
}

TEST_F(FilmWriting, WhatIsNotFinishedLeavesNothing) {
  const auto path = mFolder / "film.mp4";
  for (const bool abort : {false, true}) {
    const auto writer = CreateWriter(path, 320, 180, kRate, 48000, 2, mError);
    ASSERT_TRUE(writer) << mError;
    ASSERT_TRUE(Append(*writer, 10, 48000, 2, mError)) << mError;
    // The first round just lets the writer go without Finish, the second aborts it. Afterwards it
    // still answers calls, but with failure.
    if (!abort) continue;
    writer->Abort();
    EXPECT_EQ(writer->AppendVideoFrame(NumberedFrame(0, 320, 180), 11, mError), AppendResult::Failed);
    EXPECT_FALSE(writer->Finish(mError));
  }
  EXPECT_EQ(mFolder.Count(), 0);
}

// Sides become even, a smaller picture lies in the upper left corner, and sound may have gaps.
TEST_F(FilmWriting, PicturesOfOtherSizesAndGapsInTheSoundAreFine) {
  const auto path = mFolder / "film.mp4";
  // Unusual values are brought into range: 641x361 becomes 640x360, a rate of 0 gives one picture
  // a second, so that two last two seconds, and six channels become two.
  const auto writer = CreateWriter(path, 641, 361, 0, 0, 6, mError);
  ASSERT_TRUE(writer) << mError;
  // 200 samples for each of the two channels.
  const std::vector<float> click(400, 0.9f);
  EXPECT_EQ(writer->AppendVideoFrame(NumberedFrame(5, 320, 180), 0, mError), AppendResult::Accepted);
  EXPECT_EQ(writer->AppendVideoFrame(NumberedFrame(9, 1280, 720), 1, mError), AppendResult::Accepted);
  // A refused call doesn't spoil the film: this empty picture and the missing samples below fail,
  // yet what follows is accepted and Finish succeeds.
  EXPECT_EQ(writer->AppendVideoFrame({}, 2, mError), AppendResult::Failed);
  EXPECT_EQ(writer->AppendAudio(nullptr, 0, 0, mError), AppendResult::Accepted);
  EXPECT_EQ(writer->AppendAudio(nullptr, 10, 0, mError), AppendResult::Failed);
  // Nothing was given for the 44100 samples before this, and they have to come back as silence.
  EXPECT_EQ(writer->AppendAudio(click.data(), 200, 44100, mError), AppendResult::Accepted);
  ASSERT_TRUE(writer->Finish(mError)) << mError;

  const auto reader = CreateReader(path, mError, 0, false);
  ASSERT_TRUE(reader) << mError;
  const Info& info = reader->GetInfo();
  EXPECT_EQ(info.width, 640);
  EXPECT_EQ(info.height, 360);
  EXPECT_NEAR(info.videoDuration, 2, 1e-6);
  Frame frame;
  ASSERT_TRUE(reader->ReadFrame(0, frame, mError)) << mError;
  const auto corner = [&](int x, int y) { return int{frame.pixels[(size_t(y) * frame.width + x) * 4]}; };
  // Reads the red byte. At (16, 16) lies bar 0, white in picture 5, and at (300, 170) the red
  // field. The next two points lie just right of and below the 320x180 picture, where the film is
  // black.
  EXPECT_GT(corner(16, 16), 240);
  EXPECT_GT(corner(300, 170), 240);
  EXPECT_LT(corner(340, 170), 15);
  EXPECT_LT(corner(300, 200), 15);

  DecodedAudio sound;
  ASSERT_TRUE(DecodeAudio(path, sound, &mError)) << mError;
  ASSERT_EQ(sound.channels, 2);
  // Two channels alternate, hence the factor. Sample 40000 lies in the gap, 44200 in the middle of
  // the click.
  EXPECT_LT(std::fabs(sound.samples[2 * 40000]), 0.05f);
  EXPECT_GT(std::fabs(sound.samples[2 * 44200]), 0.5f);
}

}  // namespace
