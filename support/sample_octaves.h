#pragma once

#include "support/sample_buffer.h"

// What a sample needs to be clean at high pitches too. For a sample that nobody else knows yet.
std::vector<SampleOctave> MakeOctaves(const SampleBuffer& sample);
