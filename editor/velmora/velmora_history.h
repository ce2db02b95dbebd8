#pragma once

#include <functional>

#include "editor/services/history_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraHistory final : public HistoryServices {
 public:
  VelmoraHistory(Velmora& velmora, std::function<void()> flash)
      : mVelmora(velmora), mFlash(std::move(flash)) {}

  bool CanUndo() const override { return mVelmora.CanUndo(); }
  bool CanRedo() const override { return mVelmora.CanRedo(); }
  void Undo() override { mVelmora.UndoParamChange(); }
  void Redo() override { mVelmora.RedoParamChange(); }
  void Panic() override {
    mVelmora.Panic();
    mFlash();
  }

 private:
  Velmora& mVelmora;
  std::function<void()> mFlash;
};

}  // namespace editor
