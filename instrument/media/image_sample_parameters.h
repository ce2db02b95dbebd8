#pragma once

#include <cstdint>

// How a picture becomes a sound. Kept beside the sample, so that the picture can be worked on again.
struct ImageSampleParameters {
  float exposureEV = 0;       // -4 to 4
  float contrast = 1;         // 0.125 to 6
  float hueDegrees = 0;       // -180 to 180
  float depth = 3;            // how strongly areas or edges count, 0.125 to 16
  float durationSeconds = 1;  // 0.25 to 16

  int32_t lowNote = 16, highNote = 135;          // of the note filter
  float lowCutoffHz = 20, highCutoffHz = 20000;  // without it
  int32_t gridWidth = 192, gridHeight = 96;      // 48 to 2048 columns, 24 to 1024 rows
  int32_t sampleRate = 44100;                    // of the sound
  int32_t interpretation = 0;                    // 0 edges, 1 filled areas
  bool negativeGamma = false;                    // dark is loud
  bool pitchClassFilter = true;                  // one tone for each enabled note
  bool imprint = false;                          // fit all of the picture between the cutoffs
  uint16_t pitchClassMask = 0x0FFF;              // bit 0 is C
  float cropOffset = 0;                          // in picture heights
  float imageZoom = 1;

  // Files may say anything: what isn't a number becomes the default, what is too large the largest. The
  // limits that depend on the sample rate apply when the sound is made.
  ImageSampleParameters WithinRanges() const;

  bool operator==(const ImageSampleParameters&) const = default;
};
