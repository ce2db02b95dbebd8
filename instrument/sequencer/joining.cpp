/*
 * Merges notes of one key into a single longer note, and a row of clips into a single clip.
 * Selected notes pass through CleanIndices and ByPitch, and JoinNotes then rebuilds the clip's
 * note list from the groups. JoinItems moves notes into the time of the new clip and puts those
 * that a cut had split back together. For that it needs the clips in the order in which they
 * follow each other, since RingsOn looks at the next one and FirstHalf at what has already been
 * added.
 */
#include "instrument/sequencer/joining.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "instrument/sequencer/clip_cuts.h"

namespace velmora_seq {
namespace {

constexpr float kSameStart = 0.0001f;
constexpr float kShortestJoined = 0.01f;

// An index given twice must count once, or a single note would look like a group of two.
std::vector<int> CleanIndices(const Item& item, std::vector<int> indices) {
  std::erase_if(indices, [&](int i) { return i < 0 || i >= static_cast<int>(item.notes.size()); });
  std::sort(indices.begin(), indices.end());
  indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
  return indices;
}

std::map<int, std::vector<int>> ByPitch(const Item& item, const std::vector<int>& indices) {
  std::map<int, std::vector<int>> groups;
  for (const int i : indices) groups[item.notes[i].pitch].push_back(i);
  return groups;
}

// The group's first note gives velocity, tag and identity.
Note JoinGroup(const Item& item, const std::vector<int>& group) {
  float start = item.notes[group.front()].start, end = 0;
  for (const int i : group) {
    start = std::min(start, item.notes[i].start);
    end = std::max(end, item.notes[i].start + item.notes[i].length);
  }
  // The earliest note passes this test itself, so one is found. Of those that begin together, the
  // lowest index leads.
  const int lead = *std::find_if(group.begin(), group.end(),
                                 [&](int i) { return item.notes[i].start - start <= kSameStart; });
  Note joined = item.notes[lead];
  joined.playing = false;
  joined.start = std::max(start, 0.0f);
  // Notes from 1 to 2 and from 3 to 4 give start 1 and length 3. A group that begins at the clip's
  // end or later would get no length, hence the floor.
  joined.length = std::max(std::min(end, item.length) - joined.start, kShortestJoined);
  return joined;
}

// Over the end of its clip, as it was played: the next clip follows there and doesn't strike the key again.
bool RingsOn(const Note& note, const std::vector<Item>& items, size_t clip) {
  const Item& item = items[clip];
  const float over = note.start + note.length - item.length;
  if (!(over > 0 && over <= kBeside) || clip + 1 == items.size()) return false;
  const Item& next = items[clip + 1];
  return std::fabs(next.start - (item.start + item.length)) <= kSameStart &&
         std::none_of(next.notes.begin(), next.notes.end(), [&](const Note& other) {
           return other.pitch == note.pitch && other.start < over - kSameStart;
         });
}

// What a cut has left of this note before that beat.
Note* FirstHalf(Item& joined, const Note& note, float beat) {
  // Searches from the latest note back. The pointer holds only until the next note is added to the
  // joined clip.
  const auto half = std::find_if(joined.notes.rbegin(), joined.notes.rend(), [&](const Note& other) {
    return AreAlike(other, note) && std::fabs(other.start + other.length - beat) <= kSameStart;
  });
  return half == joined.notes.rend() ? nullptr : &*half;
}

}  // namespace

bool CanJoinNotes(const Item& item, const std::vector<int>& selected) {
  const auto groups = ByPitch(item, CleanIndices(item, selected));
  return std::any_of(groups.begin(), groups.end(), [](const auto& group) { return group.second.size() > 1; });
}

bool JoinNotes(Item& item, const std::vector<int>& selected, std::vector<int>* newSelection) {
  if (!CanJoinNotes(item, selected)) return false;
  struct Entry {
    Note note;
    bool selected, removed;
  };
  std::vector<Entry> entries;
  for (const Note& note : item.notes) entries.push_back({note, false, false});
  for (const auto& [pitch, group] : ByPitch(item, CleanIndices(item, selected))) {
    // Joined notes go behind the originals, so i still finds its own entry. Removal has to wait
    // until all groups are done for the same reason.
    for (const int i : group) {
      entries[i].selected = true;
      entries[i].removed = group.size() > 1;
    }
    if (group.size() > 1) entries.push_back({JoinGroup(item, group), true, false});
  }
  std::erase_if(entries, [](const Entry& entry) { return entry.removed; });
  // By start; what starts together, by key.
  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return a.note.start < b.note.start; });
  // A tolerance inside the comparison would give sort no consistent order, so chords are found in
  // a second pass. Each is measured from its first note, not from one note to the next.
  for (auto chord = entries.begin(); chord != entries.end();) {
    const auto next = std::find_if(
        chord, entries.end(), [&](const Entry& e) { return e.note.start - chord->note.start > kSameStart; });
    std::stable_sort(chord, next, [](const Entry& a, const Entry& b) { return a.note.pitch < b.note.pitch; });
    chord = next;
  }

  if (newSelection) newSelection->clear();
  item.notes.clear();
  for (const Entry& entry : entries) {
    if (entry.selected && newSelection) newSelection->push_back(static_cast<int>(item.notes.size()));
    item.notes.push_back(entry.note);
  }
  return true;
}

