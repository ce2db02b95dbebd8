#pragma once

#include <vector>

#include "instrument/sequencer/midi_file.h"

namespace velmora_seq {

// For each track of a MIDI file the rows that take it, bit by bit.
using ImportedRows = std::vector<int>;

// Which tracks of a MIDI file come, and to which block's track.
class MidiImportChoice {
 public:
  MidiImportChoice() = default;
  // Each comes at most to one block, and each block takes at most one. For each track the blocks that can
  // play it, the best one in front; one that none can play doesn't come by itself.
  explicit MidiImportChoice(std::vector<std::vector<int>> blocks);
  // One instrument, which lies on these rows, plays any number of them: at first all but the drums, or a kit
  // the drums alone. Where there is nothing else, it plays that.
  MidiImportChoice(const std::vector<ParsedMidiTrack>& tracks, int instrument, bool isKit = false);

  bool IsTogether() const { return mInstrument != 0; }
  int Count() const { return static_cast<int>(mBlocks.size()); }
  int Selected() const;
  bool IsSelected(int track) const { return mBlocks[track] >= 0; }
  int BlockOf(int track) const { return mBlocks[track]; }  // -1: it isn't imported
  int TrackOf(int block) const;                            // -1: none
  ImportedRows Rows() const;
  bool IsByHand() const { return mIsByHand; }  // somebody has chosen a block for a track
  int FocusedBlock() const { return mFocus; }

  // Takes the block from the track that had it. -1 for none.
  void Assign(int track, int block);
  // A new one comes to the focused block, then the next one is focused; else to a free one. When all are
  // taken, it replaces one after the other.
  void Toggle(int track);
  // Eight tracks from this one on, for the blocks in their order. All of them for one instrument.
  void SelectFrom(int first);
  void Clear();
  void Focus(int block) { mFocus = block; }
  // Switches a block off, which is focused then, or on: for the track with its number, else for the first one
  // that is left. Gives the track that came in, -1 for none.
  int SwitchBlock(int block);

 private:
  void Put(int track, int block);
  int FreeBlock(int track) const;  // -1: none

  std::vector<int> mBlocks;
  std::vector<std::vector<int>> mWishes;
  int mInstrument = 0;
  bool mIsByHand = false;
  int mFocus = -1;
  int mNext = 0;  // the block that is replaced when all are taken
};

// An earlier track of the file has the same notes: a sound of several layers exports its tune with each.
bool IsCopy(const ParsedMidiSong& file, size_t track);

// Some of the tracks last longer than a song can, see kMaxSongLength. Their end is left out.
bool IsTooLong(const ParsedMidiSong& file, const ImportedRows& rows);

// The song with these tracks, in its own tempo and meter, beside what their rows have. Several tracks for one
// row are put together, and rows of a group play all that one of them takes. None is soloed any more.
// The song grows, and a loop that doesn't hold all of the file ends. See WhyUnfit before you keep it.
Project ImportMidi(const Project& song, const ParsedMidiSong& file, const ImportedRows& rows);

// The notes of the blocks' tracks, where they lie in the song, as far as their clips let them be heard. Empty
// when there are none.
std::vector<ExportMidiTrack> MidiTracksOf(const Project& song);

}  // namespace velmora_seq
