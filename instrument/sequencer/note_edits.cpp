/*
 * Edits the notes of a clip in place, finding them by identity because their positions in the list
 * change. Splitting, mirroring and pasting sort the list by start again, while adding and dragging
 * leave its order alone. Copied notes pass from CopyNotes to PasteNotes and LengthOfNotes, which
 * rely on the earliest being first. A drag keeps the notes as they were taken and works out each
 * new state from those, so its steps don't add up.
 */
#include "instrument/sequencer/note_edits.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/joining.h"

namespace velmora_seq {
namespace {

constexpr float kHair = 0.001f;  // beats that are no note
constexpr int kNewVelocity = 100;

float End(const Note& note) {
  return note.start + note.length;
}

void SortByStart(std::vector<Note>& notes) {
  std::stable_sort(notes.begin(), notes.end(),
                   [](const Note& a, const Note& b) { return a.start < b.start; });
}

}  // namespace

// With a clip of 4 beats, a start at 3.75 and a step of 0.5, the note gets 0.25. The new note goes
// to the end of the list, whatever its start.
uint32_t AddNote(Item& clip, float start, float step, int pitch) {
  const float length = std::min(clip.length - start, step);
  if (!(length > kHair)) return 0;
  clip.notes.push_back({start, length, pitch, kNewVelocity, false, pitch, NewIdentity()});
  return clip.notes.back().identity;
}

void EraseNotes(Item& clip, const NoteChoice& notes) {
  std::erase_if(clip.notes, [&](const Note& note) { return notes.contains(note.identity); });
}

void SetVelocity(Item& clip, const NoteChoice& notes, int velocity) {
  for (Note& note : clip.notes) {
    if (notes.contains(note.identity)) note.velocity = std::clamp(velocity, 1, 127);
  }
}

// A note from 1 to 3 cut at 1.5 leaves parts of 0.5 and 1.5 beats. Within a hair of either end
// nothing is cut, so no part is left without length.
bool SplitNotes(Item& clip, const NoteChoice& notes, float place) {
  // Gathered apart, since adding to the clip's list during the loop could move the notes under it.
  std::vector<Note> later;
  for (Note& note : clip.notes) {
    if (!notes.contains(note.identity) || place <= note.start + kHair || place >= End(note) - kHair) continue;
    later.push_back(note);
    later.back().identity = NewIdentity();
    later.back().start = place;
    later.back().length = End(note) - place;
    // Shortened last, because the later part's length is taken from the old end.
    note.length = place - note.start;
  }
  clip.notes.insert(clip.notes.end(), later.begin(), later.end());
  SortByStart(clip.notes);
  return !later.empty();
}

bool JoinNotes(Item& clip, NoteChoice& notes) {
  std::vector<int> chosen, joined;
  for (int i = 0; i < std::ssize(clip.notes); ++i) {
    if (notes.contains(clip.notes[i].identity)) chosen.push_back(i);
  }
  // The other JoinNotes works with places in the list, so identities are turned into places and
  // back. When it fails, the choice stays as it was.
  if (!JoinNotes(clip, chosen, &joined)) return false;
  notes.clear();
  for (const int i : joined) notes.insert(clip.notes[i].identity);
  return true;
}

void MirrorNotes(Item& clip, const NoteChoice& notes) {
  // With a choice, the borders start crossed over and close in on its notes; without one, they are
  // the clip's own.
  float low = notes.empty() ? 0 : clip.length, high = notes.empty() ? clip.length : 0;
  std::vector<Note*> meant;
  for (Note& note : clip.notes) {
    if (!IsPlayed(note, clip) || (!notes.empty() && !notes.contains(note.identity))) continue;
    // An end behind the clip's would put the mirrored start before the clip.
    note.length = std::min(note.length, clip.length - note.start);
    low = std::min(low, note.start);
    high = std::max(high, End(note));
    meant.push_back(&note);
  }
  // Chosen notes from 0 to 1 and 1 to 3 change to 2 to 3 and 0 to 2. The pointers hold only until
  // the list is sorted, so that has to wait.
  for (Note* note : meant) note->start = std::max(low + (high - End(*note)), 0.0f);
  SortByStart(clip.notes);
}

std::vector<Note> CopyNotes(const Item& clip, const NoteChoice& notes) {
  std::vector<Note> copied;
  for (const Note& note : clip.notes) {
    if (notes.contains(note.identity)) copied.push_back(note);
  }
  SortByStart(copied);
  return copied;
}

NoteChoice PasteNotes(Item& clip, const std::vector<Note>& copied, float place) {
  NoteChoice pasted;
  for (Note note : copied) {
    // Notes copied from 2 and 3 land on 5 and 6 when the place is 5.
    note.start += place - copied.front().start;
    note.length = std::min(clip.length - note.start, note.length);
    if (!(note.length > 0)) continue;
    const auto isSame = [&](const Note& its) {
      // Notes of this same paste are spared, so copied ones that lie close together on a key don't
      // remove each other.
      return its.pitch == note.pitch && std::fabs(its.start - note.start) <= kBeside &&
             !pasted.contains(its.identity);
    };
    std::erase_if(clip.notes, isSame);
    note.identity = NewIdentity();
    pasted.insert(note.identity);
    clip.notes.push_back(note);
  }
  SortByStart(clip.notes);
  return pasted;
}

float LengthOfNotes(const std::vector<Note>& copied) {
  float end = 0;
  for (const Note& note : copied) end = std::max(end, End(note));
  return copied.empty() ? 0 : end - copied.front().start;
}

NoteDrag::NoteDrag(const Item& clip, const NoteChoice& notes) {
  for (const Note& note : clip.notes) {
    if (notes.contains(note.identity)) mBefore[note.identity] = note;
  }
}

template <class F>
void NoteDrag::ForEach(Item& clip, F&& edit) const {
  for (Note& note : clip.notes) {
    if (const auto before = mBefore.find(note.identity); before != mBefore.end()) edit(note, before->second);
  }
}

// Ends at 3 and 3.5 in a clip of 4 leave 0.5. A note that already reaches over the end leaves 0.
float NoteDrag::Ahead(float length) const {
  float ahead = length;
  for (const auto& [identity, note] : mBefore) ahead = std::min(ahead, std::max(length - End(note), 0.0f));
  return ahead;
}

void NoteDrag::Move(Item& clip, float beats, int keys, float step, float late) const {
  float back = clip.length, ahead = Ahead(clip.length) + late;
  int down = 127, up = 127;
  for (const auto& [identity, note] : mBefore) {
    back = std::min(back, note.start);
    down = std::min(down, note.pitch);
    up = std::min(up, 127 - note.pitch);
  }
  // With 0.6 beats of room and a step of 0.25, they stop after 0.5. The hair keeps a quotient just
  // below a whole number from losing a step.
  if (beats > ahead && step > 0) ahead = std::floor(ahead / step + kHair) * step;
  beats = std::clamp(beats, -back, ahead);
  keys = std::clamp(keys, -down, up);
  ForEach(clip, [&](Note& note, const Note& before) {
    note.start = before.start + beats;
    // A note pushed over the end by lateness is cut there, but one that already reached further
    // keeps its old end. Moving back restores the full length.
    note.length = std::min(before.length, std::max(clip.length, End(before)) - note.start);
    note.pitch = before.pitch + keys;
  });
}

void NoteDrag::Stretch(Item& clip, float beats, float shortest) const {
  ForEach(clip, [&](Note& note, const Note& before) {
    // Shortening starts from the end that can be seen: a note of 2 beats at 3 in a clip of 4 goes
    // to 0.75 when pulled by -0.25. Lengthening never goes below the old length, so a cut note
    // stays as it was.
    const float seen = std::min(before.length, clip.length - before.start);
    const float room = std::max(clip.length - before.start, before.length);
    if (beats == 0 || seen <= 0)  // a shorter clip may have hidden it since it was chosen
      note.length = before.length;
    else if (beats < 0)
      note.length = std::max(seen + beats, std::min(seen, shortest));
    else
      note.length = std::clamp(seen + beats, before.length, room);
  });
}

}  // namespace velmora_seq
