#pragma once

#include <string>

#include "blocks/layout/row.h"
#include "editor/keys/long_press.h"
#include "editor/services/key_services.h"
#include "editor/services/tags.h"

namespace editor {

using namespace blocks;

// Tempo and meter. Taps set the tempo; a long press or the right button offers to type either of them.
class TempoCombinedControl final : public LongPressControl {
 public:
  static constexpr int kTag = Tag::kTempo;

  TempoCombinedControl(Host& host, KeyServices& keys, const IRECT& box);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;

 private:
  enum Choice { kTempo, kMeter };
  std::string Shown() const;
  void OnShortPress(float x, float y) override;
  void FillMenu(IPopupMenu& menu) override;
  void Flash();

  KeyServices& mKeys;
  std::string mShown;
  float mFlash = 0;  // 1 at the tap, then fading
};

// A row for it, in whatever panel has room.
Row Tempo(const IRECT& box);

}  // namespace editor
