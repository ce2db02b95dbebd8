#pragma once

#include "instrument/sequencer/project.h"

// Cuts through the notes of a clip. Hands play a hair early and let go a hair late: a note that reaches no
// further over a cut belongs to one side alone. Others sound on both, and what lies before the later side
// tells that they were one.
namespace velmora_seq {

// Beats that a note may lie beside the one that it means. The shortest notes that are written are longer.
inline constexpr float kBeside = 0.12f;

// Whether a note belongs to one side of a cut alone.
bool LiesBefore(double start, double end, double cut);
bool LiesBehind(double start, double end, double cut);

// A clip that ends after so many beats plays what a cut there would leave it: not the first note of the next
// bar, though that came a hair early. The rest waits until the clip is longer.
bool IsPlayed(const Note& note, double length);
inline bool IsPlayed(const Note& note, const Item& clip) {
  return IsPlayed(note, clip.length);
}

// The half beat that a note means which lies a hair beside it. Others mean the place where they are.
double MeantBeat(double beat);
// Likewise, for a whole note: one that ends there doesn't mean it, such as the last one that swings.
double MeantBeat(double start, double end);

// How many beats behind a phrase its copy begins at least, in whole steps, so that it covers none of these
// notes: what counts is which beats the first and the last one mean, not how long that one rings on.
double BehindNotes(double first, double last, double step);

// The clip begins so many beats further on in its music. What lies before it then is hidden, and what was
// hidden comes back.
void MoveStart(Item& clip, float beats);

// The music of a clip that is cut after so many beats. The rest begins there, and is a copy of it until now.
void CutNotes(Item& clip, Item& rest, float beats);

// The whole of a note that sounds since before the clip's beginning, null for one that is struck there.
const Note* WholeOf(const Item& clip, const Note& note);

// The same key, played in the same way.
bool AreAlike(const Note& a, const Note& b);

}  // namespace velmora_seq
