/*
 * Starts, glides, releases and clears one note of a block. Trigger either carries on the note that
 * sounds or cuts it off into a tail and starts afresh, then sets the glide towards the new pitch.
 * Voices share the last pitch, the smart glide and the tails through the block.
 */
#include "instrument/synth/voice.h"

#include <cmath>

namespace {

constexpr double kLegatoGlideMs = 3;

double Fraction(double x) {
  return x - std::floor(x);
}

}  // namespace

void Voice::Trigger(double velocity, const iplug::NoteStart& note) {
  const BlockSettings& s = mBlock->settings;
  const bool continues =
      mBusy && !mReleased && ((s.legato && note.othersHeld) || (mBlock->activeVoices == 1 && note.returned));
  // Has to come before the new lane is set, since the tail goes on in the old one.
  if (!continues) Cut();

  if (note.lane >= 0) {
    mLane = note.lane & 127;
  } else if (!continues) {
    mLane = mBlock->nextLane++ & 127;
  }
  mTranspose = note.transpose;
  mVelocity = static_cast<float>(velocity);
  mTargetPitch = mBlock->PitchOf(mKey, mTranspose);
  mPitchVersion = mBlock->pitchVersion;
  mReleased = false;
  if (!continues) StartNote();
  // Must run before lastPitch is overwritten, or a glide from it would begin at its own target and
  // be dropped.
  StartGlide(note, continues);
  mBlock->lastPitch = mTargetPitch;
  mBlock->smartGlide.SetPitch(mKey, mTargetPitch);
}

void Voice::StartNote() {
  mBusy = true;
  mAmpEnv.Start();
  mFilterEnv.Start();
  mFadeOut = 0;
  // At 48000 Hz this is 12 frames.
  mFadeIn =
      mBlock->settings.retrigger ? 0 : std::max(1, static_cast<int>(mBlock->sampleRate * kFadeInSeconds));
  mVelocityNow.Jump(mVelocity);
  mPhase = static_cast<uint32_t>(Fraction(mBlock->settings.phase) * 0x1p32);
}

void Voice::StartGlide(const iplug::NoteStart& note, bool continues) {
  const BlockSettings& s = mBlock->settings;
  double from = 0;
  mGlideMs = s.glissando;
  if (continues) {
    from = mPitch;
    if (s.glissando <= 0.001) mGlideMs = kLegatoGlideMs;
  } else if (s.glissando > 0.001 && (s.alwaysGlide || note.glides || note.glideFrom > 0)) {
    // A start given with the note wins, then that of the smart glide; where neither is above 0,
    // the last pitch serves.
    from = note.glideFrom > 0 ? note.glideFrom : s.smartGlide ? mBlock->smartGlide.StartOf(mKey) : 0;
    if (from <= 0) from = mBlock->lastPitch;
  }
  mGlides = from > 0 && std::fabs(from - mTargetPitch) >= 0.01;
  mPitch = mGlideFrom = mGlides ? from : mTargetPitch;
}

void Voice::Release() {
  if (mReleased) return;
  mReleased = true;
  mAmpEnv.Release();
  mFilterEnv.Release();
}

void Voice::Cut() {
  // Before anything was rendered, mEnd holds no sound to run out.
  if (mBusy && mRendered) mBlock->tails.Add(mEnd, mLane);
  Reset();
}

void Voice::Reset() {
  mBusy = mRendered = mEnds = false;
  mReleased = true;
  mAmpEnv.Kill();
  mFilterEnv.Kill();
  mLevel = 0;
  for (FilterState& filter : mFilters) filter.Reset();
  for (auto& memory : mDC) memory[0] = memory[1] = 0;
  for (Follower* f : {&mVelocityNow, &mVolume, &mPan, &mResonance, &mCutoff}) f->Reset();
  mEnd = {};
}
