/*
 * Keeps two layers of ties in step: which tracks form a group, and which clips are linked copies
 * of one another. UpdateLinks derives the groups from routes and the user's links as bit masks of
 * tracks, numbers them, then parts or joins the clips' links to match, so its steps depend on
 * their order. LinkTracks and UnlinkTracks just note the user's wish, and the groups follow with
 * the next UpdateLinks. Spreading reads the group numbers and so comes after it. Searches by time
 * expect a row's clips in order of their start. Zero stands for no group and no link.
 */
#include "instrument/sequencer/links.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <unordered_map>
#include <utility>

namespace velmora_seq {
namespace {

constexpr float kSamePlace = 0.0001f;
constexpr float kTouching = 0.001f;  // clips that overlap by less leave room for each other

// Not transitive: two places can both be near a third one without being near each other.
bool IsNear(float a, float b) {
  return std::fabs(a - b) <= kSamePlace;
}

// One side's mask is enough, so the answer is the same for (a, b) and (b, a).
bool AreUnlinkedByHand(const Project& song, int a, int b) {
  return (song.tracks[a].unlinkMask >> b & 1) || (song.tracks[b].unlinkMask >> a & 1);
}

// Of these rows those that the user has unlinked from others of them.
int UnlinkedOf(const Project& song, int rows) {
  int apart = 0;
  // One unlinked partner is enough to set a row's bit. With rows 0, 1 and 2, of which just 0 and 1
  // are unlinked from each other, the result is 0b011.
  for (int a = 0; a < kOscTracks; ++a)
    for (int b = 0; b < kOscTracks; ++b)
      if ((rows >> a & rows >> b & 1) && AreUnlinkedByHand(song, a, b)) apart |= 1 << a;
  return apart;
}

// The direction of the route doesn't matter, and the user's unlinking outweighs it.
bool AreRouted(const Project& song, const BlockTies& ties, int a, int b) {
  return !AreUnlinkedByHand(song, a, b) && ((ties.feeds[a] >> b & 1) || (ties.feeds[b] >> a & 1));
}

bool ShareArpeggiator(const BlockTies& ties, int a, int b) {
  return ties.arpSource[a] == b || ties.arpSource[b] == a;
}

bool AreLinkedByHand(const Track& a, const Track& b) {
  // A negative id marks a track that ClassifyOldGroups hasn't settled yet. Such tracks count as
  // linked while they also share a group number.
  if (a.explicitLinkId != 0 && a.explicitLinkId == b.explicitLinkId)
    return a.explicitLinkId > 0 || (a.linkGroup != 0 && a.linkGroup == b.linkGroup);
  return false;
}

// Songs from before the user's links were told apart from those that follow from routes.
void ClassifyOldGroups(Project& song, const BlockTies& ties) {
  for (int t = 0; t < kOscTracks; ++t) {
    if (song.tracks[t].explicitLinkId != -1) continue;
    const int group = song.tracks[t].linkGroup;
    bool isByHand = group != 0;
    // One route or shared arpeggiator between two members is enough to explain the whole group as
    // derived. Tracks 0 and 2 in group 3 without such a tie both get explicitLinkId 3; with one
    // they get 0, and their group then has to follow from the tie itself.
    for (int a = 0; a < kOscTracks; ++a) {
      for (int b = a + 1; b < kOscTracks; ++b) {
        if (song.tracks[a].linkGroup != group || song.tracks[b].linkGroup != group) continue;
        if (AreRouted(song, ties, a, b) || ShareArpeggiator(ties, a, b)) isByHand = false;
      }
    }
    // Earlier tracks of this group that were still at -1 have been settled on their own turn, so
    // it starts at t.
    for (int other = t; other < kOscTracks; ++other) {
      Track& track = song.tracks[other];
      if (track.explicitLinkId == -1 && track.linkGroup == group) track.explicitLinkId = isByHand ? group : 0;
    }
  }
}

// Looks at both kinds of numbers, since ClassifyOldGroups uses group numbers as explicit ids and
// the two must not meet by chance. Gives at least 1, even when the tracks hold nothing but 0 and
// -1.
int FreeGroup(const Project& song) {
  int last = 0;
  for (const Track& track : song.tracks) last = std::max({last, track.linkGroup, track.explicitLinkId});
  return last + 1;
}

using TrackMasks = std::array<int, kOscTracks>;  // for each track all that belong together with it

// The ties work both ways, so the members of a group get the same mask, and a track without
// relatives gets its own bit alone. NumberGroups relies on both.
TrackMasks FindGroups(const Project& song, const BlockTies& ties) {
  TrackMasks groups;
  for (int t = 0; t < kOscTracks; ++t) groups[t] = RelatedTracks(song, ties, 1 << t);
  return groups;
}

// A group keeps its number as long as one of its tracks has it. Tells which tracks got another one.
int NumberGroups(Project& song, const TrackMasks& groups) {
  // The loop overwrites the numbers that later groups still have to look up. Say group 2 held
  // tracks 0 and 1, which now belong with 3 and 4: tracks 0 and 3 keep 2, while 1 and 4 find it
  // taken and get a new number. The result then has the bits of 1, 3 and 4.
  const auto before = song.tracks;
  std::unordered_set<int> taken;
  int joined = 0;
  for (int t = 0; t < kOscTracks; ++t) {
    if (groups[t] & ((1 << t) - 1)) continue;  // belongs to an earlier track
    int number = 0;
    // A track that is alone keeps number 0, which also resets one that has just left its group.
    if (groups[t] != 1 << t) {
      for (int i = t; i < kOscTracks && number == 0; ++i)
        if ((groups[t] >> i & 1) && !taken.contains(before[i].linkGroup)) number = before[i].linkGroup;
      if (number == 0) number = FreeGroup(song);
      taken.insert(number);
    }
    for (int i = t; i < kOscTracks; ++i) {
      if (!(groups[t] >> i & 1)) continue;
      song.tracks[i].linkGroup = number;
      // Leaving a group for none doesn't count as joining, so SpreadTracks has nothing to do for
      // such a track.
      if (number != 0 && before[i].linkGroup != number) joined |= 1 << i;
    }
  }
  return joined;
}

TrackMasks GroupsByNumber(const Project& song) {
  TrackMasks groups{};
  for (int t = 0; t < kOscTracks; ++t) {
    const int number = song.tracks[t].linkGroup;
    // A track without a group still has its own bit, as in FindGroups, so that PartCopies can
    // compare the two kinds of masks.
    for (int other = 0; other < kOscTracks; ++other)
      if (other == t || (number != 0 && song.tracks[other].linkGroup == number)) groups[t] |= 1 << other;
  }
  return groups;
}

// Copies whose tracks went apart: those that are still together stay linked. So do copies that no group had
// brought together, see LinkTunes, but for tracks that the user has unlinked.
void PartCopies(Project& song, const TrackMasks& before, const TrackMasks& groups) {
  // What one link number holds: the rows with its clips, how many clips lie on each, and the
  // number that each row's clips get in the end.
  struct Copies {
    int rows = 0;  // bit by bit
    std::array<int, kOscTracks> count{}, number{};
  };
  std::unordered_map<int, Copies> links;
  for (int row = 0; row < kOscTracks; ++row) {
    for (const Item& clip : song.tracks[row].items) {
      if (clip.linkId == 0) continue;
      Copies& copies = links[clip.linkId];
      copies.rows |= 1 << row;
      ++copies.count[row];
    }
  }

  FreeLinkIds free(song);
  for (auto& [link, copies] : links) {
    // Rows has at least one bit here, as an entry is made along with its first clip. Copies count
    // as the group's own when no row lies outside the old group of the lowest one.
    const bool areOfGroup = (copies.rows & ~before[std::countr_zero(unsigned(copies.rows))]) == 0;
    const int apart = UnlinkedOf(song, copies.rows);
    bool isKept = false;
    for (int left = copies.rows, together = 0; left != 0; left &= ~together) {
      const int first = std::countr_zero(unsigned(left));
      // Copies of a former group are divided along the new groups. For others the group says
      // nothing: a row that was unlinked from another one stands alone, and the rest stay
      // together.
      together = left & (areOfGroup ? groups[first] : apart >> first & 1 ? 1 << first : ~apart);
      int count = 0;
      for (int row = first; row < kOscTracks; ++row) count += together >> row & 1 ? copies.count[row] : 0;
      // Counts clips, not rows, so two copies on a single row remain linked. A part with one clip
      // keeps the 0 from the initialisation and thereby loses its link.
      if (count < 2) continue;
      // The first part that lasts keeps the old number, later ones take new ones. Copies on rows 0
      // to 3 that part into 0 with 1 and 2 with 3 keep the number on 0 and 1.
      const int number = std::exchange(isKept, true) ? free.Next() : link;
      for (int row = first; row < kOscTracks; ++row)
        if (together >> row & 1) copies.number[row] = number;
    }
  }
  // Comes after the counting, because the old link numbers are the keys of the map until here.
  for (int row = 0; row < kOscTracks; ++row)
    for (Item& clip : song.tracks[row].items)
      if (clip.linkId != 0) clip.linkId = links[clip.linkId].number[row];
}

// Notes are compared in their stored order, so the same notes in another order count as different.
// Two clips without notes are equal.
bool PlayTheSame(const Item& a, const Item& b) {
  return std::equal(a.notes.begin(), a.notes.end(), b.notes.begin(), b.notes.end(),
                    [](const Note& x, const Note& y) {
                      return x.pitch == y.pitch && x.velocity == y.velocity && IsNear(x.start, y.start) &&
                             IsNear(x.length, y.length);
                    });
}

// A copy's voices share the modulation lanes of the original.
void ShareLanes(Item& from, Item& to) {
  // Pairs the notes by index, so both clips need equally many; the callers pass clips that play
  // the same or a fresh copy. A negative tag is first replaced by the pitch in the original as
  // well, or the two would disagree.
  for (size_t i = 0; i < from.notes.size(); ++i) {
    if (from.notes[i].tag < 0) from.notes[i].tag = from.notes[i].pitch;
    to.notes[i].tag = from.notes[i].tag;
  }
}

// Link numbers that turned out to be one.
class MergedLinks {
 public:
  int Of(int link) const {
    // Follows the chain to its end: after merging 3 into 5 and 5 into 2, link 3 gives 2.
    for (auto next = mInto.find(link); next != mInto.end(); next = mInto.find(link)) link = next->second;
    return link;
  }
  void Merge(int link, int into) {
    // Joining the ends of both chains keeps circles out of the map, in which Of would run forever.
    link = Of(link);
    into = Of(into);
    if (link != into) mInto[link] = into;
  }
  bool IsEmpty() const { return mInto.empty(); }

