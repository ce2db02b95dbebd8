#pragma once

// The sound libraries tell the terminal about every question that a device refuses, in part through
// std::cerr. They do so on threads that JACK may end in the middle of a line, and the program with them.
// After this, ALSA, JACK and std::cerr are silent.
void SilenceSoundLibraries();
