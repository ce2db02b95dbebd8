#pragma once

#include <string>

#include "instrument/synth/handover.h"
#include "support/sample_buffer.h"

// Where a block's sample came from, and the film or picture that belongs to it. Paths are UTF-8.
struct SampleSource {
  std::string samplePath;  // empty without a sample
  std::string videoPath;
  double videoStart = 0.0, videoEnd = 1.0;  // the part of the film that the sample covers
  std::string imagePath;
  bool sampleMissing = false;  // the file could not be read

  bool operator==(const SampleSource&) const = default;
};

// The sample that a block plays.
struct BlockSample : SampleSource {
  Handover<SampleBuffer> sampleBuffer;
};
