/*
 * Simple drawings are turned into sound, and the sound is measured to see whether it still holds
 * the drawing. Drawing makes a picture from a rule, the fixture's Synthesize hands it to the
 * converter and runs it, and SpectrumAt or a test's own measure looks at the samples. The
 * converter, settings and error are shared by the steps of one test, so a setting changed early
 * holds for all later steps. The stepwise calls need a picture first, then a Begin, then Continue
 * for as long as it returns More. Other tests cover turning, previews, messages, odd settings and
 * the two note kernels.
 */
#include "instrument/media/image_to_sample_converter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <numbers>

#include "instrument/media/picture_files.h"
#include "instrument/media/pictures/note_kernels.h"
#include "instrument/media/spectral_engine.h"
#include "support/dsp/cpu.h"
#include "support/files.h"
#include "support/random.h"
#include "support/temporary_folder.h"

namespace {

using Progress = ImageToSampleConverter::Progress;

// White where `isWhite` says so, for places from 0 to 1 from the upper left, on black.
template <class F>
Picture Drawing(int width, int height, F isWhite) {
  Picture picture{width, height, {}};
  // The rule is asked at the middle of each pixel, so an edge that falls between two pixels, such
  // as 0.25 of 200, is sharp. Alpha is 255 throughout.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int c = 0; c < 4; ++c)
        picture.pixels.push_back(c == 3 || isWhite((x + 0.5) / width, (y + 0.5) / height) ? 255 : 0);
  return picture;
}

class ImageToSampleTest : public testing::Test {
 protected:
  ImageToSampleTest() {
    settings.durationSeconds = 2;
    // Interpretation 1 looks for filled shapes against a background and 0 looks for edges, as the
    // messages in SaysWhyThereIsNoSound show.
    settings.interpretation = 1;
  }
  void Synthesize(Picture picture) {
    converter.UseImage("drawing", std::move(picture));
    ASSERT_TRUE(converter.Synthesize(settings, error)) << error;
  }
  // A column of the spectrum at a moment from 0 to 1: decibels above -100, as parts of 100.
  std::vector<float> SpectrumAt(double moment, int rows, float& hertz) {
    // A new engine for each call, so nothing from an earlier moment is smoothed into this one.
    SpectralEngine engine;
    engine.SetSampleRate(settings.sampleRate);
    engine.SetGatingThreshold(-100);
    std::vector<float> stretch(engine.FFTSize()), column(rows);
    // The stretch is centred on the moment. Near the ends of the sound it reaches beyond the
    // samples, and those places stay zero.
    const int start = static_cast<int>(moment * converter.Samples().size()) - engine.FFTSize() / 2;
    for (int i = 0; i < engine.FFTSize(); ++i) {
      const int at = start + i;
      if (at >= 0 && at < static_cast<int>(converter.Samples().size())) stretch[i] = converter.Samples()[at];
    }
    float decibels;
    engine.Process(stretch.data(), column.data(), rows, hertz, decibels);
    return column;
  }

