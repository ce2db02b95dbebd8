#pragma once

#include "framework/plugin/byte_chunk.h"

// Any bytes may be handed to the reader. What it accepts can be written, and read again without a loss;
// otherwise the program ends here.
//
// This serves a test that tries the sounds in the folder `sounds`, and a program that looks for more of them:
//   cmake --preset fuzz && cmake --build build/fuzz --target fuzz_sound
//   cd tests/instrument/core
//   ../../../build/fuzz/fuzz_sound -dict=sounds.dict -max_len=60000 -max_total_time=600 NEW_FOLDER sounds
// Whatever it finds joins that folder.
void TrySound(const iplug::IByteChunk& chunk, bool writeToo);
