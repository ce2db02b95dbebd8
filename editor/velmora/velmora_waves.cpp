/*
 * Answers what the wave editor and the blocks' displays ask about oscillator and LFO waves,
 * straight from the instrument. Stored shapes and flags are read from mDetails, what sounds or
 * moves at the moment from the block or the engine's view. Changes take another way, through
 * EditSound or SetWave, and don't touch mDetails directly. Block and wave numbers index arrays
 * unchecked, so callers must keep them in range.
 */
#include "editor/velmora/velmora_waves.h"

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/display_previews.h"
#include "instrument/core/settings.h"
#include "instrument/core/state/block_edits.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {

CustomWaveform VelmoraWaves::DrawnWave(int block, int wave) const {
  return mVelmora.Block(block).GetDrawnWave(wave);
}
// The reference leads into the live details, so don't hold it across an edit of this wave: the
// points may change or move under it.
const std::vector<CustomWaveform::Point>& VelmoraWaves::DrawnPoints(int block, int wave) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].waves[static_cast<size_t>(wave)].points;
}
bool VelmoraWaves::IsMirrored(int block, int wave) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].waves[static_cast<size_t>(wave)].mirrored;
}
const BlockSample& VelmoraWaves::Sample(int block) const {
  return mVelmora.Block(block).mSample;
}
void VelmoraWaves::Mirror(int block, int wave) {
  mVelmora.EditSound([=](SoundRecord& sound) { MirrorWave(sound, {block, wave}); });
}
void VelmoraWaves::DrawWave(int block, int wave, const std::vector<CustomWaveform::Point>& points) {
  // A copy of the whole record, so that the mirrored and noiseSeed flags survive when the points
  // are replaced.
  WaveRecord drawn = mVelmora.mDetails->blocks[static_cast<size_t>(block)].waves[static_cast<size_t>(wave)];
  drawn.points = points;
  mVelmora.SetWave(block, wave, drawn);
}
bool VelmoraWaves::BeginsAtRandom(int block, int lfo) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].waves[static_cast<size_t>(lfo)].noiseSeed;
}
void VelmoraWaves::BeginAtRandom(int block, int lfo, bool on) {
  mVelmora.EditSound([=](SoundRecord& sound) {
    sound.details.blocks[static_cast<size_t>(block)].waves[static_cast<size_t>(lfo)].noiseSeed = on;
  });
}
std::vector<float> VelmoraWaves::PlayPlaces(int block) const {
  return mVelmora.Block(block).GetSamplePlaces();
}

double VelmoraWaves::LfoPhase(int block, int lfo) const {
  return static_cast<double>(
      mVelmora.View().motion[static_cast<size_t>(block)].Read().lfoPhases[static_cast<size_t>(lfo)]);
}

// The oscillator's preview is kept per block, those of the LFOs per block and wave. Without a
// preview the result is a default ShownCurve.
blocks::ShownCurve VelmoraWaves::Curve(int block, int wave) const {
  const auto b = static_cast<size_t>(block), w = static_cast<size_t>(wave);
  const DisplayPreviews& previews = mVelmora.GetDisplayPreviews();
  const DisplayPreview& shown = wave == kOscillator ? previews.blocks[b] : previews.lfos[b][w];
  if (shown.kind == Velmora::kNoPreview) return {};
  // The kind is cast by number, so ShownCurve::Kind must keep the same values as the preview's
  // kinds.
  return {static_cast<blocks::ShownCurve::Kind>(shown.kind), kVelmoraParams.PlaceOf(shown.param).param};
}

// Switched off counts as a factor of 1, whatever factor the settings still hold.
int VelmoraWaves::FilterOversampling() const {
  const Settings& settings = mVelmora.mSettings;
  return settings.enableFilterOversampling ? settings.filterOversampling : 1;
}

// True if another block sends to this one, has its oscillator on and works as a modulator. kSendTo
// is a bit mask with one bit per target: a value of 6 is binary 110, so it feeds blocks 1 and 2
// but not 0. A block's own bit doesn't count.
bool VelmoraWaves::IsFed(int block) const {
  for (int b = 0; b < kNumBlocks; ++b) {
    const bool sends = static_cast<int>(mVelmora.BlockValue(b, BlockParam::kSendTo)) >> block & 1;
    if (b != block && sends && mVelmora.BlockSwitch(b, BlockParam::kOscOn) && mVelmora.IsBlockModulator(b))
      return true;
  }
  return false;
}

}  // namespace editor
