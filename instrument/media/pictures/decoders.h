#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>

#include "instrument/media/pictures/picture.h"
#include "support/files.h"

// The decoders behind LoadPicture. Each fills in the picture, upright, or gives false, with a sentence for
// the user if there is more to say than that it didn't work.

struct PictureJob {
  InputFile file;
  std::atomic<bool> stop{false};  // nobody waits any more; decoders that can look at it do so for each row
  Picture picture;
  std::string error;
};

bool DecodeJpeg(PictureJob& job);
bool DecodePng(PictureJob& job);
bool DecodeHeif(PictureJob& job);
bool DecodeSvg(PictureJob& job);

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
