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
bool WriteFilm(const std::filesystem::path& path, int pictures, double sampleRate, int channels,
               std::string& error) {
  const auto writer = CreateWriter(path, 320, 180, kRate, sampleRate, channels, error);
  if (!writer) return false;
  const int perPicture = static_cast<int>(sampleRate) / kRate;
  for (int i = 0; i < pictures; ++i) {
    std::vector<float> sound(size_t(perPicture) * channels);
    if (i % kRate == 0) std::fill_n(sound.begin(), 200 * channels, 0.9f);
    if (writer->AppendVideoFrame(NumberedFrame(i, 320, 180), i, error) != AppendResult::Accepted)
      return false;
    if (writer->AppendAudio(sound.data(), perPicture, int64_t{i} * perPicture, error) !=
        AppendResult::Accepted)
      return false;
  }
  return writer->Finish(error) && writer->Finish(error);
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
    EXPECT_EQ(sound.sampleRate, std::min(rate, 96000));
    for (int second = 0; second < 3; ++second) {
      int at = static_cast<int>(sound.sampleRate * std::max(0.0, second - 0.1));
      while (at < sound.frames && std::fabs(sound.samples[size_t(at) * channels]) < 0.45f) ++at;
      const double norm = static_cast<double>(at) / sound.frames;
      EXPECT_NEAR(info.SourceSecondsForAudioNorm(norm), second, 0.002);
    }
  }
}

}  // namespace
