#pragma once

#include "controls/preset_host.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraPresets final : public controls::PresetHost {
 public:
  explicit VelmoraPresets(Velmora& velmora) : mVelmora(velmora) {}

 private:
  [[maybe_unused]] Velmora& mVelmora;
};

}  // namespace editor
