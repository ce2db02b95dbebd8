#pragma once

namespace editor {

// The blocks' waves and samples, and the curves in their displays. [UI thread]
class WaveServices {
 public:
  virtual ~WaveServices() = default;
};

}  // namespace editor
