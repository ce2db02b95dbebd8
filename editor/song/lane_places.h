#pragma once

#include <array>

#include "editor/song/song_places.h"

namespace editor {

enum class LaneButton { kTarget, kAdd, kRemove, kShape, kDraw, kCount };

// Where one automation lane lies, with its buttons, points and handles.
struct LanePlaces {
  LanePlaces(const SongPlaces& places, const RowPlace& row, int lane);

  float unit;
  IRECT header, body;
  ButtonPlaces<LaneButton> buttons{};

  const IRECT& Of(LaneButton button) const { return buttons[static_cast<size_t>(button)]; }
  // In a corner where it covers no point, if there is one.
  IRECT DeleteButton(const TimeAxis& time, const velmora_seq::AutomationEnvelope& lane) const;
  // Points at the very top and bottom are seen whole.
  static constexpr float kMargin = 8;
  float YOf(float value) const { return body.B - kMargin * unit - std::clamp(value, 0.f, 1.f) * Way(); }
  float ValueAt(float y) const { return (body.B - kMargin * unit - y) / Way(); }
  float Way() const { return std::max(body.H() - 2 * kMargin * unit, 1.f); }

  struct Spot {
    int point = -1;         // or the one where the segment begins
    bool isHandle = false;  // bends the way to the next point
    bool operator==(const Spot&) const = default;
  };
  // What a press there takes hold of: the nearest point or handle. Only the lane that has the focus shows
  // handles.
  Spot SpotAt(const TimeAxis& time, const velmora_seq::AutomationEnvelope& lane, bool isFocused, float x,
              float y) const;
  // The handle of a segment; empty for one that is too short, or jumps.
  IRECT Handle(const TimeAxis& time, const velmora_seq::AutomationEnvelope& lane, int point) const;
  // The points in view, with one more on each side.
  static std::pair<int, int> Seen(const TimeAxis& time, const velmora_seq::AutomationEnvelope& lane);
};

}  // namespace editor
