#include "blocks/waves/sample_marks.h"

#include <algorithm>
#include <cmath>

namespace blocks {
namespace {

constexpr float kEdge = 5, kButtons = 25, kCaption = 15;
constexpr float kNear = 1.15f, kStep = 1.1f;  // heights of a handle

}  // namespace

iplug::igraphics::IRECT WaveRoom(const iplug::igraphics::IRECT& display) {
  return {display.L + kEdge, display.T + kButtons, display.R - kEdge, display.B - kCaption};
}

double SampleMarks::PlaceOf(Mark mark) const {
  const auto inside = [](double place) { return std::clamp(place, 0.0, 1.0); };
  switch (mark) {
    case kLoopStart:
      return Shown(inside(loopStart + shift));
    case kLoopEnd:
      return Shown(inside(loopEnd + shift));
    case kLoop:
      return (PlaceOf(kLoopStart) + PlaceOf(kLoopEnd)) / 2;
    default:
      return inside(begin);
  }
}

float SampleMarks::DropOf(Mark mark, float width) const {
  if (!isSample) return 0;
  const auto meets = [&](Mark a, Mark b) {
    return std::fabs(PlaceOf(a) - PlaceOf(b)) * static_cast<double>(width) < kNear;
  };
  switch (mark) {
    case kLoopStart:
      return meets(kLoopStart, kBegin) ? kStep : 0;
    case kLoopEnd:
      return (meets(kLoopEnd, kBegin) ? kStep : 0) + (meets(kLoopEnd, kLoopStart) ? kStep : 0);
    case kLoop: {
      const float start = meets(kLoop, kLoopStart) ? DropOf(kLoopStart, width) : 0;
      const float end = meets(kLoop, kLoopEnd) ? DropOf(kLoopEnd, width) : 0;
      return std::max(start, end);
    }
    default:
      return 0;
  }
}

SampleMarks SampleMarks::Settled() const {
  SampleMarks settled = *this;
  settled.loopStart = std::clamp(loopStart + shift, 0.0, 1.0);
  settled.loopEnd = std::clamp(loopEnd + shift, 0.0, 1.0);
  settled.shift = 0;
  return settled;
}

double SampleMarks::LimitedShift(double wanted) const {
  return std::clamp(wanted, std::min(-loopStart, 0.0), std::max(1 - loopEnd, 0.0));
}

}  // namespace blocks
