#include "instrument/sequencer/recorded_keys.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace velmora_seq {
namespace {

constexpr double kShortestNote = 0.01;
constexpr double kOverlap = 0.0002;    // beats, so that an arpeggio goes on from one note to the next
constexpr double kTouch = 0.00001;     // likewise, before the next frame
constexpr double kLate = 0.2;          // beats; who chooses a coarser grid wants later keys on it
constexpr double kEarly = 0.1;         // beats by which a downbeat may be struck too early
constexpr double kHandSeconds = 0.04;  // in which the fingers of a chord come down

}  // namespace

// Of changes behind the same step each lies behind the one before.
double RecordedKeys::Follow(double clock, double place) {
  const bool isSame = std::fabs(place - mBehind) < kShortestNote;
  if (isSame) place = std::max(place, mBehind + (clock > mBehindAt ? kOverlap : 0));
  mBehindAt = clock;
  return mBehind = place;
}

void RecordedKeys::Press(int channel, const RecordedNote& note, const SongTime& at, const RecordGrid& grid,
                         const BeatRange& range, const StepsBefore& steps) {
  Release(channel, note.pitch, at.clock);
  Key key{.channel = channel, .note = note, .seconds = at.seconds, .pressed = at.clock, .grid = grid};
  double beat = std::max(at.beat, 0.0);
  if (beat >= range.end) beat = range.start + std::fmod(beat - range.start, range.Length());
  key.origin = beat >= range.start ? range.start : 0;
  double start = std::max(key.origin + grid.Snap(beat - key.origin), 0.0);
  if (grid.beats <= 0) start = std::max(start - steps.meant, key.origin);
  key.begins = at.clock + start - beat;
  const double behind = beat - steps.missed;
  // A chord that lies half a step beside the grid isn't torn apart.
  const auto isOfChord = [&](const Key& other) {
    const double way = other.begins - key.begins;
    return other.note.pitch != note.pitch && at.seconds - other.seconds < kHandSeconds &&
           std::fabs(way) > kShortestNote && std::fabs(way) < 1.5 * grid.beats && start + way >= key.origin &&
           start + way + kLate > behind;
  };
  const auto chord = std::find_if(mKeys.begin(), mKeys.end(), isOfChord);
  if (grid.beats > 0 && chord != mKeys.end()) {
    start = key.origin + grid.Snap(start + chord->begins - key.begins - key.origin);
    key.begins = at.clock + start - beat;
  }
  const bool isBehind =
      grid.beats > 0 ? behind > start && behind < start + kLate : steps.meant != 0 && behind >= start;
  if (isBehind) {
    key.begins = Follow(at.clock, at.clock - steps.missed);
    start = beat + key.begins - at.clock;
  }
  if (grid.beats <= 0 && range.end - start < kEarly && range.Length() > kEarly) {
    key.early = range.end - start;
    key.begins += key.early;
    start = range.end;
  }
  if (start >= range.end) start = range.start;  // where the song is by then
  key.room = range.end - start;
  key.note.start = start;
  key.note.strike = ++mStrikes;
  const bool isNext = !HasHeld();  // what follows takes that step
  const bool isBound = steps.AreThere() && std::any_of(mKeys.begin(), mKeys.end(), [&](const Key& other) {
                         return other.held && other.begins < key.begins - kShortestNote;
                       });
  for (Key& other : mKeys) {
    if (other.held) continue;
    // Rounded, an end that lies there would be as good as behind it.
    if (isNext || other.note.pitch == note.pitch) other.GiveWayAt(key.begins - kTouch);
    // Without a grid this one may lie before the end of one that went before it came.
    const double way = key.begins - kTouch - other.begins;
    if (grid.beats <= 0 && way > 0 && other.note.length > way + 3 * kTouch) other.note.length = way;
    // Others kept an arpeggio going while this key was up: it has to come and go there, too.
    const double gap = key.begins - kOverlap - other.begins;
    if (isBound && other.note.pitch == note.pitch && other.released < at.clock && gap > 0 &&
        other.note.length > gap + kOverlap / 2)
      other.note.length = gap;
    // A note that gave way to this one, as under the pedal, lasts until here in the song, too.
    if (other.released != at.clock || other.begins >= key.begins) continue;
    const bool goesOn = steps.AreThere() && other.note.pitch != note.pitch;
    const double overlap = !goesOn ? 0 : isBehind ? kOverlap : kTouch;
    other.note.length = std::min(key.begins - other.begins + overlap, other.room);
  }
  mKeys.push_back(key);
}

// Ends snap to the grid like beginnings, and a note is at least one step of it long.
double RecordedKeys::Key::LengthAt(double clock) const {
  const double shortest = grid.beats > 0 ? grid.beats : kShortestNote;
  double since = early > 0 ? pressed : begins;
  if (grid.beats > 0)  // a finger of a chord may be later
    since = std::clamp(pressed, begins - grid.beats / 2, begins + grid.beats / 2);
  const double held = std::max(clock - since, shortest), from = note.start - origin;
  return std::min(std::max(grid.Snap(from + held) - from, shortest), room);
}

