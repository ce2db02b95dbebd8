#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "instrument/sequencer/project.h"

// What is done to the notes of one clip. They are chosen by their identity, so a choice stays with its notes
// through every edit and undo.
namespace velmora_seq {

using NoteChoice = std::unordered_set<uint32_t>;

// One step of the grid long, or less at the clip's end. Gives its identity, 0 when there is no room.
uint32_t AddNote(Item& clip, float start, float step, int pitch);
void EraseNotes(Item& clip, const NoteChoice& notes);
void SetVelocity(Item& clip, const NoteChoice& notes, int velocity);

// Cuts those that sound there in two. The first part stays the note that it was.
bool SplitNotes(Item& clip, const NoteChoice& notes, float place);
// Those of each key become one. The choice holds what has become of them.
bool JoinNotes(Item& clip, NoteChoice& notes);
// Turns them round within the time that they take; all within the clip when none are chosen. What the clip's
// end hides stays where it is.
void MirrorNotes(Item& clip, const NoteChoice& notes);

std::vector<Note> CopyNotes(const Item& clip, const NoteChoice& notes);
// The first one begins at the place; what would begin behind the clip's end is left out. Each takes the place
// of the same note there. Gives the new ones.
NoteChoice PasteNotes(Item& clip, const std::vector<Note>& copied, float place);
float LengthOfNotes(const std::vector<Note>& copied);  // from the first beginning to the last end

// Notes in the hand. Every move starts from where they were when the hand took them.
class NoteDrag {
 public:
  NoteDrag() = default;
  NoteDrag(const Item& clip, const NoteChoice& notes);

  // They stop as one at the borders of the clip and of the keyboard, so rhythm and chord stay. With a step,
  // they stop before the clip's end after whole ones. Those that swing late may reach so far over it, and are
  // cut there.
  void Move(Item& clip, float beats, int keys, float step = 0, float late = 0) const;
  float Ahead(float length) const;  // until the first of them ends with a clip of this length
  // Pulls their ends. None gets shorter than this, and those that are, stay; what the clip's end hides counts
  // only for notes that aren't cut.
  void Stretch(Item& clip, float beats, float shortest) const;

 private:
  template <class F>
  void ForEach(Item& clip, F&& edit) const;

  std::unordered_map<uint32_t, Note> mBefore;
};

}  // namespace velmora_seq
