/*
 * Reads the parameters of a saved sound from its bytes into the present numbering, starting from
 * defaults so that values the layout lacks are defined. Values read pass through CheckedParam,
 * which brings them into the declared range. KeepOldModulators works on the finished values, so it
 * must run after ReadParams, and once only, as it divides gains in place.
 */
#include "instrument/core/state/saved_params.h"

#include <algorithm>
#include <cmath>

#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"

namespace {

using G = GlobalParam;

// Parameters that may lie behind those that a layout counts.
bool IsStoredByNumber(int param) {
  return param >= G::kSpectralBlend && param != G::kMasterSwing;
}

// Values are doubles of 8 bytes: index 3 lies 24 bytes behind dataOffset.
double StoredParam(const iplug::IByteChunk& chunk, const PresetStateFormat::Layout& layout, int index) {
  double value = 0;
  chunk.Get(&value, layout.dataOffset + index * 8);
  return value;
}

}  // namespace

double CheckedParam(const iplug::Plugin& plugin, int param, double stored) {
  const iplug::IParam& declared = *plugin.GetParam(param);
  // Hosts set values between a knob's steps: they come back as they were.
  const double nearest = std::clamp(stored, declared.GetMin(), declared.GetMax());
  // Infinity has been clamped to a limit by now, but NaN passes clamp and goes to Constrain, like
  // types other than double.
  return declared.Type() == iplug::IParam::kTypeDouble && std::isfinite(nearest)
             ? nearest
             : declared.Constrain(nearest);
}

void ReadParams(const iplug::IByteChunk& chunk, const PresetStateFormat::Layout& layout,
                const iplug::Plugin& plugin, ParamValues& params) {
  for (int i = 0; i < kNumParams; ++i) params[i] = plugin.GetParam(i)->GetDefault();
  for (int slot = kFirstVolumeSlot; slot < kFXSlots; ++slot) params[FXSumParamNumber(slot)] = 0;

  for (int b = 0; b < kNumBlocks; ++b) {
    for (int j = 0; j < std::min(layout.paramsPerBlock, int{BlockParam::kCount}); ++j) {
      // Blocks are spaced by the saved count, not today's: with 40 per block, parameter 5 of block
      // 2 is at 2 * 40 + 5 = 85.
      const int index = b * layout.paramsPerBlock + j;
      if (index >= layout.paramCount) break;
      double value = StoredParam(chunk, layout, index);
      if (j == BlockParam::kCrushMix && value < 0) value = 100;
      params[BlockParamIndex(b, j)] = CheckedParam(plugin, BlockParamIndex(b, j), value);
    }
  }
  for (int param = G::kMasterVolume; param < kNumParams; ++param) {
    const int k = param - G::kMasterVolume;
    const int index = layout.fxParamFirst + k;
    const bool counted = k < layout.fxParamCount;
    // Beyond the counted ones, a value is taken only if its saved place equals its present number.
    if (index < layout.paramCount && (counted || (index == param && IsStoredByNumber(param)))) {
      params[param] = CheckedParam(plugin, param, StoredParam(chunk, layout, index));
    }
  }
}

bool KeepOldModulators(const iplug::Plugin& plugin, ParamValues& params) {
  using P = BlockParam;
  constexpr struct {
    int on, gain;
  } kRoutes[] = {
      {P::kDFM, P::kDFMGain}, {P::kAFM, P::kAFMGain}, {P::kAM, P::kAMGain}, {P::kBlend, P::kBlendGain}};
  bool changed = false;
  for (int b = 0; b < kNumBlocks; ++b) {
    const auto value = [&](int param) -> double& { return params[BlockParamIndex(b, param)]; };
    const double voices = std::round(value(P::kUnison));
    // kSendTo has a bit per block, and the block's own is masked out: block 1 with 0b0010 feeds
    // only itself, with 0b0110 also block 2.
    const bool feedsOthers = (static_cast<int>(value(P::kSendTo)) & ~(1 << b)) != 0;
    if (voices < 2 || !feedsOthers) continue;
    for (const auto& route : kRoutes) {
      if (value(route.on) <= 0.001) continue;
      // Four voices turn a gain of 60 into 15.
      value(route.gain) = CheckedParam(plugin, BlockParamIndex(b, route.gain), value(route.gain) / voices);
      changed = true;
    }
  }
  return changed;
}
