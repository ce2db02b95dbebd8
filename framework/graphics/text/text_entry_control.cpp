/*
 * Runs the text entry that is drawn above the controls. Open fills a TextField and shows the
 * control; mouse and key events alter the field and then pass through Changed, which restarts the
 * blink, corrects the scroll and asks for a redraw. CommitEdit and CancelEdit merely hand the
 * text, or null, to the graphics context; it is DismissEdit that destroys the field and hides the
 * control. Drawing and hit testing both start from TextLeft, so a press lands on the character
 * that is seen there.
 */
#include "framework/graphics/text/text_entry_control.h"

#include <cmath>

#include "framework/graphics/graphics.h"
#include "framework/graphics/text/takes_text.h"

namespace iplug::igraphics {
namespace {

constexpr double kBlinkSeconds = 0.53;
constexpr double kOpeningSeconds = 0.45;

struct GraphicsClipboard : TextField::Clipboard {
  explicit GraphicsClipboard(IGraphics& g) : graphics(g) {}
  std::string Get() override { return graphics.GetTextFromClipboard(); }
  void Set(const std::string& text) override { graphics.SetTextInClipboard(text); }
  IGraphics& graphics;
};

}  // namespace

ITextEntryControl::ITextEntryControl() : IControl({}) {
  Hide(true);
}

void ITextEntryControl::Open(const IRECT& bounds, const IText& text, const char* str, const IControl& owner) {
  mField.emplace(str ? str : "", owner.GetTextEntryLength());
  // Taken from the field, not from str: the field has replaced stray bytes, and PressBeside must
  // not mistake that for typing.
  mGiven = mField->Text();
  mNeedsReturn = owner.GetTextNeedsReturn();
  mOpenedAt = Graphics()->Now();
  mText = text;
  mText.color = text.entryForeground;
  mText.angle = 0;
  mText.vAlign = EVAlign::Middle;
  Place(bounds);
  Hide(false);
  // Comes last, as it measures mText against the room that Place has set.
  Changed();
}

void ITextEntryControl::DismissEdit() {
  if (!IsOpen()) return;
  // The field goes first, so IsOpen is already false when the context hears of it.
  mField.reset();
  Place({});
  Hide(true);
  Graphics()->OnTextEntryDismissed();
}

void ITextEntryControl::CommitEdit() {
  // A copy, so that the text stays valid should this call lead to DismissEdit, which destroys the
  // field.
  if (IsOpen()) Graphics()->SetControlValueAfterTextEdit(std::string(mField->Text()).c_str());
}

void ITextEntryControl::CancelEdit() {
  if (IsOpen()) Graphics()->SetControlValueAfterTextEdit(nullptr);
}

void ITextEntryControl::LeaveEdit() {
  if (mNeedsReturn) {
    CancelEdit();
  } else {
    CommitEdit();
  }
}

void ITextEntryControl::Changed() {
  mLastKey = Graphics()->Now();
  const IRECT room = Room();
  const float width = Graphics()->TextWidth(mText, mField->Text());
  if (width <= room.W()) {
    mScroll = 0;
  } else {  // the cursor stays in sight
    const float cursor = Graphics()->TextWidth(mText, mField->Part(0, mField->Cursor()));
    // With a room of 100, a text of 200 and the cursor at 150, a scroll of 0 becomes 52; the 2
    // leaves space for the cursor's own width. If the cursor then goes to 30, the scroll falls to
    // 30.
    mScroll = std::min(std::max(mScroll, cursor - room.W() + 2), cursor);
    // Once erasing has shortened the text, this pulls it back so that no gap opens at the right.
    mScroll = std::max(0.f, std::min(mScroll, width - room.W() + 2));
  }
  SetDirty(false);
}

float ITextEntryControl::TextLeft() const {
  const IRECT room = Room();
  const float spare = room.W() - Graphics()->TextWidth(mText, mField->Text());
  // Alignment counts only while the text fits; a longer one starts at the left and follows
  // mScroll.
  if (spare < 0 || mText.align == EAlign::Near) return room.L - mScroll;
  return room.L + (mText.align == EAlign::Center ? spare / 2 : spare);
}

int ITextEntryControl::PositionAt(float x) const {
  const float left = TextLeft();
  const int length = mField->Length();
  for (int i = 0; i < length; ++i) {
    const float a = Graphics()->TextWidth(mText, mField->Part(0, i)),
                b = Graphics()->TextWidth(mText, mField->Part(0, i + 1));
    // The middle of a character divides its two sides: with characters 10 wide, 14 gives position
    // 1 and 16 gives 2.
    if (x < left + (a + b) / 2) return i;
  }
  return length;
}

bool ITextEntryControl::IsTakenAt(float x, float y) const {
  for (int i = 0; i < Graphics()->NControls(); ++i) {
    const IControl& control = *Graphics()->GetControl(i);
    if (!control.IsHidden() && control.IsKind(&TakesText::kKind) && control.IsHit(x, y)) return true;
  }
  return false;
}

void ITextEntryControl::PressBeside(float x, float y) {
  if (IsTakenAt(x, y)) {
    CommitEdit();
  } else if (!mNeedsReturn || mField->Text() == mGiven) {
    LeaveEdit();
  }
}

void ITextEntryControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (!IsHit(x, y)) return PressBeside(x, y);
  // The second half of the double click that opened it leaves all of it selected.
  mIgnoresPress = Graphics()->Now() - mOpenedAt < kOpeningSeconds;
  if (mIgnoresPress) return;
  mField->MoveCursor(PositionAt(x), mod.S);
  Changed();
}