// It was over before the range began anew, so it was no downbeat.
void RecordedKeys::Key::StayInFront() {
  note.start += room - early;  // the range is as long as its room
  begins = pressed;
  room = early;
}

void RecordedKeys::Key::DropOverhang() {
  note.length -= std::exchange(overhang, 0);
}

void RecordedKeys::Key::GiveWayAt(double clock) {
  const double cut = std::clamp(begins + note.length - clock, 0.0, overhang);
  note.length -= cut;
  overhang -= cut;
}

// With an overhang it waits until no other key can change that.
bool RecordedKeys::Key::IsPast(double clock) const {
  return clock >= begins + (held ? room : note.length) && (overhang == 0 || clock > released + kLate);
}

template <class F>
void RecordedKeys::ReleaseIf(double clock, const StepsBefore& steps, F&& matches) {
  for (Key& key : mKeys) {
    if (!key.held || !matches(key)) continue;
    if (key.early > 0 && clock < key.begins) key.StayInFront();
    key.note.length = key.LengthAt(clock);
    key.released = clock;
    key.held = false;
    if (!steps.AreThere()) continue;
    // It was heard until then, and not on the next step.
    const double end = key.begins + key.note.length, heard = clock - steps.missed;
    const bool snaps = key.grid.beats > 0;
    if (snaps && heard > end && heard < std::min(end + kLate, key.begins + key.room)) {
      key.overhang = Follow(clock, heard) - end;
      key.note.length += key.overhang;
    } else if (snaps && end > clock - steps.next + kOverlap && end < clock + kLate && heard > key.begins) {
      key.note.length = (HasHeld() ? Follow(clock, heard) : clock) - key.begins;
    }
    // Those that were struck before it ended follow it without a gap, though they were early for their place.
    const double next = NextHeld(key);
    if (next < end + kLate) key.note.length = std::min(next + kTouch - key.begins, key.room);
  }
  // The fingers of a hand go up one by one, but they mean one end. If a step has just begun, it was heard.
  if (HasHeld() || !steps.AreThere()) return;
  for (Key& key : mKeys) {
    const bool hadLastStep = key.begins + key.note.length > clock - steps.missed - kShortestNote;
    if (key.overhang == 0 || !hadLastStep || clock > key.released + kLate) continue;
    key.DropOverhang();
    key.overhang = std::min(clock - key.begins, key.room) - key.note.length;
    key.note.length += key.overhang;
  }
}

// Where the first of the held keys begins that follow this one.
double RecordedKeys::NextHeld(const Key& key) const {
  const double end = key.begins + key.note.length - kTouch;
  double next = 1e9;
  for (const Key& other : mKeys) {
    if (other.held && other.begins > end && other.note.pitch != key.note.pitch)
      next = std::min(next, other.begins);
  }
  return next;
}

bool RecordedKeys::HasHeld() const {
  return std::any_of(mKeys.begin(), mKeys.end(), [](const Key& key) { return key.held; });
}

void RecordedKeys::Release(int channel, int pitch, double clock, const StepsBefore& steps) {
  ReleaseIf(clock, steps, [&](const Key& key) { return key.channel == channel && key.note.pitch == pitch; });
}

void RecordedKeys::ReleaseAll(double clock) {
  ReleaseIf(clock, {}, [](const Key&) { return true; });
}

std::vector<RecordedNote> RecordedKeys::Notes(double clock) const {
  std::vector<RecordedNote> notes;
  for (const Key& key : mKeys) {
    notes.push_back(key.note);
    if (key.held)
      notes.back().length = std::clamp(clock - key.begins, std::min(kShortestNote, key.room), key.room);
  }
  return notes;
}

template <class F>
std::vector<RecordedNote> RecordedKeys::TakeIf(F&& isTaken) {
  std::vector<RecordedNote> notes;
  std::erase_if(mKeys, [&](const Key& key) {
    if (!isTaken(key)) return false;
    notes.push_back(key.note);
    if (key.held) notes.back().length = key.room;
    return true;
  });
  return notes;
}

bool RecordedKeys::HasPast(double clock) const {
  return std::any_of(mKeys.begin(), mKeys.end(), [&](const Key& key) { return key.IsPast(clock); });
}

bool RecordedKeys::HasBefore(double clock) const {
  return std::any_of(mKeys.begin(), mKeys.end(),
                     [&](const Key& key) { return key.begins < clock - kShortestNote; });
}

std::vector<RecordedNote> RecordedKeys::TakePast(double clock) {
  return TakeIf([&](const Key& key) { return key.IsPast(clock); });
}

std::vector<RecordedNote> RecordedKeys::TakeAll() {
  return TakeIf([](const Key& key) { return !key.held; });
}

}  // namespace velmora_seq
