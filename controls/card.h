#pragma once

#include <string>
#include <utility>
#include <vector>

#include "controls/control.h"

namespace controls {

// Something that is opened over the instrument: an editor, a panel of settings, a strip. It is there from the
// start, hidden, and then costs one test a frame. It needn't know how it is opened, nor what else is open:
// CardStack does.
class Card : public Control {
 public:
  static constexpr char kKind = 0;
  bool IsKind(const char* kind) const override { return kind == &kKind || Control::IsKind(kind); }

  // With a title it has a frame: a ground, the title, and a box that closes it.
  explicit Card(Host& host, std::string title = "");

  // --- When it is opened and closed
  // For what: a block, or whatever the card counts. -1: nothing in particular.
  virtual void OnOpen(int subject) {}
  virtual void OnClose() {}
  // It is open, but hidden by one that came later. What it records or makes goes on.
  bool IsWaiting() const { return mWaits; }
  // An undo, another sound, another card or the window's end comes while a hand is in the middle of
  // something. It ends here.
  virtual void FinishEdits() {}
  // Before anybody else. Escape closes the card, unless it takes it.
  virtual bool OnKey(const IKeyPress& key) { return false; }
  // Now, and not always as the stack's rules have it. The stack's onChange has to hear when it changes.
  virtual bool SilencesKeys() const { return false; }
  // The end of a link is held over it: near an edge, a card that scrolls brings what lies beyond.
  virtual void CarryLink(float x, float y) {}
  virtual void EndCarryLink() {}
  // It was dropped on the window. True: the card takes it, and is opened.
  virtual bool TakeFile(const std::string& path) { return false; }

  // Other controls that come and go with it, in front of it. From OnAttached; they are placed in OnResize.
  template <class T>
  T* Add(T* control, int tag = -1) {
    control->Hide(IsHidden());
    mParts.push_back(control);
    return Graphics()->AttachControl(control, tag);
  }

  void Hide(bool hide) override;
  void Paint(IGraphics& g, const IRECT& box) final;
  // A card covers the canvas: what it doesn't use goes no further.
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override {}

 protected:
  static constexpr float kTitleHeight = 34;
  void SetTitle(std::string title) { mTitle = std::move(title); }
  virtual void PaintContent(IGraphics& g, const IRECT& content) {}
  // From OnResize, for cards of text: at small scales, all of it is drawn as large as at scale 1.
  void KeepReadable();
  IRECT Content() const;  // all of it, or what lies below the title
  bool IsOnCloseBox(float x, float y) const;
  void Close() {
    if (mClose) {
      mClose();
    } else {
      Hide(true);
    }
  }

 private:
  friend class CardStack;
  IRECT CloseBox() const;

  std::string mTitle;
  std::vector<IControl*> mParts;
  std::function<void()> mClose;
  bool mWaits = false;
};

}  // namespace controls
