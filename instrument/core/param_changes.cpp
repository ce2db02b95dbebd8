#include <algorithm>
#include <cmath>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/core/pedal_sends.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/waves/sample_loop.h"

using P = BlockParam;

namespace {

// Whether a block may get an effect of its own through it.
bool LetsIntoPedals(int param) {
  const auto [block, own] = kVelmoraParams.PlaceOf(param);
  if (block < 0) return FXSendTargetOfParam(param).slot >= 0;
  return own == P::kSendTo || own == P::kDFM || own == P::kAFM || own == P::kAM || own == P::kBlend;
}

}  // namespace

// Two halves: what concerns other parameters happens at once, wherever the value was changed; what concerns
// the sound waits for the next buffer.
void Velmora::OnParamChange(int paramIdx) {
  if (mApplyingState) return;  // no parameter writes another then, and all reach the sound together
  if (LetsIntoPedals(paramIdx) && mEdits->IsHere() && !mStateLock.IsHeldHere())
    mEffects->Warm(mStateLock, SendsOf(*this), AllModulators(*this));
  if (mStateLock.IsHeldHere()) {
    TakeParam(paramIdx);
    mKeys->FollowParams();
  } else {
    mChangedParams.Mark(paramIdx);
  }
  ChangeOthers(paramIdx);
}

void Velmora::ChangeOthers(int param) {
  const auto [block, own] = kVelmoraParams.PlaceOf(param);
  if (block < 0) return;
  const bool mayEdit = mEdits->IsHere() && !mStateLock.IsHeldHere();
  switch (own) {
    case P::kSampleZeroSnap:
      // While the sound waits there is no time to look for the places.
      if (BlockSwitch(block, P::kSampleZeroSnap) && mayEdit) SnapLoop(block);
      break;
    case P::kArpOn:
      return FollowArpSwitches();
    case P::kSolo:
      return Song().SyncMidiSequencerOscSolo(block);
    case P::kSendTo:
    case P::kDFM:
    case P::kAFM:
    case P::kAM:
    case P::kBlend:
      if (mayEdit) Song().SyncSequencerCarrierModulatorRouting();
      break;
    default:
      break;
  }
}

void Velmora::TakeParam(int param) {
  if (mEngine->SetParam(param, GetParam(param)->Value())) mKeys->NoteParam(param);
}

void Velmora::SetOtherParam(int param, double value) {
  const double before = GetParam(param)->Value(), after = GetParam(param)->Constrain(value);
  if (after == before) return;
  if (mStateLock.IsHeldHere()) TakeForSong(param, after);  // it follows what the song moves
  GetParam(param)->Store(after);
  NoteFollowingParam(param, before);
  OnParamChange(param);
  SendParameterValueFromAPI(param, value, false);
}

// The loop markers show where the loop really lies from now on, and the shift begins at 0 again.
void Velmora::SnapLoop(int block) {
  const double shift = BlockValue(block, P::kSampleLoopShift);
  SampleLoop loop{BlockValue(block, P::kSampleLoopStart) + shift,
                  BlockValue(block, P::kSampleLoopEnd) + shift};
  const auto sample = Block(block).mSample.sampleBuffer.Load();
  if (sample && sample->left.size() >= 2) {
    const double pitch = PitchOfSample(BlockValue(block, P::kSampleBaseNote));
    loop = SnapLoopToZero(*sample, loop, BlockValue(block, P::kPulseWidth) / 100, sample->sampleRate / pitch);
  }
  SetOtherParam(BlockParamIndex(block, P::kSampleLoopShift), 0);
  SetOtherParam(BlockParamIndex(block, P::kSampleLoopStart), std::min(loop.start, loop.end));
  SetOtherParam(BlockParamIndex(block, P::kSampleLoopEnd), std::max(loop.start, loop.end));
}
