#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>
#include <limits>
#include <string>

#include "instrument/media/pictures/picture.h"
#include "support/files.h"

// The decoders behind LoadPicture. Each fills in the picture, upright, or gives false, with a sentence for
// the user if there is more to say than that it didn't work.

struct PictureJob {
  InputFile file;
  // On the clock that counts how long this thread has worked. Those who decode in it look for each row.
  double end = std::numeric_limits<double>::infinity();
  Picture picture;
  std::string error;

  static double Worked() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
  }
  bool IsLate() const { return Worked() > end; }
};

bool DecodeJpeg(PictureJob& job);
bool DecodePng(PictureJob& job);

inline constexpr char kNoSvg[] = "The SVG does not contain a renderable image.";
inline constexpr char kSvgTooLarge[] = "The SVG file is empty or too large.";

// Headers claim what they like, and 541 bytes can claim 60,000 x 60,000 pixels.
inline bool IsPictureTooLarge(PictureJob& job, int64_t width, int64_t height, int64_t largest = 256'000'000) {
  if (width * height <= largest) return false;
  job.error = "This image has too many pixels.";
  return true;
}

// How a camera was held, from the TIFF block of EXIF data.
PictureTurn ExifTurn(const uint8_t* tiff, size_t size);
