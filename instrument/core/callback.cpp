/*
 * Renders the sound in slices of at most kMaxFrames and lets other threads change the instrument
 * between them. Changes wait in mChanges and changed parameters in mChangedParams until
 * ProcessSlice takes both under mStateLock; when no slice has come for half a second, OnIdle takes
 * them instead. A slice that finds the lock taken stays silent rather than waiting, unless its own
 * thread renders offline. WholeState holds changes back while a state is replaced, and RenderAlone
 * names the one thread that may render offline.
 */
#include <algorithm>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/core/audio/waiting_midi.h"
#include "instrument/core/editor_link.h"
#include "instrument/core/films.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/velmora.h"
#include "support/dsp/denormals.h"
#include "support/steady_clock.h"

// Where the audio thread and everybody else meet.

namespace {

constexpr int64_t kStreamEnds = 500'000'000;  // nanoseconds without a buffer

void Silence(double* const* outputs, int frames) {
  for (int c = 0; c < 2; ++c) {
    if (outputs[c]) std::fill_n(outputs[c], frames, 0.0);
  }
}

}  // namespace

void Velmora::ProcessMidiMsg(const iplug::IMidiMsg& msg) {
  // The offset within the buffer becomes a place on the running count of frames, so that
  // ProcessSlice can later pick out the messages of each piece.
  if (!IsRenderingOffline()) mWaitingMidi->Add(msg, mPosition + msg.mOffset);
}

void Velmora::ProcessBlock(double** inputs, double** outputs, int nFrames) {
  const NoDenormals quick;
  double* in[2] = {};
  double* out[2] = {};
  for (int start = 0; start < nFrames; start += AudioEngine::kMaxFrames) {
    for (int c = 0; c < 2; ++c) {
      const bool hasInput =
          mSettings.iosEnableMic && inputs && c < NChannelsConnected(iplug::ERoute::kInput) && inputs[c];
      const bool hasOutput = outputs && c < NChannelsConnected(iplug::ERoute::kOutput) && outputs[c];
      in[c] = hasInput ? inputs[c] + start : nullptr;
      out[c] = hasOutput ? outputs[c] + start : nullptr;
    }
    ProcessSlice(in, out, std::min(AudioEngine::kMaxFrames, nFrames - start));
  }
}

void Velmora::ProcessSlice(double** inputs, double** outputs, int nFrames) {
  const bool renders = mRenderThread.load() == std::this_thread::get_id();
  // While another thread renders offline, this one leaves before it moves mPosition, which then
  // belongs to the render.
  if (IsRenderingOffline() && !renders) return Silence(outputs, nFrames);

  const StateLock::AudioThread here(!renders);
  // Counted before the lock is tried: a slice that ends up silent still takes its time, and
  // messages stamped later keep their distance.
  const int64_t start = mPosition.fetch_add(nFrames);
  mLastSlice.store(SteadyNanoseconds(), std::memory_order_relaxed);
  std::unique_lock lock(mStateLock, std::defer_lock);
  if (renders) {
    lock.lock();  // nobody listens, and the file must not have a gap
  } else if (!lock.try_lock()) {
    Silence(outputs, nFrames);
    return mView->ShowSilence(nFrames);
  } else if (IsRenderingOffline()) {
    // Asked again because a render may have begun between the first question and the lock.
    return Silence(outputs, nFrames);
  }
  TakeChanges();
  if (renders) {
    // A render can outrun OnIdle, which makes room otherwise, so all of it is made here.
    mEngine->synth.MakeAllRoom();
    if (auto room = mEffects->MakeRoom()) mEffects->TakeRoom(*room);
  }
  Song().Player().offline = renders;
  Song().Player().inputDelay = InputDelay();
  // The clocks of arpeggiators and LFOs run evenly through what is rendered at once.
  for (int done = 0; done < nFrames;) {
    // A piece never reaches across a jump of the song: 512 frames with a jump after 200 begin with
    // a piece of 200, and the rest follows from the new place.
    const int n = std::min(nFrames - done, Song().Player().FramesToJump());
    const auto behind = [done](double* row) { return row ? row + done : nullptr; };
    double* const in[2] = {behind(inputs[0]), behind(inputs[1])};
    double* const out[2] = {behind(outputs[0]), behind(outputs[1])};
    Song().Player().PrepareKeys(n);
    // While a whole state is applied, messages stay in the queue instead of reaching a
    // half-replaced sound.
    if (!mApplyingState) {
      mWaitingMidi->Take(start + done, n, [this](const iplug::IMidiMsg& msg) {
        if (msg.IsNoteOn()) Song().Player().HearKnobs();
        mKeys->Play(msg);
      });
      // A lost message may have been a note-off, so all keys are released rather than leaving one
      // to hang.
      if (mWaitingMidi->TakeLoss()) mKeys->ReleaseAllKeys(n - 1);
    }
    mKeys->PlaySongNotes(n);
    mEngine->Render(in, out, n);
    done += n;
  }
  Song().mSequencer.transport.Show(Song().Player().Now());
}

