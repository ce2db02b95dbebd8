/*
 * Gives the drawing controls access to the layers' waves. Points are read from a converted copy, a
 * drawn wave is converted and handed to the plug-in, and questions about samples, mirroring and
 * random starts get fixed answers.
 */
#pragma once

#include "blocks/services/wave_services.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

// The layers' waves. They play no samples, and nothing mirrors them.
class EffectWaves final : public blocks::WaveServices {
 public:
  using Points = std::vector<::CustomWaveform::Point>;

  explicit EffectWaves(VelmoraFX& plugin) : mPlugin(plugin) {}

  ::CustomWaveform DrawnWave(int block, int wave) const override;
  // The reference points into mPoints, whose contents are replaced by the first call after the
  // edition moves.
  const Points& DrawnPoints(int block, int wave) const override;
  bool IsMirrored(int, int) const override { return false; }
  void Mirror(int, int) override {}
  // Pairs with EndDrawing(), so that the DrawWave() calls of one stroke lie within a single
  // change.
  void BeginDrawing() override { mPlugin.BeginChange(); }
  void DrawWave(int block, int wave, const Points& points) override;
  void EndDrawing() override { mPlugin.EndChange(); }
  bool BeginsAtRandom(int, int) const override { return false; }
  void BeginAtRandom(int, int, bool) override {}
  const BlockSample& Sample(int) const override;
  std::vector<float> PlayPlaces(int) const override { return {}; }
  blocks::ShownCurve Curve(int, int) const override { return {}; }
  void EndCurve(int, int) override {}
  int FilterOversampling() const override { return 1; }
  bool IsFed(int) const override { return false; }

 private:
  VelmoraFX& mPlugin;
  // Five places per layer, the oscillator's first.
  mutable std::array<std::array<Points, 5>, kNumBlocks> mPoints;
  mutable uint32_t mEdition = ~0u;
};

}  // namespace velmora_fx
