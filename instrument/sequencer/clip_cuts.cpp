/*
 * Decides on which side of a cut a note lies, and moves the beginning of a clip without losing the
 * notes that it hides. MoveStart has ShowAll join the visible rests with their wholes in
 * clip.before, then shifts all notes and hides anew, so moving back brings them out again.
 * CutNotes uses MoveStart for the second half and shortens the first one itself.
 */
#include "instrument/sequencer/clip_cuts.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "instrument/sequencer/clips.h"

namespace velmora_seq {
namespace {

constexpr float kSameBeat = 0.0001f;

double End(const Note& note) {
  return double{note.start} + note.length;
}

bool LiesBefore(const Note& note, float cut) {
  // Unqualified, the name would find only this function and not the one that takes three numbers.
  return velmora_seq::LiesBefore(note.start, End(note), cut);
}

// It reaches over the beginning, and this is what is heard of it.
bool GoesOnAs(const Note& hidden, const Note& note) {
  return note.start == 0 && !LiesBefore(hidden, 0) && AreAlike(hidden, note);
}

// All notes as they were before the beginning hid some of them.
void ShowAll(Item& clip) {
  const auto goingOn = std::stable_partition(clip.notes.begin(), clip.notes.end(),
                                             [](const Note& note) { return note.start != 0; });
  std::vector<Note> all(clip.notes.begin(), goingOn), first(goingOn, clip.notes.end());
  for (const Note& hidden : std::exchange(clip.before, {})) {
    const auto rest =
        std::find_if(first.begin(), first.end(), [&](const Note& note) { return GoesOnAs(hidden, note); });
    if (rest == first.end()) {
      Note& note = all.emplace_back(hidden);
      note.identity = NewIdentity();                            // copies of the clip hide it, too
      if (!LiesBefore(hidden, 0)) note.length = -hidden.start;  // its rest was changed or erased
    } else {
      // The rest keeps its identity and a length changed meanwhile: hidden from -1, a rest of 2
      // becomes 3. No longer at 0, it can't match a second hidden note.
      rest->start = hidden.start;
      rest->length -= hidden.start;
    }
  }
  all.insert(all.begin(), first.begin(), first.end());
  clip.notes = std::move(all);
}

}  // namespace

bool LiesBefore(double start, double end, double cut) {
  const double before = cut - start, behind = end - cut;
  // A short tail counts as before the cut if it is no longer than the part in front. LiesBehind
  // needs the front part to be shorter, so a tie goes here.
  return behind <= kSameBeat || (behind <= kBeside && behind <= before);
}

bool LiesBehind(double start, double end, double cut) {
  const double before = cut - start, behind = end - cut;
  return before <= 0 || (before <= kBeside && before < behind);
}

bool IsPlayed(const Note& note, double length) {
  return !LiesBehind(note.start, End(note), length);
}

double MeantBeat(double beat) {
  const double line = std::round(2 * beat) / 2;
  return std::fabs(beat - line) <= kBeside ? line : beat;
}

double MeantBeat(double start, double end) {
  const double beat = MeantBeat(start);
  // Moving the start forward to the line is right only if hardly anything of the note lies in
  // front of it.
  return beat > start && !LiesBehind(start, end, beat) ? start : beat;
}

double BehindNotes(double first, double last, double step) {
  // In steps of 4 from 0, a last beat of 3.5 gives 4, and one of 4 gives 8. The small addend
  // catches quotients that rounding left just below a whole number.
  return (std::floor((last - first) / step + kSameBeat) + 1) * step;
}

bool AreAlike(const Note& a, const Note& b) {
  const auto tag = [](const Note& note) { return note.tag < 0 ? note.pitch : note.tag; };
  return a.pitch == b.pitch && a.velocity == b.velocity && tag(a) == tag(b);
}

// The pointer leads into clip.before and holds only until that list changes.
const Note* WholeOf(const Item& clip, const Note& note) {
  if (note.start != 0) return nullptr;
  const auto whole = std::find_if(clip.before.begin(), clip.before.end(),
                                  [&](const Note& hidden) { return GoesOnAs(hidden, note); });
  return whole == clip.before.end() ? nullptr : &*whole;
}

void MoveStart(Item& clip, float beats) {
  ShowAll(clip);
  std::vector<Note> seen;
  for (Note& note : clip.notes) {
    note.start -= beats;
    if (note.start < 0) {
      // Stored whole, before the visible part is shortened, so that ShowAll can restore it.
      clip.before.push_back(note);
      if (LiesBefore(note, 0)) continue;
      note.length += note.start;
      note.start = 0;
    }
    seen.push_back(note);
  }
  clip.notes = std::move(seen);
  std::stable_sort(clip.notes.begin(), clip.notes.end(),
                   [](const Note& a, const Note& b) { return a.start < b.start; });
}

// Both must come in with the same notes. One at 1 of length 4, cut at 3, leaves 2 beats in the
// clip and 2 at the start of the rest, which keeps the whole from -2.
void CutNotes(Item& clip, Item& rest, float beats) {
  rest.before.clear();
  MoveStart(rest, beats);
  for (Note& note : rest.notes) note.identity = NewIdentity();
  const auto later =
      std::find_if(rest.notes.begin(), rest.notes.end(), [](const Note& note) { return note.start > 0; });
  // MoveStart has sorted the notes, so those in front of later are the ones at 0.
  std::erase_if(rest.before, [&](const Note& hidden) {
    return std::none_of(rest.notes.begin(), later, [&](const Note& note) { return GoesOnAs(hidden, note); });
  });
  std::erase_if(clip.notes, [&](const Note& note) { return !IsPlayed(note, beats); });
  for (Note& note : clip.notes)
    if (!LiesBefore(note, beats)) note.length = beats - note.start;
}

}  // namespace velmora_seq
