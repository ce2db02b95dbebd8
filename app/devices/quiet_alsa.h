#pragma once

// ALSA writes every question that a device refuses into the terminal. Not any more after this.
void SilenceAlsa();
