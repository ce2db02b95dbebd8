/*
 * Reads arbitrary bytes as a sound and, when asked, writes the result, reads that and writes it
 * again. An abort is what the fuzzer sees as a find.
 */
#include "instrument/core/fuzz_sound.h"

#include "instrument/core/random_sound.h"
#include "instrument/core/state/sound_chunk.h"

void TrySound(const iplug::IByteChunk& chunk, bool writeToo) {
  const SoundReading first = ReadSound(chunk, 0, Declarations());
  // Refused bytes are a fine outcome.
  if (!first.record || !writeToo) return;
  iplug::IByteChunk written, again;
  WriteSound(*first.record, written);
  const SoundReading second = ReadSound(written, 0, Declarations());
  if (second.outcome != SoundReading::kLoaded) std::abort();
  WriteSound(*second.record, again);
  // Two written chunks are compared, since the input may say the same in other bytes.
  if (!written.IsEqual(again)) std::abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  iplug::IByteChunk chunk;
  chunk.PutBytes(data, static_cast<int>(size));
  TrySound(chunk, size > 0 && data[size - 1] % 16 == 1);  // writing is slow
  return 0;
}
