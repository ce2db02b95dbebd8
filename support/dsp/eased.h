#pragma once

// The way from 0 to 1 that sets off and arrives without a corner or a bend.
template <class T>
constexpr T Eased(T part) {
  return part * part * part * (10 + part * (6 * part - 15));
}
