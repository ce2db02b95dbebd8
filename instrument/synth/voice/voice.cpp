#include "instrument/synth/voice/voice.h"

#include <cmath>
#include <utility>

#include "support/random.h"

void Voice::Init(BlockState& block, int slot) {
  mBlock = &block;
  mSlot = slot;
  Random random(slot);
  for (float& drift : mDrift) drift = static_cast<float>(random.Bipolar() * 0.000025);
}

void Voice::SetSampleRateAndBlockSize(double sampleRate, int) {
  mLfos.fill(SynthLFO(sampleRate));
}

void Voice::Trigger(double velocity, const iplug::NoteStart& note) {
  const bool continues =
      mBusy && !mReleased &&
      ((mBlock->settings.legato && note.othersHeld) || (mBlock->activeVoices == 1 && note.returned));
  CutOthers(note);
  if (!continues) Cut();
  mUsed = true;

  if (note.lane >= 0) {
    mLane = note.lane & 127;
  } else if (!continues) {
    mLane = mBlock->nextLane++ & 127;
  }
  mTranspose = note.transpose;
  mFlipFlop = note.flipFlop;
  mKeyPress = note.keyPress;
  mVelocity = static_cast<float>(velocity);
  mReleased = false;
  UpdatePitch();
  StartGlide(note, continues);
  if (!continues) StartNote();
  mBlock->lastPitch = mTargetPitch;
  mBlock->lastVoice = mSlot;
  mBlock->smartGlide.SetPitch(mKey, mTargetPitch);
}

// Some notes end others: an arpeggiator's next key press all those of the one before, and a note that begins
// at once the same key's fading sound, which would add to it or take from it by chance.
void Voice::CutOthers(const iplug::NoteStart& note) {
  const bool instant = mBlock->settings.attack <= 0.001;
  if (!instant && note.keyPress == 0) return;
  for (int i = 0; i < mBlock->activeVoices; ++i) {
    Voice& other = mBlock->voices[i];
    if (&other == this || !other.mBusy) continue;
    const bool otherPress = note.keyPress != 0 && other.mKeyPress != 0 && other.mKeyPress != note.keyPress;
    const bool fades = instant && other.mReleased && other.mSoundingKey == mSoundingKey;
    if (otherPress || fades) other.Cut();
  }
}

void Voice::UpdatePitch() {
  mPitchVersion = mBlock->pitchVersion;
  mTargetPitch = mBlock->PitchOf(mSoundingKey, mTranspose);
  mNote = mBlock->settings.keyTracking ? mBlock->NoteOf(mSoundingKey, mTranspose) : 69;
}

void Voice::StartGlide(const iplug::NoteStart& note, bool continues) {
  const BlockSettings& s = mBlock->settings;
  double from = 0;
  const bool glissando = s.glissando > 0.001 || mBlock->modulation.Links(BlockParam::kGlissando);
  mLegato = continues;
  if (continues) {
    from = mPitch;
  } else if (glissando && (s.alwaysGlide || note.glides || note.glideFrom >= 0)) {
    from = note.glideFrom >= 0 ? PitchOn(note.glideFrom)
           : s.smartGlide      ? mBlock->smartGlide.StartOf(mKey)
                               : 0;
    if (from <= 0) from = mBlock->lastPitch;
  }
  mGlides = from > 0 && std::fabs(from - mTargetPitch) >= 0.01;
  mPitch = mGlideFrom = mGlides ? from : mTargetPitch;
}

// Hz at which a key sounds at this moment, or sounded last.
double Voice::PitchOn(int key) const {
  const Voice* found = nullptr;
  for (int i = 0; i < mBlock->activeVoices; ++i) {
    const Voice& voice = mBlock->voices[i];
    if (&voice == this || !voice.mBusy || voice.mSoundingKey != key) continue;
    if (!found || voice.mStartOrder > found->mStartOrder) found = &voice;
  }
  return found ? found->mPitch : mBlock->smartGlide.PitchOf(key);
}

void Voice::Transpose(double semitones) {
  mTranspose = semitones;
  UpdatePitch();
  StartGlide({}, true);
  mBlock->lastPitch = mTargetPitch;
}

