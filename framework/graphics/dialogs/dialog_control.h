#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/graphics/control.h"
#include "framework/graphics/style.h"

namespace iplug::igraphics {

class IPopupMenu;
class Painter;

// What every dialog has: a card in the middle of the darkened window, a headline and a row of buttons. Return
// presses the main button, which is bright, and Escape the one that changes nothing. Left and right move the
// light. No letter answers: letters are notes.
class DialogControl : public IControl {
 public:
  struct Button {
    std::string caption;
    bool main = false, cancels = false, enabled = true;
    IRECT rect;
  };

  DialogControl(std::string title, float width, float height);

  // As if the user had pressed a button or, in a file chooser, had picked this path. Empty: cancelled. False:
  // the dialog knows no such answer.
  virtual bool Answer(const std::string& answer);
  virtual std::string Text() const { return mTitle; }
  const std::vector<Button>& Buttons() const { return mButtons; }
  float Width() const { return mWidth; }
  float Height() const { return mHeight; }
  void SetZoom(float zoom) { mZoom = zoom; }
  virtual bool Bends() const { return true; }  // to a small window; others are drawn smaller there

  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;
  void Draw(IGraphics& g) override;

 protected:
  virtual void LayOut() {}
  virtual void DrawInside(IGraphics& g) = 0;
  virtual void Press(int button) = 0;
  void SetHeight(float height) { mHeight = height; }
  void SetButtons(std::vector<Button> buttons);
  void EnableButton(int button, bool enabled);
  void EditText(const IText& text, const IRECT& bounds, const std::string& str);
  void OpenMenu(IPopupMenu& menu, const IRECT& anchor);
  // Ends the dialog; the next one opens when `tell` has run.
  void Finish(std::function<void()> tell);
  const IRECT& Card() const { return mCard; }
  float PixelsPerUnit() const;
  IRECT Inside() const;  // between headline and buttons

  static constexpr float kMargin = 20, kTitleHeight = 52, kButtonHeight = 30;

 private:
  int ButtonAt(float x, float y) const;
  void MoveLight(int step);

  std::string mTitle;
  float mWidth, mHeight;
  float mZoom = 1;  // of the frame around this
  IRECT mCard;
  std::vector<Button> mButtons;
  int mHovered = -1, mPressed = -1;
};

// Breaks at blanks, and inside words that are wider than a line.
std::vector<std::string> WrapText(const Painter& g, const IText& style, const std::string& text, float width);

}  // namespace iplug::igraphics
