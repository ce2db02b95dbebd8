#include <algorithm>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/scales.h"
#include "instrument/synth/velmora_dsp.h"

void Velmora::SendPlayModes() {
  Change([this, modes = mModes]() mutable {
    std::swap(mKeys->modes, modes);
    for (int b = 0; b < kNumBlocks; ++b) Block(b).SetScale(mKeys->modes.mScaleRoot, mKeys->modes.mScaleIndex);
  });
}

void Velmora::SetScale(int root, int scale) {
  mModes.mScaleRoot = (root % 12 + 12) % 12;
  mModes.mScaleIndex = std::clamp(scale, 0, kNumScales - 1);
  SendPlayModes();
  if (!mApplyingState) mPresetModified = true;
  RedrawEditor();
}
bool Velmora::IsNoteInScale(int note) const {
  return ::IsNoteInScale(note, mModes.mScaleRoot, mModes.mScaleIndex);
}
const char* Velmora::GetScaleName(int scale) {
  return ::GetScaleName(scale);
}
int Velmora::SnapNoteToScale(int note) const {
  return VelmoraDSP<double>::SnapNoteToScale(note, mModes.mScaleRoot, mModes.mScaleIndex);
}
bool Velmora::IsHoldActive() const {
  return mKeys->mHoldActive;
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