bool Velmora::IsStreamRunning() const {
  return SteadyNanoseconds() < mLastSlice.load(std::memory_order_relaxed) + kStreamEnds;
}

void Velmora::TakeChanges() {
  if (mApplyingState) return;
  mChanges.Run();
  mChangedParams.Take([this](int param) { TakeParam(param); });
  mKeys->FollowParams();
}

void Velmora::CatchUp() {
  // Asks without the lock first, so that an idle instrument doesn't take it for nothing.
  if (mApplyingState || (!mChanges.Waits() && !mChangedParams.Any())) return;
  {
    std::lock_guard lock(mStateLock);
    TakeChanges();
  }
  // Outside the lock, so that a starting audio thread doesn't find it taken for mere cleaning up.
  mChanges.Free();
}

void Velmora::OnReset() {
  KeepCapture(*mView, SampleRate());
  // A file has one rate: the next one begins with the first frame of the new one.
  if (mRecording && !mRecording->IsCutShort() && mRecording->SampleRate() != SampleRate()) {
    // The first call ends the file at the old rate and the second begins another. One that was cut
    // short is left to OnIdle, which ends it with a single call.
    ToggleRecording();
    ToggleRecording();
  }
  std::lock_guard lock(mStateLock);
  TakeChanges();
  mEngine->Reset(SampleRate());
  Song().Mic().Restart();
  mKeys->FollowParams();
}

void Velmora::OnIdle() {
  CheckPeriodicAutosave();
  if (mRecording && mRecording->IsCutShort()) ToggleRecording();
  if (!IsStreamRunning()) CatchUp();
  // Room is made here, where there is time for it, and only handed over in the change.
  if (auto room = mEngine->synth.MakeRoom()) Change([this, room] { mEngine->synth.TakeRoom(*room); });
  if (auto room = mEffects->MakeRoom()) Change([this, room] { mEffects->TakeRoom(*room); });
  mChanges.Free();
  Song().Clips().FreeUnused();
  for (int b = 0; b < kNumBlocks; ++b) Block(b).FreeUnused();
  if (Song().mSequencer.mParamRecord && Song().mSequencer.transport.IsPlaying()) {
    for (int i = 0; i < kNumParams; ++i) {
      // A knob that is held still reports no change, so its value is recorded here as long as it
      // is held.
      if (mParamsHeld[i]) Song().RecordTouchedSequencerParameter(i);
    }
  }
  mPresets->GetTransfers().Follow();
  ShowNextMessage();
  ExpirePreviews();
  if (mKeys->mKeysForgotten.exchange(false) && mEditorLink) mEditorLink->ReleasePressedKeys();
  if (mEditorLink) mEditorLink->OnIdle();
}

Velmora::WholeState::WholeState(Velmora& velmora) : mVelmora(velmora) {
  mVelmora.mApplyingState = true;
}

Velmora::WholeState::~WholeState() {
  // Single parameters weren't marked while the flag was set, so all are marked now, and before it
  // falls: otherwise a slice in between could take the other changes without the values that
  // belong to them.
  mVelmora.mChangedParams.MarkAll();
  mVelmora.mApplyingState = false;
  if (!mVelmora.IsStreamRunning()) mVelmora.CatchUp();
}

Velmora::RenderAlone::RenderAlone(Velmora& velmora) : mVelmora(velmora) {
  // The render must call ProcessBlock on the thread that made this object, since ProcessSlice
  // compares thread ids.
  mVelmora.mRenderThread = std::this_thread::get_id();
}

Velmora::RenderAlone::~RenderAlone() {
  mVelmora.mRenderThread = std::thread::id();
}
