/*
 * Connects the columns' general questions about blocks to the effect's layers. Pages and levels
 * come from the plug-in, the shown LFO is held here, and questions about recording, notes and
 * shared arpeggiators get fixed answers.
 */
#pragma once

#include <functional>

#include "blocks/services/block_services.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

using blocks::CopiedSection;
using blocks::Page;

// The layers, as the columns ask for them. They follow nobody, and nothing records them.
class EffectBlocks final : public blocks::BlockServices {
 public:
  EffectBlocks(VelmoraFX& plugin, std::function<void()> onPages)
      : mPlugin(plugin), mOnPages(std::move(onPages)) {}

  // Gathers the routes of all layers on each call, since one layer's own route is picked from the
  // full set.
  bool IsModulator(int block) const override {
    return IsBlockModulator(Routes()[static_cast<size_t>(block)], block);
  }
  BlockRoutings Routes() const override;
  Page ShownPage(int block) const override;
  void ShowPage(int block, Page page) override;
  int ShownLfo(int block) const override { return mLfos[static_cast<size_t>(block)]; }
  void ShowLfo(int block, int lfo) override;
  std::array<float, 2> Levels(int block) const override {
    return {mPlugin.LayerLevel(block, 0), mPlugin.LayerLevel(block, 1)};
  }
  bool IsRecordingArmed(int) const override { return false; }
  void ArmRecording(int, bool) override {}
  int PlayingStep(int block) const override { return mPlugin.LayerStep(block); }
  // Each layer leads itself, which is why FollowArp() has nothing to do.
  int ArpLeader(int block) const override { return block; }
  void FollowArp(int, int) override {}
  int SoundingNotes(int) const override { return 0; }
  bool MarksNotes(int) const override { return false; }
  void MarkNotes(uint32_t, bool) override {}
  std::string Paste(const CopiedSection& from, const CopiedSection& to) override;

 private:
  bool Is(int block, int param) const;

  VelmoraFX& mPlugin;
  const std::function<void()> mOnPages;
  // Begins at LFO 0 for each layer and lasts as long as this object.
  std::array<int, kNumBlocks> mLfos{};
  mutable std::array<LayerView, kNumBlocks> mViews{};
  // The largest number stands for no edition yet, so the first ShownPage() fills mViews unless the
  // plug-in's count is exactly there.
  mutable uint32_t mEdition = ~0u;
};

}  // namespace velmora_fx
