#pragma once

#include <vector>

#include "app/devices/audio_driver.h"

// What to ask of a device, in this order, until it accepts something.
struct StreamPlan {
  std::vector<int> rates;
  std::vector<int> frames;  // all of them for each rate
};

// The plan for the stream that plays: `input` is the device on the same stream, or null. `pair` says that the
// input runs beside it but has the output's name: a headset, which may know only one low rate for both.
StreamPlan PlanOutput(int rate, int frames, const AudioDevice& output, const AudioDevice* input, bool pair);
// The plan for a stream that only listens, beside one that plays at `rate`.
StreamPlan PlanInput(int rate, int frames, const AudioDevice& input);

// Appends a rate unless it is there already, or none.
void AddUniqueRate(std::vector<int>& rates, int rate);
