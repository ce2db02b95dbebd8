#pragma once

#include "editor/services/wave_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraWaves final : public WaveServices {
 public:
  explicit VelmoraWaves(Velmora& velmora) : mVelmora(velmora) {}

 private:
  [[maybe_unused]] Velmora& mVelmora;
};

}  // namespace editor
