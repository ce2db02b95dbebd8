#pragma once

#include <array>
#include <cstdint>

#include "instrument/sequencer/clips.h"

// Blocks that feed each other play the same music. So their tracks form groups, and clips that arrive on one
// track stand on its relatives too, as linked copies that stay alike.
namespace velmora_seq {

// What the blocks have to do with each other outside of the song.
struct BlockTies {
  std::array<uint8_t, kOscTracks> feeds{};  // the blocks that this one modulates, bit by bit
  std::array<int, kOscTracks> arpSource{-1, -1, -1, -1, -1, -1, -1, -1};  // whose arpeggiator it follows

  bool operator==(const BlockTies&) const = default;
};

// The given tracks and all that are related to them, bit by bit: by routes that the user didn't unlink, by
// his own links, and by arpeggiators if these count.
int RelatedTracks(const Project& song, const BlockTies& ties, int tracks, bool withArpeggiators = false);

// The tracks that a clip reaches: its own, those of its copies, and their group.
int TracksOfClip(const Project& song, ClipPlace place);

// Forms the groups anew, parts copies whose tracks went apart, and links clips of relatives that
// lie at one place and play the same notes. Makes no clips, so a song that is only looked at sounds as
// before. The result has a bit for each track that came into a group.
int UpdateLinks(Project& song, const BlockTies& ties);
// For each tune the rows that play it, bit by bit: its clips there become linked copies, though the rows may
// have nothing else to do with each other, unless the user has unlinked them. The others are older.
void LinkTunes(Project& song, const std::vector<int>& rows, const ClipSet& others);
// The same for clips that keys have written, on whatever rows they have played.
void LinkTake(Project& song, const ClipSet& clips);
// All that happens to a song when an editor looks at it. So whoever compares songs does the same first: it is
// no change. Gives what UpdateLinks gives.
int PutInOrder(Project& song, const BlockTies& ties);

// Copies clips to the other tracks of their group, where there is room: those that came from elsewhere, or
// what lies on tracks that are new in a group. The former may lie on other clips if they do so on each track.
void SpreadClips(Project& song, const ClipSet& arrived);
void SpreadTracks(Project& song, int joined);

// The user's own links between tracks. Unlinking also holds against routes. Both want UpdateLinks afterwards.
void LinkTracks(Project& song, int tracks);
void UnlinkTracks(Project& song, int group);

// The clips and all copies of them.
ClipSet WithCopies(const Project& song, const ClipSet& clips);
// Takes clips out of their links. Neither they nor the copies that stay behind are copied to relatives again.
void UnlinkClips(Project& song, const ClipSet& clips);
// After its notes were edited: all copies of the clip get them.
void CopyNotesToLinked(Project& song, ClipPlace edited);
// A clip that has no copies any more is no linked one.
void DropSingleLinks(Project& song);
// Nor is one that plays other notes than its copies: these would be lost with the next edit.
void DropFalseLinks(Project& song);

// Numbers for links that no clip has.
class FreeLinkIds {
 public:
  explicit FreeLinkIds(const Project& song);
  int Next();

 private:
  std::unordered_set<int> mUsed;
  int mLast = 0;
};

}  // namespace velmora_seq
