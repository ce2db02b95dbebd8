/*
 * Checks that an energy field whose settings change step by step ends with exactly the values of
 * one made from nothing. Begin takes settings and size and returns the layer from which work
 * starts again; Continue then works until a deadline, and kNever lets it run to the end. One field
 * lives through all the changes, while Fresh makes a new one for each comparison.
 */
#include "instrument/media/pictures/energy_field.h"

#include <gtest/gtest.h>

#include "instrument/media/picture_files.h"
#include "support/steady_clock.h"

namespace {

using Layer = EnergyField::Layer;
constexpr int kColumns = 150, kRows = 90;

std::vector<float> Values(const EnergyField& field) {
  std::vector<float> values;
  for (int y = 0; y < kRows; ++y)
    values.insert(values.end(), field.Energy().Row(y), field.Energy().Row(y) + kColumns);
  return values;
}

std::vector<float> Fresh(const Picture& picture, const ImageSampleParameters& settings) {
  EnergyField field;
  field.Begin(settings, kColumns, kRows);
  field.Continue(picture, EnergyField::kNever);
  return Values(field);
}

TEST(EnergyField, MakesOnlyAnewWhatASettingChanges) {
  const Picture picture = FourFields(200, 100);
  const struct {
    const char* name;
    void (*change)(ImageSampleParameters&);
    Layer first;
  } cases[] = {
      {"nothing", [](ImageSampleParameters&) {}, Layer::Done},
      {"depth", [](ImageSampleParameters& s) { s.depth = 7; }, Layer::Raw},
      {"negative", [](ImageSampleParameters& s) { s.negativeGamma = true; }, Layer::Raw},
      {"exposure", [](ImageSampleParameters& s) { s.exposureEV = -1; }, Layer::Base},
      {"contrast", [](ImageSampleParameters& s) { s.contrast = 2.5f; }, Layer::Base},
      {"hue", [](ImageSampleParameters& s) { s.hueDegrees = 100; }, Layer::Base},
      {"areas", [](ImageSampleParameters& s) { s.interpretation = 1; }, Layer::Base},
      {"notes", [](ImageSampleParameters& s) { s.pitchClassMask = 1; }, Layer::Done},
  };
  EnergyField field;
  ImageSampleParameters settings;
  EXPECT_EQ(field.Begin(settings, kColumns, kRows), Layer::Base);
  field.Continue(picture, EnergyField::kNever);
  // The changes add up, as settings is never put back. Each case thus differs from the one before
  // in a single setting, and Begin's answer speaks of that one alone.
  for (const auto& c : cases) {
    c.change(settings);
    EXPECT_EQ(field.Begin(settings, kColumns, kRows), c.first) << c.name;
    field.Continue(picture, EnergyField::kNever);
    EXPECT_EQ(Values(field), Fresh(picture, settings)) << c.name;
  }
  EXPECT_EQ(field.Begin(settings, kColumns + 1, kRows), Layer::Base);
}

TEST(EnergyField, GivesTheSameWhenSettingsChangeWhileItWorks) {
  const Picture picture = FourFields(200, 100);
  EnergyField field;
  ImageSampleParameters settings;
  // Depth changes at 0, 70, 140 and so on, hue at 0, 130, 260. With one row a call, 70 calls don't
  // even cover the 90 rows once, so changes meet half-done work.
  for (int i = 0; i < 600; ++i) {
    if (i % 70 == 0) settings.depth = 1 + static_cast<float>(i) / 100;
    if (i % 130 == 0) settings.hueDegrees = static_cast<float>(i) / 10;
    field.Begin(settings, kColumns, kRows);
    field.Continue(picture, SteadyNanoseconds());  // a single row
  }
  field.Begin(settings, kColumns, kRows);
  field.Continue(picture, EnergyField::kNever);
  EXPECT_EQ(Values(field), Fresh(picture, settings));
}

}  // namespace
