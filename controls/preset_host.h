#pragma once

namespace controls {

// What the preset controls ask of the product whose presets they show. [UI thread]
class PresetHost {
 public:
  virtual ~PresetHost() = default;
};

}  // namespace controls
