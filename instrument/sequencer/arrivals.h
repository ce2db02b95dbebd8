#pragma once

#include <array>
#include <string>
#include <vector>

#include "instrument/sequencer/clipboard.h"
#include "instrument/sequencer/limits.h"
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
  struct Keys {
    int low = 0, high = 127;
  };
  std::array<Keys, kOscTracks> keys{};  // that play each block
  int layers = 0;                       // see LayersOf
};

struct Tune {
  int home = 0;                   // the rows where it lay among others, 0 if it was alone
  std::array<int, 128> struck{};  // how often, for each key

  void Add(const std::vector<Note>& notes);
};

// The one answer for all that arrives: for each tune its rows, 0 when there is no room for it.
// - Blocks that belong together are one instrument, and if there is no other one, it plays everything.
// - In other sounds, and in a new one, where only plain blocks are on, each tune has a row of its own that
//   plays most of it. One that no row plays has none. A single one lies wherever the keys play.
// - Parts of one keyboard and layers play everything together, unless each tune finds its old row.
// What has notes is left alone if the tunes `spare` it, and so are parts of one keyboard that have none.
std::vector<int> FindRows(const Project& song, const Stage& stage, const std::vector<Tune>& tunes,
                          bool spare = false);
// The same beside notes that stay, for tunes that come in any case: those that find no free row lie over
// others.
std::vector<int> FindRowsOrLieOver(const Project& song, const Stage& stage, const std::vector<Tune>& tunes);
int UnionOf(const std::vector<int>& rows);
// Rows with notes that would play along. The user is asked about them first. Only a single tune goes on where
// the last one lies, unless something is there in its beats.
int OthersThan(const Project& song, const Stage& stage, const std::vector<Tune>& tunes, float from = 0,
               float to = kMaxSongLength);

// The rows that play everything; 0 when each tune has its own.
int RowsOfInstrument(const Project& song, const Stage& stage);
// Rows that belong together and play some of the tune, those that play most of it in front.
std::vector<int> SeatsFor(const Project& song, const Stage& stage, const Tune& tune);
// Most notes of the tune lie on keys that play the rows.
bool AreFor(const Stage& stage, int rows, const Tune& tune);
// Some note lies on a key that plays the rows of its tune, or there are no tunes.
bool AreHeard(const Stage& stage, const std::vector<int>& rows, const std::vector<Tune>& tunes);

// Of the blocks that play the whole keyboard, those that have the same notes in the song: whoever made it
// took them for one instrument, though nobody has linked them. 0 when each has a part of its own.
int LayersOf(const Project& song, const Stage& stage);
int RowsWithNotes(const Project& song, float from = 0, float to = kMaxSongLength);  // in these beats
// Plain blocks that are on only because of the notes that they have.
int BlocksToSleep(const Project& song, const Stage& stage);
// Takes the old piece away, with its lanes and regions. A song of a few bars stays as long.
void EmptySong(Project& song);
std::string NameRows(int rows);  // "OSC 3 and 4"

// What files have brought into a song. It makes way for the next one; nothing else does that somebody has
// played, sung or drawn.
class FileMusic {
 public:
  // A file has come, and has woken these blocks. Of the others some may have stayed.
  void Remember(const Project& song, const ClipSet& others, int woken);
  // The song is as a file has left it that came alone, whatever was only set there to listen: a loop, say.
  bool IsAll(const Project& song) const { return Find(song) != nullptr; }
  int WokenBlocks(const Project& song) const { return IsAll(song) ? Find(song)->woken : 0; }  // by that file
  // Rows that have nothing but what a file has left there.
  int RowsOf(const Project& song) const;

 private:
  struct File {
    std::array<std::vector<Item>, kOscTracks> rows;  // without those that others share
    bool isAlone = true;
    int woken = 0;
  };
  const File* Find(const Project& song) const;

  std::vector<File> mFiles;  // the last ones: UNDO may lead back to each
};

// --- Copied clips

// Clips that were linked when they were copied are one tune. So are those of all blocks that were on if they
// play the same: the keys were recorded there.
struct CopiedTune {
  int rows = 0;                 // where it lay
  std::vector<size_t> entries;  // of the clipboard, each clip once
};
std::vector<CopiedTune> TunesOf(const ClipBoard& board);
// For other rows of their own song: each tune once, as it lay on the given row, else on its uppermost one.
// Whoever plays it there has relatives of his own.
ClipBoard WithoutCopies(const ClipBoard& board, int row);
// The same clips on the rows that each tune has found. Those that lie on each other become one. The wheels go
// along, but knobs' lanes only with a tune that has found its own rows: elsewhere others play it.
ClipBoard PutOnRows(const ClipBoard& board, const std::vector<CopiedTune>& tunes,
                    const std::vector<int>& rows);

}  // namespace velmora_seq
