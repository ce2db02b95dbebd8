#pragma once

#include <string>

#include "framework/graphics/popup_menu.h"
#include "support/sample_library.h"

namespace blocks {

// What an item does, told by its tag; its subject is the path of a file. Smaller tags are values of a list.
enum SampleAction {
  kLoadSample = 100,
  kExportSample,
  kDeleteSample,
  kDeleteFolder,  // of the sample: all samples in it
  kImportSample,
  kExportAllSamples
};

// Adds the folders of the library, and what can be done with samples. `current` is marked.
void AddSampleMenus(iplug::igraphics::IPopupMenu& menu, const SampleLibrary& library,
                    const std::string& current);

}  // namespace blocks
