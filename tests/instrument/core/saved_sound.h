/*
 * Turns an instrument's state into bytes and finds the first byte at which two such states part,
 * so that saved sounds can be compared.
 */
#pragma once

#include <gtest/gtest.h>

#include "framework/plugin/byte_chunk.h"
#include "instrument/core/random_sound.h"
#include "instrument/core/velmora.h"

inline iplug::IByteChunk Saved(const Velmora& velmora) {
  iplug::IByteChunk chunk;
  EXPECT_TRUE(velmora.SerializeState(chunk));
  return chunk;
}

// Where two sounds begin to differ, -1 if they don't.
inline int Difference(const iplug::IByteChunk& a, const iplug::IByteChunk& b) {
  if (a.IsEqual(b)) return -1;
  // A chunk that merely goes on where the other ends differs at the shorter one's size.
  const auto* end = a.GetData() + std::min(a.Size(), b.Size());
  return static_cast<int>(std::mismatch(a.GetData(), end, b.GetData()).first - a.GetData());
}
