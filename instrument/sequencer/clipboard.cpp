/*
 * Copies clips and the automation below them to a board, works out how far copies lie apart, and
 * pastes them at another beat, row or tempo. Entries keep the beats and rows of the song that they
 * come from; PasteClips moves them by the distance from the board's start. KeepSpeed and
 * FindRoomForSounds change the board itself and so belong before pasting, in this order, since the
 * search for room depends on how long the sounds are. CopyClips leaves the entries row by row and
 * in order of time, which KeepSpeed needs to find neighbours.
 */
#include "instrument/sequencer/clipboard.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>
#include <utility>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/clip_lanes.h"
#include "instrument/sequencer/links.h"

namespace velmora_seq {
namespace {

constexpr float kHair = 0.001f;  // beats
constexpr float kLastWord = 1;   // likewise: the next sound may cover less of one that ran on

// Where the lane rests on the other row, nothing if it can't go there. Volume and pan belong to all audio
// tracks, a knob to its block.
std::optional<float> CarryTo(int from, int to, AutomationEnvelope& lane, const CarryLane& carry) {
  return KindOfRow(to) == RowKind::kBlock ? carry(lane, from, to) : 0.5f;
}

// A sound that was split.
bool GoesOnFrom(const Item& clip, const Item& next) {
  // In a reversed sound the later clip has the earlier stretch of the file. Forwards, a clip with
  // offset 0, length 4 and rate 1 goes on in one with offset 4; reversed, the offset of 4 is in
  // the first clip and the 0 in the next.
  const Item &first = clip.reverse ? next : clip, &second = clip.reverse ? clip : next;
  return !clip.samplePath.empty() && clip.samplePath == next.samplePath && clip.reverse == next.reverse &&
         clip.rate == next.rate && std::fabs(EndOf(clip) - next.start) < kHair &&
         std::fabs(first.sourceOffset + first.length * first.rate - second.sourceOffset) < kHair;
}

}  // namespace

float ClipBoard::Stride(float bar) const {
  if (length < bar - kBeside) return length;
  const double first = MeantBeat(start);
  double last = first;
  for (const Entry& entry : entries) {
    // A sound counts up to a beat before its end, a note only if its clip lets it be heard.
    if (!entry.clip.samplePath.empty()) last = std::max(last, MeantBeat(EndOf(entry.clip) - kLastWord));
    for (const Note& note : entry.clip.notes) {
      const double on = double{entry.clip.start} + note.start;
      if (IsPlayed(note, entry.clip)) last = std::max(last, MeantBeat(on, on + note.length));
    }
  }
  // In bars of 4 a length of 7.8 gives 8, or more if BehindNotes finds that the last note or word
  // needs it.
  return std::max(std::round(length / bar) * bar, static_cast<float>(BehindNotes(first, last, bar)));
}

float ClipBoard::Room(float bar) const {
  float end = start;
  for (const Entry& entry : entries) {
    const Item& clip = entry.clip;
    if (clip.notes.empty()) end = std::max(end, EndOf(clip) - kBeside);
    // Half of a note is enough: one that begins 3 beats behind the start and lasts 2 asks for 4.
    // The result is never more than the length or the stride.
    for (const Note& note : clip.notes)
      if (IsPlayed(note, clip)) end = std::max(end, clip.start + note.start + note.length / 2);
  }
  return std::min({end - start, length, Stride(bar)});
}

bool ClipBoard::BeginsWithMusic() const {
  return std::any_of(entries.begin(), entries.end(), [this](const Entry& entry) {
    // Equality will do, as the start was copied from one of the clips.
    return entry.clip.start == start && entry.clip.samplePath.empty();
  });
}

float ClipBoard::InBar(float bar) const {
  // Tested on both sides of the bar, since fmod would give nearly a whole bar for a start just
  // before one.
  const bool isOnBar = std::fabs(std::remainder(start, bar)) < kHair;
  return BeginsWithMusic() && !isOnBar ? std::fmod(start, bar) : 0;
}

float ClipBoard::Beside(float beat, float bar) const {
  if (!BeginsWithMusic()) return 0;
  // With beats of 1 and bars of 4, a start at 7.5 is an upbeat and gives -0.5. Otherwise the
  // nearer beat counts: 5.25 gives 0.25 and 5.75 gives -0.25, while 5.5 counts as behind, with
  // 0.5.
  const float upbeat = std::ceil(start / bar) * bar - start;
  return upbeat <= beat / 2 ? -upbeat : start - std::ceil(start / beat - 0.5f) * beat;
}

void ClipBoard::KeepSpeed(double songTempo) {
  // From 120 to 60 the ratio is 0.5: a sound of 4 beats takes 2 there. The board takes on the new
  // tempo, so a second call with the same one changes nothing.
  const auto ratio = static_cast<float>(songTempo / std::exchange(tempo, songTempo));
  // Whether clips join is asked of the old places; the loop shifts the new ones as it goes.
  const std::vector<Entry> before = entries;
  const auto goesOn = [&](size_t i) {
    return i > 0 && i < before.size() && before[i].row == before[i - 1].row &&
           GoesOnFrom(before[i - 1].clip, before[i].clip);
  };
  float end = start;
  for (size_t i = 0; i < entries.size(); ++i) {
    Item& clip = entries[i].clip;
    if (!clip.samplePath.empty() && ratio != 1) {
      if (goesOn(i)) clip.start = EndOf(entries[i - 1].clip);
      const bool hasNext = i + 1 < entries.size() && entries[i + 1].row == entries[i].row && !goesOn(i + 1);
      const float room = hasNext ? entries[i + 1].clip.start - clip.start : 0;
      // Sounds that overlapped before may still do so. One that didn't is cut where the next
      // begins: with a ratio of 2, a sound of 3 beats whose neighbour starts 4 beats after it gets
      // 4, not 6.
      const bool overlaps = room < clip.length - kHair;
      clip.length *= ratio;
      clip.sourceOffset *= ratio;
      if (hasNext && !overlaps && clip.length > room) Shorten(clip, room);
      for (AutomationEnvelope& lane : entries[i].lanes)
        for (AutomationPoint& point : lane.points) point.beat *= ratio;
    }
    end = std::max(end, EndOf(clip));
  }
  length = end - start;
}

ClipBoard CopyClips(const Project& song, const ClipSet& clips) {
  ClipBoard board;
  board.tempo = song.tempo;
  board.meterNum = song.meterNum;
  board.meterDen = song.meterDen;
  const ClipSet all = WithCopies(song, clips);
  float end = 0;
  ForEachClip(song, [&](int row, const Item& its) {
    if (!all.contains(its.identity) || !(HeardLength(song, its) > 0)) return;
    Item clip = its;
    // Before the lanes are sliced, so that they end with the clip.
    if (EndOf(its) > song.length) Shorten(clip, HeardLength(song, its));
    // Rows come from the top, so the first chosen clip decides. Copies that were only brought
    // along don't count.
    if (board.topRow < 0 && clips.contains(clip.identity)) board.topRow = row;
    board.start = board.IsEmpty() ? clip.start : std::min(board.start, clip.start);
    end = std::max(end, EndOf(clip));
    board.entries.push_back({row, clip, LanesBelow(song, row, clip)});
    if (KindOfRow(row) == RowKind::kAudio)
      board.entries.back().gain = song.audioTracks[row - kFirstAudioRow].gain;
  });
  board.length = end - board.start;
  const auto bar = static_cast<float>(song.BeatsPerBar());
  // In a song of 16 beats with bars of 4: begins before 4 and ends after 12.
  if (board.start < bar && end > song.length - bar) board.loop = song.length;
  return board;
}

std::vector<uint32_t> PasteClips(Project& song, const ClipBoard& board, float beat, int rows,
                                 const CarryLane& carry) {
  std::vector<uint32_t> pasted;
  std::unordered_map<int, int> links;
  FreeLinkIds free(song);
  bool hasTop = false;
  const int rowsBefore = CountRows(song);
  std::map<int, int> added;  // audio tracks, by the row where they were missing
  const auto rowOf = [&](const ClipBoard::Entry& entry) {
    const int row = entry.row + rows;
    // Compared with the count before pasting, since each added track raises it. Several clips of
    // one missing row share the track that the first of them got; if that was -1, they are all
    // left out.
    if (row < rowsBefore || KindOfRow(entry.row) != RowKind::kAudio) return row;
    const auto [its, isNew] = added.try_emplace(row, -1);
    if (isNew) its->second = AddAudioTrack(song, entry.gain);
    return its->second;
  };
  for (const ClipBoard::Entry& entry : board.entries) {
    const int row = rowOf(entry);
    if (!HasRow(song, row) || KindOfRow(row) != KindOfRow(entry.row)) continue;
    Item clip = entry.clip;
    clip.start += beat - board.start;
    if (EndOf(clip) > song.length) Shorten(clip, song.length - clip.start);
    // Nothing is left of a clip that would begin at the song's end or behind it.
    if (!(clip.length > 0)) continue;
    KeepOnBeat(clip, board.tempo, song.tempo);
    clip.identity = NewIdentity();
    for (Note& note : clip.notes) note.identity = NewIdentity();
    if (clip.linkId != 0) {
      // The first clip of a copied link draws a new number, and the others of that link find it
      // here.
      int& link = links[clip.linkId];
      if (link == 0) link = free.Next();
      clip.linkId = link;
    }
    // A copy of the lane, because carry points it to another block and the board may be pasted
    // again.
    for (AutomationEnvelope lane : entry.lanes)
      if (const auto rest = CarryTo(entry.row, row, lane, carry)) PasteLane(song, row, lane, clip, *rest);
    const bool isTop = !hasTop && entry.row == board.topRow;
    hasTop |= isTop;
    pasted.insert(isTop ? pasted.begin() : pasted.end(), clip.identity);
    ClipsOf(song, row).push_back(std::move(clip));
  }
  for (AudioTrack& track : song.audioTracks) EndLateSounds(track.items, {pasted.begin(), pasted.end()});
  // Clips were appended behind those of their rows, whatever their beat.
  SortClips(song);
  // A clip whose partners found no row, or lay behind the end, would be alone in its link.
  DropSingleLinks(song);
  return pasted;
}

void FindRoomForSounds(const Project& song, ClipBoard& board, float beat, std::optional<int> chosen) {
  std::map<int, int> rows;  // by the row that they come from
  int end = CountRows(song);
  // Rows here are the song's own, so the answer fits a paste that moves nothing up or down. A row
  // serves one source row only, and with a chosen row all others must be empty.
  const auto isFree = [&](int row, int from) {
    const auto isTaken = [row](const auto& its) { return its.second == row; };
    if (std::any_of(rows.begin(), rows.end(), isTaken)) return false;
    const std::vector<Item>& clips = ClipsOf(song, row);
    if (chosen && row != *chosen && !clips.empty()) return false;
    return std::none_of(board.entries.begin(), board.entries.end(), [&](const ClipBoard::Entry& entry) {
      const float start = entry.clip.start + beat - board.start, length = entry.clip.length;
      return entry.row == from && std::any_of(clips.begin(), clips.end(), [&](const Item& clip) {
               const float both = std::min(EndOf(clip), start + length) - std::max(clip.start, start);
               // Two sounds of 1 beat may overlap by half a beat, long ones by a whole one.
               return both > std::min({kLastWord, length / 2, clip.length / 2});
             });
    });
  };
  for (const ClipBoard::Entry& entry : board.entries) {
    if (entry.row <= kFirstAudioRow || rows.contains(entry.row)) continue;
    // The chosen row goes to the first source row that needs one; the others try their own.
    int row = rows.empty() && chosen.value_or(0) > kFirstAudioRow ? *chosen : entry.row;
    if (!HasRow(song, row) || !isFree(row, entry.row))
      for (row = kFirstAudioRow + 1; HasRow(song, row) && !isFree(row, entry.row);) ++row;
    // Numbers behind the last row stand for tracks that PasteClips will add.
    rows[entry.row] = HasRow(song, row) ? row : end++;
  }
  // Only now, since isFree finds the clips of a source row by their old number.
  for (ClipBoard::Entry& entry : board.entries)
    if (const auto its = rows.find(entry.row); its != rows.end()) entry.row = its->second;
}

}  // namespace velmora_seq
