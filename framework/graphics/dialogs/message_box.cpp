/*
 * Shows a wrapped text above the buttons that the type asks for, and tells the handler which was
 * pressed. The constructor derives the height from the number of lines and fills mResults in the
 * order of the buttons, by which Press looks up the result.
 */
#include "framework/graphics/dialogs/message_box.h"

#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

constexpr float kWidth = 420, kLineHeight = 20;
constexpr IText kMessage{15, look::kCardText, kRegularFont, EAlign::Near, EVAlign::Middle};

}  // namespace

MessageBox::MessageBox(const IGraphics& g, const std::string& text, const std::string& title,
                       EMsgBoxType type, IGraphics::MsgBoxHandler handler)
    : DialogControl(title, kWidth, 0), mText(ValidText(text)), mHandler(std::move(handler)) {
  // Wrapping has to know the final width: a window 400 wide leaves 384, less the margins.
  const float width = std::min(kWidth, static_cast<float>(g.Width()) - 16) - 2 * kMargin;
  mLines = WrapText(g, kMessage, mText, width);
  SetHeight(kTitleHeight + static_cast<float>(mLines.size()) * kLineHeight + 26 + kButtonHeight + kMargin);
  switch (type) {
    case kMB_OK:
      SetButtons({{"OK", true, true}});
      mResults = {kOK};
      break;
    case kMB_OKCANCEL:
      SetButtons({{"Cancel", true, true}, {"OK", false, false}});
      mResults = {kCANCEL, kOK};
      break;
    case kMB_YESNO:
    case kMB_YESORNO:
      // The two types differ only in which button has the first flag.
      SetButtons({{"No", type == kMB_YESNO, true}, {"Yes", type == kMB_YESORNO, false}});
      mResults = {kNO, kYES};
      break;
    case kMB_YESNOCANCEL:
      SetButtons({{"Cancel", false, true}, {"No", false, false}, {"Yes", true, false}});
      mResults = {kCANCEL, kNO, kYES};
      break;
  }
}

void MessageBox::DrawInside(IGraphics& g) {
  const IRECT inside = Inside();
  for (size_t i = 0; i < mLines.size(); ++i) {
    g.DrawText(
        kMessage, mLines[i],
        IRECT::Sized(inside.L, inside.T + static_cast<float>(i) * kLineHeight, inside.W(), kLineHeight));
  }
}

void MessageBox::Press(int button) {
  // The closure takes the handler and the result along, so it needs no member later.
  Finish([handler = std::move(mHandler), result = mResults[static_cast<size_t>(button)]] {
    if (handler) handler(result);
  });
}

}  // namespace iplug::igraphics
