#pragma once

// Scales by the numbers that states store: 0 is off, every note belongs to it. Roots count from C.
inline constexpr int kNumScales = 15;

bool IsNoteInScale(int note, int root, int scale);
// The nearest note of the scale, the lower one of two. Notes outside 0 to 127 stay as they are.
int SnapNoteToScale(int note, int root, int scale);
// The nearest note whose pitch class is in the mask (bit 0 is C), the higher one of two, never below 0. An
// empty mask allows all notes.
int GetMappedNote(int note, int mask);

const char* GetRootNoteName(int root);
const char* GetScaleName(int scale);