 private:
  std::unordered_map<int, int> mInto;
};

// Of tracks that play one tune.
template <class Together, class Meant>
void LinkEqualClips(Project& song, Together areTogether, Meant isMeant) {
  FreeLinkIds free(song);
  MergedLinks merged;
  // A clip without a link takes the other's number, and two without one share a new number. When
  // both have different ones, y's whole link goes over to x's, including copies that this search
  // doesn't visit.
  const auto link = [&](Item& x, Item& y) {
    if (x.linkId == 0) x.linkId = y.linkId != 0 ? y.linkId : free.Next();
    if (y.linkId == 0) y.linkId = x.linkId;
    merged.Merge(y.linkId, x.linkId);
    ShareLanes(x, y);
  };
  for (int a = 0; a < kOscTracks; ++a) {
    for (int b = a + 1; b < kOscTracks; ++b) {
      if (!areTogether(a, b)) continue;
      std::vector<Item>& others = song.tracks[b].items;
      for (Item& x : song.tracks[a].items) {
        if (x.unique || !isMeant(x)) continue;
        // Jumps to the first clip that can still be near x. The loop below stops at the first one
        // that starts too late, so a row out of order would hide matches.
        auto y = std::lower_bound(others.begin(), others.end(), x.start - kSamePlace,
                                  [](const Item& clip, float start) { return clip.start < start; });
        for (; y != others.end() && y->start <= x.start + kSamePlace; ++y) {
          if (y->unique || !isMeant(*y) || !IsNear(x.length, y->length)) continue;
          // The clips keep their old numbers until the end, so numbers are compared by what they
          // have become. Without the test for 0, two unlinked clips would pass for linked.
          if (x.linkId != 0 && merged.Of(x.linkId) == merged.Of(y->linkId)) continue;
          if (PlayTheSame(x, *y)) link(x, *y);
        }
      }
    }
  }
  if (merged.IsEmpty()) return;
  ForEachClip(song, [&](int, Item& clip) { clip.linkId = merged.Of(clip.linkId); });
}

// Where on a row there is room.
class Room {
 public:
  explicit Room(const std::vector<Item>& clips) : mClips(clips) {
    float latest = 0;
    // An early clip can outlast later ones, hence the running maximum. With clips at 0 to 8 and 2
    // to 4, both entries are 8, and 5 to 6 is rightly taken although the last clip ends at 4.
    for (const Item& clip : clips) mEnds.push_back(latest = std::max(latest, EndOf(clip)));
  }
  bool IsFree(float start, float end) const {
    const auto behind = std::lower_bound(mClips.begin(), mClips.end(), end - kTouching,
                                         [](const Item& clip, float beat) { return clip.start < beat; });
    return behind == mClips.begin() || mEnds[behind - mClips.begin() - 1] <= start + kTouching;
  }

