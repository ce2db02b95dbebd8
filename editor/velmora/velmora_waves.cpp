#include "editor/velmora/velmora_waves.h"

#include "instrument/core/display_previews.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {

CustomWaveform VelmoraWaves::DrawnWave(int block) const {
  return mVelmora.Block(block).GetDrawnWave(VelmoraDSP<double>::kOscillatorWave);
}
const std::vector<CustomWaveform::Point>& VelmoraWaves::DrawnPoints(int block) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].waves[kOscillatorWave].points;
}
const BlockSample& VelmoraWaves::Sample(int block) const {
  return mVelmora.Block(block).mSample;
}
std::vector<float> VelmoraWaves::PlayPlaces(int block) const {
  return mVelmora.Block(block).GetSamplePlaces();
}

blocks::ShownCurve VelmoraWaves::Curve(int block) const {
  const DisplayPreview& shown = mVelmora.GetDisplayPreviews().blocks[static_cast<size_t>(block)];
  if (shown.kind == Velmora::kNoPreview) return {};
  return {static_cast<blocks::ShownCurve::Kind>(shown.kind), kVelmoraParams.PlaceOf(shown.param).param};
}

int VelmoraWaves::FilterOversampling() const {
  const Settings& settings = mVelmora.mSettings;
  return settings.enableFilterOversampling ? settings.filterOversampling : 1;
}

bool VelmoraWaves::IsFed(int block) const {
  for (int b = 0; b < kNumBlocks; ++b) {
    const bool sends = static_cast<int>(mVelmora.BlockValue(b, BlockParam::kSendTo)) >> block & 1;
    if (b != block && sends && mVelmora.BlockSwitch(b, BlockParam::kOscOn) && mVelmora.IsBlockModulator(b))
      return true;
  }
  return false;
}

}  // namespace editor
