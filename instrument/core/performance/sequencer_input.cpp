/*
 * Switches recording and the microphone for the sequencer and counts their changes; the other
 * functions here do nothing, and those with a result give false or 0.
 */
#include "instrument/core/velmora.h"

void Velmora::SetMidiSeqRecording(bool on) {
  // exchange returns the former value, so switching on twice raises the revision once.
  if (mSequencer.mSeqRecording.exchange(on) != on) ++mSequencer.mRecordRevision;
}
void Velmora::SetMidiSeqMicArmed(bool on) {
  // The same counter as for recording: who compares it notices either switch.
  if (mSequencer.mMicArmed.exchange(on) != on) ++mSequencer.mRecordRevision;
}
void Velmora::SetMidiSequencerInputMask(int, int) {}
bool Velmora::ReadMidiSequencerInput(MidiSequencerInput&) {
  return false;
}
void Velmora::SendMidiSequencerEvent(int, const iplug::IMidiMsg&, int) {}
void Velmora::SetMidiSequencerSidechainGate(bool) {}
void Velmora::ReleaseMidiSequencerInputNote(int, int, int, bool, bool) {}
void Velmora::ReleaseMidiSequencerInputNotes(bool) {}
void Velmora::SyncSequencerCarrierModulatorRouting() {}
uint32_t Velmora::GetLinkedOscMask(int) const {
  return 0;
}
void Velmora::SetOscParamRecordActive(int, bool) {}
void Velmora::SetGlobalParamRecordActive(bool) {}
bool Velmora::HasAnyOscParamRecordActive() const {
  return false;
}
void Velmora::RecordTouchedSequencerParameter(int) {}
