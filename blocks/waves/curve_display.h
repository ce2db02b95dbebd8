#pragma once

#include "blocks/parts/block_control.h"
#include "blocks/services/wave_services.h"
#include "blocks/waves/envelope_curve.h"
#include "blocks/waves/filter_curve.h"

namespace blocks {

// While a knob of an envelope or of the filter is touched, and a moment longer, the curve that it shapes
// covers the display of the block or its LFO, and all that lies on it. A click brings the wave back at once.
class CurveDisplay final : public BlockControl {
 public:
  CurveDisplay(Host& host, WaveServices& waves, const IRECT& box, int block, int wave);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  std::string HintAt(float, float) const override {
    return "Envelope Preview: Shows the envelope while it is being adjusted. Click to return to the waveform "
           "display.";
  }

 private:
  // All that the picture depends on.
  struct Shown {
    ShownCurve curve;
    Envelope envelope;
    FilterKnobs filter;

    bool operator==(const Shown&) const = default;
  };
  Shown Now() const;
  Envelope EnvelopeFrom(int attack) const;
  FilterKnobs Filter() const;
  void PaintEnvelope(IGraphics& g, const IRECT& box) const;

  bool IsLfo() const { return mWave != WaveServices::kOscillator; }

  WaveServices& mWaves;
  const int mWave;
  Shown mShown;
  FilterCurve mFilterCurve;
};

}  // namespace blocks
