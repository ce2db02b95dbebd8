#pragma once

// Lengths of the window in units whose pixels come out as an even whole number, if there is one nearby.
namespace blocks {

int EvenSizeBelow(int units, float scale);  // up to 20 less
int EvenSizeNear(int units, float scale);   // up to 20 more or less
// No more than a screen of so many pixels has room for; 0: nobody knows how large it is.
int EvenSizeWithin(int screen, int units, float scale, float screenScale = 1);

}  // namespace blocks
