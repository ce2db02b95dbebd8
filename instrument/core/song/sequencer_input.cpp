#include <algorithm>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/velmora.h"
#include "instrument/effects/slots.h"
#include "instrument/sequencer/project.h"

using P = BlockParam;

void Velmora::SetMidiSeqRecording(bool on) {
  if (mSequencer.mSeqRecording.exchange(on) != on) ++mSequencer.mRecordRevision;
}
void Velmora::SetMidiSeqMicArmed(bool on) {
  if (mSequencer.mMicArmed.exchange(on) == on) return;
  ++mSequencer.mRecordRevision;
  if (on) mMicTake->Follow();
}

void Velmora::SetMidiSequencerInputMask(int mask, int recordMask) {
  if (recordMask == -2) recordMask = mask;
  if (mask < 0) ++mKeys->sequencer.mSeries;
  Change([this, mask, recordMask] { mKeys->SetSequencerInput(mask, recordMask); });
}

bool Velmora::ReadMidiSequencerInput(MidiSequencerInput& input) {
  SequencerInput& from = mKeys->sequencer;
  while (from.mSeqInputQueue.Pop(input)) {
    if (input.series == from.mSeries) return true;
  }
  return false;
}

void Velmora::SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int lane) {
  const bool isNote =
      msg.IsNoteOn() || msg.IsNoteOff() || msg.StatusMsg() == iplug::IMidiMsg::kPolyAftertouch;
  if (block < 0 || block >= kNumBlocks || !isNote || msg.mData1 > 127) return;
  Change(
      [this, block, msg, lane = lane < 0 ? msg.mData1 : lane] { mKeys->PlayEditorNote(block, msg, lane); });
}

void Velmora::SetMidiSequencerSidechainGate(bool on) {
  Change([this, on] {
    mEngine->sidechainGate = on;
    for (int b = 0; b < kNumBlocks; ++b)
      Block(b).SetParam(P::kSidechainAM, on || mEngine->BlockSwitch(b, P::kSidechainAM));
  });
}

void Velmora::SyncSequencerCarrierModulatorRouting() {
  SyncLinkedArpeggiators();
  if (mSequencerEditor) mSequencerEditor->SyncModulatorCarrierCopies();
  if (mModes.mTrackFocus >= 0) RefreshTrackFocus();
}

uint32_t Velmora::GetLinkedOscMask(int block) const {
  if (block < 0 || block >= kNumBlocks) return 0;
  uint32_t linked = 1u << block;
  if (mSequencerEditor) return mSequencerEditor->RelatedTrackMask(linked);
  for (uint32_t before = 0; before != linked;) {
    before = linked;
    for (int b = 0; b < kNumBlocks; ++b) {
      if (!IsBlockModulator(b)) continue;
      const uint32_t route = 1u << b | (static_cast<uint32_t>(BlockValue(b, P::kSendTo)) & 0xFF);
      if (route & linked) linked |= route;
    }
  }
  return linked;
}

void Velmora::ArmParamRecord(int tracks, bool on) {
  const int before =
      on ? mSequencer.mParamRecord.fetch_or(tracks) : mSequencer.mParamRecord.fetch_and(~tracks);
  const int changed = (on ? ~before : before) & tracks;
  if (mSequencerEditor) mSequencerEditor->OnParamRecordChanged(changed);
  RedrawEditor();
}

void Velmora::SetOscParamRecordActive(int block, bool on) {
  if (const int tracks = static_cast<int>(GetLinkedOscMask(block))) ArmParamRecord(tracks, on);
}
void Velmora::SetGlobalParamRecordActive(bool on) {
  ArmParamRecord(1 << velmora_seq::kGlobalTrack, on);
}
bool Velmora::GetOscParamRecordActive(int block) const {
  return block >= 0 && block < kNumBlocks && (mSequencer.mParamRecord >> block & 1);
}
bool Velmora::GetGlobalParamRecordActive() const {
  return mSequencer.mParamRecord >> velmora_seq::kGlobalTrack & 1;
}
bool Velmora::HasAnyOscParamRecordActive() const {
  return mSequencer.mParamRecord != 0;
}

namespace {

// The track that records a parameter, -1 for none.
int TrackOfParam(int param) {
  if (const int block = kVelmoraParams.PlaceOf(param).block; block >= 0) return block;
  const bool isGlobal = param >= GlobalParam::kMasterVolume && param < 2350;
  const bool isPedals = FXTargetOfParam(param).slot >= 0 || FXSendTargetOfParam(param).slot >= 0;
  return isGlobal || isPedals ? velmora_seq::kGlobalTrack : -1;
}

}  // namespace

void Velmora::RecordTouchedSequencerParameter(int param) {
  if (!mSequencerEditor || mApplyingState || !GetParam(param)) return;
  const int track = TrackOfParam(param);
  if (track < 0 || !(mSequencer.mParamRecord >> track & 1)) return;
  mSequencerEditor->RecordAutomationPoint(track, param, static_cast<float>(GetParam(param)->GetNormalized()),
                                          mParamsHeld[param]);
}
