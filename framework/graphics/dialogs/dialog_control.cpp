#include "framework/graphics/dialogs/dialog_control.h"

#include <algorithm>
#include <utility>

#include "framework/graphics/faces.h"
#include "framework/graphics/graphics.h"
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {

DialogControl::DialogControl(std::string title, float width, float height)
    : IControl({}), mTitle(std::move(title)), mWidth(width), mHeight(height) {
  SetDblAsSingleClick(true);
}

IRECT DialogControl::Inside() const {
  return {mCard.L + kMargin, mCard.T + kTitleHeight, mCard.R - kMargin,
          mCard.B - kMargin - kButtonHeight - 14};
}

float DialogControl::PixelsPerUnit() const {
  return Graphics()->GetBackingPixelScale() * mZoom;
}

void DialogControl::OnResize() {
  const float w = std::min(mWidth, mRECT.W() - 16), h = std::min(mHeight, mRECT.H() - 16);
  mCard = IRECT::Around(std::round(mRECT.MidX()), std::round(mRECT.MidY()), w, h);
  SetButtons(std::move(mButtons));
  LayOut();
}

void DialogControl::EditText(const IText& text, const IRECT& r, const std::string& str) {
  Graphics()->CreateTextEntry(*this, text.WithSize(text.size * mZoom),
                              {r.L * mZoom, r.T * mZoom, r.R * mZoom, r.B * mZoom}, str.c_str(), -1);
}

void DialogControl::OpenMenu(IPopupMenu& menu, const IRECT& r) {
  Graphics()->CreatePopupMenu(*this, menu, {r.L * mZoom, r.T * mZoom, r.R * mZoom, r.B * mZoom});
}

void DialogControl::SetButtons(std::vector<Button> buttons) {
  mButtons = std::move(buttons);
  float right = mCard.R - kMargin;
  for (size_t i = mButtons.size(); i-- > 0;) {
    const float width = std::max(88.f, static_cast<float>(mButtons[i].caption.size()) * 8 + 32);
    mButtons[i].rect = IRECT::Sized(right - width, mCard.B - kMargin - kButtonHeight, width, kButtonHeight);
    right -= width + 10;
  }
  SetDirty(false);
}

void DialogControl::EnableButton(int button, bool enabled) {
  mButtons[static_cast<size_t>(button)].enabled = enabled;
  SetDirty(false);
}

int DialogControl::ButtonAt(float x, float y) const {
  for (size_t i = 0; i < mButtons.size(); ++i) {
    if (mButtons[i].enabled && mButtons[i].rect.Contains(x, y)) return static_cast<int>(i);
  }
  return -1;
}

void DialogControl::OnMouseDown(float x, float y, const IMouseMod&) {
  mPressed = ButtonAt(x, y);
  SetDirty(false);
}

void DialogControl::OnMouseUp(float x, float y, const IMouseMod&) {
  const int pressed = std::exchange(mPressed, -1);
  SetDirty(false);
  if (pressed >= 0 && ButtonAt(x, y) == pressed) Press(pressed);
}

void DialogControl::OnTouchCancelled(float, float, const IMouseMod&) {
  mPressed = -1;
  SetDirty(false);
}

void DialogControl::OnMouseOver(float x, float y, const IMouseMod&) {
  const int hovered = ButtonAt(x, y);
  if (hovered != mHovered) SetDirty(false);
  mHovered = hovered;
}

void DialogControl::OnMouseOut() {
  mHovered = -1;
  SetDirty(false);
}

bool DialogControl::OnKeyDown(float, float, const IKeyPress& key) {
  for (size_t i = 0; i < mButtons.size(); ++i) {
    const Button& button = mButtons[i];
    if (!button.enabled ||
        !((key.VK == kVK_RETURN && button.main) || (key.VK == kVK_ESCAPE && button.cancels)))
      continue;
    Press(static_cast<int>(i));
    break;
  }
  return true;
}

bool DialogControl::Answer(const std::string& answer) {
  for (size_t i = 0; i < mButtons.size(); ++i) {
    if (mButtons[i].caption != answer && !(answer.empty() && mButtons[i].cancels)) continue;
    Press(static_cast<int>(i));
    return true;
  }
  return false;
}

void DialogControl::Finish(std::function<void()> tell) {
  Graphics()->OnDialogFinished(std::move(tell));
}

void DialogControl::Draw(IGraphics& g) {
  g.FillRect(look::kBehindDialog, mRECT);
  DrawCard(g, mCard);
  g.DrawText({18, look::kCardText, kBoldFont, EAlign::Near}, mTitle,
             {mCard.L + kMargin, mCard.T + 6, mCard.R - kMargin, mCard.T + kTitleHeight});
  DrawInside(g);
  for (size_t i = 0; i < mButtons.size(); ++i) {
    const Button& button = mButtons[i];
    const int idx = static_cast<int>(i);
    const bool bright = button.main && button.enabled;
    const IColor face = bright ? look::kFaceOn : look::kCardCell;
    DrawFace(g, button.rect, face,
             {.hovered = idx == mHovered, .pressed = idx == mPressed, .disabled = !button.enabled});
    const IColor text = bright ? look::kTextOnFace : look::kCardText;
    g.DrawText({14, button.enabled ? text : look::kCardTextQuiet, kBoldFont}, button.caption, button.rect);
  }
}

std::vector<std::string> WrapText(const Painter& g, const IText& style, const std::string& text,
                                  float width) {
  std::vector<std::string> lines;
  std::string line;
  const auto fits = [&](const std::string& more) { return g.TextWidth(style, line + more) <= width; };
  const auto flush = [&] {
    while (!line.empty() && line.back() == ' ') line.pop_back();
    lines.push_back(std::exchange(line, {}));
  };
  std::string_view rest = text;
  while (!rest.empty()) {
    if (rest.front() == '\n') {
      flush();
      rest.remove_prefix(1);
      continue;
    }
    const size_t end = std::min(rest.find_first_of(" \n", 1), rest.size());
    std::string word(rest.substr(0, end));
    rest.remove_prefix(end);
    if (!fits(word)) {
      if (!line.empty()) flush();
      if (word.front() == ' ') word.erase(0, 1);
      while (g.TextWidth(style, word) > width && CountCharacters(word) > 1) {  // a path, say
        int count = CountCharacters(word) - 1;
        while (count > 1 && g.TextWidth(style, word.substr(0, BytePosition(word, count))) > width) --count;
        const size_t cut = BytePosition(word, count);
        lines.push_back(word.substr(0, cut));
        word.erase(0, cut);
      }
    }
    line += word;
  }
  if (!line.empty()) flush();
  return lines;
}

}  // namespace iplug::igraphics
