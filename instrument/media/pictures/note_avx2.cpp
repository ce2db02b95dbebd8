namespace {
constexpr int kAtOnce = 4;  // that fit into the registers
}
#include "instrument/media/pictures/note_kernel.inc"

void AddWavesAvx2(const WaveStretch& stretch) {
  AddAll(stretch);
}
