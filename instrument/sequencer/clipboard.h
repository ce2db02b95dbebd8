#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "instrument/sequencer/clips.h"

namespace velmora_seq {

// Copied clips, with the automation below them.
struct ClipBoard {
  struct Entry {
    int row;
    Item clip;
    std::vector<AutomationEnvelope> lanes;  // from the clip's beginning on
    float gain = 1;                         // of its audio track
  };
  std::vector<Entry> entries;
  float start = 0;
  float length = 0;    // of all together
  int topRow = -1;     // of those that the user had chosen; linked copies may lie above
  double tempo = 120;  // of the song that they come from, as its meter
  int meterNum = 4, meterDen = 4;
  bool hasAllRows = false;  // there was no other block that was on
  float loop = 0;           // the length of its song, if it fills that from the first bar to the last one

  bool IsEmpty() const { return entries.empty(); }
  // How far the next copy lies behind this one. A voice is as long as it ran, and a file ends with its last
  // note: what fills a bar goes on by whole bars, and covers no note or word.
  float Stride(float bar) const;
  // What it needs before the end of the song. There what rings on may be cut, and the empty end of a clip.
  float Room(float bar) const;
  // How far it begins behind a beat, or before the nearer one, as an eighth before a bar does. Music keeps
  // this place. A sound doesn't: whoever cuts one out wants it to begin at the playhead.
  float Beside(float beat, float bar) const;
  // How far music begins behind a bar: in an empty song it keeps that, too.
  float InBar(float bar) const;
  bool BeginsWithMusic() const;
  // For a song of another tempo: all clips begin on their beats there, but sounds keep their speed, and one
  // that was split goes on.
  void KeepSpeed(double songTempo);
};

// Linked clips bring their copies along.
ClipBoard CopyClips(const Project& song, const ClipSet& clips);

// Points a lane of one block to the same knob of another one, by number and name, and tells where that one
// rests. Nothing for what belongs to no block.
using CarryLane = std::function<std::optional<float>(AutomationEnvelope& lane, int fromBlock, int toBlock)>;

// Puts the clips in at a beat, so many rows below their own. Audio tracks that are missing there are added,
// as loud as the copied ones; clips that find no row of their kind are left out, and what reaches beyond the
// song is cut. A lane that is new there rests before and behind them. They are linked among each other like
// the copied ones, but not with these. Gives the new clips, the first of the chosen top row in front.
std::vector<uint32_t> PasteClips(Project& song, const ClipBoard& board, float beat, int rows,
                                 const CarryLane& carry);

// Copied sounds that would fade out others, pasted at this beat, get audio tracks where there is room, or new
// ones. Those of another song go to the row that somebody has chosen, if any, and else to empty tracks: the
// faders of others aren't for them.
void FindRoomForSounds(const Project& song, ClipBoard& board, float beat, std::optional<int> chosen = {});

}  // namespace velmora_seq