  ImageToSampleConverter converter;
  ImageSampleParameters settings;
  std::string error;
};

TEST_F(ImageToSampleTest, ALineThatClimbsIsAToneThatClimbs) {
  settings.gridWidth = 384, settings.gridHeight = 384;
  for (const bool notes : {true, false}) {
    settings.pitchClassFilter = notes;
    Synthesize(Drawing(600, 600, [](double x, double y) { return std::abs(1 - x - y) < 0.01; }));
    // The picture's height spans 120 notes, ten octaves from 20 Hz up. At 0.4 the line is 48 notes
    // up, which is 320 Hz; at 0.8 it is 96 notes up, 5120 Hz.
    for (const double moment : {0.4, 0.6, 0.8}) {
      float hertz;
      SpectrumAt(moment, 10, hertz);
      // Within a note and a half of where the line is.
      EXPECT_NEAR(12 * std::log2(hertz / 20), 120 * moment, 1.5) << moment << notes;
    }
  }
}

TEST_F(ImageToSampleTest, WritingCanBeReadAgainInTheSpectrum) {
  const char* text[] = {
      "#   # ##### #", "#   # #     #", "#   # ###   #", " # #  #     #", "  #   ##### #####",
  };
  // The lines of text differ in length, so what lies behind the end of one counts as a gap, and so
  // do places outside the text.
  const auto isInk = [&](int column, int line) {
    return line >= 0 && line < 5 && column >= 0 && column < static_cast<int>(strlen(text[line])) &&
           text[line][column] == '#';
  };
  settings.pitchClassFilter = false;
  settings.durationSeconds = 4;
  settings.gridWidth = 384, settings.gridHeight = 192;
  constexpr int kColumns = 19,
                kLines = 12;  // the text stands in the upper half, where ears and spectra are sharp
  Synthesize(Drawing(950, 600, [&](double x, double y) {
    return isInk(static_cast<int>(x * kColumns) - 1, static_cast<int>(y * kLines) - 1);
  }));
  float weakestInk = 1, strongestGap = 0, hertz;
  for (int column = 0; column < kColumns; ++column) {
    const std::vector<float> spectrum = SpectrumAt((column + 0.5) / kColumns, kLines * 5, hertz);
    for (int line = 0; line < kLines; ++line) {
      const float level = spectrum[spectrum.size() - 3 - line * 5];
      if (isInk(column - 1, line - 1)) {
        weakestInk = std::min(weakestInk, level);
      } else {
        strongestGap = std::max(strongestGap, level);
      }
    }
  }
  // The faintest ink is held against the loudest gap anywhere, the margins and the empty lower
  // half included, so one stray tone is enough to fail.
  EXPECT_GT(weakestInk, strongestGap + 0.2f);  // 20 dB
}

TEST_F(ImageToSampleTest, OnlyEnabledNotesSound) {
  settings.pitchClassMask = 1 << 0 | 1 << 7;  // C and G
  settings.lowNote = 48, settings.highNote = 84;
  Synthesize(
      Drawing(100, 100, [](double x, double y) { return x > 0.1 && x < 0.9 && y > 0.02 && y < 0.98; }));
  const std::vector<float>& samples = converter.Samples();
  // Measures one note by comparing the sound with a sine and a cosine of its frequency. The window
  // fades both ends, so a strong neighbour doesn't spill into the result. A lone tone of amplitude
  // 1 would give about -6 dB, whatever its phase.
  const auto level = [&](int note) {
    double re = 0, im = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
      const double window = 1 - std::cos(2 * std::numbers::pi * i / samples.size());
      const double phase =
          2 * std::numbers::pi * 440 * std::exp2((note - 69) / 12.0) * i / settings.sampleRate;
      re += samples[i] * window * std::cos(phase), im += samples[i] * window * std::sin(phase);
    }
    return 20 * std::log10(std::hypot(re, im) / samples.size());
  };
  // Goes beyond the range on both sides. Of these notes 48, 55, 60, 67, 72, 79 and 84 have to
  // sound, and a level between -60 and -30 dB fails for enabled and disabled notes alike.
  for (int note = 40; note < 96; ++note) {
    const bool enabled = note >= 48 && note <= 84 && (note % 12 == 0 || note % 12 == 7);
    EXPECT_EQ(level(note) > -30, enabled) << note;
    EXPECT_EQ(level(note) < -60, !enabled) << note;
  }
}

TEST_F(ImageToSampleTest, SlicesAndPreviewsDontChangeASingleByte) {
  const TemporaryFolder folder;
  const Picture picture = Drawing(300, 200, [](double x, double y) { return std::sin(x * 40) > y * 2 - 1; });
  for (const bool notes : {true, false}) {
    settings.pitchClassFilter = notes;
    Synthesize(picture);
    ASSERT_TRUE(converter.WriteWav(folder / "a.wav", error));

    ImageToSampleConverter sliced;
    sliced.UseImage("drawing", picture);
    std::vector<uint32_t> pixels;
    // A whole preview runs before the synthesis begins, so anything it leaves behind in the
    // converter would show in the file.
    ASSERT_TRUE(sliced.BeginNormalPreview(settings, settings.gridWidth, settings.gridHeight));
    while (sliced.ContinueNormalPreview(1, pixels) == Progress::More) {
    }
    ASSERT_TRUE(sliced.BeginSynthesis(settings, error));
    ImageSampleParameters other = settings;
    other.hueDegrees = 90;
    other.depth = 1;
    Progress progress;
    // Each round starts a preview with another hue, depth and size between two slices of sound.
    // The synthesis has to hold on to the settings it began with, or the files differ.
    do {  // while the user looks at something else
      sliced.BeginNormalPreview(other, 100, 50);
      sliced.ContinueNormalPreview(1, pixels);
      progress = sliced.ContinueSynthesis(1, error);
    } while (progress == Progress::More);
    EXPECT_EQ(progress, Progress::Done);
    ASSERT_TRUE(sliced.WriteWav(folder / "b.wav", error));
    std::string a, b;
    ASSERT_TRUE(ReadFile(folder / "a.wav", 1 << 20, a) && ReadFile(folder / "b.wav", 1 << 20, b));
    // A header of 44 bytes, then two seconds of 44100 samples with two bytes each: 176444 in all.
    EXPECT_EQ(a.size(), 44u + 2 * 2 * 44100);
    EXPECT_TRUE(a == b);
  }
}

