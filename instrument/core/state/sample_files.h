#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "support/sample_library.h"

struct DataFolders;

// By its name alone: sounds, and films for their sound.
bool IsSampleName(std::string_view name);

// Reads each folder once, however many files there are. [UI thread]
SampleLibrary ListSamples(const DataFolders& folders);
// The samples right in a folder.
std::vector<std::string> SamplesIn(const std::string& folder, const DataFolders& folders);

// Removes a sample, and what remembers its film or picture. Gives what went wrong, empty for nothing: then
// the sample is still there.
std::string RemoveSample(const std::string& path);
