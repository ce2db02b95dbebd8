#pragma once

#include <algorithm>
#include <cmath>

namespace iplug {

// Attack, decay, sustain, release. The attack rises in a line; decay and release fall by a factor per sample
// and lose 60 dB of their way in their time. A plain value: copy it, or set its fields.
template <class T>
class ADSREnvelope {
 public:
  enum EStage { kIdle = -1, kAttack, kDecay, kSustain, kRelease };
  static constexpr double kMinTimeMs = 0.022675736961451, kMaxTimeMs = 60000.0;
  // A released envelope is idle from here on (-80 dB).
  static constexpr double kSilence = 0.0001;

  explicit ADSREnvelope(const char* name = "") : mName(name) { SetSampleRate(44100); }

  // Keeps the times that were set.
  void SetSampleRate(double sampleRate) {
    mSampleRate = sampleRate;
    SetStageTime(kAttack, mAttackMs);
    SetStageTime(kDecay, mDecayMs);
    SetStageTime(kRelease, mReleaseMs);
  }
  void SetStageTime(int stage, double ms) {
    ms = std::clamp(ms, kMinTimeMs, kMaxTimeMs);
    if (stage == kAttack) {
      mAttackMs = ms;
      mAttackStep = AttackStep(ms, mSampleRate);
    } else if (stage == kDecay) {
      mDecayMs = ms;
      mDecayPart = FallingPart(ms, mSampleRate);
    } else if (stage == kRelease) {
      mReleaseMs = ms;
      mReleasePart = FallingPart(ms, mSampleRate);
    }
  }
  static double AttackStep(double ms, double sampleRate) { return 1000.0 / (ms * sampleRate); }
  // What a falling stage loses with each sample.
  static double FallingPart(double ms, double sampleRate) {
    return -std::expm1(-6907.755278982137 / (ms * sampleRate));  // 1000 * ln(1000)
  }

  void Start() {
    mStage = kAttack;
    mValue = mReleaseLevel = mResult = 0;
  }
  // A new attack from where the envelope is.
  void Retrigger() {
    mStage = kAttack;
    mValue = mResult;
  }
  void Release() {
    if (mStage == kIdle || mStage == kRelease) return;
    mStage = kRelease;
    mReleaseLevel = mResult;
    mValue = 1;
  }
  void Kill() {
    mStage = kIdle;
    mValue = mReleaseLevel = mResult = 0;
  }

  T Process(T sustain) {
    switch (mStage) {
      case kAttack:
        mValue += mAttackStep;
        if (mValue >= 1) {
          mValue = 1;
          mStage = kDecay;
        }
        return mResult = mValue;
      case kDecay:
        mValue -= mValue * mDecayPart;
        if (mValue < kSettled) {
          mValue = 0;
          mStage = kSustain;
        }
        return mResult = sustain + (1 - sustain) * mValue;
      case kSustain:
        return mResult = sustain;
      case kRelease:
        mValue -= mValue * mReleasePart;
        if (mValue * mReleaseLevel < kSilence) Kill();
        return mResult = mValue * mReleaseLevel;
      default:
        return mResult = 0;
    }
  }

  bool Busy() const { return mStage != kIdle; }
  bool Released() const { return mStage == kIdle || mStage == kRelease; }

  static constexpr double kSettled = 1e-6;  // of the way from 1 to the sustain level

  const char* mName;
  double mSampleRate = 44100;
  double mAttackMs = 1, mDecayMs = 100, mReleaseMs = 300;
  double mAttackStep = 0, mDecayPart = 0, mReleasePart = 0;
  int mStage = kIdle;
  T mValue = 0;         // attack: the level; decay: what is left of the way to sustain; release: from 1 to 0
  T mReleaseLevel = 0;  // where the release began
  T mResult = 0;        // what Process returned last
};

}  // namespace iplug
