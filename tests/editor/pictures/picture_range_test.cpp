/*
 * Moves the lower and upper end of a picture's pitch range and checks how the picture lies over
 * it. The first two tests change a plain ImageSampleParameters and read it back as shares from 0
 * to 1, as text or as places. The last one keeps to the default settings, lays the card out at
 * four sizes and compares its parts pair by pair.
 */
#include "editor/pictures/picture_range.h"

#include <gtest/gtest.h>

#include "editor/pictures/picture_places.h"

namespace editor {
namespace {

TEST(PictureRange, ItsEndsKeepASemitoneApartAndEndWithTheSampleRate) {
  ImageSampleParameters notes;
  for (const int rate : {44100, 22050}) {
    notes.sampleRate = rate;
    MoveRangeEnd(notes, RangeEnd::kHigh, 1);
    // The share 1 stands for the highest note at this sample rate, so it gives 135 at 44100 and
    // 124 at 22050.
    EXPECT_EQ(notes.highNote, rate == 44100 ? 135 : 124);
    EXPECT_EQ(RangeOf(notes).high, 1);
    // Asked for the very top, the low end stops one note below the high one, at 134 under 135.
    MoveRangeEnd(notes, RangeEnd::kLow, 1);
    EXPECT_EQ(notes.lowNote, notes.highNote - 1);
    MoveRangeEnd(notes, RangeEnd::kLow, 0);
    EXPECT_EQ(notes.lowNote, 16);
  }
  ImageSampleParameters frequencies;
  frequencies.pitchClassFilter = false;
  MoveRangeEnd(frequencies, RangeEnd::kHigh, 0.5);
  // Shares count in octaves, not in hertz: 632.5 is the geometric mean of 20 and 20000, while
  // their plain mean is 10010.
  EXPECT_NEAR(frequencies.highCutoffHz, 632.5, 0.1);
  EXPECT_NEAR(RangeOf(frequencies).high, 0.5, 1e-6);
  MoveRangeEnd(frequencies, RangeEnd::kLow, 0.9);
  EXPECT_NEAR(12 * std::log2(frequencies.highCutoffHz / frequencies.lowCutoffHz), 1, 1e-4);
  EXPECT_EQ(RangeText(frequencies, RangeEnd::kHigh), "632 Hz");
  frequencies.highCutoffHz = 12345;
  EXPECT_EQ(RangeText(frequencies, RangeEnd::kHigh), "12 kHz");
}

TEST(PictureRange, APictureAlwaysCoversItAndZoomsAboutThePointer) {
  ImageSampleParameters settings;
  MoveRangeEnd(settings, RangeEnd::kLow, 0.3);
  MoveRangeEnd(settings, RangeEnd::kHigh, 0.6);
  const auto places = [&settings] { return PicturePlaces({0, 0, 1200, 900}, settings, 400, 300); };
  const auto covers = [&places] {
    const PicturePlaces p = places();
    return p.picture.T <= p.band.T + 0.01f && p.picture.B >= p.band.B - 0.01f;
  };
  const float y = places().axis.T + 0.55f * places().axis.H();
  const auto shareAt = [&] { return (y - places().picture.T) / places().picture.H(); };
  const float share = shareAt();
  // The place under the pointer is the fixed point, so y must lie as far down the picture after
  // the zoom as before.
  ZoomPicture(settings, 2.5, places().PlaceOf(y));
  EXPECT_NEAR(shareAt(), share, 1e-4);
  for (const double offset : {-3.0, 3.0}) {
    SlidePicture(settings, offset);
    EXPECT_TRUE(covers()) << offset;
  }
  // A zoom of 0 is raised to the length of the range, 0.6 - 0.3 = 0.3, as less would leave part of
  // the band bare.
  ZoomPicture(settings, 0, 0.5);
  EXPECT_TRUE(covers());
  EXPECT_NEAR(settings.imageZoom, 0.3, 0.01) << "as small as the range";
  ZoomPicture(settings, 100, 0.5);
  EXPECT_EQ(settings.imageZoom, 8);
}

TEST(PicturePlaces, NothingLiesOverAnythingElse) {
  using S = PictureSpot;
  constexpr S kParts[] = {S::kKeys,     S::kFilter,   S::kExposure,   S::kContrast,    S::kHue,
                          S::kDepth,    S::kPlay,     S::kCancel,     S::kRotateLeft,  S::kSpectrum,
                          S::kWaveform, S::kDuration, S::kResolution, S::kRotateRight, S::kImport};
  for (const auto& [width, height] :
       {std::pair(1740.f, 1040.f), {1366.f, 600.f}, {600.f, 464.f}, {400.f, 700.f}}) {
    const PicturePlaces places({0, 100, width, 100 + std::max(height, PicturePlaces::LeastHeight(width))}, {},
                               0, 0);
    for (const S a : kParts) {
      EXPECT_TRUE(places.card.Contains(places.Of(a)));
      for (const S b : kParts) {
        // Takes each pair once, 105 for 15 parts, and leaves out a part against itself.
        if (a >= b) continue;
        EXPECT_TRUE(places.Of(a).Intersection(places.Of(b)).Empty())
            << width << " " << int(a) << " " << int(b);
      }
    }
  }
}

}  // namespace
}  // namespace editor
