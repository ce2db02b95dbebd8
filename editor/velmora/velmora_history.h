/*
 * Passes undo, redo and panic on to the instrument. Undo and redo are held back while the open
 * work does not allow them, and the acts test this themselves, so a caller need not ask first.
 */
#pragma once

#include <functional>

#include "editor/open_work.h"
#include "editor/services/history_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraHistory final : public HistoryServices {
 public:
  VelmoraHistory(Velmora& velmora, const OpenWork& work, std::function<void()> flash)
      : mVelmora(velmora), mWork(work), mFlash(std::move(flash)) {}

  bool CanUndo() const override { return mWork.AllowsUndo() && mVelmora.CanUndo(); }
  bool CanRedo() const override { return mWork.AllowsUndo() && mVelmora.CanRedo(); }
  void Undo() override {
    if (mWork.AllowsUndo()) mVelmora.UndoParamChange();
  }
  void Redo() override {
    if (mWork.AllowsUndo()) mVelmora.RedoParamChange();
  }
  // Not bound to the open work, so it gets through at any time.
  void Panic() override {
    mVelmora.Panic();
    mFlash();
  }

 private:
  Velmora& mVelmora;
  const OpenWork& mWork;
  std::function<void()> mFlash;
};

}  // namespace editor
