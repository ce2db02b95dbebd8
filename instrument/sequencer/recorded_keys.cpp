#include "instrument/sequencer/recorded_keys.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace velmora_seq {
namespace {

constexpr double kShortestNote = 0.01;
constexpr double kGap = 0.0001;        // beats, so that an arpeggio sees a key go and come
constexpr double kTouch = 0.00001;     // likewise, within a frame
constexpr double kLate = 0.2;          // beats; who chooses a coarser grid wants later keys on it
constexpr double kEarly = 0.1;         // beats by which a downbeat may be struck too early
constexpr double kHandSeconds = 0.04;  // in which the fingers of a chord come down

// Where an arpeggio runs, what was played at this beat lies between the steps between which it was heard.
double AmongSteps(double place, double beat, const StepsBefore& steps) {
  const double among = std::max(std::min(place, beat - steps.counts), beat - steps.missed);
  return std::fabs(among - place) < kLate ? among : place;
}

}  // namespace

double RecordedKeys::Press(int channel, const RecordedNote& note, const SongTime& at, const RecordGrid& grid,
                           const BeatRange& range, const StepsBefore& steps) {
  Release(channel, note.pitch, at.clock);
  Key key{.channel = channel,
          .note = note,
          .seconds = at.seconds,
          .pressed = at.clock,
          .arps = steps.arps,
          .grid = grid};
  double beat = std::max(at.beat, 0.0);
  if (beat >= range.end) beat = range.start + std::fmod(beat - range.start, range.Length());
  key.origin = beat >= range.start ? range.start : 0;
  double start = std::max(key.origin + grid.Snap(beat - key.origin), 0.0);
  // A chord that lies half a step beside the grid isn't torn apart.
  const auto isOfChord = [&](const Key& other) {
    const double way = other.begins - at.clock + beat - start;
    return other.note.pitch != note.pitch && at.seconds - other.seconds < kHandSeconds &&
           std::fabs(way) > kShortestNote && std::fabs(way) < 1.5 * grid.beats && start + way >= key.origin &&
           start + way + kLate > beat - steps.missed;
  };
  const auto chord = std::find_if(mKeys.begin(), mKeys.end(), isOfChord);
  if (grid.beats > 0 && chord != mKeys.end())
    start = key.origin + grid.Snap(chord->begins - at.clock + beat - key.origin);
  const double place = std::exchange(start, std::max(AmongSteps(start, beat, steps), key.origin));
  // Fingers that a step has moved to one place keep their order, as do those that make the steps.
  double next = 0;
  for (const Key& other : mKeys) {
    const double behind = other.begins - at.clock + beat + kGap;
    const bool isBefore = start != place || (steps.keepsOrder && other.pressed < at.clock);
    if (isBefore && std::fabs(behind - start) < kShortestNote) next = std::max(next, behind);
  }
  if (next > 0) start = std::max(std::min(next, beat - steps.counts), beat - steps.missed);
  key.begins = at.clock + start - beat;
  if (grid.beats <= 0 && range.end - start < kEarly && range.Length() > kEarly) {
    key.early = range.end - start;
    key.begins += key.early;
    start = range.end;
  }
  if (start > range.end - kTouch) start = range.start;  // where the song is by then
  key.room = range.end - start;
  key.note.start = start;
  key.note.strike = ++mStrikes;
  for (Key& other : mKeys) {
    if (!other.held) EndBefore(key, at.clock, other);
  }
  mKeys.push_back(key);
  return start;
}

// What was up before this key came down is so in the song: an arpeggio that holds nothing begins anew, and a
// key that comes again gets another place in its order.
void RecordedKeys::EndBefore(const Key& key, double clock, Key& other) const {
  const double way = key.begins - other.begins;
  const int arps = key.arps & other.arps;
  const bool isSame = other.note.pitch == key.note.pitch, othersPlay = HasHeld(arps);
  if (way <= kShortestNote) return;
  if (other.released == clock && other.givesWay) {  // without a gap
    other.note.length = std::min(way + (arps && !isSame ? kTouch : 0), other.room);
  } else if (arps && (isSame || !othersPlay || other.note.length > way + 2 * kTouch)) {
    const double gap = isSame && othersPlay ? kGap : kTouch;
    other.note.length = std::min(other.note.length, way - gap);
  }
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

// Of an arpeggio's keys the next one may still change the end.
bool RecordedKeys::Key::IsPast(double clock) const {
  return clock >= begins + (held ? room : note.length) && (!overhangs || clock > released + kLate);
}

template <class F>
void RecordedKeys::ReleaseIf(double clock, const StepsBefore& steps, F&& matches) {
  for (Key& key : mKeys) {
    if (!key.held || !matches(key)) continue;
    if (key.early > 0 && clock < key.begins) key.StayInFront();
    key.note.length = key.LengthAt(clock);
    key.released = clock;
    key.held = false;
    key.givesWay = steps.givesWay || steps.arps == 0;
    if (steps.arps == 0) continue;
    const double place = key.begins + key.note.length;
    double end = AmongSteps(place, clock, steps);
    key.overhangs = end > place;
    if (key.overhangs) end = std::max(end, clock);  // that step was heard until then
    // Keys that came before it went keep the arpeggio going.
    for (const Key& other : mKeys) {
      const bool plays = other.held && (other.arps & key.arps);
      if (plays && other.begins >= end && other.begins < end + kLate) end = other.begins + kTouch;
    }
    if (end > key.begins + kShortestNote) key.note.length = std::min(end - key.begins, key.room);
  }
}

bool RecordedKeys::HasHeld(int arps) const {
  return std::any_of(mKeys.begin(), mKeys.end(),
                     [=](const Key& key) { return key.held && (key.arps & arps); });
}

void RecordedKeys::Release(int channel, int pitch, double clock, const StepsBefore& steps) {
  ReleaseIf(clock, steps, [&](const Key& key) { return key.channel == channel && key.note.pitch == pitch; });
}

void RecordedKeys::ReleaseAll(double clock) {
  ReleaseIf(clock, {}, [](const Key&) { return true; });
}

void RecordedKeys::Forget(int channel, int pitch) {
  std::erase_if(
      mKeys, [=](const Key& key) { return key.held && key.channel == channel && key.note.pitch == pitch; });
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
