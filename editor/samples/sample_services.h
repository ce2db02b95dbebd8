#pragma once

#include <optional>

#include "instrument/synth/waves/sample_loop.h"

namespace editor {

// What the sample editor asks of the instrument beside waves and parameters. [UI thread]
class SampleEditorServices {
 public:
  virtual ~SampleEditorServices() = default;
  // Of the newest note, with all that moves it; none while none loops.
  virtual std::optional<SampleLoop> PlayedLoop(int block) const = 0;
  virtual void ExportSample(int block) = 0;  // asks where to
};

}  // namespace editor
