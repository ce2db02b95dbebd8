#pragma once

#include <string>
#include <vector>

#include "instrument/sequencer/clipboard.h"
#include "instrument/sequencer/links.h"

// Where music goes that comes from elsewhere: from a file, or copied in another song. A tune is what one
// instrument plays; sets of blocks and rows are bits.
namespace velmora_seq {

// What the song is played on.
struct Stage {
  BlockTies ties;
  int on = 0;      // blocks that aren't switched off
  int plain = 0;   // of all blocks, those that are as in a new sound
  int chosen = 0;  // rows that somebody has chosen by hand, with all that belong to them
};

// The one answer for all that arrives: for each tune its rows, 0 when there is no room for it. Blocks that
// belong together are one instrument, and if there is no other one, it plays everything. In other sounds, and
// in a new one, where only plain blocks are on, each tune has its own row. `homes` are the rows where the
// tunes lay, 0 for those that had none. A single tune makes room for what is there if it `spares` that.
std::vector<int> FindRows(const Project& song, const Stage& stage, const std::vector<int>& homes,
                          bool spares = false);
// Rows with other notes, which would play along. The user is asked about them first. What is linked to a row
// that is taken gets its notes.
int OthersThan(const Project& song, const Stage& stage, const std::vector<int>& rows);

// The rows that play everything; 0 when each tune has its own.
int RowsOfInstrument(const Project& song, const Stage& stage);
// Rows that belong together, in the order in which tunes take them.
std::vector<int> SeatsOf(const Project& song, const Stage& stage);

int RowsWithNotes(const Project& song);
// Plain blocks that are on only because of the notes that they have.
int BlocksToSleep(const Project& song, const Stage& stage);
// Takes the old piece away, with its lanes and regions.
void EmptySong(Project& song);
std::string NameRows(int rows);  // "OSC 3 and 4"

// --- Copied clips

// Clips that were linked when they were copied are one tune.
struct CopiedTune {
  int rows = 0;                 // where it lay
  std::vector<size_t> entries;  // of the clipboard, each clip once
};
std::vector<CopiedTune> TunesOf(const ClipBoard& board);
// The same clips on the rows that each tune has found. Those that lie on each other become one. Knobs' lanes
// stay on their own row, the wheels go along.
ClipBoard PutOnRows(const ClipBoard& board, const std::vector<CopiedTune>& tunes,
                    const std::vector<int>& rows);

}  // namespace velmora_seq