void ITextEntryControl::OnMouseDrag(float x, float, float, float, const IMouseMod&) {
  // mIgnoresPress outlasts the press, so dragging on from an ignored one keeps the selection as
  // well.
  if (!IsOpen() || mIgnoresPress) return;
  mField->MoveCursor(PositionAt(x), true);
  Changed();
}

void ITextEntryControl::OnMouseDblClick(float x, float y, const IMouseMod&) {
  if (!IsHit(x, y)) return PressBeside(x, y);
  mIgnoresPress = false;
  mField->SelectWordAt(PositionAt(x));
  Changed();
}

bool ITextEntryControl::OnKeyDown(float, float, const IKeyPress& key) {
  if (!IsOpen()) return false;  // the press that closed it may still be held
  if (key.VK == kVK_RETURN || key.VK == kVK_TAB) {
    CommitEdit();
  } else if (key.VK == kVK_ESCAPE) {
    CancelEdit();
  } else {
    GraphicsClipboard clipboard(*Graphics());
    mField->OnKey(key, clipboard);
    Changed();
  }
  return true;  // nothing typed here means anything elsewhere
}

bool ITextEntryControl::CursorIsLit() const {
  // Lit for the first half of each period since the last change: off after 0.6 seconds, lit again
  // after 1.2.
  return std::fmod(Graphics()->Now() - mLastKey, 2 * kBlinkSeconds) < kBlinkSeconds;
}

bool ITextEntryControl::IsDirty() {
  // Blinking comes with no event, so a redraw is due whenever the phase differs from the one last
  // drawn.
  return IControl::IsDirty() || (IsOpen() && CursorIsLit() != mLitWhenDrawn);
}

void ITextEntryControl::Draw(IGraphics& g) {
  const IRECT room = Room();
  const float left = TextLeft(), height = std::min(mText.size * 1.3f, mRECT.H() - 4);
  g.FillRoundRect(mText.entryBackground, mRECT);
  g.DrawRoundRect(look::kAccent, mRECT);
  g.PathClipRegion(room);
  const auto at = [&](int position) { return left + g.TextWidth(mText, mField->Part(0, position)); };
  const int from = mField->SelectionStart(), to = mField->SelectionEnd();
  if (from < to) {
    g.FillRect(look::kEntrySelection, {at(from), room.MidY() - height / 2, at(to), room.MidY() + height / 2});
  }
  // Near, because `left` already contains the alignment and the scroll.
  g.DrawText(mText.WithAlign(EAlign::Near), mField->Text(), {left, room.T, room.R, room.B});
  mLitWhenDrawn = CursorIsLit();
  if (mLitWhenDrawn) {
    const float x = at(mField->Cursor());
    g.FillRect(mText.entryForeground, {x, room.MidY() - height / 2, x + 1.5f, room.MidY() + height / 2});
  }
}

}  // namespace iplug::igraphics
