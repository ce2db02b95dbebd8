#pragma once

#include <cstdint>
#include <string>

#include "support/wav_writer.h"

// What stands before the samples of a WAV file. The frames have to fit, see WavWriter::MaximumFrames.
std::string WavHeader(WavFormat format, int channels, uint32_t sampleRate, uint64_t frames);
