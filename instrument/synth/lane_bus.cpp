/*
 * Adds signals to lanes and gives a lane a right row once its channels differ.
 */
#include "instrument/synth/lane_bus.h"

#include "instrument/synth/row_math.h"

void LaneBus::Add(int lane, const float* left, const float* right, int first, int n) {
  Row* const rows = &mRows[2 * lane];
  if (!mWritten[lane]) {
    mWritten[lane] = true;
    rows[0] = {};
  }
  if (left != right && !mStereo[lane]) {
    mStereo[lane] = true;
    // Until here the right channel was the left one.
    rows[1] = rows[0];
  }
  Rows().Add(rows[0].v + first, left, n);
  if (mStereo[lane]) Rows().Add(rows[1].v + first, right, n);
}
