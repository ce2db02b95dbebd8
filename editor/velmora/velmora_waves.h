#pragma once

#include "blocks/services/wave_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraWaves final : public blocks::WaveServices {
 public:
  explicit VelmoraWaves(Velmora& velmora) : mVelmora(velmora) {}

  CustomWaveform DrawnWave(int block) const override;
  const std::vector<CustomWaveform::Point>& DrawnPoints(int block) const override;
  const BlockSample& Sample(int block) const override;
  std::vector<float> PlayPlaces(int block) const override;
  blocks::ShownCurve Curve(int block) const override;
  void EndCurve(int block) override { mVelmora.CancelOscPreview(block); }
  std::string StageText(int stage, double value) const override {
    return Velmora::FormatAdsrValue(stage, value);
  }
  int FilterOversampling() const override;
  bool IsFed(int block) const override;

 private:
  Velmora& mVelmora;
};

}  // namespace editor
