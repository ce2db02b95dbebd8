#include "instrument/sequencer/arrivals.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <numeric>

#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/joining.h"

namespace velmora_seq {
namespace {

constexpr int kAllRows = (1 << kOscTracks) - 1;
constexpr float kTouching = 0.001f;  // clips that overlap by less lie behind each other

int First(int rows) {
  return rows & -rows;
}

template <class F>
void ForEachRow(int rows, F&& call) {
  for (int t = 0; t < kOscTracks; ++t)
    if (rows >> t & 1) call(t);
}

bool PlayTheSame(const Track& a, const Track& b) {
  const auto isSameNote = [](const Note& x, const Note& y) {
    return x.start == y.start && x.length == y.length && x.pitch == y.pitch;
  };
  return std::equal(
      a.items.begin(), a.items.end(), b.items.begin(), b.items.end(), [&](const Item& x, const Item& y) {
        return x.start == y.start &&
               std::equal(x.notes.begin(), x.notes.end(), y.notes.begin(), y.notes.end(), isSameNote);
      });
}

// Plain blocks that were woken by music of their own are no part of the sound.
int WokenBlocks(const Project& song, const Stage& stage) {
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
  const int first = std::countr_zero(static_cast<unsigned>(rows));
  bool is = false;
  ForEachRow(rows, [&](int row) { is |= !PlayTheSame(song.tracks[first], song.tracks[row]); });
  return is;
}

// Where it lay among others, else on all that the keys play. In place of several tunes it sounds alone.
int RowsOfSingle(const Project& song, const Stage& stage, int home, bool spares) {
  if (home != 0) return RelatedTracks(song, stage.ties, First(home), true);
  const std::vector<int> seats = SeatsOf(song, stage);
  const int noted = RowsWithNotes(song);
  if (spares && (noted & stage.on)) {
    const auto free = std::find_if(seats.begin(), seats.end(), [&](int seat) { return !(seat & noted); });
    return free == seats.end() ? 0 : *free;
  }
  const bool isLayered = stage.on != 0 && !IsBand(song, stage.on);
  return isLayered ? RelatedTracks(song, stage.ties, stage.on, true) : seats.front();
}

// Each to its own row while that is free, the others to the next ones.
std::vector<int> RowsOfSeveral(const Project& song, const Stage& stage, const std::vector<int>& homes) {
  std::vector<int> seats = SeatsOf(song, stage), rows(homes.size());
  const auto take = [&](size_t tune, auto seat) {
    if (seat == seats.end()) return;
    rows[tune] = *seat;
    seats.erase(seat);
  };
  if (stage.chosen != 0) {  // from there on downwards
    std::sort(seats.begin(), seats.end(), [](int a, int b) { return First(a) < First(b); });
    std::erase_if(seats, [&](int seat) { return First(seat) < First(stage.chosen); });
  } else {
    for (size_t i = 0; i < homes.size(); ++i)
      take(i, std::find_if(seats.begin(), seats.end(), [&](int seat) { return seat & First(homes[i]); }));
  }
  for (size_t i = 0; i < homes.size(); ++i)
    if (rows[i] == 0) take(i, seats.begin());
  return rows;
}

}  // namespace

int RowsWithNotes(const Project& song) {
  int rows = 0;
  ForEachRow(kAllRows, [&](int row) {
    for (const Item& clip : song.tracks[row].items) rows |= !clip.notes.empty() << row;
  });
  return rows;
}

int RowsOfInstrument(const Project& song, const Stage& stage) {
  const int parts = stage.on & ~WokenBlocks(song, stage);
  if ((parts & ~stage.plain) == 0) return 0;  // a new sound
  const int rows = RelatedTracks(song, stage.ties, First(parts), true);
  if (parts & ~rows) return 0;
  return stage.chosen != 0 ? stage.chosen : rows;
}

std::vector<int> SeatsOf(const Project& song, const Stage& stage) {
  std::vector<int> seats;
  for (int left = kAllRows; left != 0; left &= ~seats.back())
    seats.push_back(RelatedTracks(song, stage.ties, First(left)));
  std::stable_partition(seats.begin(), seats.end(), [&](int seat) { return (seat & stage.on) != 0; });
  return seats;
}

std::vector<int> FindRows(const Project& song, const Stage& stage, const std::vector<int>& homes,
                          bool spares) {
  const int all = RowsOfInstrument(song, stage);
  if (all != 0) return std::vector<int>(homes.size(), all);
  if (homes.size() != 1) return RowsOfSeveral(song, stage, homes);
  return {stage.chosen != 0 ? stage.chosen : RowsOfSingle(song, stage, homes[0], spares)};
}

int OthersThan(const Project& song, const Stage& stage, const std::vector<int>& rows) {
  const int taken = std::accumulate(rows.begin(), rows.end(), 0, std::bit_or<>());
  return RowsWithNotes(song) & stage.on & ~RelatedTracks(song, stage.ties, taken);
}

int BlocksToSleep(const Project& song, const Stage& stage) {
  const bool isNew = (stage.on & ~stage.plain) == 0;  // there the first one was always on
  return WokenBlocks(song, stage) & ~(isNew ? First(stage.on) : 0);
}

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
  song.length = static_cast<float>(song.BeatsPerBar());
}

