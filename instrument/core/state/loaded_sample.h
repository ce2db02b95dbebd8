#pragma once

#include <memory>
#include <string>

#include "instrument/synth/block_sample.h"

// A block's sample, ready to be played: null when there is none, or its file can't be read.
struct LoadedSample {
  SampleSource source;
  std::shared_ptr<const SampleBuffer> buffer;
  std::string lender;  // the file that stands in for one that is gone; the source keeps its own path
};
