#pragma once

#include "framework/plugin/byte_chunk.h"

// Any bytes may be handed to the reader. What it accepts can be written, and read again without a loss;
// otherwise the program ends here.
//
// This serves a test that tries the bytes in sounds.zip, and a program that looks for more of them:
//   cmake --preset fuzz && cmake --build build/fuzz --target fuzz_sound
//   unzip -d OLD tests/instrument/core/sounds.zip; mkdir NEW
//   build/fuzz/fuzz_sound -dict=tests/instrument/core/sounds.dict -max_len=60000 -max_total_time=600 NEW OLD
// Whatever it finds joins the archive.
void TrySound(const iplug::IByteChunk& chunk, bool writeToo);
