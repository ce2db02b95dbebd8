/*
 * Turns clicks, keys and given answers into calls of the subclass's Press with the index of a
 * button. OnResize has to come first: it sets the card, from which the buttons' rectangles and the
 * room inside follow, and then lets the subclass lay out its part. Hit tests and drawing read the
 * same rectangles. The card has units of its own, so places handed to the graphics for text
 * entries and menus are multiplied by the zoom. WrapText needs no dialog and breaks text into
 * lines for any painter.
 */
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
  // Leaves at least 8 units on either side, as the card is centred.
  const float w = std::min(mWidth, mRECT.W() - 16), h = std::min(mHeight, mRECT.H() - 16);
  mCard = IRECT::Around(std::round(mRECT.MidX()), std::round(mRECT.MidY()), w, h);
  // Passes the buttons through SetButtons again just to place them on the new card. LayOut comes
  // last, so it can rely on Card, Inside and the buttons.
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
  // From the right edge leftwards, so the last button ends up rightmost. A caption of 10 bytes
  // gives 10 * 8 + 32 = 112 units, one of 6 bytes the minimum of 88.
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
    // Disabled buttons are never found, so they can be neither hovered nor pressed with the mouse.
    if (mButtons[i].enabled && mButtons[i].rect.Contains(x, y)) return static_cast<int>(i);
  }
  return -1;
}

void DialogControl::OnMouseDown(float x, float y, const IMouseMod&) {
  mPressed = ButtonAt(x, y);
  SetDirty(false);
}

void DialogControl::OnMouseUp(float x, float y, const IMouseMod&) {
  // Forgotten before Press runs, which may change the buttons. The release counts only on the
  // button where the press began; sliding off it calls the press off.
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
  // The mouse moves often; only a change of button is worth painting.
  if (hovered != mHovered) SetDirty(false);
  mHovered = hovered;
}

void DialogControl::OnMouseOut() {
  mHovered = -1;
  SetDirty(false);
}

void DialogControl::MoveLight(int step) {
  const auto lit = std::find_if(mButtons.begin(), mButtons.end(), [](const Button& b) { return b.main; });
  const int count = static_cast<int>(mButtons.size());
  int to = lit == mButtons.end() ? -1 : static_cast<int>(lit - mButtons.begin());
  if (to < 0) return;
  // Skips disabled buttons and stops at either end without going round. If no enabled button lies
  // that way, the light stays where it is.
  do to += step;
  while (to >= 0 && to < count && !mButtons[to].enabled);
  if (to < 0 || to >= count) return;
  lit->main = false;
  mButtons[to].main = true;
  SetDirty(false);
}

bool DialogControl::OnKeyDown(float, float, const IKeyPress& key) {
  if (key.VK == kVK_LEFT || key.VK == kVK_RIGHT) MoveLight(key.VK == kVK_LEFT ? -1 : 1);
  for (size_t i = 0; i < mButtons.size(); ++i) {
    const Button& button = mButtons[i];
    if (!button.enabled ||
        !((key.VK == kVK_RETURN && button.main) || (key.VK == kVK_ESCAPE && button.cancels)))
      continue;
    Press(static_cast<int>(i));
    // Press may have replaced the buttons, so `button` and the loop must not be used after it.
    break;
  }
  // Every key counts as handled, also those that do nothing here.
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
    // A disabled main button loses its bright face but stays main, and is bright again once
    // enabled.
    const bool bright = button.main && button.enabled;
    const IColor face = bright ? look::kFaceOn : look::kCardCell;
    DrawFace(g, button.rect, face,
             {.hovered = idx == mHovered, .pressed = idx == mPressed, .disabled = !button.enabled});
    const IColor text = bright ? look::kTextOnFace : look::kCardText;
    g.DrawText({14, button.enabled ? text : look::kCardTextQuiet, kBoldFont}, button.caption, button.rect);
  }
}

namespace {

// The bytes of a word that fit into a line, those of one character at least. Measures pieces of a line's
// length, for some words never end.
size_t FittingBytes(const Painter& g, const IText& style, std::string_view word, float width) {
  const auto bytes = [&](int characters) { return BytePosition(word, characters); };
  const auto fits = [&](int characters) {
    return g.TextWidth(style, word.substr(0, bytes(characters))) <= width;
  };
  // One character is taken as fitting without being measured. So for a word that isn't empty the
  // result is never 0, and the loop in WrapText always gets on.
  int fitting = 1, tooMany = 2;
  for (; fits(tooMany); tooMany *= 2) {
    fitting = tooMany;
    if (bytes(fitting) == word.size()) return word.size();
  }
  // Halves the gap while `fitting` fits and `tooMany` doesn't. If 5 characters fit, the doubling
  // ends with 4 and 8; then 6 is too many, 5 fits, and the gap is 1.
  while (tooMany - fitting > 1) {
    const int middle = (fitting + tooMany) / 2;
    (fits(middle) ? fitting : tooMany) = middle;
  }
  return bytes(fitting);
}

}  // namespace

std::vector<std::string> WrapText(const Painter& g, const IText& style, const std::string& text,
                                  float width) {
  std::vector<std::string> lines;
  std::string line;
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
    // The search starts at 1, so a word keeps the blank before it: "ab cd" gives "ab" and " cd".
    // Lines can thus be joined by plain appending.
    std::string_view word = rest.substr(0, rest.find_first_of(" \n", 1));
    rest.remove_prefix(word.size());
    constexpr size_t kLongestLine = 1000;  // bytes
    // The length is checked first, which spares measuring a huge word as a whole.
    if (word.size() > kLongestLine || g.TextWidth(style, line + std::string(word)) > width) {
      if (!line.empty()) flush();
      // The blank at which the line breaks isn't carried to the next one.
      if (word.front() == ' ') word.remove_prefix(1);
      for (size_t cut; (cut = FittingBytes(g, style, word, width)) < word.size(); word.remove_prefix(cut))
        lines.emplace_back(word.substr(0, cut));  // a path, say
    }
    // After a cut this is the word's last piece, and the next word may follow it on the same line.
    line += word;
  }
  // A newline at the very end adds no empty line: "a\n" gives one line, while "a\n\nb" gives
  // three.
  if (!line.empty()) flush();
  return lines;
}

}  // namespace iplug::igraphics
