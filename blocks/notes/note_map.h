#pragma once

#include "blocks/services/services.h"
#include "controls/toggle.h"

namespace blocks {

using namespace controls;

// The pitch classes that a block may play: notes of the others move to the nearest one. Alt does the same to
// this one in all blocks.
class MiniKeyboardControl final : public Control {
 public:
  MiniKeyboardControl(const Services& services, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

  static bool IsBlack(int pitchClass) { return 0x54A >> pitchClass & 1; }
  // Places of the keys, in widths of a white one.
  static float MiddleOf(int pitchClass);

 private:
  IRECT KeyBox(const IRECT& box, int pitchClass) const;
  int KeyAt(float x, float y) const;  // -1: none
  int Mask() const;
  int BitOf(int pitchClass) const { return 1 << (pitchClass + 12 - mFirstNote) % 12; }
  void PaintKey(IGraphics& g, const IRECT& box, int pitchClass) const;

  const BlockServices& mBlocks;
  const int mBlock, mFirstNote;
  int mLit = 0;  // pitch classes that are marked as sounding
};

// "Notes": whether the sounding ones are marked. Alt takes all blocks.
class NoteHighlightButton final : public ToggleControl {
 public:
  NoteHighlightButton(const Services& services, const IRECT& box, int block);
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  BlockServices& mBlocks;
  const int mBlock;
};

}  // namespace blocks
