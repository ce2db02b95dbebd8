#pragma once

#include <vector>

#include "instrument/sequencer/clips.h"

// What the song editor does to whole clips. Linked copies follow, unless a line says otherwise.
namespace velmora_seq {

// The clip for notes that lies at this beat, or a new one, which fills a step of the grid and at least a
// beat. Gives its identity, or 0 when the row takes none.
uint32_t PlaceClip(Project& song, int row, float beat, float step);

// Cuts the clips that sound at the beat in two. The first part stays the one that it was. False when no clip
// lies there.
bool SplitClips(Project& song, const ClipSet& clips, float beat);

// Several clips turn round as one, each with its notes; a single one stays in its place.
void MirrorClips(Project& song, const ClipSet& clips);

// The chosen clips of each block's track become one; audio clips don't join. Copies are joined likewise where
// all of them have some. Gives the joined ones of the tracks on which clips were chosen.
bool CanJoinClips(const Project& song, const ClipSet& clips);
std::vector<uint32_t> JoinClips(Project& song, const ClipSet& clips);

void DeleteClips(Project& song, const ClipSet& clips);  // with what the wheels did below them

// What was recorded last.
struct Take {
  uint32_t since = 0;     // an identity: its notes are younger
  Project before, after;  // the song
};
// Takes that out of these clips, and those that have nothing else out of the song. Older clips have their
// length again and older notes, which it may have struck anew or cut, sound as they did. So do the lines.
// What somebody has changed since stays.
void DeleteTake(Project& song, const ClipSet& clips, const Take& take);

// The clip ends after so many beats. What is heard first stays, also of a reversed sound.
void Shorten(Item& clip, float length);
// A voice is often stopped a moment late, and would lie over the first stroke of what comes next. Where one
// of these clips and a sound that was there before overlap by less than a beat, the earlier one ends. Clips
// that only go on where another one of their voice ended have no first stroke.
void EndLateSounds(std::vector<Item>& clips, const ClipSet& arrived, const ClipSet& goingOn = {});

// A new row for sounds, behind the others. -1 when the song has no room for it.
int AddAudioTrack(Project& song, float gain = 1);
// Passes of a voice that lie on each other in this row would fade each other out: the later ones get tracks
// of their own. Gives the last one's row.
int SpreadPasses(Project& song, int row);

void ClearTracks(Project& song, int tracks);  // with all that is set there, bit by bit
void ClearNoteClips(Project& song);
void ClearAudioTracks(Project& song);  // the one for the sidechains stays, empty

}  // namespace velmora_seq