std::string NameRows(int rows) {
  std::string names;
  ForEachRow(rows, [&](int row) {
    const bool isLast = (rows >> row) == 1;
    names += names.empty() ? "OSC " : isLast ? " and " : ", ";
    names += std::to_string(row + 1);
  });
  return names;
}

// --- Copied clips

std::vector<CopiedTune> TunesOf(const ClipBoard& board) {
  std::vector<CopiedTune> tunes;
  const auto isBlock = [&](size_t i) { return KindOfRow(board.entries[i].row) == RowKind::kBlock; };
  const auto related = [&](int rows) {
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
      const bool isCopy =
          entry.clip.linkId != 0 && std::any_of(tune.entries.begin(), tune.entries.end(), [&](size_t other) {
            return board.entries[other].clip.linkId == entry.clip.linkId &&
                   board.entries[other].clip.start == entry.clip.start;
          });
      if (!isCopy) tune.entries.push_back(k);
    }
    tunes.push_back(std::move(tune));
  }
  return tunes;
}

namespace {

// What lies below the clip on the row itself, if it lay there, else the wheels.
std::vector<AutomationEnvelope> LanesFor(const ClipBoard& board, const ClipBoard::Entry& entry, int row) {
  for (const ClipBoard::Entry& copy : board.entries) {
    const bool isSame = &copy == &entry || (entry.clip.linkId != 0 && copy.clip.linkId == entry.clip.linkId &&
                                            copy.clip.start == entry.clip.start);
    if (isSame && copy.row == row) return copy.lanes;
  }
  std::vector<AutomationEnvelope> wheels = entry.lanes;
  std::erase_if(wheels, [](const AutomationEnvelope& lane) {
    return lane.target != kTargetPitchBend && lane.target != kTargetModWheel;
  });
  return wheels;
}

// A bend of one tune would bend the others, so lanes stay behind where several lie on each other.
void JoinOverlapping(std::vector<ClipBoard::Entry>& entries) {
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
        entries.push_back({row, entry.clip, LanesFor(board, entry, row)});
        entries.back().clip.unique = false;
      }
    }
    if (count > 1) JoinOverlapping(entries);
    std::move(entries.begin(), entries.end(), std::back_inserter(moved));
  });
  if (!moved.empty()) result.topRow = moved.front().row;
  result.entries.insert(result.entries.begin(), std::make_move_iterator(moved.begin()),
                        std::make_move_iterator(moved.end()));
  return result;
}

}  // namespace velmora_seq
