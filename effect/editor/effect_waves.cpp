/*
 * Converts waves between the form the drawing controls use and the form the plug-in plays. Reading
 * goes through ToDraw() into a copy of all layers' points, renewed with the plug-in's edition;
 * drawing goes through ToPlay(), which replaces bends that the plug-in's form lacks with short
 * straight pieces.
 */
#include "effect/editor/effect_waves.h"

namespace velmora_fx {
namespace {

using Points = EffectWaves::Points;

// The effect counts the oscillator first.
int PlaceOf(int wave) {
  // Wave 0 is at place 1 and wave 3 at place 4, the last of the five.
  return wave == blocks::WaveServices::kOscillator ? 0 : wave + 1;
}

// Its ways are straight, or S-shaped in more ways than one.
Points ToDraw(const std::vector<CustomWaveform::Point>& points) {
  // A curve of -1 or less means straight and becomes curve 0 with flag 0. Anything above keeps its
  // curve and gets flag 1, which ToPlay() turns back.
  Points result;
  for (const auto& [x, y, curve] : points) {
    const bool isStraight = curve <= -1;
    result.push_back({x, y, isStraight ? 0 : curve, static_cast<uint8_t>(!isStraight)});
  }
  return result;
}

// Others become several straight ones.
std::vector<CustomWaveform::Point> ToPlay(const Points& points) {
  constexpr int kPieces = 8;
  ::CustomWaveform drawn;
  drawn.points = points;
  std::vector<CustomWaveform::Point> result;
  for (size_t i = 0; i < points.size(); ++i) {
    const ::CustomWaveform::Point& from = points[i];
    // The last point has no next one to bend towards, so it is never split.
    const bool isShaped = from.flag != 0, isBent = !isShaped && from.curve != 0 && i + 1 < points.size();
    result.push_back({from.x, from.y, isShaped ? from.curve : -1});
    for (int piece = 1; isBent && piece < kPieces; ++piece) {
      // From x = 0 to x = 0.5 this adds seven points, at 0.0625, 0.125 and so on up to 0.4375,
      // which makes eight straight pieces.
      const double x = from.x + (points[i + 1].x - from.x) * piece / kPieces;
      result.push_back({x, drawn.CalculateSampleFromPoints(x), -1});
    }
  }
  if (result.size() > CustomWaveform::kMostPoints) result.resize(CustomWaveform::kMostPoints);
  return result;
}

}  // namespace

::CustomWaveform EffectWaves::DrawnWave(int block, int wave) const {
  ::CustomWaveform result;
  result.points = DrawnPoints(block, wave);
  result.table = *mPlugin.LayerWave(block, PlaceOf(wave)).table;
  return result;
}

const Points& EffectWaves::DrawnPoints(int block, int wave) const {
  if (mEdition != mPlugin.Edition()) {
    mEdition = mPlugin.Edition();
    for (int b = 0; b < kNumBlocks; ++b)
      for (int w = 0; w < 5; ++w)
        mPoints[static_cast<size_t>(b)][static_cast<size_t>(w)] = ToDraw(mPlugin.LayerWave(b, w).points);
  }
  return mPoints[static_cast<size_t>(block)][static_cast<size_t>(PlaceOf(wave))];
}

void EffectWaves::DrawWave(int block, int wave, const Points& points) {
  mPlugin.DrawLayerWave(block, PlaceOf(wave), ToPlay(points));
}

const BlockSample& EffectWaves::Sample(int) const {
  // Static, so that the returned reference stays valid.
  static const BlockSample kNone;
  return kNone;
}

}  // namespace velmora_fx
