#pragma once

#include <algorithm>

#include "instrument/effects/units/glide.h"

// The next values of a glide, of either kind. Most of the time it rests, and they are all the same.
template <class AnyGlide>
inline void NextRow(AnyGlide& glide, double* row, int frames) {
  int i = 0;
  for (; i < frames && glide.Moving(); ++i) row[i] = glide.Next();
  std::fill(row + i, row + frames, glide.Value());
}
