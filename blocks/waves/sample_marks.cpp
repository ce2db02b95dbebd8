/*
 * Turns a sample's start, loop ends and shift into places on screen, and keeps handles and the
 * name below the wave out of each other's way. PlaceOf is the base: it adds the shift, clamps and
 * mirrors, and both DropOf and NameRoom build on its results. Settled and LimitedShift work on the
 * plain values instead, without mirroring.
 */
#include "blocks/waves/sample_marks.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace blocks {
namespace {

constexpr float kEdge = 5, kButtons = 25, kCaption = 15;
constexpr float kNear = 1.15f, kStep = 1.1f;  // heights of a handle
constexpr float kBeside = 14;                 // a handle's middle to the next letter
constexpr float kArrow = 18;                  // of the menu, at the right

}  // namespace

iplug::igraphics::IRECT WaveRoom(const iplug::igraphics::IRECT& display) {
  return {display.L + kEdge, display.T + kButtons, display.R - kEdge, display.B - kCaption};
}

double SampleMarks::PlaceOf(Mark mark) const {
  const auto inside = [](double place) { return std::clamp(place, 0.0, 1.0); };
  switch (mark) {
    case kLoopStart:
      // Clamped before it is mirrored: 0.2 with a shift of 0.1 gives 0.3, or 0.7 when reversed.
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
    // Closer than 1.15 heights, 18.4 units, counts as meeting.
    return std::fabs(PlaceOf(a) - PlaceOf(b)) * static_cast<double>(width) < kNear;
  };
  switch (mark) {
    case kLoopStart:
      return meets(kLoopStart, kBegin) ? kStep : 0;
    case kLoopEnd:
      // An end near both others goes down two steps, 2.2 heights.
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

iplug::igraphics::IRECT SampleMarks::NameRoom(const iplug::igraphics::IRECT& display) const {
  const iplug::igraphics::IRECT room = WaveRoom(display);
  std::vector<float> handles;
  for (const Mark mark : {kBegin, kLoopStart, kLoopEnd}) {
    // A handle that drops hangs below the display and covers nothing of the name.
    if (Shows(mark) && DropOf(mark, room.W() / kHandle) == 0)
      handles.push_back(room.L + room.W() * static_cast<float>(PlaceOf(mark)));
  }
  std::sort(handles.begin(), handles.end());
  // Stands for the menu's arrow and closes the last stretch at R - 18. At R - 4 it lies right of
  // the wave's room, which ends at R - 5, so the list stays sorted.
  handles.push_back(display.R - kArrow + kBeside);
  iplug::igraphics::IRECT widest;
  float left = room.L;
  for (const float handle : handles) {
    // In a display 200 wide, a handle at 100 leaves 5 to 86 and 114 to 182; the first is wider and
    // wins.
    if (handle - kBeside - left > widest.W()) widest = {left, room.B, handle - kBeside, display.B - 1};
    left = std::max(left, handle + kBeside);
  }
  return widest;
}

SampleMarks SampleMarks::Settled() const {
  SampleMarks settled = *this;
  settled.loopStart = std::clamp(loopStart + shift, 0.0, 1.0);
  settled.loopEnd = std::clamp(loopEnd + shift, 0.0, 1.0);
  settled.shift = 0;
  return settled;
}

double SampleMarks::LimitedShift(double wanted) const {
  // A loop from 0.2 to 0.7 can move by -0.2 to 0.3. The zeros keep the lower bound from passing
  // the upper one, which std::clamp requires.
  return std::clamp(wanted, std::min(-loopStart, 0.0), std::max(1 - loopEnd, 0.0));
}

}  // namespace blocks
