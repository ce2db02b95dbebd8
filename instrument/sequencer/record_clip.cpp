#include "instrument/sequencer/record_clip.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/clips.h"

namespace velmora_seq {
namespace {

constexpr float kSamePlace = 0.01f;  // beats
constexpr float kOverlap = 0.0001f;  // less is rounding
constexpr float kShortestStep = 0.25f;

float End(const Item& item) {
  return item.start + item.length;
}

// Where the next clip begins, or the range ends.
float RoomEnd(const Track& track, float start, const ClipRules& rules) {
  auto end = static_cast<float>(start < rules.range.end ? rules.range.end : start + 64);
  for (const Item& item : track.items) {
    if (item.start > start) end = std::min(end, item.start);
  }
  return end;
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

Item* RecordClip::Find(Track& track) const {
  const int index = IndexIn(track);
  return index < 0 ? nullptr : &track.items[index];
}

int ClipAt(Track& track, float place, const ClipRules& rules) {
  std::vector<Item>& items = track.items;
  for (int i = static_cast<int>(items.size()) - 1; i >= 0; --i)  // the last one is drawn above the others
    if (items[i].start <= place && place < End(items[i]) - kOverlap) return i;

  Item clip;
  clip.identity = NewIdentity();
  clip.start = place;
  if (rules.grid > 0) clip.start = std::min(std::floor(place / rules.grid + kOverlap) * rules.grid, place);
  for (const Item& item : items) {
    if (item.start <= place) clip.start = std::max(clip.start, End(item));
  }
  const float step = rules.grid > 0 ? rules.grid : kShortestStep;
  const float room = RoomEnd(track, clip.start, rules) - clip.start;
  clip.length = std::max(std::min(std::max(rules.bar, step), room), kSamePlace);
  items.push_back(std::move(clip));
  return static_cast<int>(items.size()) - 1;
}

Item& RecordClip::ClipFor(Track& track, float place, const ClipRules& rules) {
  if (Item* open = Find(track); open && open->start <= place) {
    const bool isLast = std::none_of(track.items.begin(), track.items.end(), [&](const Item& item) {
      return item.start > open->start && item.start <= place;
    });
    if (isLast) return *open;
  }
  Item& clip = track.items[ClipAt(track, place, rules)];
  mStart = clip.start;
  mIdentity = clip.identity;
  mLink = clip.linkId;
  mStrikes.clear();
  return clip;
}

void RecordClip::Add(Track& track, const RecordedNote& played, const ClipRules& rules) {
  Item& clip = ClipFor(track, static_cast<float>(played.start), rules);
  const float start = std::max(static_cast<float>(played.start) - clip.start, 0.0f);
  const auto length = static_cast<float>(played.length);
  const size_t notes = clip.notes.size();
  PutNote(clip, {start, length, played.pitch, played.velocity, false, played.pitch});
  if (clip.notes.size() > notes) PutInOrder(clip.notes, played.strike);
  clip.length = std::max(clip.length, start + length);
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

void RecordClip::GrowTo(Track& track, double beat, const ClipRules& rules) const {
  Item* clip = Find(track);
  if (!clip || beat <= clip->start) return;
  const float end = std::min(static_cast<float>(beat), RoomEnd(track, clip->start, rules));
  clip->length = std::max(clip->length, end - clip->start);
}

void RecordClip::Close(Track& track, const ClipRules& rules) {
  if (const Item* clip = Find(track); clip && rules.grid > 0)
    GrowTo(track, clip->start + std::ceil((clip->length - kOverlap) / rules.grid) * rules.grid, rules);
  mStart = -1;
}

}  // namespace velmora_seq
