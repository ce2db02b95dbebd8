namespace {
constexpr int kAtOnce = 2;  // that fit into the registers
}
#include "instrument/media/pictures/note_kernel.inc"

void AddWavesBaseline(const WaveStretch& stretch) {
  AddAll(stretch);
}