TEST(NoteKernels, SoundAlikeOnEveryProcessor) {
  // Without AVX2 the second kernel's instructions can't run at all.
  if (!HasAvx2()) GTEST_SKIP();
  Random random(5);
  // Room for two sets of levels for seven waves: the first half is passed as the levels, the
  // second as the next ones.
  std::vector<float> levels(7 * kWaveLanes * 2);
  for (float& level : levels) level = static_cast<float>(random.Bipolar());
  std::vector<WaveState> states(7), others;
  for (WaveState& state : states)
    for (int i = 0; i < kWaveLanes; ++i)
      state = {{0.5, 0.1, 1, 0}, {0.4, 0, 0.9, 0.1}, {1.9, 1.5, 0.3, 1.999}};
  // Each kernel gets states of its own, so that what the first leaves in them can't reach the
  // second.
  others = states;
  double sums[2][100][kWaveLanes] = {};
  const float* next = &levels[7 * kWaveLanes];
  AddWavesBaseline({states.data(), 7, levels.data(), next, 0.2, 0.003, sums[0], 100});
  AddWavesAvx2({others.data(), 7, levels.data(), next, 0.2, 0.003, sums[1], 100});
  // Compares bits and not nearness: a multiply and add rounded once instead of twice would already
  // fail. The states are compared as well as the sums.
  EXPECT_EQ(std::memcmp(sums[0], sums[1], sizeof(sums[0])), 0);
  EXPECT_EQ(std::memcmp(states.data(), others.data(), 7 * sizeof(WaveState)), 0);
}

TEST_F(ImageToSampleTest, PngAndSvgOfOneDrawingSoundAlike) {
  const TemporaryFolder folder;
  // The white part covers pixels 50 to 99 across and 40 to 59 down, just what the rectangle of the
  // SVG covers. Its edges lie between pixels, so no half covered pixel can make the two differ.
  WritePng(folder / "a.png",
           Drawing(200, 100, [](double x, double y) { return x > 0.25 && x < 0.5 && y > 0.4 && y < 0.6; }));
  ASSERT_TRUE(WriteFile(folder / "a.svg",
                        "<svg xmlns='http://www.w3.org/2000/svg' width='200' height='100'>"
                        "<rect x='50' y='40' width='50' height='20' fill='white'/></svg>"));
  std::vector<float> sounds[2];
  for (const bool drawn : {false, true}) {
    ASSERT_TRUE(converter.LoadImage(folder / (drawn ? "a.svg" : "a.png"), error)) << error;
    ASSERT_TRUE(converter.Synthesize(settings, error)) << error;
    // The SVG is clear around its rectangle where the PNG is black, and still the samples have to
    // be equal to the last bit.
    sounds[drawn] = converter.Samples();
  }
  EXPECT_TRUE(sounds[0] == sounds[1]);
}

TEST_F(ImageToSampleTest, TurnsAddUpToOneThatCanBeKept) {
  const Picture picture = FourFields(64, 48);
  // The width and the colours of upper left, upper right, lower left and lower right. Turning
  // 64RGBW to the left brings green to the upper left: 48GWRB.
  const auto fields = [&] { return std::to_string(converter.Image().width) + FieldsOf(converter.Image()); };
  const struct {
    ImageSampleTransform transform;
    const char* fields;
  } steps[] = {
      {ImageSampleTransform::RotateLeft, "48GWRB"},      {ImageSampleTransform::MirrorVertical, "48RBGW"},
      {ImageSampleTransform::RotateRight, "64GRWB"},     {ImageSampleTransform::MirrorHorizontal, "64RGBW"},
      {ImageSampleTransform::RotateRight, "48BRWG"},     {ImageSampleTransform::RotateRight, "64WBGR"},
      {ImageSampleTransform::MirrorVertical, "64GRWB"},  {ImageSampleTransform::RotateLeft, "48RBGW"},
      {ImageSampleTransform::MirrorHorizontal, "48BRWG"}};
  converter.UseImage("drawing", picture);
  for (const auto& step : steps) {
    converter.TransformImage(step.transform);
    EXPECT_EQ(fields(), step.fields);
    // A new converter gets the untouched picture and only the sum of all turns so far. As turns
    // and mirrors of a rectangle come to eight positions, one value can stand for any number of
    // steps, but their order matters in adding them up.
    ImageToSampleConverter later;
    later.UseImage("drawing", picture);
    later.RestoreTurn(converter.Turn());
    EXPECT_EQ(later.Image().pixels, converter.Image().pixels);
  }
}

