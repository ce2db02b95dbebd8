/*
 * Brings live playing to the song and its editor: switches for recording, the queue of keys and
 * wheels, notes that the editor plays, and the tracks that record knobs. What concerns the keys
 * and the engine goes through mVelmora.Change, while the flags in mSequencer are atomics that
 * change on the spot. A knob's move reaches the editor only when ArmParamRecord has set the bit of
 * its track.
 */
#include <algorithm>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/effects/slots.h"
#include "instrument/sequencer/project.h"

using P = BlockParam;

void SongDesk::SetMidiSeqRecording(bool on) {
  if (on && !mSequencer.mSeqRecording && mSequencer.mMicArmed) mVelmora.SettleInputs();
  // exchange gives the old value, so a repeated call doesn't raise the revision.
  if (mSequencer.mSeqRecording.exchange(on) != on) ++mSequencer.mRecordRevision;
}
void SongDesk::SetMidiSeqMicArmed(bool on) {
  if (mSequencer.mMicArmed.exchange(on) == on) return;
  ++mSequencer.mRecordRevision;
  if (!on) return;
  mVelmora.SettleInputs();
  mMicTake->Follow();
}

void SongDesk::SetMidiSequencerInputMask(int tracks) {
  // Raised before the command is sent: what already waits in the queue carries the old number and
  // is dropped by ReadMidiSequencerInput.
  if (tracks < 0) ++mVelmora.mKeys->sequencer.mSeries;
  mVelmora.Change([this, tracks] { mVelmora.mKeys->SetSequencerInput(tracks); });
}

bool SongDesk::ReadMidiSequencerInput(MidiSequencerInput& input) {
  SequencerInput& from = mVelmora.mKeys->sequencer;
  // Goes past stale entries within one call, so false means that the queue ran empty. The input
  // may then hold a stale entry.
  while (from.mSeqInputQueue.Pop(input)) {
    if (input.series == from.mSeries) return true;
  }
  return false;
}

void SongDesk::SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int lane) {
  const bool isNote =
      msg.IsNoteOn() || msg.IsNoteOff() || msg.StatusMsg() == iplug::IMidiMsg::kPolyAftertouch;
  if (block < 0 || block >= kNumBlocks || !isNote || msg.mData1 > 127) return;
  // A negative lane stands for the note's own number: note 60 with lane -1 goes to lane 60.
  mVelmora.Change([this, block, msg, lane = lane < 0 ? msg.mData1 : lane] {
    mVelmora.mKeys->PlayEditorNote(block, msg, lane);
  });
}

void SongDesk::SetMidiSequencerSidechainGate(bool on) {
  mVelmora.Change([this, on] {
    mVelmora.mEngine->sidechainGate = on;
    // On overrides the switch in all blocks. Off puts back what each block's own switch says, so
    // nothing has to be remembered.
    for (int b = 0; b < kNumBlocks; ++b)
      mVelmora.Block(b).SetParam(P::kSidechainAM, on || mVelmora.mEngine->BlockSwitch(b, P::kSidechainAM));
  });
}

void SongDesk::ArmParamRecord(int tracks, bool on) {
  const int before =
      on ? mSequencer.mParamRecord.fetch_or(tracks) : mSequencer.mParamRecord.fetch_and(~tracks);
  // Only bits that really flip are reported. With 0b0011 before and tracks 0b0110, switching on
  // gives 0b0100, and switching off gives 0b0010.
  const int changed = (on ? ~before : before) & tracks;
  if (changed == 0) return;
  if (mSequencerEditor) mSequencerEditor->OnParamRecordChanged(changed);
  mVelmora.RedrawEditor();
}

void SongDesk::SetOscParamRecordActive(int block, bool on) {
  if (const int tracks = static_cast<int>(GetLinkedOscMask(block))) ArmParamRecord(tracks, on);
}
void SongDesk::SetGlobalParamRecordActive(bool on) {
  ArmParamRecord(1 << velmora_seq::kGlobalTrack, on);
}
bool SongDesk::GetOscParamRecordActive(int block) const {
  return block >= 0 && block < kNumBlocks && (mSequencer.mParamRecord >> block & 1);
}
bool SongDesk::GetGlobalParamRecordActive() const {
  return mSequencer.mParamRecord >> velmora_seq::kGlobalTrack & 1;
}
bool SongDesk::HasAnyOscParamRecordActive() const {
  return mSequencer.mParamRecord != 0;
}

namespace {

// The track that records a parameter, -1 for none.
int TrackOfParam(int param) {
  if (const int block = kVelmoraParams.PlaceOf(param).block; block >= 0) return block;
  const bool isGlobal = param >= GlobalParam::kMasterVolume && param < kFirstFXParam;
  const bool isPedals = FXTargetOfParam(param).slot >= 0 || FXSendTargetOfParam(param).slot >= 0;
  return isGlobal || isPedals ? velmora_seq::kGlobalTrack : -1;
}

}  // namespace

void SongDesk::RecordTouchedSequencerParameter(int param) {
  if (!mSequencerEditor || mVelmora.mApplyingState || !mVelmora.GetParam(param)) return;
  const int track = TrackOfParam(param);
  if (track < 0 || !(mSequencer.mParamRecord >> track & 1)) return;
  mSequencerEditor->RecordAutomationPoint(track, param,
                                          static_cast<float>(mVelmora.GetParam(param)->GetNormalized()),
                                          mVelmora.mParamsHeld[param]);
}
