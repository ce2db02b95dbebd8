/*
 * Keeps the ring's first kMargin samples mirrored behind its end, so a run can be read or written
 * across the seam in one piece. Writers fill Next() and call Advance, which leads to
 * CopyAcrossSeam near either end of the ring.
 */
#include "support/dsp/delay_line.h"

#include <cstring>

void DelayLine::Reserve(int longest) {
  const int size = std::max(longest + 1 + kSpare, kMargin);
  if (size <= mCapacity) return;
  mMemory = ZeroedMemory(size + kMargin);
  mCapacity = mSize = size;
  mLongest = longest;
  mWrite = 0;
  mWrapped = false;
}

void DelayLine::Resize(int longest) {
  Reserve(longest);
  Clear();
  mLongest = longest;
  mSize = std::max(longest + 1 + kSpare, kMargin);
}

void DelayLine::Clear() {
  if (mWrite == 0 && !mWrapped) return;
  // The kSpare samples that a loop may have written past the last Advance must be silenced too.
  const int written = mWrapped ? mSize : std::min(mWrite + kSpare, mSize);
  std::memset(mMemory.Samples(), 0, written * sizeof(double));
  std::memset(mMemory.Samples() + mSize, 0, std::min(written, kMargin) * sizeof(double));
  mWrite = 0;
  mWrapped = false;
}

void DelayLine::TakeOver(const DelayLine& other, int count) {
  for (int left = std::min({count, mLongest, other.mLongest}), run; left > 0; left -= run) {
    run = std::min(left, kRun);
    std::memcpy(Next(), other.Back(left), run * sizeof(double));
    Advance(run);
  }
}

void DelayLine::CopyAcrossSeam(int count) {
  double* samples = mMemory.Samples();
  const int end = mWrite + count;
  // With mSize 100 and mWrite 90, a run of 20 leaves 10 samples behind the end; they move to the
  // front, and mWrite becomes 10.
  if (end > mSize) std::memcpy(samples, samples + mSize, (end - mSize) * sizeof(double));
  const int mirrored = std::min({end, mSize, kMargin}) - mWrite;
  if (mirrored > 0) std::memcpy(samples + mSize + mWrite, samples + mWrite, mirrored * sizeof(double));
  mWrapped |= end >= mSize;
  mWrite = end < mSize ? end : end - mSize;
}
