#pragma once

#include <algorithm>

// Films store brightness and two differences of colour; how these are made up differs. One rule for films
// that don't tell and for those that are written here.
inline bool IsHighDefinition(int width, int height) {
  return std::max(width, height) >= 1280 || std::min(width, height) > 576;
}
