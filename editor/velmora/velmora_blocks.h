#pragma once

#include "editor/services/block_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraBlocks final : public BlockServices {
 public:
  // `onPages` places the controls when another page is to be seen.
  VelmoraBlocks(Velmora& velmora, std::function<void()> onPages)
      : mVelmora(velmora), mOnPages(std::move(onPages)) {
    mPages.fill(Page::kOscillator);
  }

  bool IsModulator(int block) const override { return mVelmora.IsBlockModulator(block); }
  Page ShownPage(int block) const override { return mPages[static_cast<size_t>(block)]; }
  void ShowPage(int block, Page page) override {
    mPages[static_cast<size_t>(block)] = page;
    mOnPages();
  }

 private:
  Velmora& mVelmora;
  std::function<void()> mOnPages;
  std::array<Page, kNumBlocks> mPages;
};

}  // namespace editor
