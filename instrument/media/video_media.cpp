/*
 * Turns a place in a film's sound into seconds of the film and confines the result to the stretch
 * with pictures, or to the whole duration if no such stretch is known.
 */
#include "instrument/media/video_media.h"

#include <algorithm>
#include <cmath>

namespace VelmoraVideoMedia {

double Info::SourceSecondsForAudioNorm(double norm) const {
  constexpr double kMargin = 0.0001;  // keeps the moment before the end, where there is a picture
  const double n = norm > 0 ? std::min(norm, 1.0) : 0;
  const auto isRange = [](double start, double length) {
    return std::isfinite(start) && std::isfinite(length) && length > 0;
  };
  const bool hasVideo = isRange(videoStart, videoDuration);
  double first = 0;
  double last = std::max(duration - kMargin, 0.0);
  if (hasVideo) {
    first = std::max(videoStart, 0.0);
    last = std::max(std::min(duration, videoStart + videoDuration) - kMargin, first);
  }
  double seconds = n * duration;
  if (isRange(audioStart, audioDuration)) {
    // Sound that starts at 2 s and lasts 8 s gives 6 s for 0.5.
    seconds = audioStart + n * audioDuration;
  } else if (hasVideo) {
    seconds = videoStart + n * videoDuration;
  }
  return std::max(first, std::min(seconds, last));
}

}  // namespace VelmoraVideoMedia
