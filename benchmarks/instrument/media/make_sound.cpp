/*
 * Turns a picture into sound twice, first continuous and then by notes, and writes a WAV file, its
 * spectrum and a preview of the picture. One converter holds the loaded picture, and each pass
 * synthesizes from it before its samples are used. A failure to load, synthesize or write the WAV
 * ends the work, while a PNG that can't be written is only reported.
 */
#include "instrument/media/make_sound.h"

#include <png.h>

#include <cstdio>

#include "instrument/media/image_to_sample_converter.h"
#include "instrument/media/spectral_engine.h"

namespace fs = std::filesystem;

namespace {

// Expects width * height pixels without gaps, with red in the lowest byte.
void WritePicture(const fs::path& path, int width, int height, const std::vector<uint32_t>& pixels) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = PNG_FORMAT_RGBA;
  if (!png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr))
    std::fprintf(stderr, "%s: %s\n", path.c_str(), image.message);
}

// Time to the right, pitch upwards, on black.
void WriteSpectrum(const fs::path& path, const std::vector<float>& samples, int sampleRate) {
  constexpr int kWidth = 1200, kHeight = 600;
  SpectralEngine engine;
  engine.SetSampleRate(sampleRate);
  const int size = engine.FFTSize();
  // Half a window of silence on either side centres each window on its moment, and lets the last
  // one run past the end of the sound without leaving the buffer.
  std::vector<float> padded(samples.size() + size);
  std::copy(samples.begin(), samples.end(), padded.begin() + size / 2);
  std::vector<uint32_t> pixels(kWidth * kHeight);
  std::vector<float> column(kHeight);
  float hertz, decibels;
  for (int x = 0; x < kWidth; ++x) {
    engine.Process(&padded[samples.size() * x / kWidth], column.data(), kHeight, hertz, decibels);
    for (int y = 0; y < kHeight; ++y) {
      // The engine's column is read from its end, so that its last value lands in the top row.
      const uint32_t colour = engine.GetColorRGBA(column[kHeight - 1 - y]), alpha = colour >> 24;
      uint32_t& pixel = pixels[y * kWidth + x] = 0xFF000000;
      // Blends each channel over black by alpha: 200 at alpha 128 becomes 100. The shift binds
      // last, so the division happens before the channel moves to its place.
      for (int shift = 0; shift < 24; shift += 8) pixel |= (colour >> shift & 255) * alpha / 255 << shift;
    }
  }
  WritePicture(path, kWidth, kHeight, pixels);
}

}  // namespace

bool MakeSoundOf(const fs::path& picture) {
  ImageToSampleConverter converter;
  std::string error;
  bool ok = converter.LoadImage(picture, error);
  for (const bool notes : {false, true}) {
    // Also catches a picture that failed to load, so the error is printed in one place below.
    if (!ok) break;
    ImageSampleParameters settings;
    settings.durationSeconds = 4;
    settings.gridWidth = 768;
    settings.gridHeight = 384;
    settings.interpretation = 1;
    settings.pitchClassFilter = notes;
    const std::string name = picture.stem().string() + (notes ? " notes" : " continuous");
    ok = converter.Synthesize(settings, error) && converter.WriteWav(name + ".wav", error);
    if (!ok) break;
    WriteSpectrum(name + ".png", converter.Samples(), settings.sampleRate);
    std::vector<uint32_t> pixels;
    converter.BeginNormalPreview(settings, settings.gridWidth, settings.gridHeight);
    while (converter.ContinueNormalPreview(12, pixels) == ImageToSampleConverter::Progress::More) {
    }
    WritePicture(picture.stem().string() + " preview.png", settings.gridWidth, settings.gridHeight, pixels);
    std::printf("%s.wav, %s.png\n", name.c_str(), name.c_str());
  }
  if (!ok) std::fprintf(stderr, "%s: %s\n", picture.c_str(), error.c_str());
  return ok;
}