 private:
  const std::vector<Item>& mClips;  // in order of time
  std::vector<float> mEnds;         // the latest one up to each clip
};

// Whether all that is in its way on the other track lies below it on its own one, too: so it does there.
bool LiesOnCopies(const Track& track, const Track& other, const Item& clip) {
  const auto isInTheWay = [&](const Item& its) {
    return its.start < EndOf(clip) - kTouching && EndOf(its) > clip.start + kTouching;
  };
  // A copy of this very clip on the other track fails the test for a different link, so spreading
  // twice doesn't stack copies on one another.
  return std::all_of(other.items.begin(), other.items.end(), [&](const Item& there) {
    return !isInTheWay(there) || std::any_of(track.items.begin(), track.items.end(), [&](const Item& here) {
      return here.linkId != 0 && here.linkId != clip.linkId && here.linkId == there.linkId &&
             IsNear(here.start, there.start);
    });
  });
}

Item LinkedCopy(Item& clip, FreeLinkIds& free) {
  // The original changes too: it gets a link number if it had none, and ShareLanes may fill in its
  // tags.
  if (clip.linkId == 0) clip.linkId = free.Next();
  Item copy = clip;
  copy.identity = NewIdentity();
  for (Note& note : copy.notes) note.identity = NewIdentity();
  ShareLanes(clip, copy);
  return copy;
}

// Copies what is wanted of one track to another one of its group.
template <class Wanted>
void SpreadTo(Project& song, int from, int to, FreeLinkIds& free, bool ontoCopies, Wanted wanted) {
  // Refers to the row's own vector, so the copies wait in a list of their own until the search is
  // over.
  const Room room(song.tracks[to].items);
  std::vector<Item> copies;
  float end = 0;
  for (Item& clip : song.tracks[from].items) {
    // Room knows nothing of the copies made in this run, so they are held apart by the end of the
    // last one. After a copy from 0 to 4, a clip at 3 is left out and one at 4 may come.
    if (clip.unique || !wanted(clip) || clip.start + kTouching < end) continue;
    if (!room.IsFree(clip.start, EndOf(clip)) &&
        !(ontoCopies && LiesOnCopies(song.tracks[from], song.tracks[to], clip)))
      continue;
    copies.push_back(LinkedCopy(clip, free));
    end = EndOf(clip);
  }
  if (copies.empty()) return;
  std::vector<Item>& clips = song.tracks[to].items;
  std::move(copies.begin(), copies.end(), std::back_inserter(clips));
  // Stable, so at equal starts the clips that were there before stay in front of the copies.
  std::stable_sort(clips.begin(), clips.end(),
                   [](const Item& a, const Item& b) { return a.start < b.start; });
}

template <class Wanted>
void Spread(Project& song, bool ontoCopies, Wanted wanted) {
  // One source of numbers for the whole run, because a second one could hand out a number again
  // that isn't in the song yet.
  FreeLinkIds free(song);
  for (int a = 0; a < kOscTracks; ++a) {
    const int group = song.tracks[a].linkGroup;
    for (int b = 0; b < kOscTracks && group != 0; ++b) {
      if (a == b || song.tracks[b].linkGroup != group) continue;
      SpreadTo(song, a, b, free, ontoCopies, [&](const Item& clip) { return wanted(a, b, clip); });
    }
  }
}

std::unordered_set<int> LinksOf(const Project& song, const ClipSet& clips) {
  std::unordered_set<int> links;
  ForEachClip(song, [&](int, const Item& clip) {
    // Leaves 0 out, so callers can look up a clip's linkId directly without catching the unlinked
    // ones.
    if (clip.linkId != 0 && clips.contains(clip.identity)) links.insert(clip.linkId);
  });
  return links;
}

}  // namespace

FreeLinkIds::FreeLinkIds(const Project& song) {
  ForEachClip(song, [&](int, const Item& clip) {
    if (clip.linkId != 0) mUsed.insert(clip.linkId);
  });
}

// Fills gaps from 1 upwards: with 1, 2 and 4 in use it gives 3, then 5. The used numbers are those
// from construction, so links made elsewhere in the meantime are unknown to it.
int FreeLinkIds::Next() {
  while (mUsed.contains(++mLast)) {
  }
  return mLast;
}

int RelatedTracks(const Project& song, const BlockTies& ties, int tracks, bool withArpeggiators) {
  int related = tracks;
  // Repeats until a round adds nothing, as a new track can bring in one that was already passed.
  // From track 2, tied to 1, which is tied to 0, the first round adds 1 and the second adds 0.
  for (int before = 0; before != related;) {
    before = related;
    for (int a = 0; a < kOscTracks; ++a) {
      for (int b = 0; b < kOscTracks; ++b) {
        if (a == b || !(related >> a & 1) || (related >> b & 1)) continue;
        if (AreRouted(song, ties, a, b) || AreLinkedByHand(song.tracks[a], song.tracks[b]) ||
            (withArpeggiators && ShareArpeggiator(ties, a, b))) {
          related |= 1 << b;
        }
      }
    }
  }
  return related;
}

int TracksOfClip(const Project& song, ClipPlace place) {
  // Other rows have no groups here and give 0. The index isn't compared with the row's items, so
  // the place must belong to this song.
  if (!place.IsValid() || place.row >= kOscTracks) return 0;
  const Track& track = song.tracks[place.row];
  const int link = track.items[place.index].linkId;
  int tracks = 1 << place.row;
  for (int t = 0; t < kOscTracks; ++t) {
    const Track& other = song.tracks[t];
    const bool holdsCopy = link != 0 && std::any_of(other.items.begin(), other.items.end(),
                                                    [&](const Item& clip) { return clip.linkId == link; });
    if (holdsCopy || (track.linkGroup != 0 && other.linkGroup == track.linkGroup)) tracks |= 1 << t;
  }
  return tracks;
}

int UpdateLinks(Project& song, const BlockTies& ties) {
  ClassifyOldGroups(song, ties);
  // The old groups must be read before NumberGroups overwrites them, and the new ones after
  // ClassifyOldGroups has settled whose links are the user's.
  const TrackMasks before = GroupsByNumber(song), groups = FindGroups(song, ties);
  const int joined = NumberGroups(song, groups);
  PartCopies(song, before, groups);
  LinkEqualClips(
      song, [&](int a, int b) { return (groups[a] >> b & 1) != 0; }, [](const Item&) { return true; });
  // Marks what it drops as unique, and LinkEqualClips passes unique clips over, so it has to come
  // after.
  DropSingleLinks(song);
  return joined;
}

void LinkTunes(Project& song, const std::vector<int>& rows, const ClipSet& others) {
  const auto areTogether = [&](int a, int b) {
    return std::any_of(rows.begin(), rows.end(), [&](int its) {
      // Works on its own copy of the mask. A row that is unlinked from one other row of the tune
      // leaves the tune altogether: of 0b0111 with 0 and 1 unlinked, row 2 is left without a
      // partner.
      its &= ~UnlinkedOf(song, its);
      return (its >> a & its >> b & 1) != 0;
    });
  };
  LinkEqualClips(song, areTogether, [&](const Item& clip) { return !others.contains(clip.identity); });
}

void LinkTake(Project& song, const ClipSet& clips) {
  if (clips.size() < 2) return;
  // LinkEqualClips searches by start, and newly written clips may not lie in order yet.
  SortClips(song);
  int rows = 0;
  ClipSet others;
  ForEachClip(song, [&](int row, const Item& clip) {
    if (clips.contains(clip.identity))
      rows |= 1 << row;
    else
      others.insert(clip.identity);
  });
  LinkTunes(song, {rows}, others);
}

int PutInOrder(Project& song, const BlockTies& ties) {
  PrepareForEditing(song);
  return UpdateLinks(song, ties);
}

void SpreadClips(Project& song, const ClipSet& arrived) {
  if (arrived.empty()) return;
  // The copies have new identities and aren't in arrived, so they aren't spread again when their
  // own track has its turn.
  Spread(song, true, [&](int, int, const Item& clip) { return arrived.contains(clip.identity); });
}

void SpreadTracks(Project& song, int joined) {
  if (joined == 0) return;
  // One newcomer in the pair is enough, so clips go both ways between it and the older members,
  // while two older members exchange nothing.
  Spread(song, false, [&](int a, int b, const Item&) { return (joined >> a & 1) || (joined >> b & 1); });
}

void LinkTracks(Project& song, int tracks) {
  for (int t = 0; t < kOscTracks; ++t) {  // their groups come along
    // The mask grows during the loop: linking 0 and 1 while 0 shares a group with 3 gives 0b1011.
    // So no partner stays behind with the old number.
    for (int other = 0; other < kOscTracks && (tracks >> t & 1); ++other)
      if (song.tracks[t].linkGroup != 0 && song.tracks[other].linkGroup == song.tracks[t].linkGroup)
        tracks |= 1 << other;
  }
  const int number = FreeGroup(song);
  for (int t = 0; t < kOscTracks; ++t) {
    if (!(tracks >> t & 1)) continue;
    song.tracks[t].explicitLinkId = number;
    // Clears the bits on both sides, since one left over would still block a route. Unlinkings
    // from tracks outside the mask remain.
    song.tracks[t].unlinkMask &= ~static_cast<uint32_t>(tracks);
  }
}

void UnlinkTracks(Project& song, int group) {
  // Otherwise 0 would match the tracks that have no group and unlink them from each other.
  if (group == 0) return;
  uint32_t tracks = 0;
  for (int t = 0; t < kOscTracks; ++t)
    if (song.tracks[t].linkGroup == group) tracks |= 1u << t;
  for (int t = 0; t < kOscTracks; ++t) {
    if (!(tracks >> t & 1)) continue;
    song.tracks[t].explicitLinkId = 0;
    // Leaves out the track's own bit: in a group of 0, 1 and 2, track 1 gets 0b101.
    song.tracks[t].unlinkMask |= tracks & ~(1u << t);
  }
}

ClipSet WithCopies(const Project& song, const ClipSet& clips) {
  const std::unordered_set<int> links = LinksOf(song, clips);
  ClipSet all;
  ForEachClip(song, [&](int, const Item& clip) {
    if (clips.contains(clip.identity) || links.contains(clip.linkId)) all.insert(clip.identity);
  });
  return all;
}

void UnlinkClips(Project& song, const ClipSet& clips) {
  const std::unordered_set<int> links = LinksOf(song, clips);
  ForEachClip(song, [&](int, Item& clip) {
    if (!links.contains(clip.linkId)) return;
    // Also for the copies that stay behind, which keep their link and still follow each other's
    // edits. So unique doesn't mean unlinked.
    clip.unique = true;
    if (clips.contains(clip.identity)) clip.linkId = 0;
  });
  DropSingleLinks(song);
}

void CopyNotesToLinked(Project& song, ClipPlace edited) {
  if (!edited.IsValid()) return;
  const Item& from = ClipsOf(song, edited.row)[edited.index];
  if (from.linkId == 0) return;
  ForEachClip(song, [&](int, Item& clip) {
    // Doesn't ask for unique, so copies that UnlinkClips left behind get the notes as well.
    if (clip.linkId != from.linkId || &clip == &from) return;
    clip.notes = from.notes;
    for (Note& note : clip.notes) note.playing = false;
  });
}

void DropSingleLinks(Project& song) {
  std::unordered_map<int, int> counts;
  ForEachClip(song, [&](int, const Item& clip) {
    if (clip.linkId != 0) ++counts[clip.linkId];
  });
  ForEachClip(song, [&](int, Item& clip) {
    if (clip.linkId == 0 || counts[clip.linkId] > 1) return;
    clip.linkId = 0;
    clip.unique = true;
  });
}

void DropFalseLinks(Project& song) {
  struct Version {
    const Item* clip;
    int link;
  };
  std::unordered_map<int, std::vector<Version>> links;
  FreeLinkIds free(song);
  ForEachClip(song, [&](int, Item& clip) {
    if (clip.linkId == 0) return;
    std::vector<Version>& versions = links[clip.linkId];
    const auto same = std::find_if(versions.begin(), versions.end(),
                                   [&](const Version& version) { return PlayTheSame(*version.clip, clip); });
    if (same != versions.end()) {
      clip.linkId = same->link;
    } else {
      // The first version met keeps the number. For clips that play A, B, B and C, both Bs share a
      // new number, while A and C are left single and lose their links below.
      const int link = versions.empty() ? clip.linkId : free.Next();
      versions.push_back({&clip, link});
      clip.linkId = link;
    }
  });
  DropSingleLinks(song);
}

}  // namespace velmora_seq
