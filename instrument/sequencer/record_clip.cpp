#include "instrument/sequencer/record_clip.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clips.h"

namespace velmora_seq {
namespace {

constexpr float kSamePlace = 0.01f;       // beats
constexpr float kOverlap = 0.0001f;       // less is rounding
constexpr float kRingsOn = 1 + kOverlap;  // beats that are no reason for another bar
constexpr float kUpbeat = 0.5f;           // beats: it has no bar of its own before the first one

// Where the next clip begins, or the range ends.
float RoomEnd(const Track& track, float start, const BeatRange& range) {
  auto end = static_cast<float>(start < range.end ? range.end : start + 64);
  for (const Item& item : track.items) {
    if (item.start > start) end = std::min(end, item.start);
  }
  return end;
}

// The one that is drawn above the others. -1 for none.
int ClipOver(const Track& track, float place) {
  for (int i = static_cast<int>(track.items.size()) - 1; i >= 0; --i) {
    const Item& item = track.items[i];
    if (item.start <= place && place < EndOf(item) - kOverlap) return i;
  }
  return -1;
}

// The clip that is seen where a note begins, or behind that if it came a hair early. -1 for none.
int ClipMeant(const Track& track, double start, double ends) {
  const int there = ClipOver(track, static_cast<float>(start));
  if (there >= 0 && !LiesBehind(start, ends, EndOf(track.items[there]))) return there;
  for (int i = static_cast<int>(track.items.size()) - 1; i >= 0; --i)
    if (track.items[i].start > start && LiesBehind(start, ends, track.items[i].start)) return i;
  return -1;
}

// No other clip begins between that start and the place.
bool IsLast(const Track& track, float start, float place) {
  return start <= place && std::none_of(track.items.begin(), track.items.end(), [=](const Item& item) {
           return item.start > start && item.start <= place;
         });
}

// What counts is where a note begins. The end of a clip may cut what rings on a little.
bool HasRoom(double start, double ends, double clipEnd) {
  return !LiesBehind(start, ends, clipEnd) && ends < clipEnd + kRingsOn;
}

}  // namespace

void PutNote(Item& clip, Note note) {
  const float released = note.start + note.length;
  Note* there = nullptr;
  std::vector<Note*> later;  // struck while this one is held
  for (Note& other : clip.notes) {
    if (other.pitch != note.pitch) continue;
    const float rest = other.start + other.length - note.start;
    if (std::fabs(other.start - note.start) < kSamePlace) {
      there = &other;
    } else if (other.start > note.start) {
      if (released > other.start + kOverlap) later.push_back(&other);
      continue;
    } else if (rest > kOverlap) {
      other.length = note.start - other.start;
    }
    note.length = std::max(note.length, rest);
  }
  std::sort(later.begin(), later.end(), [](const Note* a, const Note* b) { return a->start > b->start; });
  float end = released;
  for (Note* other : later) {
    other->length = std::max(other->length, end - other->start);
    end = other->start;
  }
  if (!later.empty()) note.length = end - note.start;
  if (there) {
    there->velocity = note.velocity;
    there->length = note.length;
    return;
  }
  if (note.identity == 0) note.identity = NewIdentity();
  clip.notes.push_back(note);
}

int RecordClip::IndexIn(const Track& track) const {
  int found = -1;
  for (int i = 0; i < std::ssize(track.items) && IsOpen(); ++i) {
    const Item& item = track.items[i];
    if (std::fabs(item.start - mStart) >= kSamePlace) continue;
    if (item.identity == mIdentity) return i;
    const bool isCopy = mLink != 0 && item.linkId == mLink;
    if (found < 0 || (isCopy && track.items[found].linkId != mLink)) found = i;
  }
  return found;
}

int ClipAt(Track& track, float place, const ClipRules& rules) {
  if (const int there = ClipOver(track, place); there >= 0) return there;
  const BeatRange& range = rules.range;
  const float line = rules.grid > 0 ? std::floor(place / rules.grid + kOverlap) * rules.grid : place;
  Item clip;
  clip.identity = NewIdentity();
  clip.start = std::min(line, place);
  if (place >= range.start) clip.start = std::max(clip.start, static_cast<float>(range.start));
  for (const Item& item : track.items) {
    if (item.start <= place) clip.start = std::max(clip.start, EndOf(item));
  }
  const float end = std::min(line + std::max(rules.shortest, rules.grid), RoomEnd(track, clip.start, range));
  clip.length = std::max(end - clip.start, kSamePlace);
  track.items.push_back(std::move(clip));
  return static_cast<int>(track.items.size()) - 1;
}

Item& RecordClip::ClipFor(Track& track, const RecordedNote& note, const BeatRange& range, float bar,
                          double first) {
  auto place = static_cast<float>(note.start);
  int index = ClipMeant(track, note.start, note.start + note.length);
  if (const int last = ClipOver(track, place); index < 0 && last >= 0) place = EndOf(track.items[last]);
  const int open = IndexIn(track);
  if (index < 0 && open >= 0 && IsLast(track, track.items[open].start, place)) index = open;
  if (index < 0) {
    const auto begin = static_cast<float>(first);
    const bool isBeside = note.start - first < kBeside && ClipOver(track, begin) >= 0;  // it means the line
    if (!isBeside && IsLast(track, begin, place)) place = begin;
    const float next = (std::floor(place / bar) + 1) * bar;
    const bool isUpbeat = next - place <= kUpbeat && next < range.end && ClipOver(track, next) < 0;
    index = ClipAt(track, place, isUpbeat ? ClipRules{range, 0, next - place} : ClipRules{range, bar});
  }
  if (index != open) mStrikes.clear();
  Item& clip = track.items[index];
  mStart = clip.start;
  mIdentity = clip.identity;
  mLink = clip.linkId;
  return clip;
}

void RecordClip::Add(Track& track, const RecordedNote& played, const BeatRange& range, float bar,
                     double first) {
  Item& clip = ClipFor(track, played, range, bar, first);
  const float start = std::max(static_cast<float>(played.start) - clip.start, 0.0f);
  const auto length = static_cast<float>(played.length);
  const size_t notes = clip.notes.size();
  PutNote(clip, {start, length, played.pitch, played.velocity, false, played.pitch});
  if (clip.notes.size() > notes) PutInOrder(clip.notes, played.strike);
  MakeRoom(track, played, range, bar);
}

void RecordClip::MakeRoom(Track& track, const RecordedNote& note, const BeatRange& range, float bar) const {
  const int index = IndexIn(track);
  if (index < 0) return;
  Item& clip = track.items[index];
  const double start = std::max<double>(note.start, clip.start), ends = start + note.length;
  if (HasRoom(start, ends, EndOf(clip))) return;
  double end = std::ceil(start / bar) * bar;
  while (!HasRoom(start, ends, end)) end += bar;
  end = std::min<double>(end, RoomEnd(track, clip.start, range));
  if (!HasRoom(start, ends, end)) end = ends;  // it is heard over the next clip
  clip.length = std::max(clip.length, static_cast<float>(end) - clip.start);
}

// Notes come when they are over. An arpeggio may play those that begin together in the order in which they
// were struck, so there the last one takes its place among them.
void RecordClip::PutInOrder(std::vector<Note>& notes, int strike) {
  const Note last = notes.back();
  mStrikes[last.identity] = strike;
  const auto follows = [&](const Note& note) {
    const auto known = mStrikes.find(note.identity);
    return std::fabs(note.start - last.start) < kSamePlace && known != mStrikes.end() &&
           known->second > strike;
  };
  std::rotate(std::find_if(notes.begin(), notes.end() - 1, follows), notes.end() - 1, notes.end());
}

}  // namespace velmora_seq
