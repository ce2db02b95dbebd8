#pragma once

#include "editor/song/song_places.h"

namespace editor {

// Where the notes of the open clip lie: a piano on the left, highest keys on top, and time to the right.
struct NotePlaces {
  NotePlaces(const SongPlaces& places, const SongView& view);

  float keyHeight;
  IRECT corner, ruler, keys, notes;

  float TopOf(int key) const { return mTop + static_cast<float>(127 - key) * keyHeight; }
  int KeyAt(float y) const {
    return std::clamp(127 - static_cast<int>(std::floor((y - mTop) / keyHeight)), 0, 127);
  }
  bool HasKeyAt(float y) const { return y >= mTop && y < TopOf(-1); }
  IRECT KeyRow(int key) const { return {keys.L, TopOf(key), notes.R, TopOf(key - 1)}; }
  IRECT Note(const TimeAxis& time, float length, const velmora_seq::Note& note) const;  // in such a clip
  static IRECT Edge(const IRECT& note) { return note.FromRight(std::min(0.35f * note.W(), 16.f)); }
  // The button that cuts the focused note at the cursor; empty when there is nothing to cut.
  IRECT SplitButton(const TimeAxis& time, const IRECT& note, double cursor) const;
  IRECT DeleteButton() const;
  // Above the notes, in place of two buttons and the gap between them.
  static IRECT Velocity(const SongPlaces& places) {
    return places.Of(SongButton::kRecord).Union(places.Of(SongButton::kClear));
  }

 private:
  float mTop, mUnit;
};

}  // namespace editor
