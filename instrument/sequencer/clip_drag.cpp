/*
 * Moves, pulls and re-rows a set of clips together with their linked copies and the automation
 * below them. The constructor notes where they lie, how far they can go and which stretches of the
 * lanes they cover. Move and Pull ask Holds whether the song still has the clips in those places,
 * limit the beats, put the old state back and apply the whole way anew, so that rounding and
 * clamping don't add up during a drag. Wheel lanes are fitted before the clips change. ChangeRows
 * ends the drag, since the noted rows and indices don't hold after it.
 */
#include "instrument/sequencer/clip_drag.h"

#include <algorithm>
#include <utility>

#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_lanes.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"

namespace velmora_seq {
namespace {

constexpr float kShortestNote = 0.001f;
constexpr float kSlowest = 0.01f, kFastest = 100;  // of a sample, as with a new tempo

// Both lists get the same factor, so they keep their places relative to each other. Factors would
// multiply from call to call, which is why Pull puts the notes back first. At 0.5 a note at 2 with
// length 1 comes to 1 with length 0.5.
void StretchNotes(Item& clip, float factor) {
  for (std::vector<Note>* notes : {&clip.notes, &clip.before}) {
    for (Note& note : *notes) {
      note.start *= factor;
      note.length = std::max(note.length * factor, kShortestNote);
    }
  }
}

// How far the edge of a clip goes for each beat of the one in the hand.
float WayOf(const Item& clip, float stretched) {
  // With 4 beats in the hand and 8 in this clip the way is 2: one beat of pull makes them 5 and
  // 10, both longer by 1.25. Zero means that nothing is stretched, and every edge goes equally
  // far.
  return stretched > 0 ? clip.length / stretched : 1;
}

}  // namespace

ClipDrag::ClipDrag(const Project& song, const ClipSet& clips) {
  const ClipSet taken = WithCopies(song, clips);
  // Starts as wide as the song and is narrowed to what the most hindered clip allows. In a song of
  // 16 beats, clips at 4 to 8 and 10 to 12 leave -4 to 4.
  mMoves = {-song.length, song.length};
  for (int row = 0; row < CountRows(song); ++row) {
    const std::vector<Item>& items = ClipsOf(song, row);
    for (size_t i = 0; i < items.size(); ++i) {
      const Item& item = items[i];
      if (!taken.contains(item.identity)) continue;
      // Going by row and then by index gives mClips the order on which TakeAutomation and
      // ChangeRows rely. Notes are left out here, so taking long clips into the hand stays cheap.
      Clip& clip = mClips.emplace_back(Clip{{row, static_cast<int>(i)}, {}});
      clip.before.identity = item.identity;
      clip.before.start = item.start;
      clip.before.length = item.length;
      clip.before.sourceOffset = item.sourceOffset;
      clip.before.rate = item.rate;
      mMoves.low = std::max(mMoves.low, -item.start);
      // Copies that wait behind the song's end hold nobody up.
      mMoves.high = std::min(mMoves.high, item.start < song.length ? std::max(song.length - EndOf(item), 0.0f)
                                                                   : kMaxSongLength - EndOf(item));
    }
  }
  mMoves.high = std::max(mMoves.high, mMoves.low);
  TakeAutomation(song);
}

ClipSet ClipDrag::Clips(RowKind kind) const {
  ClipSet clips;
  for (const Clip& clip : mClips)
    if (KindOfRow(clip.place.row) == kind) clips.insert(clip.before.identity);
  return clips;
}

ClipSet ClipDrag::JoinCopies(const Project& song, int row) {
  const auto itemOf = [&](const Clip& clip) -> const Item& {
    return ClipsOf(song, clip.place.row)[clip.place.index];
  };
  ClipSet going;
  for (Clip& clip : mClips) {
    // Comparing addresses within mClips means comparing rows and indices: among copies at one beat
    // the first stays, unless one lies on the given row.
    const auto isFirst = [&](const Clip& other) {
      return itemOf(other).linkId == itemOf(clip).linkId && other.before.start == clip.before.start &&
             (other.place.row == row || &other < &clip);
    };
    clip.isCopy = itemOf(clip).linkId != 0 && clip.place.row != row &&
                  std::any_of(mClips.begin(), mClips.end(), isFirst);
    if (!clip.isCopy) going.insert(clip.before.identity);
  }
  return going;
}

bool ClipDrag::Holds(const Project& song) const {
  const auto isThere = [&](const Clip& clip) {
    if (!HasRow(song, clip.place.row)) return false;
    const std::vector<Item>& clips = ClipsOf(song, clip.place.row);
    return clip.place.index < std::ssize(clips) && clips[clip.place.index].identity == clip.before.identity;
  };
  // An empty hand holds nothing, so Move, Pull and ChangeRows do nothing then. The clips are
  // checked first, because LanesOf needs their rows to exist.
  return !IsEmpty() && std::all_of(mClips.begin(), mClips.end(), isThere) &&
         std::all_of(mLanes.begin(), mLanes.end(),
                     [&](const Lane& lane) { return lane.index < std::ssize(LanesOf(song, lane.row)); });
}

void ClipDrag::TakeAutomation(const Project& song) {
  for (auto first = mClips.begin(); first != mClips.end();) {
    const int row = first->place.row;
    const auto last =
        std::find_if(first, mClips.end(), [&](const Clip& clip) { return clip.place.row != row; });
    Stretches covered;  // in order, without overlaps
    for (auto clip = first; clip != last; ++clip)
      covered.emplace_back(clip->before.start, EndOf(clip->before));
    std::sort(covered.begin(), covered.end());
    // Joins in place: count is the number of finished stretches and doesn't pass the one being
    // read. Ranges that merely touch become one, so 0 to 4, 4 to 8 and 10 to 12 leave 0 to 8 and
    // 10 to 12.
    size_t count = 0;
    for (const auto& range : covered) {
      if (count > 0 && range.first <= covered[count - 1].second)
        covered[count - 1].second = std::max(covered[count - 1].second, range.second);
      else
        covered[count++] = range;
    }
    covered.resize(count);

    for (int i = 0; i < std::ssize(LanesOf(song, row)); ++i)
      mLanes.push_back({row, i, LanesOf(song, row)[i], covered});
    first = last;
  }
}

float ClipDrag::Move(Project& song, float beats) {
  if (!Holds(song)) return 0;
  beats = mMoves.Limit(beats);
  // Comes before the check for zero: a hand that returns to where it began has to undo the last
  // move as well.
  PutBack(song);
  if (beats == 0) return 0;
  for (const Lane& its : mLanes) {
    AutomationEnvelope& lane = LanesOf(song, its.row)[its.index];
    if (!RestOfWheel(lane.target)) lane.points = MoveStretches(lane, its.below, beats, song.length);
  }
  FitWheels(song, [beats](Item& clip, const Item&) { clip.start += beats; });
  for (const Clip& clip : mClips)
    ClipsOf(song, clip.place.row)[clip.place.index].start = clip.before.start + beats;
  return beats;
}

// Before the clips themselves are changed.
template <class F>
void ClipDrag::FitWheels(Project& song, F&& change) const {
  for (const Lane& its : mLanes) {
    AutomationEnvelope& lane = LanesOf(song, its.row)[its.index];
    if (!RestOfWheel(lane.target)) continue;
    std::vector<Item> changed;
    for (const Clip& clip : mClips) {
      if (clip.place.row != its.row) continue;
      // A bare item: change can rely on its identity, start and length alone, and reads the rest
      // from clip.before.
      Item& item = changed.emplace_back();
      item.identity = clip.before.identity;
      item.start = clip.before.start;
      item.length = clip.before.length;
      change(item, clip.before);
    }
    FitWheelLine(lane, ClipsOf(song, its.row), changed, song.length);
  }
}

void ClipDrag::TakeNotes(const Project& song) {
  // Copies whole clips the first time only. Later the song has them already pulled, and copying
  // those would lose the state that PutBack needs.
  if (std::exchange(mHasNotes, true)) return;
  for (Clip& clip : mClips) clip.before = ClipsOf(song, clip.place.row)[clip.place.index];
}

// How far the edge in the hand can go until one of the clips can't follow.
ClipDrag::Range ClipDrag::PullRange(const Project& song, Edge edge, float shortest, float stretched) const {
  // Wide open at first, then narrowed by each clip that counts. For a clip at 4 to 8 in a song of
  // 16, with shortest 1 and no stretching, the end can go -3 to 8 and the start -4 to 3.
  Range range{-kMaxSongLength, kMaxSongLength};
  // The edge moves by `beats`; longer is the direction in which the clip grows.
  const float grows = edge == Edge::kEnd ? 1.0f : -1.0f;
  const auto growAtMost = [&](float beats) {
    if (grows > 0) {
      range.high = std::min(range.high, beats);
    } else {
      range.low = std::max(range.low, -beats);
    }
  };
  const auto shrinkAtMost = [&](float beats) {
    if (grows > 0) {
      range.low = std::max(range.low, -beats);
    } else {
      range.high = std::min(range.high, beats);
    }
  };
  for (const Clip& clip : mClips) {
    const Item& before = clip.before;
    if (before.start >= song.length) continue;  // it waits behind the end, and holds nobody up
    const float way = WayOf(before, stretched);
    const bool isBeyond = EndOf(before) > song.length;
    // A clip that sticks out over the song's end would give a negative limit here and block the
    // others. Pull keeps its end from going further out.
    if (edge == Edge::kStart || !isBeyond)
      growAtMost((edge == Edge::kEnd ? song.length - EndOf(before) : before.start) / way);
    shrinkAtMost(std::max(before.length - shortest, 0.0f) / way);
    if (before.samplePath.empty()) continue;
    if (stretched > 0) {
      growAtMost(std::max(before.length * (before.rate / kSlowest - 1), 0.0f) / way);
      shrinkAtMost(std::max(before.length * (1 - before.rate / kFastest), 0.0f) / way);
    } else if (before.reverse == (edge == Edge::kEnd)) {
      // A beat uses up as much of the sample as the rate says: an offset of 2 at rate 0.5 leaves 4
      // beats.
      growAtMost(before.sourceOffset / std::max(before.rate, 0.001f));  // here the sample begins
    }
  }
  range.low = std::min(range.low, 0.0f);
  range.high = std::max(range.high, 0.0f);
  return range;
}

float ClipDrag::Pull(Project& song, Edge edge, float beats, float shortest, float stretched) {
  if (!Holds(song)) return 0;
  TakeNotes(song);
  beats = PullRange(song, edge, shortest, stretched).Limit(beats);
  PutBack(song);
  if (beats == 0) return 0;
  // Clamps every clip once more, because those that wait behind the song's end had no say in the
  // range. It writes start and length alone, so FitWheels can use it on its bare items.
  const auto pull = [&](Item& item, const Item& before) {
    const float way = beats * WayOf(before, stretched), least = std::min(before.length, shortest);
    const float most = std::max(song.length, EndOf(before)) - before.start;
    if (edge == Edge::kStart)
      item.start = std::max(std::min(before.start + way, EndOf(before) - least), 0.0f);
    item.length = edge == Edge::kStart ? EndOf(before) - item.start
                                       : std::max(std::min(before.length + way, most), least);
  };
  if (stretched > 0) FitWheels(song, pull);
  for (const Clip& clip : mClips) {
    const Item& before = clip.before;
    Item& item = ClipsOf(song, clip.place.row)[clip.place.index];
    pull(item, before);
    const bool isAudio = !item.samplePath.empty();
    if (stretched > 0) {
      // Taken from the clamped length, so that clip, sample and notes agree. Twice as long means
      // half the rate.
      const float factor = item.length / before.length;
      if (isAudio) item.rate = std::clamp(before.rate / factor, kSlowest, kFastest);
      StretchNotes(item, factor);
    } else {
      // The sample begins at the clip's start, or at its end if it is reversed; pulling the other
      // edge leaves the offset alone. At rate 2 a start that goes 1.5 beats later skips 3 of the
      // sample.
      if (isAudio && before.reverse == (edge == Edge::kEnd))
        item.sourceOffset =
            std::max(before.sourceOffset + before.rate * (edge == Edge::kEnd ? -beats : beats), 0.0f);
      if (edge == Edge::kStart) MoveStart(item, beats);
    }
  }
  return beats;
}

bool ClipDrag::CanChangeRows(const Project& song, int rows, RowKind kind) const {
  return Holds(song) && std::all_of(mClips.begin(), mClips.end(), [&](const Clip& clip) {
           const int target = clip.place.row + rows;
           return clip.isCopy || KindOfRow(clip.place.row) != kind ||
                  (HasRow(song, target) && KindOfRow(target) == kind);
         });
}

bool ClipDrag::ChangeRows(Project& song, int rows, RowKind kind) {
  if (rows == 0 || !CanChangeRows(song, rows, kind)) return false;
  // Forgotten before PutBack, the clips and lanes of other kinds stay where Move has put them.
  std::erase_if(mClips, [kind](const Clip& clip) { return KindOfRow(clip.place.row) != kind; });
  std::erase_if(mLanes, [kind](const Lane& lane) { return KindOfRow(lane.row) != kind; });
  if (mClips.empty()) return false;
  const Clip& held = mClips.front();
  const float beats = ClipsOf(song, held.place.row)[held.place.index].start - held.before.start;
  PutBack(song);
  // Taken while clips and lanes are back in their first state and still belong together. They are
  // laid down again once the clips have arrived on their new rows.
  const std::vector<WheelLine> wheels = TakeWheelLines(song, Clips(kind));
  std::vector<std::pair<int, Item>> moved;
  // Moving an item out leaves its slot in the row, so the noted indices hold until the next loop.
  // Marked copies are passed over and vanish with their slots.
  for (const Clip& clip : mClips) {
    if (clip.isCopy) continue;
    moved.emplace_back(clip.place.row + rows, std::move(ClipsOf(song, clip.place.row)[clip.place.index]));
    moved.back().second.start += beats;
  }
  for (auto first = mClips.begin(); first != mClips.end();) {
    const int row = first->place.row;
    const auto last =
        std::find_if(first, mClips.end(), [&](const Clip& clip) { return clip.place.row != row; });
    std::vector<Item> staying;
    std::vector<Item>& clips = ClipsOf(song, row);
    // Walks the row and mClips in step, both by rising index. CanChangeRows has made sure that the
    // indices exist, so first does reach last.
    for (size_t i = 0; i < clips.size(); ++i) {
      if (first != last && first->place.index == static_cast<int>(i))
        ++first;
      else
        staying.push_back(std::move(clips[i]));
    }
    clips = std::move(staying);
  }
  for (auto& [row, clip] : moved) ClipsOf(song, row).push_back(std::move(clip));
  SortClips(song);
  PutWheelLines(song, wheels);
  const bool hasJoined =
      std::any_of(mClips.begin(), mClips.end(), [](const Clip& clip) { return clip.isCopy; });
  for (const Clip& clip : mClips) {  // alone, it may get new copies where it lies now
    const ClipPlace place = FindClip(song, clip.before.identity);
    // A dropped copy isn't found any more. WithCopies counts the clip itself, so a size of 1 means
    // that nobody shares its link.
    if (hasJoined && place.IsValid() && WithCopies(song, {clip.before.identity}).size() == 1)
      ClipsOf(song, place.row)[place.index].linkId = 0;
  }
  mClips.clear();
  mLanes.clear();
  return true;
}

void ClipDrag::PutAutomationBack(Project& song) {
  for (const Lane& lane : mLanes) LanesOf(song, lane.row)[lane.index].points = lane.before.points;
}

void ClipDrag::PutBack(Project& song) {
  if (!Holds(song)) return;
  for (const Clip& clip : mClips) {
    Item& item = ClipsOf(song, clip.place.row)[clip.place.index];
    // Before TakeNotes has run, clip.before has no notes, and assigning it would wipe those in the
    // song. The start is all that Move changes in a clip, so it is enough.
    if (mHasNotes)
      item = clip.before;
    else
      item.start = clip.before.start;
  }
  PutAutomationBack(song);
}

}  // namespace velmora_seq
