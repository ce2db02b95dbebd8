#pragma once

#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "instrument/sequencer/project.h"

// The tracks of a song as its editor lists them, and the clips that lie there by their identity.
namespace velmora_seq {

// Rows 0 to 7 are the blocks' tracks, then come the global one and the audio tracks.
inline constexpr int kGlobalRow = kGlobalTrack;
inline constexpr int kFirstAudioRow = 9;

enum class RowKind { kBlock, kGlobal, kAudio };

inline RowKind KindOfRow(int row) {
  return row < kGlobalRow ? RowKind::kBlock : row == kGlobalRow ? RowKind::kGlobal : RowKind::kAudio;
}
inline int CountRows(const Project& song) {
  return kFirstAudioRow + static_cast<int>(song.audioTracks.size());
}
inline bool HasRow(const Project& song, int row) {
  return row >= 0 && row < CountRows(song);
}
std::vector<Item>& ClipsOf(Project& song, int row);
const std::vector<Item>& ClipsOf(const Project& song, int row);
std::vector<AutomationEnvelope>& LanesOf(Project& song, int row);
const std::vector<AutomationEnvelope>& LanesOf(const Project& song, int row);

using ClipSet = std::unordered_set<uint32_t>;

// A number that no clip and no note had before. [any thread]
uint32_t NewIdentity();

struct ClipPlace {
  int row = -1;
  int index = -1;
  bool IsValid() const { return row >= 0; }
  bool operator==(const ClipPlace&) const = default;
};
ClipPlace FindClip(const Project& song, uint32_t identity);  // invalid for one that is gone

template <class AnyProject, class F>
void ForEachClip(AnyProject& song, F&& call) {
  for (int row = 0; row < CountRows(song); ++row)
    for (auto& clip : ClipsOf(song, row)) call(row, clip);
}

bool HasClips(const Project& song);

inline float EndOf(const Item& clip) {
  return clip.start + clip.length;
}

// How much of a clip is heard, since the song may end before it. The rest waits until that is longer. 0 for
// one that lies behind the end.
inline float HeardLength(const Project& song, const Item& clip) {
  return EndOf(clip) > song.length ? std::max(song.length - clip.start, 0.0f) : clip.length;
}
// Changes notes as if the clip had no more than that.
template <class F>
void ChangeHeard(const Project& song, Item& clip, F&& change) {
  const float whole = std::exchange(clip.length, HeardLength(song, clip));
  change(clip);
  clip.length = whole;
}

// Each row's clips in order of time. Editing, drawing and finding rely on it; only a drag leaves it for a
// while.
void SortClips(Project& song);

// Readies a song that comes from elsewhere: everything has an identity, clips are in order, and those that
// are said to be copies of each other are.
void PrepareForEditing(Project& song);

}  // namespace velmora_seq
