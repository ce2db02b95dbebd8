#pragma once

#include <array>
#include <vector>

#include "instrument/sequencer/midi_file.h"

namespace velmora_seq {

// For each block the track of a MIDI file that its row takes, -1 for none.
using ImportedTracks = std::array<int, kOscTracks>;

// Which tracks of a MIDI file come to which block's track: each at most to one, and each block takes at most
// one.
class MidiImportChoice {
 public:
  MidiImportChoice() = default;
  explicit MidiImportChoice(int tracks) : mBlocks(tracks, -1) { SelectFrom(0); }  // the first eight

  int Count() const { return static_cast<int>(mBlocks.size()); }
  int Selected() const;
  int BlockOf(int track) const { return mBlocks[track]; }  // -1: it isn't imported
  int TrackOf(int block) const;                            // -1: none
  ImportedTracks Tracks() const;
  int FocusedBlock() const { return mFocus; }

  // Takes the block from the track that had it. -1 for none.
  void Assign(int track, int block);
  // A new one comes to the focused block, then the next one is focused; else to a free one. When all are
  // taken, it replaces one after the other.
  void Toggle(int track);
  // Eight tracks from this one on, for the blocks in their order.
  void SelectFrom(int first);
  void Clear();
  void Focus(int block) { mFocus = block; }
  // Switches a block off, which is focused then, or on: for the track with its number, else for the first one
  // that is left. Gives the track that came in, -1 for none.
  int SwitchBlock(int block);

 private:
  std::vector<int> mBlocks;
  int mFocus = -1;
  int mNext = 0;  // the block that is replaced when all are taken
};

// Some of the tracks last longer than a song can, see kMaxSongLength. Their end is left out.
bool IsTooLong(const ParsedMidiSong& file, const ImportedTracks& tracks);

// The song with these tracks in place of the clips that their blocks had, and with tempo and meter of the
// file. Rows of a group that take none play the same as the group's first one that does. A song that is too
// short becomes longer. See WhyUnfit before you keep it.
Project ImportMidi(const Project& song, const ParsedMidiSong& file, ImportedTracks tracks);

// The notes of the blocks' tracks, where they lie in the song, as far as their clips let them be heard. Empty
// when there are none.
std::vector<ExportMidiTrack> MidiTracksOf(const Project& song);

}  // namespace velmora_seq