TEST_F(ImageToSampleTest, PreviewsShowWhatWillSound) {
  // Three sevens as a mark: a preview that can't begin or go on has to leave the caller's pixels
  // as they were.
  std::vector<uint32_t> pixels(3, 7);
  EXPECT_EQ(converter.ContinueNormalPreview(5, pixels), Progress::Failed);
  EXPECT_FALSE(converter.BeginNormalPreview(settings, 100, 50));  // no picture
  EXPECT_EQ(pixels, std::vector<uint32_t>(3, 7));
  converter.UseImage("drawing",
                     Drawing(100, 100, [](double x, double y) { return x > 0.5 && y > 0.1 && y < 0.5; }));
  ASSERT_TRUE(converter.BeginNormalPreview(settings, 20, 60));
  while (converter.ContinueNormalPreview(100, pixels) == Progress::More) {
  }
  // A width of 20 was asked for and 48 came, so a caller has to take the size from the result.
  ASSERT_EQ(pixels.size(), 48u * 60);
  // Row 50 of 60 and column 5 of 48 lie in the black part. Red is in the lowest byte and alpha in
  // the highest, so 3F stands in blue.
  EXPECT_EQ(pixels[50 * 48 + 5], 0xFF3F0000u);  // silence is dark blue
  // Row 20 and column 36 are at 0.34 down and 0.76 across, within the white part.
  EXPECT_EQ(pixels[20 * 48 + 36], 0xFFFFFFFFu);
}

TEST_F(ImageToSampleTest, SaysWhyThereIsNoSound) {
  const TemporaryFolder folder;
  EXPECT_FALSE(converter.Synthesize(settings, error));
  EXPECT_EQ(error, "No image is loaded.");
  EXPECT_FALSE(converter.LoadImage("", error));
  EXPECT_EQ(error, "No image was selected.");
  EXPECT_FALSE(converter.LoadImage("a.gif", error));
  EXPECT_EQ(error, "Unsupported image type. Use JPEG/JPG/JPE/JFIF, PNG, HEIF, HEIC, or SVG.");
  // Two equal pixels: there is no shape and no edge, so both interpretations fail, each with its
  // own message.
  converter.UseImage("grey", {2, 1, std::vector<uint8_t>(8, 128)});
  EXPECT_FALSE(converter.Synthesize(settings, error));
  EXPECT_EQ(error, "No filled foreground was detected against the image background.");
  settings.interpretation = 0;
  EXPECT_FALSE(converter.Synthesize(settings, error));
  EXPECT_EQ(error, "The image edge field is flat. Increase contrast or normal depth.");
  // Nothing has been synthesized with success up to here; the steps of this test depend on their
  // order.
  EXPECT_FALSE(converter.WriteWav(folder / "a.wav", error));
  EXPECT_EQ(error, "There is no synthesized audio to save.");
  EXPECT_EQ(converter.ContinueSynthesis(5, error), Progress::Failed);
  EXPECT_EQ(error, "Sound generation has not been started.");
  // With this on, the same flat picture does give a sound, so the next failure can only come from
  // the empty set of notes.
  settings.negativeGamma = true;
  EXPECT_TRUE(converter.Synthesize(settings, error)) << error;
  settings.pitchClassMask = 0;
  EXPECT_FALSE(converter.Synthesize(settings, error));
  EXPECT_EQ(error, "Enable at least one harmony note inside the selected range.");
}

