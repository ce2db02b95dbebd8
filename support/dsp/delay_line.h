#pragma once

#include <algorithm>

#include "support/zeroed_memory.h"

// A ring of samples that can be read at any distance back, also between two samples.
//
// Up to kRun samples in a row lie in one piece wherever they begin, because the first samples of the ring
// stand once more behind its end. So echoes can be worked out in slices instead of sample by sample.
class DelayLine {
 public:
  static constexpr int kRun = 64;
  static constexpr int kSpare = 8;

  // A silent line that reaches `longest` samples back. Allocates only if it never reached as far before, so
  // whoever resizes it on the audio thread calls Reserve first.
  void Resize(int longest);
  void Reserve(int longest);
  // Silence. Costs as much as was written since the last time.
  void Clear();
  // Brings along the last samples of another line, as many as both hold.
  void TakeOver(const DelayLine& other, int count);
  void Touch() const { mMemory.Touch(0, mSize + kMargin); }  // see ZeroedMemory

  // The value `delay` samples back, where 1 is the one written last; other delays are limited to what the
  // line holds.
  double Read(double delay) const {
    delay = std::min(std::max(delay, 1.0), static_cast<double>(mLongest));
    const int whole = static_cast<int>(delay);
    const double* at = Back(whole + 1);
    return at[1] + (delay - whole) * (at[0] - at[1]);
  }
  // The sample `delay` samples back, as a whole number that the line holds, and those that followed it.
  const double* Back(int delay) const {
    return mMemory.Samples() + (mWrite - delay) + (mWrite < delay ? mSize : 0);
  }

  void Write(double value) {
    mMemory.Samples()[mWrite] = value;
    Advance(1);
  }
  // Or a run at once: put the next samples here, then say how many they are (up to kRun). kSpare more may be
  // overwritten without harm, so that loops needn't end exactly.
  double* Next() { return mMemory.Samples() + mWrite; }
  void Advance(int count) {
    if (mWrite < kMargin || mWrite + count >= mSize)
      CopyAcrossSeam(count);
    else
      mWrite += count;
  }

 private:
  static constexpr int kMargin = kRun + kSpare;
  void CopyAcrossSeam(int count);

  ZeroedMemory mMemory;
  int mCapacity = 0;
  int mSize = 0;
  int mLongest = 0;
  int mWrite = 0;
  bool mWrapped = false;  // since it was cleared
};
