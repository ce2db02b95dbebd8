/*
 * Draws a sheet of thirty pictures from a film, each stamped with its time. MakeSheetOf asks a
 * reader for pictures at most 240 wide, sizes a white sheet from what the reader reports, copies
 * each picture into its cell and lets WriteTime draw over it. The PNG is named after the film. A
 * cell without a well-formed picture stays white.
 */
#include <png.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "instrument/media/film_bench.h"
#include "instrument/media/video_media.h"

using namespace VelmoraVideoMedia;

namespace {

constexpr int kColumns = 5, kRows = 6, kGap = 4;

// Rows of three dots from above: 0 to 9, colon and point.
constexpr uint16_t kDigits[] = {075557, 026227, 071747, 071717, 055711, 074717,
                                074757, 071111, 075757, 075717, 002020, 000002};

void WriteTime(Frame& sheet, int left, int top, double seconds) {
  constexpr int kDot = 2;
  char text[32];
  // Minutes, then seconds with two decimals: 75.5 becomes 1:15.50.
  std::snprintf(text, sizeof(text), "%d:%05.2f", static_cast<int>(seconds) / 60,
                seconds - static_cast<int>(seconds) / 60 * 60);
  for (const char* c = text; *c; ++c, left += 4 * kDot) {
    // The colon follows 9 in ASCII and so lands on index 10 by itself; the point comes before 0
    // and needs its own case. Other characters have no entry, so the time must not be negative.
    const int digits = kDigits[*c == '.' ? 11 : *c - '0'];
    for (int y = -1; y < 6; ++y) {
      for (int x = -1; x < 4; ++x) {
        // Bit 14 is the top left dot. The row and column outside the 3 x 5 dots are unlit and form
        // a black border.
        const bool lit = y >= 0 && y < 5 && x >= 0 && x < 3 && (digits >> (14 - 3 * y - x) & 1);
        // This column is also the left border of the next character, which draws it; only the last
        // character draws its own.
        if (x == 3 && c[1]) continue;
        for (int dot = 0; dot < kDot * kDot; ++dot) {
          const int row = top + y * kDot + dot / kDot, column = left + x * kDot + dot % kDot;
          // Sets three bytes of the four, so alpha stays 255.
          std::fill_n(&sheet.pixels[(size_t(row) * sheet.width + column) * 4], 3, lit ? 255 : 0);
        }
      }
    }
  }
}

}  // namespace

bool MakeSheetOf(const std::filesystem::path& film) {
  std::string error;
  const auto reader = CreateReader(film, error, 240, false);
  if (!reader) {
    std::fprintf(stderr, "%s: %s\n", film.c_str(), error.c_str());
    return false;
  }
  const Info& info = reader->GetInfo();
  std::printf("%s: %d x %d, %.2f pictures a second, %.2f s, sound from %.2f s for %.2f s\n", film.c_str(),
              info.width, info.height, info.frameRate, info.duration, info.audioStart, info.audioDuration);
  Frame sheet{kColumns * (info.width + kGap), kRows * (info.height + kGap)};
  sheet.pixels.assign(size_t(sheet.width) * sheet.height * 4, 255);
  for (int i = 0; i < kColumns * kRows; ++i) {
    Frame frame;
    // Dividing by 29 puts the first picture at the start and the last at the very end.
    const double seconds = info.videoStart + info.videoDuration * i / (kColumns * kRows - 1);
    if (!reader->ReadFrame(seconds, frame, error))
      std::fprintf(stderr, "%.2f s: %s\n", seconds, error.c_str());
    if (!frame.IsWellFormed()) continue;
    // Picture 7 goes to column 2 of row 1.
    const int left = i % kColumns * (info.width + kGap), top = i / kColumns * (info.height + kGap);
    for (int y = 0; y < frame.height; ++y)
      std::copy_n(&frame.pixels[size_t(y) * frame.width * 4], frame.width * 4,
                  &sheet.pixels[(size_t(top + y) * sheet.width + left) * 4]);
    // Shows the time the reader gave the picture, which may differ from the one asked for.
    WriteTime(sheet, left + 4, top + 4, frame.time);
  }
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = sheet.width;
  image.height = sheet.height;
  image.format = PNG_FORMAT_RGBA;
  const std::string name = film.stem().string() + " sheet.png";
  const bool written = png_image_write_to_file(&image, name.c_str(), 0, sheet.pixels.data(), 0, nullptr);
  std::printf("%s\n", written ? name.c_str() : image.message);
  return written;
}
