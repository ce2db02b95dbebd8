#pragma once

#include "editor/services/key_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraKeys final : public KeyServices {
 public:
  explicit VelmoraKeys(Velmora& velmora) : mVelmora(velmora) {}

 private:
  [[maybe_unused]] Velmora& mVelmora;
};

}  // namespace editor
