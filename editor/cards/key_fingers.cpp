/*
 * Keeps one note for each finger and passes presses and releases to the key services. Move()
 * changes a held note; Lift() hands it to the waiting list, which EndLate() empties, so that has
 * to be called again and again.
 */
#include "editor/cards/key_fingers.h"

#include <limits>
#include <utility>

namespace editor {

void KeyFingers::Move(Finger& finger, int key) {
  // Neighbouring keys may snap to one note; sliding between them doesn't strike it again.
  const int note = key >= 0 ? mKeys.SnapToScale(key) : -1;
  if (note == finger.note) return;
  const int old = std::exchange(finger.note, note);
  if (old >= 0) mKeys.Release(old);
  if (note < 0) return;
  // A key that still sounds on would not be struck again.
  std::erase_if(mWaiting, [&](const LateNote& late) {
    if (late.note != note) return false;
    mKeys.Release(note);
    return true;
  });
  mKeys.Press(note, finger.velocity);
}

void KeyFingers::Press(uint64_t finger, int key, int velocity) {
  if (key < 0) return;
  Finger& its = mFingers[finger];
  its.velocity = velocity;
  Move(its, key);
}

void KeyFingers::Slide(uint64_t finger, int key) {
  if (const auto at = mFingers.find(finger); at != mFingers.end()) Move(at->second, key);
}

void KeyFingers::Lift(uint64_t finger, double now) {
  const auto at = mFingers.find(finger);
  if (at == mFingers.end()) return;
  if (at->second.note >= 0) mWaiting.push_back({at->second.note, now + mLate});
  mFingers.erase(at);
  // Without a delay the note is due at this very moment, so it ends here.
  if (mLate <= 0) EndLate(now);
}

void KeyFingers::LiftAll() {
  for (auto& [touch, finger] : mFingers) Move(finger, -1);
  mFingers.clear();
  // Infinity lies past every due time, so nothing is left waiting.
  EndLate(std::numeric_limits<double>::infinity());
}

bool KeyFingers::EndLate(double now) {
  std::erase_if(mWaiting, [&](const LateNote& late) {
    if (late.due > now) return false;
    mKeys.Release(late.note);
    return true;
  });
  return !mWaiting.empty();
}

}  // namespace editor
