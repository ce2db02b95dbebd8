#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace editor {

// Copies that are pasted one behind the other, as long as the cursor stays where each of them has put it. One
// that is gone again, by undo or by hand, leaves its place to the next. A Copy is a container of what names
// its clips, notes or points.
template <class Copy>
class CopyRow {
 public:
  // The first copy will go there. The cursor may rest elsewhere.
  void Begin(double cursor, double place) {
    mSpots = {{{}, cursor, place}};
    mAt = 0;
  }
  // One that has changed nothing leaves no trace, and goes with the one before it.
  void Add(Copy copy, double cursor, double place) {
    mSpots.resize(mAt + 1);  // those that are gone won't come back
    if (copy.empty()) {
      mSpots[mAt].cursor = cursor;
      mSpots[mAt].place = place;
      return;
    }
    mSpots.push_back({std::move(copy), cursor, place});
    ++mAt;
  }
  // What has been pasted becomes something else: its place stays taken.
  void Settle() { mSpots = {{{}, Cursor(), Place()}}, mAt = 0; }
  // True when copies have gone or come back: the cursor belongs to another place.
  template <class Exists>
  bool Follow(Exists exists) {
    size_t last = mSpots.size() - 1;
    while (last > 0 && std::none_of(mSpots[last].copy.begin(), mSpots[last].copy.end(), exists)) --last;
    return std::exchange(mAt, last) != last;
  }

  double Cursor() const { return mSpots[mAt].cursor; }
  double Place() const { return mSpots[mAt].place; }  // of the next copy

 private:
  struct Spot {
    Copy copy;  // what lies before it
    double cursor, place;
  };
  std::vector<Spot> mSpots{{{}, -1, 0}};
  size_t mAt = 0;
};

}  // namespace editor
