#pragma once

#include "instrument/sequencer/project.h"

namespace velmora_seq {

// The most notes of these rows that sound at once.
int MostNotesAtOnce(const Project& song, int rows);

// How loud each of several bare waves may be beside one that plays alone, 0 to 1, so that nearly every song
// with so many notes at once stays within full scale. It comes in steps, by which one knows it again, also in
// a song that was loaded: a level between them was chosen by somebody.
double BandLevel(int notes);
bool IsBandLevel(double level);

}  // namespace velmora_seq
