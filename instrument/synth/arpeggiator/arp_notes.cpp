/*
 * Keeps the held keys twice, as they were pressed and as they are played, and walks through the
 * second list by the type of the arpeggio. Changes of the keys go to mPressed, and Sort rebuilds
 * mOrder from it. Advance and Restart choose an index, and TakeTurn notes which key that was, so
 * that the next Sort can find it again.
 */
#include "instrument/synth/arpeggiator/arp_notes.h"

#include <algorithm>

#include "instrument/synth/arpeggiator/arp_settings.h"

ArpNotes::ArpNotes() {
  // Press adds no note twice, so 128 note numbers fit and the lists don't allocate while playing.
  mPressed.reserve(128);
  mOrder.reserve(128);
}

void ArpNotes::Clear() {
  mPressed.clear();
  mOrder.clear();
  mPedalHeld.reset();
  mPedalDown = false;
  mPosition = {};
}

void ArpNotes::SortByPitch(bool byPitch) {
  if (byPitch == mByPitch) return;
  mByPitch = byPitch;
  Sort();
}

bool ArpNotes::Has(int note) const {
  return std::any_of(mPressed.begin(), mPressed.end(),
                     [note](const Note& held) { return held.note == note; });
}

void ArpNotes::Press(int note, int velocity, bool follows, bool waits) {
  if (mPressed.empty() && !follows) mPosition.begins = true;
  // A key that is struck again under the pedal is held by a finger once more, so raising the pedal
  // must not drop it.
  mPedalHeld.reset(note);
  const auto held =
      std::find_if(mPressed.begin(), mPressed.end(), [note](const Note& h) { return h.note == note; });
  if (held != mPressed.end()) {
    held->velocity = velocity;
  } else {
    mPressed.push_back({note, velocity});
  }
  if (!waits) Sort();
}

void ArpNotes::Release(int note) {
  if (mPedalDown) {
    if (Has(note)) mPedalHeld.set(note);
    return;
  }
  std::erase_if(mPressed, [note](const Note& held) { return held.note == note; });
  Sort();
}

void ArpNotes::SetPedal(bool down) {
  mPedalDown = down;
  if (down || mPedalHeld.none()) return;
  std::erase_if(mPressed, [this](const Note& held) { return mPedalHeld[held.note]; });
  mPedalHeld.reset();
  Sort();
}

// The note of the last step keeps its turn when others come and go. If it goes itself, its place counts,
// whatever order the fingers had until the next step.
void ArpNotes::Sort() {
  mOrder.assign(mPressed.begin(), mPressed.end());
  if (mByPitch) {
    std::sort(mOrder.begin(), mOrder.end(), [](const Note& a, const Note& b) { return a.note < b.note; });
  }
  mPosition.index = std::clamp(mPosition.turn, 0, std::max(Count() - 1, 0));
  // With 60, 64, 67 and 64 played last, a new 62 moves 64 from index 1 to 2. Upwards, 67 still
  // comes next instead of 64 again.
  for (int i = 0; i < Count(); ++i) {
    if (mOrder[i].note == mPosition.note) mPosition.index = i;
  }
}

int ArpNotes::NextIndex(int type, ArpRandom& random) {
  const int count = Count(), index = mPosition.index;
  int& direction = mPosition.direction;
  switch (type) {
    case ArpSettings::kDown:
      return index > 0 ? index - 1 : count - 1;
    case ArpSettings::kUpDown:
    case ArpSettings::kDownUp: {
      const int up = type == ArpSettings::kUpDown ? 1 : -1;
      // `direction` is relative to the type: for kDownUp, 1 means downwards. Restart leaves it at
      // -1 on the top key, so the first step overshoots and turns: three keys give 2, 1, 0, 1, 2.
      const int next = index + up * direction;
      if (next >= 0 && next < count) return next;
      direction = next < 0 ? up : -up;
      return next < 0 ? 1 : count - 2;
    }
    case ArpSettings::kFlip: {
      // Low and high ends take turns and move inwards: four keys give 0, 3, 1, 2, then 0 again.
      const int next = mPosition.flipsLow ? mPosition.flips : count - 1 - mPosition.flips;
      if (!mPosition.flipsLow && ++mPosition.flips >= (count + 1) / 2) mPosition.flips = 0;
      mPosition.flipsLow = !mPosition.flipsLow;
      return next;
    }
    case ArpSettings::kRandom:
      return static_cast<int>(count * random.Next());
    case ArpSettings::kPoly:
      return 0;
    default:
      return (index + 1) % count;
  }
}

void ArpNotes::Advance(int type, ArpRandom& random) {
  if (mOrder.empty()) return;
  if (mPosition.begins) return Restart(type);
  // The clamp is needed: a single key going up and down yields 1 or -1, Next() can return exactly
  // 1, and `flips` may be too large after keys have gone.
  mPosition.index = std::clamp(NextIndex(type, random), 0, Count() - 1);
  ++mPosition.since;
  TakeTurn();
}

void ArpNotes::Restart(int type) {
  if (mOrder.empty()) return;
  const bool fromTop = type == ArpSettings::kDown || type == ArpSettings::kDownUp;
  // "Flip" has played its lowest note with this.
  mPosition = {fromTop ? Count() - 1 : 0, fromTop ? -1 : 1, 0, type != ArpSettings::kFlip, false};
  TakeTurn();
}

// Needs a key in mOrder, since Current() reads one in any case.
void ArpNotes::TakeTurn() {
  mPosition.turn = mPosition.index;
  mPosition.note = Current().note;
}

void ArpNotes::CatchUp(int type, ArpRandom& random) {
  // Read before Restart sets it to 0. The limit keeps the replay short however long the order has
  // been running.
  const unsigned since = std::min<unsigned>(mPosition.since, ArpSettings::kSteps);
  Restart(type);
  for (unsigned i = 0; i < since; ++i) Advance(type, random);
}
