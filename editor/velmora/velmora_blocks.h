/*
 * Answers the block panels from the instrument and passes their changes on to it. Levels,
 * arpeggiator steps and sounding notes are read from the engine view's atomics, while pages and
 * note marks live in the sound's details. Which LFO a block shows is kept in this object alone. A
 * change of page or LFO ends with the onPages callback, so that the controls can be placed anew.
 */
#pragma once

#include "blocks/services/block_services.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/routes.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

namespace editor {

using namespace blocks;

class VelmoraBlocks final : public BlockServices {
 public:
  // `onPages` places the controls when another page is to be seen.
  VelmoraBlocks(Velmora& velmora, std::function<void()> onPages)
      : mVelmora(velmora), mOnPages(std::move(onPages)) {}

  bool IsModulator(int block) const override { return mVelmora.IsBlockModulator(block); }
  BlockRoutings Routes() const override { return RoutesOf(mVelmora); }
  bool ShowsRoutes() const override;
  // The leading colons reach the free function; without them the name would find this method,
  // which takes two arguments.
  bool CanSwap(int modulator, int carrier) const override { return ::CanSwap(Routes(), modulator, carrier); }
  void Swap(int modulator, int carrier) override { mVelmora.SwapCarrierModulatorRouting(modulator, carrier); }
  Page ShownPage(int block) const override;
  void ShowPage(int block, Page page) override;
  int ShownLfo(int block) const override { return mLfos[static_cast<size_t>(block)]; }
  // The block indexes the array directly, so it must lie from 0 to kNumBlocks - 1. The new LFO is
  // stored before the callback, which may ask for it.
  void ShowLfo(int block, int lfo) override {
    mLfos[static_cast<size_t>(block)] = lfo;
    mOnPages();
  }

  std::array<float, 2> Levels(int block) const override {
    // Each channel is loaded by itself without ordering, so the two may come from slightly
    // different moments.
    const auto& levels = mVelmora.View().mBlockLevels[static_cast<size_t>(block)];
    return {levels[0].load(std::memory_order_relaxed), levels[1].load(std::memory_order_relaxed)};
  }
  bool IsRecordingArmed(int block) const override { return mVelmora.Song().GetOscParamRecordActive(block); }
  void ArmRecording(int block, bool on) override { mVelmora.Song().SetOscParamRecordActive(block, on); }
  int PlayingStep(int block) const override {
    // The stored step is one higher than the step given back: a stored 1 is step 0, and a stored 0
    // comes out as -1.
    return mVelmora.View().mArpSteps[static_cast<size_t>(block)].load(std::memory_order_relaxed) - 1;
  }
  int ArpLeader(int block) const override { return mVelmora.GetArpMidiSource(block); }
  void FollowArp(int block, int leader) override { mVelmora.SetArpSource(block, leader); }
  float TriggerPlace(int block) const override {
    return mVelmora.View().motion[static_cast<size_t>(block)].Read().trigger;
  }
  int SoundingNotes(int block) const override {
    return mVelmora.View().mPitchClasses[static_cast<size_t>(block)].load(std::memory_order_relaxed);
  }
  bool MarksNotes(int block) const override;
  void MarkNotes(uint32_t blocks, bool on) override;
  bool CanPaste(const CopiedSection& from, const CopiedSection& to) const override;
  std::string Paste(const CopiedSection& from, const CopiedSection& to) override;

 private:
  Velmora& mVelmora;
  std::function<void()> mOnPages;
  // The braces start the blocks at LFO 0.
  std::array<int, kNumBlocks> mLfos{};
};

}  // namespace editor
