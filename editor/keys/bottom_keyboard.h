#pragma once

#include "editor/cards/split_keyboard.h"
#include "editor/services/tags.h"

namespace editor {

// The piano at the lower edge.
class BottomKeyboard final : public SplitKeyboard {
 public:
  static constexpr int kTag = Tag::kKeyboard;

  BottomKeyboard(Host& host, KeyServices& keys, const IRECT& box);

  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  bool IsHit(float x, float y) const override;
  bool IsDirty() override;

 private:
  Host& mHost;
  KeyRange mRange;  // as drawn
};

}  // namespace editor
