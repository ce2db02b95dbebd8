/*
 * Edits whole clips of a song: places, splits, mirrors, joins and deletes them, takes back a
 * recording, and tidies audio clips that overlap. Clips are chosen by identity, because indices
 * change whenever a row is sorted or thinned out. Linked copies share their music, so an edit of
 * one is carried to the others through WithCopies, or through a map from old links to cuts or new
 * links. Where clips are added or moved, SortClips puts the rows in order again, and wheel lines
 * are taken out before the clips move and put back afterwards.
 */
#include "instrument/sequencer/clip_edits.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <string>
#include <unordered_map>
#include <utility>

#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_lanes.h"
#include "instrument/sequencer/joining.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"
#include "instrument/sequencer/note_edits.h"
#include "instrument/sequencer/record_clip.h"

namespace velmora_seq {
namespace {

constexpr float kNewClip = 1;       // beats
constexpr float kShortestPass = 1;  // beats: shorter overlaps are meant to fade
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
  // The rest of a forward sample begins where the first part stops. A reversed one plays its end
  // first, so there the rest keeps the offset and Shorten moves that of the first part: 8 beats at
  // rate 1 from offset 0, cut after 3, leave it 5 to 8 and the rest 0 to 5.
  if (IsAudio(clip) && !clip.reverse) rest.sourceOffset += length * clip.rate;
  Shorten(clip, length);
  CutNotes(clip, rest, length);
  return rest;
}

int CountChosen(const Track& track, const ClipSet& clips) {
  return static_cast<int>(std::count_if(track.items.begin(), track.items.end(),
                                        [&](const Item& clip) { return clips.contains(clip.identity); }));
}

// A linked clip counts as a copy of itself too, which ClipsToJoin uses when it looks at a clip's
// own track. Link 0 means no link, so two such clips are no copies.
bool IsCopy(const Item& clip, const Item& other) {
  return clip.linkId != 0 && clip.linkId == other.linkId && std::fabs(clip.start - other.start) < kAtTheEdge;
}

// Clips that were chosen on several layers of one instrument lie on each of them as well: the same ones
// there.
ClipSet OnOneTrack(const Project& song, const ClipSet& clips) {
  const auto haveSeveral = [&](const Track& track) { return CountChosen(track, clips) > 1; };
  if (std::any_of(song.tracks.begin(), song.tracks.begin() + kOscTracks, haveSeveral)) return clips;
  // Takes the first track on which every chosen clip lies itself or has a copy at the same beat.
  // With A chosen on one track and B on another that also has a copy of A, the result is that copy
  // and B. Copies of one single clip leave just one there, which is nothing to join.
  for (int t = 0; t < kOscTracks; ++t) {
    ClipSet there;
    bool hasAll = true;
    ForEachClip(song, [&](int, const Item& clip) {
      if (!clips.contains(clip.identity)) return;
      const std::vector<Item>& its = song.tracks[t].items;
      const auto same = std::find_if(its.begin(), its.end(), [&](const Item& other) {
        return other.identity == clip.identity || IsCopy(other, clip);
      });
      hasAll &= same != its.end();
      if (same != its.end()) there.insert(same->identity);
    });
    if (hasAll && there.size() > 1) return there;
  }
  return clips;
}

// For each track those that become one: the chosen ones, and on the other tracks copies of all of them.
std::array<ClipSet, kOscTracks> ClipsToJoin(const Project& song, const ClipSet& clips) {
  std::array<ClipSet, kOscTracks> joining;
  for (int t = 0; t < kOscTracks; ++t) {
    if (CountChosen(song.tracks[t], clips) < 2) continue;
    for (const Item& clip : song.tracks[t].items)
      if (clips.contains(clip.identity)) joining[t].insert(clip.identity);
  }
  // A track joins in if it has a copy of every clip that becomes one on track t; a single missing
  // copy leaves it out, since its result would sound different. The copies are gathered first and
  // merged after the check, so joining[t] doesn't change while it is being read, even where other
  // is t itself.
  for (int t = 0; t < kOscTracks; ++t) {
    for (int other = 0; other < kOscTracks && !joining[t].empty(); ++other) {
      ClipSet copies;  // of one clip several may lie on each other, on its own track as well
      bool hasAll = true;
      for (const Item& clip : song.tracks[t].items) {
        if (!joining[t].contains(clip.identity)) continue;
        bool isThere = false;
        for (const Item& copy : song.tracks[other].items) {
          if (!IsCopy(copy, clip)) continue;
          copies.insert(copy.identity);
          isThere = true;
        }
        hasAll &= isThere;
      }
      if (hasAll) joining[other].merge(copies);
    }
  }
  return joining;
}

void RemoveClips(Project& song, const ClipSet& clips) {
  for (int row = 0; row < CountRows(song); ++row)
    std::erase_if(ClipsOf(song, row), [&](const Item& clip) { return clips.contains(clip.identity); });
}

}  // namespace

