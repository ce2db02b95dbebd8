#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// Numbers the moments of a film, so that pictures can be found again: number i stands for i / rate seconds.
struct FilmGrid {
  static constexpr double kMargin = 0.0001;  // seconds before the end, where there is a picture
  static constexpr double kMost = 1e15;      // pictures, whatever the film claims

  double duration = 0;  // seconds
  double rate = 30;
  // A picture that begins this much later still counts as the one of a moment.
  double tolerance = 0;

  double LastMoment() const { return std::max(0.0, duration - kMargin); }
  int64_t Count() const {
    return std::max<int64_t>(1, static_cast<int64_t>(std::ceil(std::min(kMost, duration * rate))));
  }
  int64_t NumberOf(double seconds) const {
    const double clamped = seconds > 0 ? std::min(seconds, LastMoment()) : 0;
    return std::min<int64_t>(std::llround(std::min(kMost, clamped * rate)), Count() - 1);
  }
  double SecondsOf(int64_t number) const {
    return std::min(LastMoment(), static_cast<double>(number) / rate);
  }

  // The last picture that begins no later than this belongs to the number.
  double Latest(int64_t number) const { return SecondsOf(number) + tolerance; }
  // The first number that a picture which begins at this moment can belong to; Count() if there is none.
  int64_t FirstFrom(double begin) const {
    if (!(begin > Latest(0))) return 0;
    if (begin > Latest(Count() - 1)) return Count();
    // Rounding may lead to a neighbour.
    int64_t number = std::clamp<int64_t>(static_cast<int64_t>((begin - tolerance) * rate), 0, Count() - 1);
    while (number > 0 && Latest(number - 1) >= begin) --number;
    while (Latest(number) < begin) ++number;
    return number;
  }
};

// Numbers, both ends included.
struct FilmSpan {
  int64_t first = 0, last = -1;
  bool Holds(int64_t number) const { return first <= number && number <= last; }
};

// Which pictures are worth having at hand when somebody looks at one and moves on forwards (1) or backwards
// (-1): those ahead, and a quarter for turning round. At the ends of the film the rest goes to the other
// side.
inline FilmSpan SpanAround(int64_t number, int direction, int64_t count, int64_t capacity) {
  const int64_t room = std::min(count, capacity);
  const int64_t ahead = direction > 0 ? count - 1 - number : number;
  const int64_t behind = count - 1 - ahead;
  const int64_t quarter = std::min(room / 4, behind);
  const int64_t takenAhead = std::min(ahead + 1, room - quarter);
  const int64_t takenBehind = std::min(behind, room - takenAhead);
  return direction > 0 ? FilmSpan{number - takenBehind, number + takenAhead - 1}
                       : FilmSpan{number - takenAhead + 1, number + takenBehind};
}
