/*
 * Tests notes against scales held as 12-bit masks and finds the nearest note that fits.
 * IsNoteInScale turns a note into its distance from the root and looks up that bit;
 * SnapNoteToScale searches outwards with it, while GetMappedNote searches a mask that counts from
 * C.
 */
#include "instrument/synth/scales.h"

#include <algorithm>

namespace {

constexpr int kAllNotes = 0xFFF;

struct Scale {
  const char* name;
  int notes;  // bit k: the note k semitones above the root
};

// The place in the table is the stored number, so the order must stay. Major is 0xAB5, binary 1010
// 1011 0101: bits 0, 2, 4, 5, 7, 9 and 11.
constexpr Scale kScales[kNumScales] = {
    {"Off (Chromatic)", kAllNotes},
    {"Major (Ionian)", 0xAB5},
    {"Natural Minor (Aeolian)", 0x5AD},
    {"Harm Minor", 0x9AD},
    {"Melodic Minor", 0xAAD},
    {"Dorian", 0x6AD},
    {"Phrygian", 0x5AB},
    {"Lydian", 0xAD5},
    {"Mixolydian", 0x6B5},
    {"Locrian", 0x56B},
    {"Pentatonic Major", 0x295},
    {"Pentatonic Minor", 0x4A9},
    {"Blues", 0x4E9},
    {"Whole Tone", 0x555},
    {"Diminished (Half-Whole)", 0x6DB},
};

constexpr const char* kRoots[12] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};

int PitchClass(int note) {
  // The remainder of a negative number is negative in C++, hence the second step: -2 gives 10.
  return (note % 12 + 12) % 12;
}
bool HasBit(int mask, int bit) {
  return mask >> bit & 1;
}

}  // namespace

bool IsNoteInScale(int note, int root, int scale) {
  if (note < 0 || note > 127) return false;
  if (scale <= 0 || scale >= kNumScales) return true;
  return HasBit(kScales[scale].notes, PitchClass(note - root % 12));
}

int SnapNoteToScale(int note, int root, int scale) {
  if (note < 0 || note > 127) return note;
  // Six semitones either way reach all twelve pitch classes. The lower note is tried first: 61 in
  // C major gives 60, not 62. Below 0 IsNoteInScale says no, so the search goes on upwards.
  for (int distance = 0; distance <= 6; ++distance) {
    if (IsNoteInScale(note - distance, root, scale)) return note - distance;
    if (IsNoteInScale(note + distance, root, scale)) return note + distance;
  }
  return note;
}

int GetMappedNote(int note, int mask) {
  if ((mask & kAllNotes) == 0) return note;
  for (int distance = 0; distance <= 6; ++distance) {
    // Here the upper note is tried first: 61 with only C and D in the mask gives 62.
    if (HasBit(mask, PitchClass(note + distance))) return note + distance;
    if (HasBit(mask, PitchClass(note - distance))) return std::max(note - distance, 0);
  }
  return note;
}

const char* GetRootNoteName(int root) {
  return kRoots[PitchClass(root)];
}

const char* GetScaleName(int scale) {
  return scale >= 0 && scale < kNumScales ? kScales[scale].name : "Off";
}
