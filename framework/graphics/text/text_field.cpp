/*
 * Edits one line of UTF-8 text. Positions count characters and become byte offsets just where the
 * string is cut or joined. The selection lies between mAnchor, which stays, and mCursor, which
 * moves; when they are equal there is none. OnKey turns keys into cursor moves, erasing, clipboard
 * work and undo steps, and edits call Remember before they touch the text.
 */
#include "framework/graphics/text/text_field.h"

#include <algorithm>

#include "framework/graphics/utf8.h"

namespace iplug::igraphics {

TextField::TextField(std::string_view text, int maxLength) : mText(ValidText(text)), mMaxLength(maxLength) {
  SelectAll();
}

int TextField::Length() const {
  return CountCharacters(mText);
}

std::string TextField::Part(int from, int to) const {
  const size_t start = BytePosition(mText, from);
  return mText.substr(start, BytePosition(mText, to) - start);
}

void TextField::Remember() {
  mPast.push_back({mText, mCursor, mAnchor});
  // At most 100 states are kept; the oldest goes first.
  if (mPast.size() > 100) mPast.erase(mPast.begin());
  // A new edit makes the undone states unreachable, since they followed from a different text.
  mUndone.clear();
}

// An undo, or a redo the other way round.
void TextField::Move(std::vector<Past>& from, std::vector<Past>& to) {
  if (from.empty()) return;
  to.push_back({mText, mCursor, mAnchor});
  mText = from.back().text;
  mCursor = from.back().cursor;
  mAnchor = from.back().anchor;
  from.pop_back();
}

void TextField::EraseSelection() {
  const size_t start = BytePosition(mText, SelectionStart());
  mText.erase(start, BytePosition(mText, SelectionEnd()) - start);
  // Without a selection nothing was erased and the cursor stays put, so Insert can call this in
  // either case.
  mCursor = mAnchor = SelectionStart();
}

void TextField::Insert(std::string_view text) {
  Remember();
  EraseSelection();
  // The starting text isn't cut to mMaxLength, so this can be negative; then nothing is added.
  int room = mMaxLength - Length();
  std::string added;
  for (; !text.empty() && room > 0;) {
    const char32_t c = TakeCharacter(text);
    if (c < ' ' || c == 0x7F) continue;  // a line has no breaks
    AppendCharacter(added, c);
    --room;
  }
  mText.insert(BytePosition(mText, mCursor), added);
  mCursor = mAnchor = mCursor + CountCharacters(added);
}

void TextField::MoveCursor(int position, bool select) {
  mCursor = std::clamp(position, 0, Length());
  if (!select) mAnchor = mCursor;
}

void TextField::SelectAll() {
  mAnchor = 0;
  mCursor = Length();
}

// Passes blanks first, then the word behind them. In "ab  cd", going left from 6 gives 4, and from
// 4 gives 0. `next` is the character about to be crossed, which lies before `at` on the way left.
int TextField::WordEdge(int from, int step) const {
  const auto blank = [&](int i) { return Part(i, i + 1) == " "; };
  const int length = Length();
  int at = from;
  const auto next = [&] { return step < 0 ? at - 1 : at; };
  const auto inside = [&] { return next() >= 0 && next() < length; };
  while (inside() && blank(next())) at += step;
  while (inside() && !blank(next())) at += step;
  return at;
}

void TextField::SelectWordAt(int position) {
  // One further on, so that a word's first character finds its own word: in "ab cd", position 3
  // searches back from 4 and stops at 3, where starting from 3 would reach 0.
  mAnchor = WordEdge(std::min(position + 1, Length()), -1);
  mCursor = WordEdge(mAnchor, 1);
}

bool TextField::OnKey(const IKeyPress& key, Clipboard& clipboard) {
  const bool hasSelection = mCursor != mAnchor;
  const auto erase = [&](int to) {
    // Nothing to erase at either end of the text, so no empty undo step is left.
    if (!hasSelection && to == mCursor) return;
    // Before the cursor moves, so that undo brings back the cursor without a selection.
    Remember();
    if (!hasSelection) MoveCursor(to, true);
    EraseSelection();
  };
  if (key.C && !key.A) {
    switch (key.VK) {
      case kVK_A:
        SelectAll();
        return true;
      case kVK_C:
      case kVK_X:
        if (hasSelection) clipboard.Set(SelectedText());
        if (hasSelection && key.VK == kVK_X) erase(mCursor);
        return true;
      case kVK_V:
        Insert(clipboard.Get());
        return true;
      case kVK_Z:
        if (key.S) {
          Move(mUndone, mPast);
        } else {
          Move(mPast, mUndone);
        }
        return true;
      case 'Y':
        Move(mUndone, mPast);
        return true;
      default:
        break;
    }
  }
  switch (key.VK) {
    case kVK_LEFT:
      // A plain arrow key collapses the selection to its edge instead of moving on from the
      // cursor.
      if (hasSelection && !key.S && !key.C) {
        MoveCursor(SelectionStart(), false);
      } else {
        MoveCursor(key.C ? WordEdge(mCursor, -1) : mCursor - 1, key.S);
      }
      return true;
    case kVK_RIGHT:
      if (hasSelection && !key.S && !key.C) {
        MoveCursor(SelectionEnd(), false);
      } else {
        MoveCursor(key.C ? WordEdge(mCursor, 1) : mCursor + 1, key.S);
      }
      return true;
    case kVK_HOME:
    case kVK_UP:
      MoveCursor(0, key.S);
      return true;
    case kVK_END:
    case kVK_DOWN:
      MoveCursor(Length(), key.S);
      return true;
    case kVK_BACK:
      erase(key.C ? WordEdge(mCursor, -1) : std::max(mCursor - 1, 0));
      return true;
    case kVK_DELETE:
      erase(key.C ? WordEdge(mCursor, 1) : std::min(mCursor + 1, Length()));
      return true;
    default:
      break;
  }
  if (key.C || !key.utf8[0]) return false;
  Insert(key.utf8);
  return true;
}

}  // namespace iplug::igraphics
