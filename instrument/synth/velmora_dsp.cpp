#include "instrument/synth/velmora_dsp.h"

VelmoraDSP<double>::VelmoraDSP(int) {}
VelmoraDSP<double>::~VelmoraDSP() = default;

void VelmoraDSP<double>::Reset(double sampleRate, int blockSize) {
  mSampleRate = sampleRate;
  SetBlockSize(blockSize);
}
void VelmoraDSP<double>::SetBlockSize(int frames) {
  mBlockSize = frames;
}
void VelmoraDSP<double>::SetParam(int, double) {}
void VelmoraDSP<double>::SetTuning(double) {}
void VelmoraDSP<double>::SetOversampling(int, int) {}
void VelmoraDSP<double>::SetDCBlocker(bool, double) {}
void VelmoraDSP<double>::SnapAudioStateToCurrentParams() {}

void VelmoraDSP<double>::ProcessMidiMsg(const iplug::IMidiMsg&, int, bool, bool, bool) {}
bool VelmoraDSP<double>::IsNoteActive(int) const {
  return false;
}
bool VelmoraDSP<double>::HasActiveVoices() const {
  return false;
}
void VelmoraDSP<double>::SilenceVoicesAndClearMidiState() {}

int VelmoraDSP<double>::SnapNoteToScale(int note, int, int) {
  return note;
}
int VelmoraDSP<double>::GetMappedNote(int note, int) {
  return note;
}
