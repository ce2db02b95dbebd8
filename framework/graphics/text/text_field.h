#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "framework/graphics/events.h"

namespace iplug::igraphics {

// One line of text that is being edited. Positions count characters, not bytes.
class TextField {
 public:
  struct Clipboard {
    virtual ~Clipboard() = default;
    virtual std::string Get() = 0;
    virtual void Set(const std::string& text) = 0;
  };

  TextField(std::string_view text, int maxLength);  // all of it is selected

  const std::string& Text() const { return mText; }
  int Length() const;
  int Cursor() const { return mCursor; }
  int SelectionStart() const { return std::min(mCursor, mAnchor); }
  int SelectionEnd() const { return std::max(mCursor, mAnchor); }
  std::string SelectedText() const { return Part(SelectionStart(), SelectionEnd()); }
  std::string Part(int from, int to) const;

  // False for keys that mean nothing here.
  bool OnKey(const IKeyPress& key, Clipboard& clipboard);
  void Insert(std::string_view text);  // replaces the selection; what is too long is left out
  void MoveCursor(int position, bool select);
  void SelectWordAt(int position);
  void SelectAll();

 private:
  struct Past {
    std::string text;
    int cursor, anchor;
  };
  void Remember();
  void Move(std::vector<Past>& from, std::vector<Past>& to);
  void EraseSelection();
  int WordEdge(int from, int step) const;

  std::string mText;
  int mMaxLength;
  int mCursor = 0, mAnchor = 0;
  std::vector<Past> mPast, mUndone;
};

}  // namespace iplug::igraphics
