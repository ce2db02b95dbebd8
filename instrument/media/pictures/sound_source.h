#pragma once

#include <vector>

#include "instrument/media/image_sample_parameters.h"
#include "instrument/media/pictures/plane.h"

// What of a picture becomes sound, and the limits that the sample rate sets. The planes stay as they are
// while a sound is made.
struct SoundPlan {
  SoundPlan(const ImageSampleParameters& settings, const Plane& base, const Plane& energy, float maximum);

  const ImageSampleParameters settings;
  const Plane& base;    // tells the direction of edges
  const Plane& energy;  // levels up to `maximum`
  float maximum;
  int rate;
  int frames;
  double topFrequency;
  int topNote;
};

// One way to make the sound: a piece of work at a time, always the same pieces.
class SoundSource {
 public:
  virtual ~SoundSource() = default;
  // Adds to the samples, which are all 0 at first. False when nothing is left to do.
  virtual bool Work(std::vector<float>& samples) = 0;
};

// The top note for a sample rate, and the top frequency in Hz: what the ranges of an editor end at.
double TopFrequency(int sampleRate);
int TopNote(int sampleRate);

// Where the picture lies on the axis of pitch, from 0 at its lower to 1 at its upper end.
class Placement {
 public:
  // Fitted between the limits, as the axis is.
  Placement() = default;
  // Zoomed and moved, but always covering the band from `low` to `high`.
  Placement(const ImageSampleParameters& settings, double low, double high);

  // The row of the picture, the highest pitch first.
  double RowOf(double position, int rows) const;

 private:
  double mZoom = 1, mOffset = 0;
};

// Between two rows.
struct RowPair {
  int first, second;
  float part;
  RowPair(double row, int rows);
};

// The direction of the edge at a place: it sets where waves begin, so that lines don't all start together.
float EdgeAngle(const Plane& base, const RowPair& rows, int column);
