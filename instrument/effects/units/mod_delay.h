#pragma once

#include <cstdint>

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/tail.h"
#include "instrument/effects/units/echo_mix.h"
#include "instrument/effects/units/glide.h"
#include "support/dsp/delay_line.h"

// Phaser, flanger and chorus are one thing: a short delay on each side, swept by a sine.
class FXModDelay : public FXBase {
 public:
  static FXTail Tail(const double* /*values*/, double /*tempo*/) { return {.echoSpan = 0.1}; }

 protected:
  enum Role { kRate, kDepth, kFeedback, kDelay, kVoices, kMix };
  static constexpr Role kSweepRoles[] = {kRate, kDepth, kFeedback, kMix};
  static constexpr Role kChorusRoles[] = {kRate, kDepth, kDelay, kVoices, kMix};
  // What makes one of them.
  struct Kind {
    std::span<const Role> params;  // what the parameters set, in their order
    double seconds, sweepSeconds;  // the delay in the middle of the sweep, and how far it goes
    double rightAhead;             // of the left side, in turns
  };
  static const Kind kPhaser, kFlanger, kChorus;

  explicit FXModDelay(const Kind& kind) : mKind(kind), mDelay(kind.seconds) {}

 private:
  void PrepareForRender() override;
  void Prepare(double sampleRate) override;
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  static constexpr int kSlice = DelayLine::kRun;
  struct Lines;  // the sound itself, in mod_delay.cpp
  void RenderSlice(double* left, double* right, int frames);
  void RenderSliceWide(double* left, double* right, int frames);  // the same with AVX2

  const Kind& mKind;
  double mRate = 0.5;        // Hz
  SoftGlide mDepth, mDelay;  // 0 to 1, seconds
  SoftGlide mFeedback;
  EchoMix mMix;

  DelayLine mLeft, mRight;
  uint64_t mPhase = 0;  // of the sweep
};

class FXPhaser : public FXModDelay {
 public:
  static const std::span<const FXParamRow> kParams;
  FXPhaser() : FXModDelay(kPhaser) {}
};

class FXFlanger : public FXModDelay {
 public:
  static const std::span<const FXParamRow> kParams;
  FXFlanger() : FXModDelay(kFlanger) {}
};

class FXChorus : public FXModDelay {
 public:
  static const std::span<const FXParamRow> kParams;
  FXChorus() : FXModDelay(kChorus) {}
};
