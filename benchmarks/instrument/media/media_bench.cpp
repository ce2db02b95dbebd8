#include <cstdio>

#include "instrument/media/image_to_sample_converter.h"
#include "instrument/media/make_sound.h"
#include "support/measure.h"

namespace {

// Fields, lines and curves in all colours, as large as pictures get.
Picture Drawing() {
  Picture picture{2048, 1024, std::vector<uint8_t>(2048 * 1024 * 4)};
  uint8_t* pixel = picture.pixels.data();
  for (int y = 0; y < 1024; ++y) {
    for (int x = 0; x < 2048; ++x, pixel += 4) {
      const int wave = (x * x + y * y) >> 10;
      pixel[0] = static_cast<uint8_t>(wave * 3), pixel[1] = static_cast<uint8_t>(wave * 5 + x / 8);
      pixel[2] = static_cast<uint8_t>(y / 4), pixel[3] = 255;
    }
  }
  return picture;
}

void Pictures() {
  ImageToSampleConverter converter;
  converter.UseImage("drawing", Drawing());
  std::string error;
  ImageSampleParameters settings;
  settings.durationSeconds = 16;
  for (const bool notes : {true, false}) {
    settings.pitchClassFilter = notes;
    const double seconds = Measure([&] { converter.Synthesize(settings, error); });
    std::printf("sound from a picture, %s: %.0f times real time\n", notes ? "120 notes" : "continuous",
                settings.durationSeconds / seconds);
  }
  settings.gridWidth = 2048;
  settings.gridHeight = 1024;
  const double analysis = Measure([&] {
    settings.exposureEV = settings.exposureEV == 0 ? 0.5f : 0;
    converter.Analyze(settings, error);
  });
  std::printf("analysis on the largest grid: %.0f ms\n", analysis * 1e3);
}

}  // namespace

// Without arguments, figures. With pictures, their sounds and the spectra of these.
int main(int count, char** arguments) {
  if (count < 2) Pictures();
  bool ok = true;
  for (int i = 1; i < count; ++i) ok &= MakeSoundOf(arguments[i]);
  return ok ? 0 : 1;
}
