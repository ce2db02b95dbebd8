#pragma once

#include "editor/services/block_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraBlocks final : public BlockServices {
 public:
  explicit VelmoraBlocks(Velmora& velmora) : mVelmora(velmora) {}

  bool IsModulator(int block) const override { return mVelmora.IsBlockModulator(block); }

 private:
  Velmora& mVelmora;
};

}  // namespace editor
