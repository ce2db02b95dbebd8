#include "instrument/core/velmora.h"
#include "instrument/synth/scales.h"
#include "instrument/synth/velmora_dsp.h"

void Velmora::SetScale(int, int) {}
const char* Velmora::GetScaleName(int scale) {
  return ::GetScaleName(scale);
}
int Velmora::SnapNoteToScale(int note) const {
  return VelmoraDSP<double>::SnapNoteToScale(note, mModes.mScaleRoot, mModes.mScaleIndex);
}
void Velmora::SetHold(bool) {}
void Velmora::SetHoldOneKeyFlip(bool) {}
void Velmora::KeepLastHeldKey() {}
void Velmora::StartChordRecording() {}
void Velmora::StopChordRecording() {}
void Velmora::ClearRecordedChord() {}
void Velmora::SetRecordedChord(const std::vector<int>&, bool) {}
void Velmora::SetChordModeActive(bool) {}
bool Velmora::ShouldFlipHeldKeys() const {
  return false;
}
void Velmora::SyncKeyFlipChordMode() {}
