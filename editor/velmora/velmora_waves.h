/*
 * Serves the wave editor from one Velmora instance, which it refers to but doesn't own. A drawing
 * gesture is framed by BeginDrawing and EndDrawing, which keep an EditScope alive between them,
 * while DrawWave may come many times within.
 */
#pragma once

#include <optional>

#include "blocks/services/wave_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraWaves final : public blocks::WaveServices {
 public:
  explicit VelmoraWaves(Velmora& velmora) : mVelmora(velmora) {}

  CustomWaveform DrawnWave(int block, int wave) const override;
  const std::vector<CustomWaveform::Point>& DrawnPoints(int block, int wave) const override;
  bool IsMirrored(int block, int wave) const override;
  void Mirror(int block, int wave) override;
  // A second call without an end in between destroys the old scope before the new one is made.
  void BeginDrawing() override { mDrawing.emplace(mVelmora); }
  void DrawWave(int block, int wave, const std::vector<CustomWaveform::Point>& points) override;
  void EndDrawing() override { mDrawing.reset(); }
  bool BeginsAtRandom(int block, int lfo) const override;
  void BeginAtRandom(int block, int lfo, bool on) override;
  const BlockSample& Sample(int block) const override;
  std::vector<float> PlayPlaces(int block) const override;
  double LfoPhase(int block, int lfo) const override;
  blocks::ShownCurve Curve(int block, int wave) const override;
  // Makes the same choice as Curve, so the preview that is cancelled is the one that was shown for
  // this wave.
  void EndCurve(int block, int wave) override {
    if (wave == kOscillator) {
      mVelmora.CancelOscPreview(block);
    } else {
      mVelmora.CancelLfoAdsrPreview(block, wave);
    }
  }
  int FilterOversampling() const override;
  bool IsFed(int block) const override;

 private:
  Velmora& mVelmora;
  std::optional<Velmora::EditScope> mDrawing;
};

}  // namespace editor
