/*
 * Decides on which rows arriving music is put, and what happens to the music already there. Sets
 * of rows are ints with one bit for each row, and 0 means none. Rows that belong together form
 * seats, which are ranked by how many notes of a tune their key ranges let through; FindRows
 * chooses among them, depending on linked parts, chosen rows and the wish for spare ones.
 * FileMusic remembers the clips that files left, to recognise them while they are unchanged.
 * Copied clips are split into tunes by TunesOf, and PutOnRows then spreads those over the rows
 * that were found.
 */
#include "instrument/sequencer/arrivals.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <numeric>

#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/joining.h"

namespace velmora_seq {
namespace {

constexpr int kAllRows = (1 << kOscTracks) - 1;
constexpr float kTouching = 0.001f;  // clips that overlap by less lie behind each other

// Leaves only the lowest set bit: 1100 gives 0100, and 0 stays 0.
int First(int rows) {
  return rows & -rows;
}

// Goes from the lowest row up. The mask is copied, so the callback may change the variable it came
// from, as in WokenBlocks, without changing which rows are visited.
template <class F>
void ForEachRow(int rows, F&& call) {
  for (int t = 0; t < kOscTracks; ++t)
    if (rows >> t & 1) call(t);
}

// Velocities and the lengths of the clips don't count here. IsAsLeft adds them.
bool IsSameMusic(const Item& a, const Item& b) {
  const auto isNear = [](float x, float y) { return std::fabs(x - y) < kTouching; };  // they were recorded
  const auto isSameNote = [&](const Note& x, const Note& y) {
    return isNear(x.start, y.start) && isNear(x.length, y.length) && x.pitch == y.pitch;
  };
  return isNear(a.start, b.start) &&
         std::equal(a.notes.begin(), a.notes.end(), b.notes.begin(), b.notes.end(), isSameNote);
}

bool PlayTheSame(const Track& a, const Track& b) {
  return std::equal(a.items.begin(), a.items.end(), b.items.begin(), b.items.end(), IsSameMusic);
}

// Plain blocks that were woken by music of their own are no part of the sound.
int WokenBlocks(const Project& song, const Stage& stage) {
  // Starts with the plain blocks that are on and have notes, then takes out those that double a
  // part that isn't plain.
  int woken = stage.on & stage.plain & RowsWithNotes(song);
  ForEachRow(stage.on & ~stage.plain, [&](int part) {
    ForEachRow(woken, [&](int block) {
      if (PlayTheSame(song.tracks[part], song.tracks[block])) woken &= ~(1 << block);
    });
  });
  return woken;
}

// Several instruments, each with its own part.
bool IsBand(const Project& song, int rows) {
  rows &= RowsWithNotes(song);
  // Without any rows this is 32 and no valid index, but then the loop below doesn't run. A single
  // row is compared with itself, which gives false.
  const int first = std::countr_zero(static_cast<unsigned>(rows));
  bool is = false;
  ForEachRow(rows, [&](int row) { is |= !PlayTheSame(song.tracks[first], song.tracks[row]); });
  return is;
}

// Rows that belong together, those that sound in front.
std::vector<int> SeatsOf(const Project& song, const Stage& stage) {
  std::vector<int> seats;
  // Each turn takes the lowest row left with all that belongs to it. This ends only because
  // RelatedTracks includes the row it was asked about. With rows 0 and 2 tied, the first two seats
  // are 0101 and 0010.
  for (int left = kAllRows; left != 0; left &= ~seats.back())
    seats.push_back(RelatedTracks(song, stage.ties, First(left)));
  std::stable_partition(seats.begin(), seats.end(), [&](int seat) { return (seat & stage.on) != 0; });
  return seats;
}

// Only plain blocks are on.
bool IsNew(const Stage& stage) {
  return (stage.on & ~stage.plain) == 0;
}

// If some of the rows are on, only those count, otherwise all of them as if they were. A key
// counts once however many rows hear it: struck three times within the range of two rows, it adds
// 3 and not 6.
int CountHeard(const Stage& stage, int rows, const Tune& tune) {
  if (rows & stage.on) rows &= stage.on;
  int heard = 0;
  for (int key = 0; key < std::ssize(tune.struck); ++key) {
    bool isHeard = false;
    ForEachRow(rows, [&](int row) { isHeard |= key >= stage.keys[row].low && key <= stage.keys[row].high; });
    if (isHeard) heard += tune.struck[key];
  }
  return heard;
}

int CountAll(const Tune& tune) {
  return std::accumulate(tune.struck.begin(), tune.struck.end(), 0);
}

// Where a tune may return to. In a finished sound it wakes nothing for that, and a layer is no home.
int HomeOf(const Stage& stage, const Tune& tune) {
  // Gives one bit or 0. Only the first row of the home is considered; if it is ruled out, no other
  // one is tried.
  return First(tune.home) & (IsNew(stage) ? kAllRows : stage.on & ~stage.layers);
}

// Gives the related rows only if they hold all parts of the sound. With parts 0111 and related
// rows 0011, the part 0100 is left over and the result is 0.
int LinkedParts(const Project& song, const Stage& stage) {
  const int parts = stage.on & ~WokenBlocks(song, stage);
  if ((parts & ~stage.plain) == 0) return 0;  // a new sound
  const int rows = RelatedTracks(song, stage.ties, First(parts), true);
  return parts & ~rows ? 0 : rows;
}

// Those that share the keyboard: none of them plays all of it, or those that do are layers.
int PartsOfKeyboard(const Project& song, const Stage& stage) {
  const int parts = stage.on & ~WokenBlocks(song, stage);
  Tune all;
  // With each key struck once, CountHeard counts the keys that are reached. Ranges of 0 to 59 and
  // 60 to 127 reach 128 keys together but 60 and 68 alone, so both rows are returned as parts.
  all.struck.fill(1);
  const int heard = CountHeard(stage, parts, all);
  for (const int seat : SeatsOf(song, stage)) {
    const int its = seat & parts;
    if (its != 0 && (its & ~stage.layers) && CountHeard(stage, its, all) == heard) return 0;
  }
  return parts;
}

// Where it lay among others, else on all that the keys play. A part of a keyboard is no home: it may be a
// faint layer of the others.
int RowsOfSingle(const Project& song, const Stage& stage, const Tune& tune) {
  // The best seat lies in front, and only that one is asked whether it is the home. No seat at all
  // means that no row would hear a note of the tune.
  const std::vector<int> seats = SeatsFor(song, stage, tune);
  if (seats.empty()) return 0;
  if (stage.on == 0) return seats.front();
  const int home = PartsOfKeyboard(song, stage) != 0 ? 0 : seats.front() & HomeOf(stage, tune);
  return RelatedTracks(song, stage.ties, home != 0 ? home : stage.on, true);
}

// Each to its own row while that is free, the others to the next ones.
std::vector<int> RowsOfSeveral(const Project& song, const Stage& stage, const std::vector<Tune>& tunes,
                               bool spare) {
  std::vector<int> rows(tunes.size());
  std::vector<std::vector<int>> seats;
  for (const Tune& tune : tunes) seats.push_back(SeatsFor(song, stage, tune));
  int taken = spare ? RowsWithNotes(song) : 0;
  if (stage.chosen != 0) {  // from there on downwards
    // All rows before the first chosen one count as taken: 1000 - 1 gives 0111. The seats are then
    // ordered by row instead of by fit.
    taken |= First(stage.chosen) - 1;
    for (auto& its : seats)
      std::sort(its.begin(), its.end(), [](int a, int b) { return First(a) < First(b); });
  }
  // A seat is taken whole or not at all, and only by a tune that has none yet, so further offers
  // change nothing. A tune that never finds a free one keeps 0.
  const auto take = [&](size_t i, int seat) {
    if (rows[i] == 0 && !(seat & taken)) taken |= rows[i] = seat;
  };
  // Homes are given out in a pass of their own, or an earlier tune could take the row that a later
  // one came from. Chosen rows leave this pass out.
  for (size_t i = 0; i < tunes.size() && stage.chosen == 0; ++i)
    if (!seats[i].empty() && (seats[i].front() & HomeOf(stage, tunes[i]))) take(i, seats[i].front());
  // A part of a keyboard that has no notes may be a faint layer of the others: it isn't free.
  if (spare) taken |= PartsOfKeyboard(song, stage);
  for (size_t i = 0; i < tunes.size(); ++i)
    for (const int seat : seats[i]) take(i, seat);
  return rows;
}

}  // namespace

// Counts add up over several calls. A pitch outside 0 to 127 is counted at the nearer end, which
// keeps the index within the array.
void Tune::Add(const std::vector<Note>& notes) {
  for (const Note& note : notes) ++struck[std::clamp(note.pitch, 0, 127)];
}

// A clip has to reach further than kTouching into the range: one from 0 to 4 isn't found from 4
// on. Clips without notes don't count.
int RowsWithNotes(const Project& song, float from, float to) {
  int rows = 0;
  ForEachRow(kAllRows, [&](int row) {
    for (const Item& clip : song.tracks[row].items)
      if (clip.start < to - kTouching && EndOf(clip) > from + kTouching) rows |= !clip.notes.empty() << row;
  });
  return rows;
}

// Layers have notes, play the same, and each reach as many keys as all rows that are on together.
// The largest such group wins, the first one at a tie: of 00011 and 11100 it is the second.
int LayersOf(const Project& song, const Stage& stage) {
  Tune all;
  all.struck.fill(1);
  int whole = 0, layers = 0;
  ForEachRow(stage.on & RowsWithNotes(song), [&](int row) {
    whole |= (CountHeard(stage, 1 << row, all) == CountHeard(stage, stage.on, all)) << row;
  });
  ForEachRow(whole, [&](int row) {
    int alike = 0;
    ForEachRow(whole,
               [&](int other) { alike |= PlayTheSame(song.tracks[row], song.tracks[other]) << other; });
    // Every row is like itself, so the 1 in the maximum keeps a single row from passing as a
    // layer.
    if (std::popcount(unsigned(alike)) > std::max(std::popcount(unsigned(layers)), 1)) layers = alike;
  });
  return layers;
}

// Chosen rows take the place of the instrument's, but only if its parts are linked or share the
// keyboard. Otherwise the result is 0, whatever is chosen.
int RowsOfInstrument(const Project& song, const Stage& stage) {
  const int linked = LinkedParts(song, stage), rows = linked != 0 ? linked : PartsOfKeyboard(song, stage);
  return rows != 0 && stage.chosen != 0 ? stage.chosen : rows;
}

// The sorting is stable and goes from the weakest criterion to the strongest: the order of rows,
// those that are on, the home, and last the number of notes heard. Of seats that hear 5, 8 and 8
// notes, the home among the two 8s comes first. A tune without notes keeps all seats, or none
// would be left for it.
std::vector<int> SeatsFor(const Project& song, const Stage& stage, const Tune& tune) {
  std::vector<int> seats = SeatsOf(song, stage);
  std::stable_partition(seats.begin(), seats.end(),
                        [&](int seat) { return (seat & HomeOf(stage, tune)) != 0; });
  const auto heard = [&](int seat) { return CountHeard(stage, seat, tune); };
  if (CountAll(tune) != 0) std::erase_if(seats, [&](int seat) { return heard(seat) == 0; });
  std::stable_sort(seats.begin(), seats.end(), [&](int a, int b) { return heard(a) > heard(b); });
  return seats;
}

// Half of the notes is enough: 3 of 6 pass, 2 of 5 don't, as 4 < 5. A tune without notes passes.
bool AreFor(const Stage& stage, int rows, const Tune& tune) {
  return 2 * CountHeard(stage, rows, tune) >= CountAll(tune);
}

// Needs an entry in rows for each tune. One heard note of one tune is enough, and having no tunes
// counts as heard too.
bool AreHeard(const Stage& stage, const std::vector<int>& rows, const std::vector<Tune>& tunes) {
  for (size_t i = 0; i < tunes.size(); ++i)
    if (CountHeard(stage, rows[i], tunes[i]) > 0) return true;
  return tunes.empty();
}

// The first case that fits decides. Linked parts put all tunes on the same rows, even if others
// are chosen for a single one. The result has one entry for each tune, and an entry of 0 means
// that no place was found.
std::vector<int> FindRows(const Project& song, const Stage& stage, const std::vector<Tune>& tunes,
                          bool spare) {
  const size_t count = tunes.size();
  if (LinkedParts(song, stage) != 0) return std::vector<int>(count, RowsOfInstrument(song, stage));
  if (count == 1 && stage.chosen != 0) return {stage.chosen};
  if (count == 1 && !spare) return {RowsOfSingle(song, stage, tunes[0])};
  const std::vector<int> rows = RowsOfSeveral(song, stage, tunes, spare);
  const int shared = spare || stage.chosen != 0 ? 0 : PartsOfKeyboard(song, stage);
  // Where parts share the keyboard, a single tune that isn't back at its home puts all tunes on
  // all parts. One without a row counts as such a tune, since its 0 meets no home.
  for (size_t i = 0; i < count && shared != 0; ++i)
    if (!(rows[i] & HomeOf(stage, tunes[i]))) return std::vector<int>(count, shared);
  return rows;
}

int UnionOf(const std::vector<int>& rows) {
  return std::accumulate(rows.begin(), rows.end(), 0, std::bit_or<>());
}

std::vector<int> FindRowsOrLieOver(const Project& song, const Stage& stage, const std::vector<Tune>& tunes) {
  std::vector<int> rows = FindRows(song, stage, tunes, true);
  // From here on only rows given out in this call are taken. A tune without a spare row may
  // therefore lie over existing notes, but not on another of these tunes.
  int taken = UnionOf(rows);
  for (size_t i = 0; i < tunes.size(); ++i)
    for (const int seat : SeatsFor(song, stage, tunes[i]))
      if (rows[i] == 0 && !(seat & taken)) taken |= rows[i] = seat;
  return rows;
}

int OthersThan(const Project& song, const Stage& stage, const std::vector<Tune>& tunes, float from,
               float to) {
  const int taken = UnionOf(FindRows(song, stage, tunes));
  // Two kinds of rows that are on: those with notes that are unrelated to the tunes' rows, and the
  // tunes' own rows if they have notes within the range.
  const int others = stage.on & ((RowsWithNotes(song) & ~RelatedTracks(song, stage.ties, taken)) |
                                 (RowsWithNotes(song, from, to) & taken));
  if (LinkedParts(song, stage) != 0) return others;
  // A single tune that starts where the last clip on its rows ends meets nothing and simply goes
  // on, so the result is 0. In a band, or with several tunes, all rows that are on and have notes
  // are named.
  const bool goesOn = tunes.size() == 1 && others == 0 && !IsBand(song, taken);
  return goesOn ? 0 : RowsWithNotes(song) & stage.on;
}

// In a new sound the first block that is on stays awake: with 0110 on and both woken, only 0100 is
// returned.
int BlocksToSleep(const Project& song, const Stage& stage) {
  return WokenBlocks(song, stage) & ~(IsNew(stage) ? First(stage.on) : 0);  // there that was always on
}

// kAllRows has the oscillator rows only, so the global track and the audio tracks are cleared by
// themselves. The length can shrink to that of a new song but doesn't grow.
void EmptySong(Project& song) {
  ForEachRow(kAllRows, [&](int row) {
    Track& track = song.tracks[row];
    track.items.clear();
    track.envelopes.clear();
    track.muted = track.solo = false;
  });
  song.tracks[kGlobalTrack].items.clear();
  song.tracks[kGlobalTrack].envelopes.clear();
  ClearAudioTracks(song);
  song.regions.clear();
  song.loopStart = song.loopEnd = 0;
  song.length = std::min(song.length, kNewSongBars * static_cast<float>(song.BeatsPerBar()));
}

// The last row is the one with no higher bit left: 1011 gives OSC 1, 2 and 4. No rows give an
// empty text.
std::string NameRows(int rows) {
  std::string names;
  ForEachRow(rows, [&](int row) {
    const bool isLast = (rows >> row) == 1;
    names += names.empty() ? "OSC " : isLast ? " and " : ", ";
    names += std::to_string(row + 1);
  });
  return names;
}

// --- What files have brought

namespace {

bool HasDrawn(const std::vector<AutomationEnvelope>& lanes) {
  return std::any_of(lanes.begin(), lanes.end(), [](const AutomationEnvelope& lane) {
    return !lane.points.empty() && !lane.FollowsKnob();
  });
}

// Lengths of clips and velocities have to match exactly. IsSameMusic must be asked first: it makes
// sure that both clips have equally many notes, which the comparison of velocities relies on, as
// it gets no end for b.
bool IsAsLeft(const std::vector<Item>& left, const std::vector<Item>& now) {
  const auto isSame = [](const Item& a, const Item& b) {
    return IsSameMusic(a, b) && a.length == b.length &&
           std::equal(a.notes.begin(), a.notes.end(), b.notes.begin(),
                      [](const Note& x, const Note& y) { return x.velocity == y.velocity; });
  };
  return std::equal(left.begin(), left.end(), now.begin(), now.end(), isSame);
}

}  // namespace

// A row with even one clip of the others is stored empty, and such a clip anywhere in the song
// ends isAlone. With sixteen files kept, the oldest makes room for the new one.
void FileMusic::Remember(const Project& song, const ClipSet& others, int woken) {
  constexpr size_t kMostFiles = 16;
  File file{.woken = woken};
  ForEachClip(song, [&](int, const Item& clip) { file.isAlone &= !others.contains(clip.identity); });
  for (int row = 0; row < kOscTracks; ++row) {
    const std::vector<Item>& clips = song.tracks[row].items;
    if (std::none_of(clips.begin(), clips.end(),
                     [&](const Item& clip) { return others.contains(clip.identity); }))
      file.rows[row] = clips;
  }
  if (mFiles.size() == kMostFiles) mFiles.erase(mFiles.begin());
  mFiles.push_back(std::move(file));
}

// A region, a drawn lane or a clip on another kind of row rules out every file. The pointer leads
// into mFiles, so it mustn't be kept past the next Remember, which may erase that entry.
const FileMusic::File* FileMusic::Find(const Project& song) const {
  if (!song.regions.empty()) return nullptr;
  for (int row = 0; row < CountRows(song); ++row)
    if (HasDrawn(LanesOf(song, row)) || (row >= kOscTracks && !ClipsOf(song, row).empty())) return nullptr;
  const auto its = std::find_if(mFiles.begin(), mFiles.end(), [&](const File& file) {
    return file.isAlone &&
           std::equal(file.rows.begin(), file.rows.end(), song.tracks.begin(),
                      [](const auto& left, const Track& now) { return IsAsLeft(left, now.items); });
  });
  return its != mFiles.end() ? &*its : nullptr;
}

// Each row is judged by itself, so files that weren't alone count too, and different rows may
// match different files. A row stored empty can't match, as only rows with notes are asked.
int FileMusic::RowsOf(const Project& song) const {
  int rows = 0;
  ForEachRow(RowsWithNotes(song), [&](int row) {
    const Track& track = song.tracks[row];
    const bool isOfFile = std::any_of(mFiles.begin(), mFiles.end(), [&](const File& file) {
      return IsAsLeft(file.rows[row], track.items);
    });
    rows |= (isOfFile && !HasDrawn(track.envelopes)) << row;
  });
  return rows;
}

// --- Copied clips

std::vector<CopiedTune> TunesOf(const ClipBoard& board) {
  std::vector<CopiedTune> tunes;
  const auto isBlock = [&](size_t i) { return KindOfRow(board.entries[i].row) == RowKind::kBlock; };
  const auto related = [&](int rows) {
    // Repeats until nothing is added, because a new row may bring further links: if row 0 shares a
    // link with row 1, and row 1 another with row 2, it takes the second pass to reach row 2. Link
    // 0 means none and is kept out of the set.
    for (int before = 0; before != rows;) {
      before = rows;
      std::unordered_set<int> links;
      for (const ClipBoard::Entry& entry : board.entries)
        if (entry.row < kOscTracks && (rows >> entry.row & 1) && entry.clip.linkId != 0)
          links.insert(entry.clip.linkId);
      for (const ClipBoard::Entry& entry : board.entries)
        if (entry.row < kOscTracks && links.contains(entry.clip.linkId)) rows |= 1 << entry.row;
    }
    return rows;
  };
  int seen = 0;
  for (size_t i = 0; i < board.entries.size(); ++i) {
    if (!isBlock(i) || (seen >> board.entries[i].row & 1)) continue;
    CopiedTune tune{related(1 << board.entries[i].row), {}};
    seen |= tune.rows;
    for (size_t k = i; k < board.entries.size(); ++k) {
      const ClipBoard::Entry& entry = board.entries[k];
      if (!isBlock(k) || !(tune.rows >> entry.row & 1)) continue;
      // The same link at the same start is one clip lying on several rows, of which the first is
      // kept. The same link at another start is a repetition and stays.
      const bool isCopy =
          entry.clip.linkId != 0 && std::any_of(tune.entries.begin(), tune.entries.end(), [&](size_t other) {
            return board.entries[other].clip.linkId == entry.clip.linkId &&
                   board.entries[other].clip.start == entry.clip.start;
          });
      if (!isCopy) tune.entries.push_back(k);
    }
    tunes.push_back(std::move(tune));
  }
  const auto isFirstAgain = [&](const CopiedTune& tune) {
    const std::vector<size_t>&its = tune.entries, &first = tunes[0].entries;
    return std::equal(its.begin(), its.end(), first.begin(), first.end(), [&](size_t a, size_t b) {
      return IsSameMusic(board.entries[a].clip, board.entries[b].clip);
    });
  };
  // If every tune repeats the first one, they become a single tune on all rows seen, although no
  // link holds them together.
  if (tunes.size() > 1 && board.hasAllRows && std::all_of(tunes.begin(), tunes.end(), isFirstAgain)) {
    tunes[0].rows = seen;
    tunes.resize(1);
  }
  return tunes;
}

namespace {

// The entry itself, or a linked copy of it on that row.
const ClipBoard::Entry* FindCopy(const ClipBoard& board, const ClipBoard::Entry& entry, int row) {
  // A clip without a link matches only itself. Null means that this row has no copy.
  for (const ClipBoard::Entry& copy : board.entries) {
    const bool isSame = &copy == &entry || (entry.clip.linkId != 0 && copy.clip.linkId == entry.clip.linkId &&
                                            copy.clip.start == entry.clip.start);
    if (isSame && copy.row == row) return &copy;
  }
  return nullptr;
}

// What lies below the clip on the row itself, if the tune comes back to its rows, else the wheels.
std::vector<AutomationEnvelope> LanesFor(const ClipBoard& board, const ClipBoard::Entry& entry, int row,
                                         bool isBack) {
  // If the tune is back but this clip has no copy on the row, it gets only the wheels as well.
  if (const ClipBoard::Entry* copy = isBack ? FindCopy(board, entry, row) : nullptr) return copy->lanes;
  std::vector<AutomationEnvelope> wheels = entry.lanes;
  std::erase_if(wheels, [](const AutomationEnvelope& lane) {
    return lane.target != kTargetPitchBend && lane.target != kTargetModWheel;
  });
  return wheels;
}

// A bend of one tune would bend the others, so lanes stay behind where several lie on each other.
void JoinOverlapping(std::vector<ClipBoard::Entry>& entries) {
  // Sorted first, because each clip is compared only with the last joined one. After an end at 4,
  // a clip from 3.9995 stays separate while one from 3.5 is joined.
  std::stable_sort(entries.begin(), entries.end(),
                   [](const auto& a, const auto& b) { return a.clip.start < b.clip.start; });
  std::vector<ClipBoard::Entry> joined;
  for (ClipBoard::Entry& entry : entries) {
    if (joined.empty() || entry.clip.start > EndOf(joined.back().clip) - kTouching) {
      joined.push_back(std::move(entry));
      continue;
    }
    Item& clip = joined.back().clip;
    clip = JoinItems({clip, entry.clip});
    clip.unique = false;
    ReleaseInTime(clip.notes);
    joined.back().lanes.clear();
  }
  entries = std::move(joined);
}

}  // namespace

ClipBoard WithoutCopies(const ClipBoard& board, int row) {
  ClipBoard result = board;
  std::erase_if(result.entries, [](const auto& entry) { return KindOfRow(entry.row) == RowKind::kBlock; });
  std::vector<ClipBoard::Entry> once;
  for (const CopiedTune& tune : TunesOf(board)) {
    // The given row is preferred if the tune lies there, else the tune's lowest: with rows 0110,
    // row 2 stays 2, and row 5 becomes 1.
    const int from = row < kOscTracks && (tune.rows >> row & 1) ? row : std::countr_zero(unsigned(tune.rows));
    for (const size_t i : tune.entries) {
      const ClipBoard::Entry* copy = FindCopy(board, board.entries[i], from);
      once.push_back(copy ? *copy : board.entries[i]);
      once.back().row = from;
    }
  }
  for (ClipBoard::Entry& entry : once) {  // alone, it may get new copies where it comes to
    const auto isCopy = [&](const ClipBoard::Entry& other) { return other.clip.linkId == entry.clip.linkId; };
    if (std::count_if(once.begin(), once.end(), isCopy) == 1) entry.clip.linkId = 0;
  }
  result.entries.insert(result.entries.begin(), once.begin(), once.end());
  return result;
}

// rows[t] belongs to tunes[t], whose entries are positions in this same board. A tune goes to each
// row of its mask, and one with 0 is dropped. Entries on other kinds of rows are kept as they are.
ClipBoard PutOnRows(const ClipBoard& board, const std::vector<CopiedTune>& tunes,
                    const std::vector<int>& rows) {
  ClipBoard result = board;
  std::erase_if(result.entries, [](const auto& entry) { return KindOfRow(entry.row) == RowKind::kBlock; });
  std::vector<ClipBoard::Entry> moved;
  ForEachRow(kAllRows, [&](int row) {
    std::vector<ClipBoard::Entry> entries;
    int count = 0;
    for (size_t t = 0; t < tunes.size(); ++t) {
      if (!(rows[t] >> row & 1)) continue;
      ++count;
      for (const size_t i : tunes[t].entries) {
        const ClipBoard::Entry& entry = board.entries[i];
        // A tune is back only on exactly the rows it came from; some of them are not enough.
        entries.push_back({row, entry.clip, LanesFor(board, entry, row, rows[t] == tunes[t].rows)});
        entries.back().clip.unique = false;
      }
    }
    // Clips of a single tune may overlap as they did before. They are joined only where several
    // tunes meet.
    if (count > 1) JoinOverlapping(entries);
    std::move(entries.begin(), entries.end(), std::back_inserter(moved));
  });
  // Rows were gone through from the lowest up, so the first moved entry has the top one.
  if (!moved.empty()) result.topRow = moved.front().row;
  result.entries.insert(result.entries.begin(), std::make_move_iterator(moved.begin()),
                        std::make_move_iterator(moved.end()));
  return result;
}

}  // namespace velmora_seq