// Whatever a file says, there is a sound of sane length and loudness.
TEST_F(ImageToSampleTest, ABlackDrawingOnNothingSoundsAsOnPaper) {
  Picture icon = Drawing(200, 200, [](double x, double y) { return std::hypot(x - 0.5, y - 0.5) < 0.3; });
  Picture paper = icon;
  for (size_t at = 0; at < icon.pixels.size(); ++at) {
    // Ink is told by the red of the pixel, which this loop leaves alone in the icon. Inside the
    // disc both pictures become black and opaque; outside it the paper is white and the icon's
    // alpha is 0.
    const bool isAlpha = at % 4 == 3, isInk = icon.pixels[at / 4 * 4] == 255;
    paper.pixels[at] = isAlpha || !isInk ? 255 : 0;
    if (isAlpha) icon.pixels[at] = isInk ? 255 : 0;
  }
  // Blackens the icon in a loop of its own: done above, red would be gone before green, blue and
  // alpha had asked for it.
  for (size_t at = 0; at < icon.pixels.size(); ++at) icon.pixels[at] = at % 4 == 3 ? icon.pixels[at] : 0;
  settings.durationSeconds = 0.25;
  for (const int interpretation : {0, 1}) {
    settings.interpretation = interpretation;
    Synthesize(paper);
    const std::vector<float> onPaper = converter.Samples();
    Synthesize(icon);
    // The icon's colours are black everywhere, so only its alpha tells ink from ground, and it
    // still has to match black on white sample for sample.
    EXPECT_TRUE(converter.Samples() == onPaper) << interpretation;
  }
  // What was heard before leaves no trace in what comes next.
  settings.negativeGamma = true;
  ASSERT_TRUE(converter.Synthesize(settings, error)) << error;
  const std::vector<float> next = converter.Samples();
  // The same picture and settings once more, now after a different history: last time a sound
  // without negative gamma went before.
  Synthesize(icon);
  EXPECT_TRUE(converter.Samples() == next);
}

TEST_F(ImageToSampleTest, SettingsFromAnywhereGiveASound) {
  converter.UseImage("drawing", Drawing(100, 100, [](double x, double) { return x > 0.5; }));
  // Values that are too small, too large, infinite or no number, each put into fresh settings,
  // with the seconds that have to come out. A length of 0.01 is raised to 0.25, and NAN gives 1.
  const struct {
    void (*change)(ImageSampleParameters&);
    double seconds;
  } cases[] = {
      {[](ImageSampleParameters& s) { s.durationSeconds = 0.01f; }, 0.25},
      {[](ImageSampleParameters& s) { s.durationSeconds = NAN; }, 1},
      {[](ImageSampleParameters& s) { s.sampleRate = 5, s.gridWidth = -1, s.gridHeight = 1 << 30; }, 1},
      {[](ImageSampleParameters& s) { s.lowNote = 1 << 30, s.highNote = -(1 << 30); }, 1},
      {[](ImageSampleParameters& s) { s.imageZoom = INFINITY, s.cropOffset = -NAN; }, 1},
      {[](ImageSampleParameters& s) { s.imageZoom = -1e30f, s.cropOffset = 1e30f; }, 1},
      {[](ImageSampleParameters& s) { s.lowCutoffHz = 1e9f, s.highCutoffHz = -1e9f; }, 1},
      {[](ImageSampleParameters& s) {
         s.exposureEV = 1e9f, s.contrast = NAN, s.depth = -5, s.hueDegrees = 1e30f;
       },
       1},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    for (const bool notes : {true, false}) {
      ImageSampleParameters odd;
      odd.interpretation = 1;
      odd.pitchClassFilter = notes;
      cases[i].change(odd);
      ASSERT_TRUE(converter.Synthesize(odd, error)) << i << error;
      const std::vector<float>& samples = converter.Samples();
      // A rate of 5 is raised to 8000, so that case has 8000 samples; the first has 0.25 * 44100 =
      // 11025.
      const double rate = odd.sampleRate < 8000 ? 8000 : 44100;
      EXPECT_EQ(samples.size(), static_cast<size_t>(cases[i].seconds * rate)) << i;
      float peak = 0;
      for (const float x : samples) peak = std::max(peak, std::abs(x));
      // The sound is brought to one peak whatever the picture and settings were.
      EXPECT_NEAR(peak, 0.98, 1e-5) << i << notes;
      // It starts and ends at zero, so it doesn't click when played or looped.
      EXPECT_EQ(samples.front(), 0);
      EXPECT_EQ(samples.back(), 0);
    }
  }
}

TEST(ImageToSample, TopNotesFollowTheSampleRate) {
  // Note 107 would be 3951 Hz, still below half of 8000, yet the top is 106 at 3729 Hz: some room
  // is kept under half the rate.
  EXPECT_EQ(TopNote(8000), 106);
  EXPECT_EQ(TopNote(22050), 124);
  EXPECT_EQ(TopNote(44100), 135);
  // Half of this rate is 48000 Hz, so here the fixed limit of 20000 Hz decides.
  EXPECT_EQ(TopFrequency(96000), 20000);
}

}  // namespace
