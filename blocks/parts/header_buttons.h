#pragma once

#include "blocks/services/block_services.h"
#include "controls/badge.h"

// The small buttons beside the titles of blocks and sections.
namespace blocks {

using namespace controls;

// Picks up a section. While it is picked up, those of the same kind put it down, and its own one lets it go.
class CopyButton final : public BadgeButton {
 public:
  CopyButton(Host& host, BlockServices& blocks, const IRECT& box, const CopiedSection& section);
  std::string HintAt(float x, float y) const override;
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  enum Role { kCopies, kIsCopied, kPastes, kRefuses };
  Role RoleNow() const;
  void Press(const IMouseMod& mod) override;

  BlockServices& mBlocks;
  const CopiedSection mSection;
  Role mShown = kCopies;
};

// Only the blocks with it are heard. It pulses, because the others' silence wants an explanation.
class SoloButton final : public BadgeButton {
 public:
  using BadgeButton::BadgeButton;
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  void Press(const IMouseMod& mod) override;
  int Pulse() const;  // 0 to kPulseSteps
  int mShownPulse = 0;
};

// Arms the block: the song records what is turned on it.
class ParamRecordButton final : public BadgeButton {
 public:
  ParamRecordButton(Host& host, BlockServices& blocks, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  void Press(const IMouseMod& mod) override;

  BlockServices& mBlocks;
  int mBlock;
  bool mShownArmed = false;
};

}  // namespace blocks
