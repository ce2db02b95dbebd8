/*
 * Times making sound from a drawn picture and analysing it, then writing, reading and painting
 * waveform traces, and leaves films to MeasureFilms. Given paths, it measures nothing and sends
 * each to the maker of sheets or of sounds, by whether the film code supports it. The measurements
 * share no state.
 */
#include <cstdio>
#include <memory>

#include "instrument/media/film_bench.h"
#include "instrument/media/image_to_sample_converter.h"
#include "instrument/media/make_sound.h"
#include "instrument/media/supported_files.h"
#include "instrument/media/video_matrix.h"
#include "support/measure.h"
#include "support/random.h"

namespace {

// Fields, lines and curves in all colours, as large as pictures get.
Picture Drawing() {
  Picture picture{2048, 1024, std::vector<uint8_t>(2048 * 1024 * 4)};
  uint8_t* pixel = picture.pixels.data();
  for (int y = 0; y < 1024; ++y) {
    for (int x = 0; x < 2048; ++x, pixel += 4) {
      const int wave = (x * x + y * y) >> 10;
      // wave reaches 5113, so the casts wrap round many times; this is what turns a smooth slope
      // into rings of colour.
      pixel[0] = static_cast<uint8_t>(wave * 3), pixel[1] = static_cast<uint8_t>(wave * 5 + x / 8);
      pixel[2] = static_cast<uint8_t>(y / 4), pixel[3] = 255;
    }
  }
  return picture;
}

void Pictures() {
  ImageToSampleConverter converter;
  // The picture is handed over in memory, so no file has to be read or decoded.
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
    // Switches between 0 and 0.5, so that no call has the settings of the one before and could be
    // answered with its result.
    settings.exposureEV = settings.exposureEV == 0 ? 0.5f : 0;
    converter.Analyze(settings, error);
  });
  std::printf("analysis on the largest grid: %.0f ms\n", analysis * 1e3);
}

void Traces() {
  constexpr int kRings = 24, kFrames = 64;
  const std::vector<double> left(kFrames, 0.3), right(kFrames, -0.7);
  const auto rings = std::make_unique<VideoSynthWaveformBuffer[]>(kRings);
  // One call writes all 24 rings, so the share printed is for the 24 together. A 64-frame buffer
  // lasts 1.33 ms.
  const double writing = Measure([&] {
    for (int i = 0; i < kRings; ++i) rings[i].Write(left.data(), right.data(), kFrames, 1, 20, 90);
  });
  std::printf("writing 24 traces: %.2f %% of a 64-frame buffer\n", writing / (kFrames / 48000.) * 100);
  VideoSynthWaveformBuffer::Snapshot snapshot;
  const double reading = Measure([&] { rings[0].Read(snapshot, 0, true, 1); });
  std::printf("reading one: %.0f us\n", reading * 1e6);

  Random random(1);
  // Replaces what was read by columns of random height, mirrored about zero, so that neighbours
  // differ strongly.
  for (auto& column : snapshot.columns) {
    column.max = static_cast<float>(random.Uniform(0, 1));
    column.min = -column.max;
  }
  VelmoraVideoMedia::Frame canvas{1280, 720, 0, std::vector<uint8_t>(1280 * 720 * 4)};
  TracePainter painter;
  const double drawing = Measure([&] {
    for (const auto& cell : MatrixCells(8, 1280, 720))
      painter.Draw(canvas, cell, snapshot, kBlockTrace, 1.5f);
  });
  std::printf("drawing eight noisy traces into 1280 x 720: %.1f ms\n", drawing * 1e3);
}

}  // namespace

// Without arguments, figures. With pictures, their sounds and the spectra of these; with films, sheets of
// their pictures.
int main(int count, char** arguments) {
  // Line buffering keeps the figures in order with the messages on standard error when the output
  // goes to a file.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  if (count < 2) {
    Pictures();
    Traces();
    MeasureFilms();
  }
  bool ok = true;
  for (int i = 1; i < count; ++i) {
    const bool isFilm = VelmoraVideoMedia::SupportsPath(arguments[i]);
    // The right side of &= is evaluated even when ok is already false, so the paths after a failed
    // one are still worked on.
    ok &= isFilm ? MakeSheetOf(arguments[i]) : MakeSoundOf(arguments[i]);
  }
  return ok ? 0 : 1;
}
