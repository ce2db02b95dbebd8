/*
 * Moves what the wheels did below clips along with those clips. A lane's stretch is sliced off
 * into a line that counts its beats from the clip's beginning, the lane gets its rest value there,
 * and the line is pasted back where the clip lies later. TakeWheelLines therefore has to run while
 * the clips are still in their old places, and PutWheelLines once they are in their new ones;
 * FitWheelLine does both at once, from a list of each. Lanes that have no wheel's rest or follow a
 * knob are left alone. Both directions spare the stretches where clips outside the moved set lie.
 */
#include "instrument/sequencer/clip_lanes.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/lane_edits.h"
#include "instrument/sequencer/record_grid.h"

namespace velmora_seq {
namespace {

constexpr float kHair = 0.0005f;      // beats: a line changes so much before a clip, not as it begins
constexpr float kSameValue = 0.001f;  // wheels aren't finer
constexpr float kShortest = 0.01f;    // beats

bool Is(float value, float other) {
  return std::fabs(value - other) < kSameValue;
}
// Also true for a lane without points, whatever the value.
bool IsFlat(const AutomationEnvelope& lane, float value) {
  return std::all_of(lane.points.begin(), lane.points.end(),
                     [=](const AutomationPoint& point) { return Is(point.value, value); });
}

// In beats of the song, not of the clip.
struct Part {
  float start, end;
};

// Where a clip lies and none of the others does, and behind it up to the next one.
std::vector<Part> PartsAlone(const std::vector<Item>& clips, const Item& clip, const ClipSet& together,
                             float songLength) {
  // For a clip from 4 to 8, another one from 5 to 6 and a song of 16 beats this gives 3.9995 to
  // 4.9995 and 6 to 16. Callers that want nothing behind the clip cut the last part themselves.
  std::vector<Part> parts;
  float from = std::max(clip.start - kHair, 0.0f);
  for (const Item& other : clips) {  // in order of time
    if (together.contains(other.identity) || EndOf(other) <= from) continue;
    parts.push_back({from, other.start - kHair});
    from = EndOf(other);
    if (from >= EndOf(clip)) break;
  }
  parts.push_back({from, songLength});
  // Where others overlap or touch, a part comes out negative or tiny. The one that is added after
  // the loop may begin behind the clip, when another one covers its end.
  std::erase_if(parts, [&](const Part& part) {
    return part.end - part.start < kShortest || part.start >= EndOf(clip) - kHair;
  });
  return parts;
}

// Who bends into the first note begins before its clip: where the wheel left its rest, unless that was in one
// of the others.
float StartOfMove(const AutomationEnvelope& lane, float beat, float rest, const std::vector<Item>& clips,
                  const ClipSet& together) {
  if (Is(lane.Evaluate(beat, 0), rest)) return beat;
  const auto last = std::find_if(lane.points.rbegin(), lane.points.rend(), [&](const AutomationPoint& point) {
    return point.beat <= beat && Is(point.value, rest);
  });
  // A line that never rested before this beat has been moving since the song began.
  const float from = last == lane.points.rend() ? 0 : last->beat;
  const bool isOwn = std::none_of(clips.begin(), clips.end(), [&](const Item& clip) {
    return !together.contains(clip.identity) && clip.start < beat && EndOf(clip) > from + kHair;
  });
  return isOwn ? from : beat;
}

// What a hand has left at this beat stays until the line moves again.
float EndOfHold(const AutomationEnvelope& lane, float beat, float limit) {
  // Two ways to end: the line has already left the value just before a point, so the hold ended at
  // the point before that; or it jumps at the point itself, and the hold lasts until a hair before
  // it. Without either it lasts up to the limit.
  const float held = lane.Evaluate(beat, 0);
  float end = beat;
  for (const AutomationPoint& point : lane.points) {
    if (point.beat <= beat) continue;
    if (!Is(lane.Evaluate(point.beat - kHair, 0), held)) return std::min(end, limit);
    end = std::max(point.beat - kHair, beat);
    if (!Is(point.value, held)) return std::min(end, limit);
  }
  return limit;
}

// The line's beats count from the beginning of the part.
void PutPart(AutomationEnvelope& lane, const AutomationEnvelope& line, const Part& part, float songLength) {
  PasteAutomation(lane, line, part.start, part.end - part.start, songLength);
}

// The reference is good only until another lane is added to this row, so callers fetch it anew for
// each line.
AutomationEnvelope& LaneFor(Project& song, int row, const AutomationEnvelope& pasted, float rest) {
  std::vector<AutomationEnvelope>& lanes = LanesOf(song, row);
  const auto lane = std::find_if(lanes.begin(), lanes.end(),
                                 [&](const auto& existing) { return existing.target == pasted.target; });
  if (lane != lanes.end()) return *lane;
  lanes.push_back(FlatLane(pasted.target, pasted.name, rest, song.length));
  lanes.back().bypass = pasted.bypass;
  return lanes.back();
}

// A wheel that the last clip held over the song's turn comes down at the beginning. That goes with it, unless
// a clip lies there.
void DropTurn(AutomationEnvelope& lane, const std::vector<Item>& clips, const ClipSet& taken,
              const Project& song) {
  const std::optional<float> rest = RestOfWheel(lane.target);
  if (!rest || lane.FollowsKnob()) return;
  const BeatRange range = RecordRange(song);
  const auto start = static_cast<float>(range.start), end = static_cast<float>(range.end);
  // A hair inside the range, since the line may jump right at its edge.
  const float held = lane.Evaluate(start + kHair, 0);
  const auto last =
      std::find_if(clips.rbegin(), clips.rend(), [&](const Item& clip) { return clip.start < end - kHair; });
  // Only a value that is the same at both ends of the range, and isn't the rest, counts as held
  // over the turn. The last clip must be among the taken ones, or the hold belongs to one that
  // stays.
  if (last == clips.rend() || !taken.contains(last->identity) || Is(held, *rest) ||
      !Is(lane.Evaluate(end - kHair, 0), held))
    return;
  const auto back = std::find_if(lane.points.begin(), lane.points.end(), [&](const AutomationPoint& point) {
    return point.beat > start && Is(point.value, *rest);
  });
  const float down = back == lane.points.end() ? end : back->beat;
  // Here the taken clips count as well: whatever lies between the beginning and the point of
  // return keeps the line.
  const bool isFree = std::none_of(clips.begin(), clips.end(), [&](const Item& clip) {
    return clip.start < down - kHair && EndOf(clip) > start + kHair;
  });
  const float from = std::max(start - kHair, 0.0f);
  if (isFree) PutPart(lane, FlatLane(lane.target, lane.name, *rest, down - from), {from, down}, song.length);
}

std::vector<WheelLine> TakeWheelLine(AutomationEnvelope& lane, const std::vector<Item>& items,
                                     const ClipSet& clips, float songLength) {
  const std::optional<float> rest = RestOfWheel(lane.target);
  if (!rest || lane.FollowsKnob() || IsFlat(lane, *rest)) return {};
  std::vector<WheelLine> taken;
  // Slices come from the line as it was. The lane itself goes flat clip by clip, and a later clip
  // that overlaps an earlier one would otherwise find only the rest there.
  const AutomationEnvelope before = lane;
  for (const Item& clip : items) {
    if (!clips.contains(clip.identity)) continue;
    taken.push_back({clip.identity, SliceAutomation(before, clip.start, clip.length)});
    for (Part part : PartsAlone(items, clip, clips, songLength)) {
      // Only the part at the clip's front reaches back to where the move began, and only the one
      // that goes on behind the clip is cut to the end of the hold. Parts between other clips stay
      // as they are.
      if (part.start < clip.start) part.start = StartOfMove(before, part.start, *rest, items, clips);
      if (part.end > EndOf(clip)) part.end = EndOfHold(before, EndOf(clip), part.end);
      const float length = part.end - part.start;
      // Looks at the lane, not at the copy, so what an earlier clip has already laid to rest isn't
      // pasted again.
      if (!IsFlat(SliceAutomation(lane, part.start, length), *rest))
        PutPart(lane, FlatLane(lane.target, lane.name, *rest, length), part, songLength);
    }
  }
  return taken;
}

void PutWheelLine(AutomationEnvelope& lane, const std::vector<Item>& items, const Item& clip,
                  const AutomationEnvelope& line, const ClipSet& clips, float songLength) {
  // With a clip at 4 to 8 and another at 5 to 6, the line's first beat and its last two are
  // pasted, and the lane keeps its own course from 5 to 6. The first slice asks for a hair before
  // the line's zero.
  for (Part part : PartsAlone(items, clip, clips, songLength)) {
    part.end = std::min(part.end, EndOf(clip));
    PutPart(lane, SliceAutomation(line, part.start - clip.start, part.end - part.start), part, songLength);
  }
}

}  // namespace

std::vector<AutomationEnvelope> LanesBelow(const Project& song, int row, const Item& clip) {
  std::vector<AutomationEnvelope> lanes;
  for (const AutomationEnvelope& lane : LanesOf(song, row))
    if (!lane.points.empty() && !lane.FollowsKnob())
      lanes.push_back(SliceAutomation(lane, clip.start, clip.length));
  return lanes;
}

// Unlike PutWheelLine this writes over the clip's whole length, even where other clips lie.
void PasteLane(Project& song, int row, const AutomationEnvelope& pasted, const Item& clip, float rest) {
  PasteAutomation(LaneFor(song, row, pasted, rest), pasted, clip.start, clip.length, song.length);
}

std::vector<WheelLine> TakeWheelLines(Project& song, const ClipSet& clips) {
  std::vector<WheelLine> all;
  for (int row = 0; row < kOscTracks; ++row) {
    std::erase_if(LanesOf(song, row), [&](AutomationEnvelope& lane) {
      // Has to come first: it compares the ends of the range, and taking the line lays the held
      // end to rest.
      DropTurn(lane, ClipsOf(song, row), clips, song);
      std::vector<WheelLine> taken = TakeWheelLine(lane, ClipsOf(song, row), clips, song.length);
      // A lane goes only if something was taken from it just now; one that was flat before stays
      // in its row.
      const bool isNeedless = !taken.empty() && IsFlat(lane, *RestOfWheel(lane.target));
      std::move(taken.begin(), taken.end(), std::back_inserter(all));
      return isNeedless;
    });
  }
  return all;
}

void PutWheelLines(Project& song, const std::vector<WheelLine>& lines) {
  // All of them are gathered first, so that the moved clips don't count as strangers that keep
  // each other's lines out.
  ClipSet clips;
  for (const WheelLine& line : lines) clips.insert(line.clip);
  for (const auto& [identity, line] : lines) {
    const ClipPlace place = FindClip(song, identity);
    // A line whose clip is gone, or lies on a row that isn't a block's, is dropped.
    if (!place.IsValid() || KindOfRow(place.row) != RowKind::kBlock) continue;
    const std::vector<Item>& items = ClipsOf(song, place.row);
    AutomationEnvelope& lane = LaneFor(song, place.row, line, *RestOfWheel(line.target));
    PutWheelLine(lane, items, items[place.index], line, clips, song.length);
  }
}

void FitWheelLine(AutomationEnvelope& lane, const std::vector<Item>& items, const std::vector<Item>& changed,
                  float songLength) {
  ClipSet clips;
  for (const Item& clip : changed) clips.insert(clip.identity);
  // Cut out by the old places in items, before anything is pasted by the new ones.
  std::vector<WheelLine> taken = TakeWheelLine(lane, items, clips, songLength);
  for (auto& [identity, line] : taken) {
    const auto isIts = [identity](const Item& clip) { return clip.identity == identity; };
    const Item& before = *std::find_if(items.begin(), items.end(), isIts);
    const Item& after = *std::find_if(changed.begin(), changed.end(), isIts);
    // The line stretches with its clip: if 4 beats become 6, a point at 2 goes to 3.
    if (after.length != before.length)
      for (AutomationPoint& point : line.points) point.beat *= after.length / before.length;
    // The list still has the old places, but the changed clips are in the set, so these are passed
    // over.
    PutWheelLine(lane, items, after, line, clips, songLength);
  }
}

}  // namespace velmora_seq
