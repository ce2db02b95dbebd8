#include "support/dsp/delay_line.h"

#include <cstring>
#include <new>

void DelayLine::Reserve(int longest) {
  const int size = std::max(longest + 1 + kSpare, kMargin);
  if (size <= mCapacity) return;
  mSamples.reset(static_cast<double*>(std::calloc(size + kMargin, sizeof(double))));
  if (!mSamples) throw std::bad_alloc();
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
  if (!mSamples) return;
  const int written = mWrapped ? mSize : std::min(mWrite + kSpare, mSize);
  std::memset(mSamples.get(), 0, written * sizeof(double));
  std::memset(mSamples.get() + mSize, 0, std::min(written, kMargin) * sizeof(double));
  mWrite = 0;
  mWrapped = false;
}

void DelayLine::Touch() {
  constexpr int kPage = 4096 / sizeof(double);
  volatile double* samples = mSamples.get();
  for (int i = 0; i < (mSamples ? mSize + kMargin : 0); i += kPage) samples[i] = samples[i];
}

void DelayLine::CopyAcrossSeam(int count) {
  double* samples = mSamples.get();
  const int end = mWrite + count;
  if (end > mSize) std::memcpy(samples, samples + mSize, (end - mSize) * sizeof(double));
  const int mirrored = std::min({end, mSize, kMargin}) - mWrite;
  if (mirrored > 0) std::memcpy(samples + mSize + mWrite, samples + mWrite, mirrored * sizeof(double));
  mWrapped |= end >= mSize;
  mWrite = end < mSize ? end : end - mSize;
}
