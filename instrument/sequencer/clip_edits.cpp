#include "instrument/sequencer/clip_edits.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <unordered_map>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/joining.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"
#include "instrument/sequencer/note_edits.h"

namespace velmora_seq {
namespace {

constexpr float kAtTheEdge = 0.001f;

bool IsAudio(const Item& clip) {
  return !clip.samplePath.empty();
}

// The clip ends after so many beats; what comes then is the result.
Item CutOff(Item& clip, float length) {
  Item rest = clip;
  rest.identity = NewIdentity();
  rest.start = clip.start + length;
  rest.length = clip.length - length;
  if (IsAudio(clip)) {
    // A reversed clip plays the end of its piece first.
    if (clip.reverse)
      clip.sourceOffset += rest.length * clip.rate;
    else
      rest.sourceOffset += length * clip.rate;
  }
  clip.length = length;
  CutNotes(clip, rest, length);
  return rest;
}

int CountChosen(const Track& track, const ClipSet& clips) {
  return static_cast<int>(std::count_if(track.items.begin(), track.items.end(),
                                        [&](const Item& clip) { return clips.contains(clip.identity); }));
}

void RemoveClips(Project& song, const ClipSet& clips) {
  for (int row = 0; row < CountRows(song); ++row)
    std::erase_if(ClipsOf(song, row), [&](const Item& clip) { return clips.contains(clip.identity); });
}

}  // namespace

uint32_t PlaceClip(Project& song, int row, float start, float length) {
  if (!HasRow(song, row) || KindOfRow(row) != RowKind::kBlock) return 0;
  Item clip;
  clip.start = start;
  clip.length = std::min(length, song.length - start);
  if (!(clip.start >= 0 && clip.length > 0)) return 0;
  clip.identity = NewIdentity();
  std::vector<Item>& clips = ClipsOf(song, row);
  const auto behind = std::upper_bound(clips.begin(), clips.end(), start,
                                       [](float beat, const Item& other) { return beat < other.start; });
  return clips.insert(behind, std::move(clip))->identity;
}

bool SplitClips(Project& song, const ClipSet& clips, float beat) {
  // Copies are cut at the same place of their music, wherever they lie.
  std::unordered_map<int, float> cuts;
  ForEachClip(song, [&](int, const Item& clip) {
    if (clip.linkId != 0 && clips.contains(clip.identity)) cuts[clip.linkId] = beat - clip.start;
  });
  FreeLinkIds free(song);
  std::unordered_map<int, int> links;
  bool hasSplit = false;
  for (int row = 0; row < CountRows(song); ++row) {
    std::vector<Item> later;
    for (Item& clip : ClipsOf(song, row)) {
      const auto cut = cuts.find(clip.linkId);
      if (cut == cuts.end() && !clips.contains(clip.identity)) continue;
      const float length = cut == cuts.end() ? beat - clip.start : cut->second;
      if (length <= kAtTheEdge || length >= clip.length - kAtTheEdge) continue;
      later.push_back(CutOff(clip, length));
      if (clip.linkId == 0) continue;
      int& link = links[clip.linkId];
      if (link == 0) link = free.Next();
      later.back().linkId = link;
    }
    hasSplit |= !later.empty();
    std::vector<Item>& all = ClipsOf(song, row);
    std::move(later.begin(), later.end(), std::back_inserter(all));
  }
  if (!hasSplit) return false;
  SortClips(song);
  DropSingleLinks(song);
  return true;
}

void MirrorClips(Project& song, const ClipSet& clips) {
  const ClipSet all = WithCopies(song, clips);
  float start = song.length, end = 0;
  ForEachClip(song, [&](int, const Item& clip) {
    if (!all.contains(clip.identity)) return;
    start = std::min(start, clip.start);
    end = std::max(end, EndOf(clip));
  });
  ForEachClip(song, [&](int, Item& clip) {
    if (!all.contains(clip.identity)) return;
    if (clips.size() > 1) clip.start = std::max(start + (end - EndOf(clip)), 0.0f);
    MirrorNotes(clip, {});
  });
  SortClips(song);
}

bool CanJoinClips(const Project& song, const ClipSet& clips) {
  return std::any_of(song.tracks.begin(), song.tracks.begin() + kOscTracks,
                     [&](const Track& track) { return CountChosen(track, clips) > 1; });
}

ClipSet JoinClips(Project& song, const ClipSet& clips) {
  ClipSet joining, joined;
  for (int t = 0; t < kOscTracks; ++t) {
    if (CountChosen(song.tracks[t], clips) < 2) continue;
    for (const Item& clip : song.tracks[t].items)
      if (clips.contains(clip.identity)) joining.insert(clip.identity);
  }
  UnlinkClips(song, joining);
  for (int t = 0; t < kOscTracks; ++t) {
    std::vector<Item> parts;
    std::vector<Item>& items = song.tracks[t].items;
    std::copy_if(items.begin(), items.end(), std::back_inserter(parts),
                 [&](const Item& clip) { return joining.contains(clip.identity); });
    if (parts.empty()) continue;
    std::erase_if(items, [&](const Item& clip) { return joining.contains(clip.identity); });
    items.push_back(JoinItems(parts));
    joined.insert(items.back().identity = NewIdentity());
  }
  SortClips(song);
  return joined;
}

void DeleteClips(Project& song, const ClipSet& clips) {
  RemoveClips(song, WithCopies(song, clips));
}

void EraseClips(Project& song, const ClipSet& clips) {
  UnlinkClips(song, clips);
  RemoveClips(song, clips);
}

int AddAudioTrack(Project& song) {
  std::vector<AudioTrack>& tracks = song.audioTracks;
  if (tracks.size() >= kMaxAudioTracks) return -1;
  AudioTrack track;
  track.name = "AUDIO " + std::to_string(tracks.size());
  track.identity = NewIdentity();
  tracks.push_back(std::move(track));
  return kFirstAudioRow + static_cast<int>(tracks.size()) - 1;
}

void ClearTracks(Project& song, int tracks) {
  for (int t = 0; t < kOscTracks; ++t)
    if (tracks >> t & 1) song.tracks[t] = {};
  DropSingleLinks(song);
}

void ClearNoteClips(Project& song) {
  for (int row = 0; row < CountRows(song); ++row)
    std::erase_if(ClipsOf(song, row), [](const Item& clip) { return !IsAudio(clip); });
}

void ClearAudioTracks(Project& song) {
  song.audioTracks.resize(1);
  song.audioTracks[0] =
      AudioTrack{.name = song.audioTracks[0].name, .identity = song.audioTracks[0].identity};
}

}  // namespace velmora_seq
