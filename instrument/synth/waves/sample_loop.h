#pragma once

#include "support/sample_buffer.h"

// Places in a sample as fractions of its playing time. "PW" bends that time: the part before the pulse width
// plays the first half of the sample.
struct SampleLoop {
  double start = 0, end = 1;
  bool operator==(const SampleLoop&) const = default;
};

// From the playing time to the place in the sample, both 0 to 1.
double BendSampleTime(double time, double pulseWidth);
double UnbendSampleTime(double place, double pulseWidth);  // and back

// Where the sample rises through zero, nearest to this playing time; its ends count too. However long and
// silent the sample is, the hand needn't wait. [while nobody changes the sample; not for the audio thread]
double GetNearestZeroCrossing(const SampleBuffer& sample, double time, double pulseWidth);

// The frequency at which a sample with this base note sounds as it was recorded, whatever the tuning.
double PitchOfSample(double baseNote);

// Moves both ends to the nearest places where the sample rises through zero, and keeps them at least one
// period of the base note apart. An end without such a place nearby stays. `period` is in frames.
SampleLoop SnapLoopToZero(const SampleBuffer& sample, SampleLoop loop, double pulseWidth, double period);
