#pragma once

#include <memory>

#include "instrument/core/velmora.h"
#include "instrument/synth/block_sample.h"

// A block's sample, ready to be played: null when there is none, or its file can't be read.
struct Velmora::LoadedSample {
  SampleSource source;
  std::shared_ptr<const SampleBuffer> buffer;
};
