#pragma once

#include <vector>

// The pedals in the order in which they are heard: stages one after the other, the slots of a stage side by
// side.
using FXStages = std::vector<std::vector<int>>;

inline const FXStages kDefaultFXStages = {{0}, {1}, {7}, {8}, {9}};

// What an editor or a file says, made sound: known slots only, each once (its first place counts), and no
// empty stage.
FXStages CleanFXStages(const FXStages& stages);
