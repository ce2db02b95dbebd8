#include "instrument/sequencer/clipboard.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/lane_edits.h"
#include "instrument/sequencer/links.h"

namespace velmora_seq {
namespace {

std::vector<AutomationEnvelope> LanesBelow(const Project& song, int row, const Item& clip) {
  std::vector<AutomationEnvelope> lanes;
  for (const AutomationEnvelope& lane : LanesOf(song, row))
    if (!lane.points.empty()) lanes.push_back(SliceAutomation(lane, clip.start, clip.length));
  return lanes;
}

void PasteLane(Project& song, int row, const AutomationEnvelope& pasted, const Item& clip, float rest) {
  std::vector<AutomationEnvelope>& lanes = LanesOf(song, row);
  auto lane = std::find_if(lanes.begin(), lanes.end(),
                           [&](const auto& existing) { return existing.target == pasted.target; });
  if (lane == lanes.end()) {
    lanes.push_back(FlatLane(pasted.target, pasted.name, rest, song.length));
    lanes.back().bypass = pasted.bypass;
    lane = lanes.end() - 1;
  }
  PasteAutomation(*lane, pasted, clip.start, clip.length, song.length);
}

// Where the lane rests on the other row, nothing if it can't go there. Volume and pan belong to all audio
// tracks, a knob to its block.
std::optional<float> CarryTo(const Project& song, int from, int to, AutomationEnvelope& lane,
                             const CarryLane& carry) {
  if (KindOfRow(to) == RowKind::kBlock) return carry(lane, from, to);
  if (lane.target == kTargetVolume && KindOfRow(to) == RowKind::kAudio)
    return song.audioTracks[to - kFirstAudioRow].gain / 2;
  return 0.5f;
}

}  // namespace

float ClipBoard::Stride(float bar) const {
  return length > bar ? std::max(std::round(length / bar), 1.0f) * bar : length;
}

ClipBoard CopyClips(const Project& song, const ClipSet& clips) {
  ClipBoard board;
  board.tempo = song.tempo;
  board.meterNum = song.meterNum;
  board.meterDen = song.meterDen;
  const ClipSet all = WithCopies(song, clips);
  float end = 0;
  ForEachClip(song, [&](int row, const Item& clip) {
    if (!all.contains(clip.identity)) return;
    if (board.topRow < 0 && clips.contains(clip.identity)) board.topRow = row;
    board.start = board.IsEmpty() ? clip.start : std::min(board.start, clip.start);
    end = std::max(end, EndOf(clip));
    board.entries.push_back({row, clip, LanesBelow(song, row, clip)});
  });
  board.length = end - board.start;
  return board;
}

std::vector<uint32_t> PasteClips(Project& song, const ClipBoard& board, float beat, int rows,
                                 const CarryLane& carry) {
  std::vector<uint32_t> pasted;
  std::unordered_map<int, int> links;
  FreeLinkIds free(song);
  bool hasTop = false;
  for (const ClipBoard::Entry& entry : board.entries) {
    const int row = entry.row + rows;
    if (!HasRow(song, row) || KindOfRow(row) != KindOfRow(entry.row)) continue;
    Item clip = entry.clip;
    clip.start += beat - board.start;
    clip.length = std::min(clip.length, song.length - clip.start);
    if (!(clip.length > 0)) continue;
    clip.identity = NewIdentity();
    for (Note& note : clip.notes) note.identity = NewIdentity();
    if (clip.linkId != 0) {
      int& link = links[clip.linkId];
      if (link == 0) link = free.Next();
      clip.linkId = link;
    }
    for (AutomationEnvelope lane : entry.lanes)
      if (const auto rest = CarryTo(song, entry.row, row, lane, carry))
        PasteLane(song, row, lane, clip, *rest);
    const bool isTop = !hasTop && entry.row == board.topRow;
    hasTop |= isTop;
    pasted.insert(isTop ? pasted.begin() : pasted.end(), clip.identity);
    ClipsOf(song, row).push_back(std::move(clip));
  }
  SortClips(song);
  DropSingleLinks(song);
  return pasted;
}

}  // namespace velmora_seq