void Voice::StartNote() {
  const BlockSettings& s = mBlock->settings;
  mDCVersion = mBlock->dc.version;
  mBusy = true;
  mAmpEnv.Start();
  mFilterEnv.Start();
  mVelocityNow.Jump(mVelocity);

  // By chance, but the same in every render: what counts is where in the song the note lies.
  const auto place = static_cast<uint64_t>(std::llround(std::max(mBlock->transport.beat, 0.0) * 1000));
  Random random(place * 0x2545F4914F6CDD1D + mSoundingKey * 8 + mBlock->index);
  mSeed = mRandom = static_cast<uint32_t>(random.Next()) | 1;
  mPulseWidthOffset = 0;
  if (s.pulseWidthRandom > 0.001) {
    mPulseWidthOffset = static_cast<float>(0.5 * s.pulseWidthRandom * random.Bipolar());
  }
  mDrive.Reset(mRandom);
  mSampleVersion = -1;  // so that one begins with the first frame, or when the held note changes to it
  mLfoValues.fill(0);
  for (int i = 0; i < 4; ++i) {
    const SynthLFO& shared = mBlock->lfoStates[i];
    mLfos[i].Trigger(mBlock->lfos[i], shared.Phase(), shared.Cycle(),
                     static_cast<uint32_t>(random.Next()) | 1);
  }
  // A key's waves run on together in all blocks, also unheard: so they meet alike each time, whatever their
  // pitches are, and in a block that is switched on under a held key. Keys are apart by chance.
  constexpr double kTurn = 1000, kApart = 5;  // seconds
  const SongClock& clock = mBlock->transport;
  mRunFor = std::fmod(std::max(clock.beat, 0.0) / clock.BeatsPerSecond(), kTurn) +
            kApart * Random(static_cast<uint64_t>(mSoundingKey)).Uniform();
  mFadeIn = 0;
  if (!s.retrigger) FadeIn(kSoftStart);
}

void Voice::Release() {
  if (mReleased) return;
  mReleased = true;
  mAmpEnv.Release();
  mFilterEnv.Release();
  for (SynthLFO& lfo : mLfos) lfo.Release();
}

void Voice::Cut() {
  if (mBusy && mRendered) mBlock->tails.Add(mEnd, mLane);
  Reset();
}

void Voice::FadeOut() {
  if (!mBusy) return;
  if (!mRendered) return Reset();
  Release();
  if (mFadeOut == 0) mFadeOut = kFadeFrames;
}

void Voice::Reset() {
  if (!std::exchange(mUsed, false)) return;  // there are hundreds, and most of them rest
  mBusy = mRendered = mEnds = mSplit = mStereo = false;
  mPartCount = 0;
  for (FineWave& fine : mFine) fine.Reset();
  mReleased = true;
  mAmpEnv.Kill();
  mFilterEnv.Kill();
  mLevel = 0;
  mFadeOut = mSwell = 0;
  for (Follower* f : {&mVelocityNow, &mResonance, &mCutoff}) f->Reset();
  for (SoftFollower* f : {&mVelSens, &mVolume, &mPan, &mPhase, &mPulseWidth}) f->Reset();
  for (SoftFollower& f : mSendGains) f.Reset();
  mRetuned.Jump(0);
  for (Input& input : mInputs) input = {};
  for (auto& blends : mBlock->inputs.spectral) {
    if (!blends.empty()) blends[mSlot].Reset();
  }
  mCarrier.Reset();
  mSampleWidth.Reset();
  mSteepCutoff.Reset();
  for (FilterState& filter : mFilters) filter.Reset();
  for (auto& memory : mDC) memory[0] = memory[1] = 0;
  mEnd = {};
}

std::pair<double, double> Voice::CycleAges(double youngest) const {
  const auto wave = static_cast<Wave>(mBlock->settings.waveform);
  if (!mRendered || mLastStep <= 0 || wave == Wave::kNoise || wave == Wave::kSample) return {-1, -1};
  const double cycle = 1 / mLastStep, age = mParts[0].phase * 0x1p-32 * cycle;
  const double first = age + std::max(0.0, std::ceil((youngest - age) / cycle)) * cycle;
  return {first, first + cycle};
}

float Voice::SamplePlace() const {
  const bool plays = mRendered && static_cast<Wave>(mBlock->settings.waveform) == Wave::kSample;
  return plays ? static_cast<float>(std::clamp(mBlock->samplePlayers[mSlot].Place(), 0.0, 1.0)) : -1;
}
