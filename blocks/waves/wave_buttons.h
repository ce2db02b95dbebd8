#pragma once

#include "blocks/services/services.h"
#include "controls/badge.h"
#include "instrument/synth/waves/wave_generator.h"

// The small buttons over the display of a wave. Each is there only while its wave has a use for it; what
// isn't seen can't be hit.
namespace blocks {

using namespace controls;

class WaveBadge : public BadgeButton {
 public:
  // `lfo` -1: the oscillator's. A button that switches a parameter names it.
  WaveBadge(const Services& services, const IRECT& box, int block, int lfo, int param = -1);
  void Paint(IGraphics& g, const IRECT& box) final;
  bool Hits(const IRECT& box, float x, float y) const final;

 protected:
  virtual bool Serves(Wave wave) const = 0;
  virtual bool IsOn() const { return false; }
  virtual void DrawSign(IGraphics& g, const IRECT& box, IColor color) const = 0;
  virtual FrameLook Look() const;

  Wave ShownWave() const;
  int WaveIndex() const { return mLfo < 0 ? WaveServices::kOscillator : mLfo; }
  int Subject() const { return WaveSubject(mBlock, WaveIndex()); }

  const Services& mServices;
  const int mBlock, mLfo;
};

enum class SamplerSwitch { kZeroSnap, kLoop, kPingPong, kReverse };
void DrawSign(Painter& g, SamplerSwitch kind, const IRECT& box, IColor color);

// How a sample is played.
class SamplerToggleButton final : public WaveBadge {
 public:
  using Kind = SamplerSwitch;
  SamplerToggleButton(const Services& services, const IRECT& box, int block, Kind kind);

 private:
  bool Serves(Wave wave) const override { return wave == Wave::kSample; }
  void Press(const IMouseMod& mod) override;
  FrameLook Look() const override;
  void DrawSign(IGraphics& g, const IRECT& box, IColor color) const override;

  const Kind mKind;
};

// Opens the editor of a drawn wave, or that of a sample.
class WaveformPencilButton final : public WaveBadge {
 public:
  WaveformPencilButton(const Services& services, const IRECT& box, int block, int lfo, bool ofSample);

 private:
  bool Serves(Wave wave) const override;
  void Press(const IMouseMod& mod) override;
  void DrawSign(IGraphics& g, const IRECT& box, IColor color) const override;

  const bool mOfSample;
};

// Opens the slicer on the block's sample.
class SamplerSlicerButton final : public WaveBadge {
 public:
  using WaveBadge::WaveBadge;

 private:
  bool Serves(Wave wave) const override;
  void Press(const IMouseMod& mod) override;
  void DrawSign(IGraphics& g, const IRECT& box, IColor color) const override;
};

// Turns a wave round: ramps and drawn ones from left to right, the others upside down.
class WaveformMirrorButton final : public WaveBadge {
 public:
  using WaveBadge::WaveBadge;
  bool IsDirty() override;

 private:
  bool Serves(Wave wave) const override { return wave != Wave::kSample; }
  bool IsOn() const override;
  void Press(const IMouseMod& mod) override;
  void DrawSign(IGraphics& g, const IRECT& box, IColor color) const override;

  bool mShownOn = false;
};

// "?": random waves of an LFO begin anew with each note.
class LFONoiseSeedButton final : public WaveBadge {
 public:
  using WaveBadge::WaveBadge;
  bool IsDirty() override;

 private:
  bool Serves(Wave) const override { return true; }
  bool IsOn() const override { return mServices.waves.BeginsAtRandom(mBlock, mLfo); }
  void Press(const IMouseMod& mod) override;
  void DrawSign(IGraphics& g, const IRECT& box, IColor color) const override;

  bool mShownOn = false;
};

}  // namespace blocks
