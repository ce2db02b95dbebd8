#pragma once

#include <memory>

#include "instrument/synth/block_sample.h"

// A block's sample, ready to be played: null when there is none, or its file can't be read.
struct LoadedSample {
  SampleSource source;
  std::shared_ptr<const SampleBuffer> buffer;
};