uint32_t PlaceClip(Project& song, int row, float beat, float step) {
  if (!HasRow(song, row) || KindOfRow(row) != RowKind::kBlock) return 0;
  // Written as a negation so that a beat that is not a number is turned away too.
  if (!(beat >= 0 && beat < song.length)) return 0;
  const int index = ClipAt(song.tracks[row], beat, {{0, song.length}, step, kNewClip});
  // Read before sorting, which can make the index point to another clip.
  const uint32_t clip = song.tracks[row].items[index].identity;
  SortClips(song);
  return clip;
}

bool SplitClips(Project& song, const ClipSet& clips, float beat) {
  // Copies are cut at the same place of their music, wherever they lie.
  std::unordered_map<int, float> cuts;
  ForEachClip(song, [&](int, const Item& clip) {
    // Kept as a distance from the clip's start: if the chosen copy begins at 8 and the beat is 10,
    // a copy at 16 is cut at 18. Link 0 is left out, or all unlinked clips would be cut along.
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
      // Skips clips that the cut misses, including those that begin after it and get a negative
      // length, and cuts so near an edge that one part would be next to nothing.
      if (length <= kAtTheEdge || length >= clip.length - kAtTheEdge) continue;
      // Collected apart, because adding to the row during the loop could move the clip that is
      // being looked at.
      later.push_back(CutOff(clip, length));
      if (clip.linkId == 0) continue;
      int& link = links[clip.linkId];
      // The later parts of one family need a link of their own, since their music now differs from
      // that of the first parts. The first one met draws it, the others find it in the map.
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

// What a shorter song has left of them turns round, as one sees it. The rest waits behind their ends.
void MirrorClips(Project& song, const ClipSet& clips) {
  const ClipSet all = WithCopies(song, clips);
  std::vector<WheelLine> wheels = TakeWheelLines(song, all);
  std::unordered_map<int, float> linked;  // what is heard of the chosen one: copies have the same notes
  float start = song.length, end = 0;
  ForEachClip(song, [&](int, const Item& clip) {
    const float heard = HeardLength(song, clip);
    if (!all.contains(clip.identity) || !(heard > 0)) return;
    if (clips.contains(clip.identity)) linked[clip.linkId] = std::max(linked[clip.linkId], heard);
    start = std::min(start, clip.start);
    end = std::max(end, clip.start + heard);
  });
  ForEachClip(song, [&](int, Item& clip) {
    if (!all.contains(clip.identity)) return;
    const float heard = HeardLength(song, clip);
    // Linked clips turn around the same length even if the song's end hides more of one than of
    // another; otherwise their notes would no longer be the same.
    const float turning = clip.linkId == 0 ? heard : std::min(clip.length, linked[clip.linkId]);
    if (clips.size() > 1 && heard > 0) {
      // Several clips also swap places within the span that is heard. Of clips at 0 to 4 and 4 to
      // 6, the first goes to 2 and the second to 0.
      clip.start = std::max(start + (end - (clip.start + heard)), 0.0f);
      // The part that the song's end had hidden would be heard at the new place.
      if (heard < clip.length) Shorten(clip, heard);
    }
    // The clip has the turning length just while its notes are mirrored, then its own again.
    const float whole = std::exchange(clip.length, turning);
    MirrorNotes(clip, {});
    clip.length = whole;
    for (WheelLine& its : wheels)
      if (its.clip == clip.identity) its.line = MirrorAutomation(its.line, heard);
  });
  SortClips(song);
  PutWheelLines(song, wheels);
}

bool CanJoinClips(const Project& song, const ClipSet& clips) {
  // The same narrowing and the same count of two as in JoinClips, so both agree on whether there
  // is something to join.
  const ClipSet together = OnOneTrack(song, clips);
  return std::any_of(song.tracks.begin(), song.tracks.begin() + kOscTracks,
                     [&](const Track& track) { return CountChosen(track, together) > 1; });
}

std::vector<uint32_t> JoinClips(Project& song, const ClipSet& selected) {
  const ClipSet clips = OnOneTrack(song, selected);
  struct Joined {
    int track;
    Item clip;
    std::vector<int> links;  // of what it is made of
    bool isChosen;
  };
  std::vector<Joined> joined;
  ClipSet gone;
  const std::array<ClipSet, kOscTracks> joining = ClipsToJoin(song, clips);
  for (int t = 0; t < kOscTracks; ++t) {
    if (joining[t].empty()) continue;
    std::vector<Item> parts;
    std::copy_if(song.tracks[t].items.begin(), song.tracks[t].items.end(), std::back_inserter(parts),
                 [&](const Item& clip) { return joining[t].contains(clip.identity); });
    // Alike on each track.
    std::sort(parts.begin(), parts.end(), [](const Item& a, const Item& b) {
      return std::pair(a.start, a.linkId) < std::pair(b.start, b.linkId);
    });
    Joined& one =
        joined.emplace_back(Joined{t, JoinItems(parts), {}, CountChosen(song.tracks[t], clips) > 0});
    for (const Item& part : parts) one.links.push_back(part.linkId);
    gone.insert(joining[t].begin(), joining[t].end());
  }
  UnlinkClips(song, gone);
  RemoveClips(song, gone);

  std::vector<uint32_t> chosen;
  // Results made of the same links in the same order are copies of each other and share a new
  // link: parts 3 and 5 on two tracks give one link for both. This needs the parts sorted alike
  // above.
  std::map<std::vector<int>, int> links;
  FreeLinkIds free(song);
  for (auto& [track, clip, parts, isChosen] : joined) {
    clip.identity = NewIdentity();
    if (isChosen) chosen.push_back(clip.identity);
    // One part without a link has no counterpart on other tracks, so the result stays unlinked.
    if (std::find(parts.begin(), parts.end(), 0) == parts.end()) {
      int& link = links[parts];
      if (link == 0) link = free.Next();
      clip.linkId = link;
    }
    song.tracks[track].items.push_back(std::move(clip));
  }
  SortClips(song);
  DropSingleLinks(song);
  return chosen;
}

void DeleteClips(Project& song, const ClipSet& clips) {
  const ClipSet gone = WithCopies(song, clips);
  // The lines that this hands over are dropped on purpose: they go with their clips.
  TakeWheelLines(song, gone);
  RemoveClips(song, gone);
}

namespace {

// Older notes that the take has struck anew, or cut, are as they were. Linked copies may share them.
void GiveNotesBack(Project& song, const ClipSet& clips, const Take& take) {
  std::unordered_map<uint32_t, std::pair<const Note*, const Note*>> known;
  const auto forEach = [&clips](auto& its, auto&& call) {
    ForEachClip(its, [&](int, auto& clip) {
      if (!clips.contains(clip.identity)) return;
      for (auto& note : clip.notes) call(note);
    });
  };
  forEach(take.before, [&](const Note& note) { known[note.identity].first = &note; });
  forEach(take.after, [&](const Note& note) { known[note.identity].second = &note; });
  forEach(song, [&](Note& note) {
    const auto [was, left] = known[note.identity];
    // Touches a note only if it is still as the take left it. If the take cut it from 1 to 0.5, it
    // gets 1 back; if it was pulled to 2 since, it stays 2. Notes missing from either state have a
    // null pointer here.
    if (!was || !left || note.length != left->length || note.velocity != left->velocity) return;
    note.length = was->length;
    note.velocity = was->velocity;
  });
}

// Those that were ended where one of these begins are as long again as they were.
void LetSoundOn(Project& song, const ClipSet& gone, const Project& before) {
  std::vector<std::pair<int, float>> starts;
  ForEachClip(song, [&](int row, const Item& clip) {
    if (IsAudio(clip) && gone.contains(clip.identity)) starts.emplace_back(row, clip.start);
  });
  ForEachClip(song, [&](int row, Item& clip) {
    const ClipPlace old = IsAudio(clip) ? FindClip(before, clip.identity) : ClipPlace{};
    const bool gaveWay = std::any_of(starts.begin(), starts.end(), [&](const auto& start) {
      return start.first == row && std::fabs(start.second - EndOf(clip)) < kAtTheEdge;
    });
    if (!old.IsValid() || !gaveWay) return;
    const Item& was = ClipsOf(before, old.row)[old.index];
    // A clip that was moved or got another speed since isn't the one that gave way, and one that
    // is already as long needs nothing. The offset goes back along with the length, as shortening
    // a reversed clip changes both.
    if (was.start != clip.start || was.rate != clip.rate || was.length <= clip.length) return;
    clip.length = was.length;
    clip.sourceOffset = was.sourceOffset;
  });
}

}  // namespace

void DeleteTake(Project& song, const ClipSet& clips, const Take& take) {
  const ClipSet all = WithCopies(song, clips);
  // The lanes are compared with this at the end, because deleting clips can change them on the
  // way.
  const Project now = song;
  ClipSet empty;
  ForEachClip(song, [&](int, Item& clip) {
    if (!all.contains(clip.identity)) return;
    // Identities above take.since belong to notes that came with the take.
    std::erase_if(clip.notes, [&](const Note& note) { return note.identity > take.since; });
    // Audio clips without notes end up here too, and so are deleted and looked at by LetSoundOn.
    if (clip.notes.empty()) empty.insert(clip.identity);
    const ClipPlace old = FindClip(take.before, clip.identity);
    // Takes back what the take added to the clip's length, but leaves a clip alone that has become
    // even shorter since.
    if (old.IsValid()) clip.length = std::min(clip.length, ClipsOf(take.before, old.row)[old.index].length);
  });
  GiveNotesBack(song, all, take);
  // Has to come before the deletion, as it reads where the clips begin that are about to go.
  LetSoundOn(song, empty, take.before);
  DeleteClips(song, empty);
  // A row's automation goes back only if nobody has changed it since the take.
  for (int row = 0; row <= kGlobalRow; ++row)
    if (EqualEnvelopes(LanesOf(now, row), LanesOf(take.after, row)))
      LanesOf(song, row) = LanesOf(take.before, row);
}

void Shorten(Item& clip, float length) {
  // A reversed clip plays the end of its piece first.
  if (IsAudio(clip) && clip.reverse) clip.sourceOffset += (clip.length - length) * clip.rate;
  clip.length = length;
}

void EndLateSounds(std::vector<Item>& clips, const ClipSet& arrived, const ClipSet& goingOn) {
  // Ends clip where next begins if it runs over by less than a beat and less than half its own
  // length: 0 to 4.3 before 4 to 8 becomes 0 to 4. One that ends with next or after it is left
  // alone, and so is one that begins together with it. Clips in goingOn cut nobody off.
  const auto part = [&goingOn](Item& clip, const Item& next) {
    if (goingOn.contains(next.identity)) return;
    const float late = EndOf(clip) - next.start;
    const bool isLate = clip.start < next.start - kAtTheEdge && late > 0 &&
                        EndOf(clip) < EndOf(next) - kAtTheEdge &&
                        late < std::min(kShortestPass, clip.length / 2);
    if (isLate) Shorten(clip, next.start - clip.start);
  };
  for (Item& clip : clips) {
    if (!arrived.contains(clip.identity) || !IsAudio(clip)) continue;
    for (Item& other : clips) {
      if (arrived.contains(other.identity) || !IsAudio(other)) continue;
      part(clip, other);
      part(other, clip);
    }
  }
}

int AddAudioTrack(Project& song, float gain) {
  std::vector<AudioTrack>& tracks = song.audioTracks;
  if (tracks.size() >= kMaxAudioTracks) return -1;
  AudioTrack track;
  track.name = "AUDIO " + std::to_string(tracks.size());
  track.gain = gain;
  track.identity = NewIdentity();
  tracks.push_back(std::move(track));
  return kFirstAudioRow + static_cast<int>(tracks.size()) - 1;
}

// Needs an audio row sorted by start. Of clips at 0 to 4, 2 to 6 and 3.5 to 8 the second goes to a
// new track, as it begins more than a beat before the first one ends; the third stays and may
// fade.
int SpreadPasses(Project& song, int row) {
  std::vector<Item> later;
  float end = 0;
  std::erase_if(ClipsOf(song, row), [&](const Item& clip) {
    const bool isOver = clip.start < end - kShortestPass;
    if (isOver)
      later.push_back(clip);
    else
      end = EndOf(clip);
    return isOver;
  });
  if (later.empty()) return row;
  const int next = AddAudioTrack(song, song.audioTracks[row - kFirstAudioRow].gain);
  // Fetched after the track was added, since that can move all tracks in memory. With no track
  // left the clips return to their row and the spreading ends there; otherwise the new row is
  // spread in turn, and the last one used is the result.
  std::vector<Item>& clips = ClipsOf(song, next >= 0 ? next : row);
  std::move(later.begin(), later.end(), std::back_inserter(clips));
  SortClips(song);
  return next >= 0 ? SpreadPasses(song, next) : row;
}

void ClearTracks(Project& song, int tracks) {
  // Each bit of tracks stands for one track: 5 clears the first and the third.
  for (int t = 0; t < kOscTracks; ++t)
    if (tracks >> t & 1) song.tracks[t] = {};
  DropSingleLinks(song);
}

void ClearNoteClips(Project& song) {
  ClipSet clips;
  ForEachClip(song, [&](int, const Item& clip) {
    if (!IsAudio(clip)) clips.insert(clip.identity);
  });
  DeleteClips(song, clips);
}

void ClearAudioTracks(Project& song) {
  // One audio track remains in any case. It keeps its name and identity, and everything else in it
  // goes back to the defaults.
  song.audioTracks.resize(1);
  song.audioTracks[0] =
      AudioTrack{.name = song.audioTracks[0].name, .identity = song.audioTracks[0].identity};
}

}  // namespace velmora_seq
