#include <algorithm>

#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"

void Velmora::Panic() {}

void Velmora::UpdateOversampling() {
  mSettings.oversampling = OversamplingStep(mSettings.oversampling);
  mSettings.filterOversampling = OversamplingStep(mSettings.filterOversampling);
  const int oscillators = mSettings.enableOversampling && !mSettings.lqMode ? mSettings.oversampling : 1;
  const int filters = mSettings.enableFilterOversampling ? mSettings.filterOversampling : 1;
  for (int b = 0; b < kNumBlocks; ++b) Block(b).SetOversampling(oscillators, filters);
}

void Velmora::UpdateDCBlocker() {
  for (int b = 0; b < kNumBlocks; ++b) {
    Block(b).SetDCBlocker(mSettings.enableDCBlocker, mSettings.dcBlockerFrequency);
  }
}

void Velmora::PropagateEffectiveTuning() {
  const double tune = GetParam(GlobalParam::kTune)->Value();
  const double hz = std::clamp(tune - 440.0 + mSettings.globalTuning, 200.0, 700.0);
  for (int b = 0; b < kNumBlocks; ++b) Block(b).SetTuning(hz);
}

std::string Velmora::FormatAdsrValue(int stage, double value) {
  using iplug::FormatFixed;
  if (stage == 3) return "S: " + FormatFixed(value, 0) + "%";
  const char* name = stage == 1 ? "A: " : stage == 2 ? "D: " : stage == 4 ? "R: " : nullptr;
  if (!name) return {};
  return name + (value < 1000.0 ? FormatFixed(value, 1) + " ms" : FormatFixed(value / 1000.0, 2) + " s");
}
