#pragma once

#include "editor/cards/lit_keyboard.h"
#include "editor/cards/split_lanes.h"

namespace editor {

// A piano with the lanes of split blocks over its keys. Together they leave at least the lower half of the
// keys free, so that each can still be played.
class SplitKeyboard : public LitKeyboard, private SplitLanes::Keyboard {
 public:
  SplitKeyboard(Host& host, KeyServices& keys, const IRECT& box, int low, int high, const Feel& feel);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override { mLanes.Leave(); }
  void ResetPressedKeys() override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;

 protected:
  int KeyNear(float x) const final;

 private:
  IRECT Keys() const override { return GetTargetRECT(); }
  float LeftOf(int key) const override;
  float RightOf(int key) const override;
  Room LaneRoom() const override;

  SplitLanes mLanes;
};

}  // namespace editor