void ReleaseInTime(std::vector<Note>& notes) {
  std::stable_sort(notes.begin(), notes.end(), [](const Note& a, const Note& b) {
    return std::tuple(a.start, a.pitch, -a.length) < std::tuple(b.start, b.pitch, -b.length);
  });
  // These pointers stay good because the loop neither adds nor erases. A note to be dropped only
  // gets length 0.
  std::map<int, Note*> held;
  for (Note& note : notes) {
    Note*& last = held[note.pitch];
    if (last && note.start - last->start <= kSameStart) {
      if (note.length > last->length) std::swap(note, *last);
      note.length = 0;
      continue;
    }
    // A note from 0 to 2 whose key is struck again at 1 is cut to length 1.
    if (last) last->length = std::min(last->length, note.start - last->start);
    last = &note;
  }
  std::erase_if(notes, [](const Note& note) { return !(note.length > 0); });
}

Item JoinItems(const std::vector<Item>& items) {
  Item joined;
  if (items.empty()) return joined;
  joined.start = items.front().start;
  for (const Item& item : items) joined.start = std::min(joined.start, item.start);
  float end = joined.start;
  for (const Item& item : items) end = std::max(end, item.start + item.length);
  joined.length = end - joined.start;
  joined.unique = std::any_of(items.begin(), items.end(), [](const Item& item) { return item.unique; });
  for (size_t i = 0; i < items.size(); ++i) {
    const Item& item = items[i];
    const float start = item.start - joined.start;
    // Only a clip at the very beginning can hand on its hidden notes: those of later clips would
    // lie inside the new one.
    if (start == 0) joined.before = item.before;
    for (Note note : item.notes) {
      if (!IsPlayed(note, item)) continue;
      // Cut first, because this length may be added to the first half below.
      if (!RingsOn(note, items, i)) note.length = std::min(item.length - note.start, note.length);
      const Note* whole = WholeOf(item, note);
      const bool isEarly = whole && -whole->start <= kBeside;  // the clip before has nothing of it
      // With clips at 0 and 4, a note from 2 to 4 that goes on for 1 beat in the second clip
      // becomes 3 beats long, and no second note is added.
      if (Note* first = whole && !isEarly ? FirstHalf(joined, note, start) : nullptr) {
        first->length += note.length;
        continue;
      }
      note.start += start;
      // With the clip at 4 and the whole note beginning 0.1 before it, a note at 0 comes to 3.9
      // and grows by 0.1. One that would begin before the new clip stays where it is.
      if (isEarly && -whole->start <= start) {
        note.start += whole->start;
        note.length -= whole->start;
      }
      note.playing = false;
      joined.notes.push_back(note);
    }
  }
  std::stable_sort(joined.notes.begin(), joined.notes.end(),
                   [](const Note& a, const Note& b) { return a.start < b.start; });
  return joined;
}

}  // namespace velmora_seq
