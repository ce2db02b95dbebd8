#pragma once

#include <algorithm>
#include <cmath>
#include <string>

#include "framework/plugin/byte_chunk.h"

// Reads a saved sound from front to back. What lies behind the end has the value that is given for it, and so
// has everything after that.
class ByteReader {
 public:
  ByteReader(const iplug::IByteChunk& chunk, int position) : mChunk(chunk), mPosition(position) {}

  int Position() const { return mPosition; }  // -1 once something wasn't there
  void MoveTo(int position) { mPosition = position; }
  bool Failed() const { return mPosition < 0; }
  bool Holds(int64_t bytes) const { return mChunk.Holds(bytes, mPosition); }
  bool AtEnd() const { return !Holds(1); }
  void Skip(int64_t bytes) { mPosition = Holds(bytes) ? mPosition + static_cast<int>(bytes) : -1; }

  template <class T>
  T Take(T missing = {}) {
    mPosition = mChunk.Get(&missing, mPosition);
    return missing;
  }
  bool TakeFlag() { return Take<uint8_t>() != 0; }
  // Stays in place when something else is there.
  bool TakeMarker(int32_t marker) {
    int32_t found = 0;
    const int next = mChunk.Get(&found, mPosition);
    if (next < 0 || found != marker) return false;
    mPosition = next;
    return true;
  }
  std::string TakeText() {
    const int start = mPosition;
    if (Take<int32_t>() <= 0) return {};
    std::string text;
    mPosition = mChunk.GetStr(text, start);
    return text;
  }

  // The amount of a link.
  double TakeAmount() {
    const double amount = Take<double>();
    return std::isnan(amount) ? 0 : std::clamp(amount, -1.0, 1.0);
  }
  // Of a row that may have been shorter or longer when it was written.
  void TakeAmounts(double* row, int size, int written) {
    for (int i = 0; i < written && !Failed(); ++i) {
      const double amount = TakeAmount();
      if (i < size) row[i] = amount;
    }
  }
  // Which of so many things is meant, -1 for none.
  int TakeIndex(int count) {
    const int index = Take<int32_t>(-1);
    return index >= 0 && index < count ? index : -1;
  }

 private:
  const iplug::IByteChunk& mChunk;
  int mPosition;
};
