/*
 * Takes a buffer in place through the note layers, the effects and the output stage, while master
 * values and LFOs move the effects' parameters. Render takes up pending changes and adds the
 * layers, RenderPieces skips silence while the effects rest, and RenderEffects cuts what sounds
 * into steps at which Move reads the sources. New effect values and links are stored and flagged
 * by mHasNews; the next step or the next waking carries them into the effects. Levels, tail length
 * and live sources leave through atomics.
 */
#include "effect/engine/effect_engine.h"

#include <algorithm>
#include <cmath>

#include "framework/plugin/midi_msg.h"
#include "instrument/numbers/effect_ids.h"

namespace velmora_fx {
namespace {

constexpr double kMeterFallSeconds = 0.2;
constexpr double kLeastSpan = 0.1;  // seconds: filters remember a sound too

FXSources SourcesOf(const MasterValues::Moment& now) {
  FXSources sources;
  for (int m = 0; m < 8; ++m) sources.macros[m] = now.Macro(m);
  std::copy(now.sources.performance.begin(), now.sources.performance.end(), sources.performance);
  for (int l = 0; l < kNumBlocks; ++l)
    std::copy(now.sources.lfos[l].begin(), now.sources.lfos[l].end(), sources.lfos[l]);
  return sources;
}

}  // namespace

EffectEngine::EffectEngine() {
  mOutput.SetDCBlocker(false, 30);  // what comes in may be meant so
}

void EffectEngine::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  mLfos.Reset(sampleRate);
  if (mLayers) mLayers->Reset(sampleRate);
  mRows.Reset(sampleRate);
  Settle();
  // Has to follow Settle, which resets the units once more through Silence.
  mRows.Warm(mValues, mLinks.effects);
  mRingOut.Reset(sampleRate);
  mOutput.Reset(sampleRate);
  mIsFresh = true;
  UpdateTail();
}

// Every knob is where it was turned to, and the effects begin from there.
void EffectEngine::Settle() {
  mMaster.Arrive();
  mMaster.BeginSlice();
  // Zero frames: the masters take up the wheels without time passing. The LFOs are left out and
  // count as zero until the first step.
  mMaster.Move({.performance = mPlayed}, 0, mSampleRate);
  mRows.Turn(mValues, mLinks.effects, SourcesOf(mMaster.Now()), true);
  // Last, so that the units start empty and with the values just given to them.
  mRows.Silence();
  mHasNews = false;
}

void EffectEngine::SetParam(int number, double value) {
  // The layers keep LFO and master settings of their own, so they get the value whichever branch
  // takes it below.
  if (mLayers) mLayers->SetParam(number, value);
  const ParamPlace place = kVelmoraFXParams.PlaceOf(number);
  if (place.block >= 0) {
    mLfos.SetParam(place.block, place.param, value);
  } else if (number >= kFirstFXParam) {
    mValues.Set(number, value);
    mHasNews = mTailChanged = true;
  } else if (number >= MasterValues::kFirst && number < MasterValues::kFirst + MasterValues::kCount) {
    mMaster.SetKnob(number, value);
  } else if (number == GlobalParam::kMasterVolume) {
    mOutput.SetVolume(value);
  }
}

void EffectEngine::ProcessMidiMsg(const iplug::IMidiMsg& msg) {
  // These LFOs are apart from those in the layers, and get the note even while there are no
  // layers.
  for (int l = 0; msg.IsNoteOn() && l < kNumBlocks; ++l) mLfos.BeginNote(l);
  if (mLayers) mLayers->ProcessMidiMsg(msg);
}

// The former links leave through `links`. The master list lags by one swap: the second line puts
// the old one into mLinks.masters, where it stays until the next call hands it out.
void EffectEngine::SwapLinks(Links& links) {
  std::swap(mLinks, links);
  mMaster.links.swap(mLinks.masters);
  mLfos.Follow(mLinks.lfos);
  mHasNews = mTailChanged = true;
}

void EffectEngine::SetOrder(const EffectRows::Order& order) {
  mOrder = order;
  mRows.SetOrder(order);
  mHasNews = mTailChanged = true;
}

void EffectEngine::UpdateTail() {
  mTail = TailOf(mOrder, mValues, mLinks.effects, mTempo);
  mRingOut.SetSpan(std::max(mTail.echoSpan + mTail.memory, kLeastSpan));
  // Capped before the cast, since an endless tail wouldn't fit an int. Three seconds at 48000 Hz
  // give 144000 frames.
  mTailFrames = static_cast<int>(std::min(mTail.Seconds() * mSampleRate, 1e9));
  mTailChanged = false;
}

