/*
 * Turns the editor's row numbers into a song's tracks, finds clips by identity and keeps each row
 * in order of time. A song from elsewhere goes through PrepareForEditing first, because searching
 * by identity needs numbers other than 0 and the editing code needs sorted rows.
 */
#include "instrument/sequencer/clips.h"

#include <algorithm>
#include <atomic>

#include "instrument/sequencer/links.h"

namespace velmora_seq {
namespace {

bool IsEarlier(const Item& a, const Item& b) {
  return a.start < b.start;
}

void SortRow(std::vector<Item>& clips) {
  // Stable, so clips that begin on the same beat keep their order.
  if (!std::is_sorted(clips.begin(), clips.end(), IsEarlier))
    std::stable_sort(clips.begin(), clips.end(), IsEarlier);
}

}  // namespace

// The row has to exist, as nothing is checked here. Row 10 is the second audio track. Adding an
// audio track can move the others and leave such references dangling.
std::vector<Item>& ClipsOf(Project& song, int row) {
  return row < kFirstAudioRow ? song.tracks[row].items : song.audioTracks[row - kFirstAudioRow].items;
}
const std::vector<Item>& ClipsOf(const Project& song, int row) {
  return row < kFirstAudioRow ? song.tracks[row].items : song.audioTracks[row - kFirstAudioRow].items;
}

std::vector<AutomationEnvelope>& LanesOf(Project& song, int row) {
  return row < kFirstAudioRow ? song.tracks[row].envelopes : song.audioTracks[row - kFirstAudioRow].envelopes;
}
const std::vector<AutomationEnvelope>& LanesOf(const Project& song, int row) {
  return row < kFirstAudioRow ? song.tracks[row].envelopes : song.audioTracks[row - kFirstAudioRow].envelopes;
}

uint32_t NewIdentity() {
  // The first number given is 1, which leaves 0 to mean none.
  static std::atomic<uint32_t> last{0};
  return ++last;
}

ClipPlace FindClip(const Project& song, uint32_t identity) {
  // Clips that haven't been prepared all carry 0, so it must not match one.
  if (identity == 0) return {};
  for (int row = 0; row < CountRows(song); ++row) {
    const std::vector<Item>& clips = ClipsOf(song, row);
    for (size_t i = 0; i < clips.size(); ++i)
      if (clips[i].identity == identity) return {row, static_cast<int>(i)};
  }
  return {};
}

bool HasClips(const Project& song) {
  bool has = false;
  ForEachClip(song, [&](int, const Item&) { has = true; });
  return has;
}

void SortClips(Project& song) {
  for (int row = 0; row < CountRows(song); ++row) SortRow(ClipsOf(song, row));
}

void PrepareForEditing(Project& song) {
  ForEachClip(song, [](int, Item& clip) {
    // Only zeros are filled in; identities that are there already stay.
    if (clip.identity == 0) clip.identity = NewIdentity();
    for (Note& note : clip.notes)
      if (note.identity == 0) note.identity = NewIdentity();
  });
  for (Region& region : song.regions)
    if (region.identity == 0) region.identity = NewIdentity();
  for (AudioTrack& track : song.audioTracks)
    if (track.identity == 0) track.identity = NewIdentity();
  SortClips(song);
  DropFalseLinks(song);
}

}  // namespace velmora_seq
