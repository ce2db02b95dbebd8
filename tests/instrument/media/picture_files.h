#pragma once

#include <filesystem>
#include <string>

#include "instrument/media/pictures/picture.h"

// Picture files as cameras and programs make them.

// Four fields of one colour each, row by row: red, green, blue and white, which no turn leaves as they are.
Picture FourFields(int width, int height, const std::string& colours = "RGBW");
// The colours in the middle of the fields; also K, Y, M and C. What isn't close to one of them is "?".
std::string FieldsOf(const Picture& picture);

struct JpegKind {
  enum Colours { Rgb, Grey, Inks, ReversedInks } colours = Rgb;
  int exifOrientation = 0;  // 1 to 8; 0 writes no EXIF
  bool progressive = false;
};
void WriteJpeg(const std::filesystem::path& path, const Picture& picture, const JpegKind& kind = {});

enum class PngKind { Plain, Palette, Deep, Interlaced };
// Pixels with alpha are stored with it, not premultiplied.
void WritePng(const std::filesystem::path& path, const Picture& picture, PngKind kind = PngKind::Plain);

// Claims a size, and then there is nothing.
void WritePngHeader(const std::filesystem::path& path, int width, int height);

// Orientations count as in EXIF.
void WriteHeic(const std::filesystem::path& path, const Picture& picture, int orientation = 1);
