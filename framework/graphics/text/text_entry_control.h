#pragma once

#include <optional>

#include "framework/graphics/control.h"
#include "framework/graphics/style.h"
#include "framework/graphics/text/text_field.h"

namespace iplug::igraphics {

// The drawn text entry: one for the whole context, above the controls. Return takes the text over, Escape
// leaves things as they were, and a press beside it does what its owner wants: where only Return will do,
// what was typed waits for one of them.
class ITextEntryControl : public IControl {
 public:
  ITextEntryControl();

  void Open(const IRECT& bounds, const IText& text, const char* str, const IControl& owner);
  void CommitEdit();
  void CancelEdit();
  void LeaveEdit();    // the user turns to something else
  void DismissEdit();  // without telling anybody
  bool IsOpen() const { return mField.has_value(); }
  const TextField* Field() const { return mField ? &*mField : nullptr; }

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override {}
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;

 private:
  void Changed();
  void PressBeside(float x, float y);
  bool IsTakenAt(float x, float y) const;
  IRECT Room() const { return mRECT.Inset(4, 1); }
  float TextLeft() const;
  int PositionAt(float x) const;
  bool CursorIsLit() const;

  std::optional<TextField> mField;
  IText mText;
  float mScroll = 0;  // how far a long text has moved to the left
  double mLastKey = 0, mOpenedAt = 0;
  std::string mGiven;  // before somebody typed
  bool mNeedsReturn = false;
  bool mIgnoresPress = false;
  bool mLitWhenDrawn = false;
};

}  // namespace iplug::igraphics
