#pragma once

#include <algorithm>
#include <memory>

// Rows of floats. Each has room for one more value on both sides, and for kernels that write whole groups of
// eight. New memory isn't touched, so that making a large plane takes no time.
class Plane {
 public:
  void Resize(int width, int height) {
    const size_t stride = (static_cast<size_t>(width) + 7) / 8 * 8 + 2 * kMargin;
    const size_t size = stride * height;
    if (size > mCapacity) {
      mValues.reset(new float[size]);
      mCapacity = size;
    }
    mStride = stride;
    mWidth = width;
    mHeight = height;
  }
  void CopyFrom(const Plane& other) {
    Resize(other.mWidth, other.mHeight);
    std::copy_n(other.mValues.get(), mStride * mHeight, mValues.get());
  }

  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  float* Row(int y) { return mValues.get() + mStride * y + kMargin; }
  const float* Row(int y) const { return const_cast<Plane*>(this)->Row(y); }

  // Repeats the first and the last value of a row beside them.
  static void CloseRow(float* row, int width) {
    row[-1] = row[0];
    row[width] = row[width - 1];
  }

 private:
  static constexpr size_t kMargin = 8;

  int mWidth = 0, mHeight = 0;
  size_t mStride = 0, mCapacity = 0;
  std::unique_ptr<float[]> mValues;
};
