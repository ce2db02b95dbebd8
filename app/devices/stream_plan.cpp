/*
 * Makes ordered lists of sample rates and buffer sizes to try on a device. Both plans gather
 * candidates by preference without repeats, then keep those that the devices list; a device
 * without a list accepts all.
 */
#include "app/devices/stream_plan.h"

#include <algorithm>

namespace {

constexpr int kHeadsetRate = 24000;

bool Lists(const AudioDevice& device, int rate) {
  return device.rates.empty() || std::count(device.rates.begin(), device.rates.end(), rate) > 0;
}

void AddRates(std::vector<int>& rates, const AudioDevice& device) {
  for (auto rate = device.rates.rbegin(); rate != device.rates.rend(); ++rate) AddUniqueRate(rates, *rate);
}

}  // namespace

void AddUniqueRate(std::vector<int>& rates, int rate) {
  if (rate > 0 && std::find(rates.begin(), rates.end(), rate) == rates.end()) rates.push_back(rate);
}

StreamPlan PlanOutput(int rate, int frames, const AudioDevice& output, const AudioDevice* input, bool pair) {
  std::vector<int> candidates;
  // With an input on the same device or stream, this rate goes ahead even of the requested one.
  if (input || pair) AddUniqueRate(candidates, kHeadsetRate);
  for (const int next : {rate, kHeadsetRate, 48000, 44100, output.preferredRate, output.currentRate}) {
    AddUniqueRate(candidates, next);
  }
  if (input) {
    AddUniqueRate(candidates, input->preferredRate);
    AddUniqueRate(candidates, input->currentRate);
  }
  AddRates(candidates, output);
  if (input) AddRates(candidates, *input);

  StreamPlan plan;
  for (const int candidate : candidates) {
    if (Lists(output, candidate) && (!input || Lists(*input, candidate))) plan.rates.push_back(candidate);
  }
  // The caller gets at least one rate to try, listed or not.
  if (plan.rates.empty()) plan.rates.push_back(rate);

  if (frames > 0) plan.frames.push_back(frames);
  // For 1024 frames this gives 1024, 2048, 4096; for 0 it gives all three larger sizes alone.
  for (const int larger : {1024, 2048, 4096}) {
    if (larger > frames) plan.frames.push_back(larger);
  }
  return plan;
}

StreamPlan PlanInput(int rate, int frames, const AudioDevice& input) {
  std::vector<int> candidates;
  for (const int next : {rate, input.currentRate, input.preferredRate, kHeadsetRate, 48000, 44100}) {
    AddUniqueRate(candidates, next);
  }
  AddRates(candidates, input);
  // Only the requested size is tried here.
  StreamPlan plan{{}, {frames}};
  for (const int candidate : candidates) {
    if (Lists(input, candidate)) plan.rates.push_back(candidate);
  }
  return plan;
}
