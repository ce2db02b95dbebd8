/*
 * Checks how a place in a film's sound, from 0 to 1, becomes the second of the picture to show,
 * when sound and pictures start or end at different times.
 */
#include "instrument/media/video_media.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using VelmoraVideoMedia::Info;

Info Film(double videoStart, double videoDuration, double audioStart, double audioDuration) {
  Info info;
  info.duration = 10;
  info.videoStart = videoStart, info.videoDuration = videoDuration;
  info.audioStart = audioStart, info.audioDuration = audioDuration;
  return info;
}

TEST(Film, HasAPictureForEveryPlaceInItsSound) {
  // With sound from 1 to 5 seconds, 0.5 gives 1 + 0.5 * 4 = 3. Places outside 0 to 1 go to the
  // nearer end. Pictures from 2 to 8 seconds end at 7.9999, just before there are none.
  const struct {
    Info film;
    double norm;
    double seconds;
  } cases[] = {
      {Film(0, 10, 1, 4), 0.5, 3},       {Film(0, 10, 1, 4), 2, 5},   // sound that starts later
      {Film(0, 10, 1, 4), -1, 1},        {Film(2, 6, 0, 0), 0.5, 5},  // no sound
      {Film(2, 6, 0, 0), 1, 7.9999},     {Film(0, 10, 0, 10), 1, 9.9999},
      {Film(0, 4, 0, 10), 0.9, 3.9999},  {Film(3, 7, 0, 10), 0.1, 3},  // pictures for a part of the sound
      {Film(NAN, 10, 0, NAN), 0.5, 5.0}, {Film(0, 10, 1, 4), NAN, 1},
  };
  for (const auto& c : cases) EXPECT_NEAR(c.film.SourceSecondsForAudioNorm(c.norm), c.seconds, 1e-9);
}

}  // namespace