void EffectEngine::Render(double* left, double* right, int frames, SongClock clock) {
  if (clock.tempo != mTempo) {
    mTempo = clock.tempo;
    mTailChanged = true;
  }
  if (mTailChanged) UpdateTail();
  // Not done in BeginAnew itself, because the values that should be there at once come after that
  // call.
  if (std::exchange(mBeginsAnew, false)) mMaster.Arrive();
  if (mLayers && !mLayers->IsAtRest()) mLayers->Render(left, right, frames, clock);
  // Compared even when the layers are at rest: a wheel can move without a note.
  if (mLayers && mLayers->Performance() != mPlayed) {
    mPlayed = mLayers->Performance();
    mHasNews = true;
  }
  RenderPieces(left, right, frames, clock);
  mOutput.Process(left, right, frames);
  // Goes on after the effects have come to rest until both meters have fallen to zero; from then
  // on silent buffers aren't scanned.
  if (!mRingOut.Rests() || Level(0) > 0 || Level(1) > 0) ShowLevels(left, right, frames);
}

// The effects wake with the first frame that sounds, and rest at the frame that ends their sound.
void EffectEngine::RenderPieces(double* left, double* right, int frames, SongClock clock) {
  for (int done = 0; done < frames;) {
    double *const l = left + done, *const r = right + done;
    int count = mRingOut.Rests() ? RingOut::SilentFrames(l, r, frames - done) : 0;
    if (count > 0) {
      // The song goes on through silence, so the effects wake at the right beat. At 48000 Hz and
      // two beats a second, 480 silent frames are 0.02 beats.
      clock.beat += count / mSampleRate * clock.BeatsPerSecond();
      done += count;
      continue;
    }
    if (mIsFresh) WakeUp();
    count = mRingOut.PieceLength(frames - done);
    // Before the effects, which overwrite the input in place. Fade below gets what they made of
    // it.
    mRingOut.Hear(l, r, count);
    RenderEffects(l, r, count, clock);
    if (mRingOut.Fade(l, r, count)) {
      mRows.Silence();
      mIsFresh = true;
    }
    done += count;
  }
}

// While the effects rested, their knobs may have been turned.
void EffectEngine::WakeUp() {
  mIsFresh = false;
  // A new step begins at the waking frame, whatever was left of the last one.
  mStepLeft = 0;
  // With no news and nothing moving, the effects are silent already and hold the right values, so
  // the full reset is saved.
  if (mHasNews || mMaster.IsMoving()) Settle();
}

// With zero frames the values are brought up to date while the LFOs stand still and show their
// last outputs. RenderEffects uses this for news that comes in the middle of a step.
FXSources EffectEngine::Move(const SongClock& clock, int frames) {
  MasterValues::Sources sources{.performance = mPlayed};
  if (mLfos.AnyRuns()) {
    if (frames > 0) mLfos.Process(clock, frames);
    sources.lfos = mLfos.Now();
  }
  mMaster.BeginSlice();
  mMaster.Move(sources, frames, mSampleRate);
  const FXSources now = SourcesOf(mMaster.Now());
  ShowSources(now);
  return now;
}

void EffectEngine::ShowSources(const FXSources& now) {
  const auto show = [](std::atomic<float>& shown, double value) {
    shown.store(static_cast<float>(value), std::memory_order_relaxed);
  };
  for (size_t m = 0; m < mLive.macros.size(); ++m) show(mLive.macros[m], now.macros[m]);
  for (size_t l = 0; l < mLive.lfos.size(); ++l)
    for (size_t q = 0; mLinks.lfos[l] != 0 && q < 4; ++q) show(mLive.lfos[l][q], now.lfos[l][q]);
}

void EffectEngine::RenderEffects(double* left, double* right, int frames, SongClock& clock) {
  mRows.SetTempo(clock.tempo, clock.running);
  for (int done = 0; done < frames;) {
    const bool steps = mStepLeft == 0 && (mLfos.AnyRuns() || mMaster.IsMoving());
    if (steps) mStepLeft = kStep;
    if (steps || mHasNews) {
      mRows.Turn(mValues, mLinks.effects, Move(clock, steps ? kStep : 0), mHasNews);
      mHasNews = false;
    }
    // A step outlives the piece. While something moves, 100 frames are cut into 32, 32, 32 and 4,
    // and the next piece begins with the 28 that are left. With nothing moving, the rest is one
    // run.
    const int count = mStepLeft > 0 ? std::min(mStepLeft, frames - done) : frames - done;
    mStepLeft = std::max(mStepLeft - count, 0);
    mRows.Process(left + done, right + done, count);
    clock.beat += count / mSampleRate * clock.BeatsPerSecond();
    done += count;
  }
}

void EffectEngine::ShowLevels(const double* left, const double* right, int frames) {
  const double* const rows[] = {left, right};
  for (int side = 0; side < 2; ++side) {
    double peak = 0;
    for (int i = 0; i < frames; ++i) peak = std::max(peak, std::abs(rows[side][i]));
    // The fall depends on time and not on buffer size: to about 37 percent in kMeterFallSeconds.
    // Below 1e-6 it becomes exactly zero, which Render waits for.
    const double fallen = Level(side) * std::exp(-frames / (kMeterFallSeconds * mSampleRate));
    mLevels[side].store(static_cast<float>(std::max(peak, fallen > 1e-6 ? fallen : 0)),
                        std::memory_order_relaxed);
  }
}

}  // namespace velmora_fx
