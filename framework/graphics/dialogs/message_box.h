/*
 * Declares a dialog that shows a message and reports the pressed button as a result.
 */
#pragma once

#include "framework/graphics/dialogs/dialog_control.h"
#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

class MessageBox : public DialogControl {
 public:
  MessageBox(const IGraphics& g, const std::string& text, const std::string& title, EMsgBoxType type,
             IGraphics::MsgBoxHandler handler);

  std::string Text() const override { return mText; }

 protected:
  void DrawInside(IGraphics& g) override;
  void Press(int button) override;

 private:
  const std::string mText;
  // Wrapped once, in the constructor; drawing relies on the height set from their number.
  std::vector<std::string> mLines;
  // One for each button, in the same order.
  std::vector<EMsgBoxResult> mResults;
  IGraphics::MsgBoxHandler mHandler;
};

}  // namespace iplug::igraphics
