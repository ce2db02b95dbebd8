/*
 * Draws a panel of settings over a dimmed window and passes each press to the functions its
 * Setting carries. LayOut() fixes the panel and the scrolled area, the box methods derive each
 * row's places from them, and Buttons() turns those places into things to press. Open() starts a
 * menu or a text entry, whose answer comes back later with a field number that leads to the value
 * again. Positions from the mouse are unzoomed before use, while boxes handed to the graphics for
 * menus and entries go through OnScreen().
 */
#include "editor/cards/settings_overlay.h"

#include <algorithm>

#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr float kHead = 42, kMargin = 10, kSide = 20;
constexpr float kBox = 28;      // of a switch
constexpr float kValues = 250;  // from the panel's left edge, beside their label
constexpr IColor kCheck{255, 80, 230, 110};
// Field numbers are built on this, so a setting with a fifth value would share its number with the
// next row's first.
constexpr int kMostValues = 4;  // of a line

std::optional<double> FirstNumber(std::string text) {
  // A comma serves as a decimal point too: "441,5" is read as 441.5.
  std::replace(text.begin(), text.end(), ',', '.');
  return ReadNumber(text);
}

void PaintSwitch(IGraphics& g, const IRECT& box, ButtonLight light, bool isOn) {
  DrawWell(g, box, light.On(light.isLit ? look::kCardCell : look::kEntryGround),
           light.isLit ? look::kCardText : look::kCardTextQuiet);
  if (!isOn) return;
  const IRECT check = box.Inset(7);
  const float corner = check.L + 0.35f * check.W();
  g.DrawLine(kCheck, check.L, check.MidY(), corner, check.B, 3.2f);
  g.DrawLine(kCheck, corner, check.B, check.R, check.T, 3.2f);
}

void PaintValue(IGraphics& g, const IRECT& field, ButtonLight light, const SettingValue& value, bool isUsed) {
  DrawWell(g, field, light.On(light.isLit ? look::kCardCell : look::kEntryGround), look::kCardFrame);
  const IColor color = isUsed ? COLOR_WHITE : look::kCardTextQuiet;
  // A value with a menu leaves 20 free at its sides, so that the text doesn't run into the
  // triangle.
  DrawFittedText(g, {18, color, kBoldFont}, value.text(), field.Inset(value.fill ? 20 : 6, 0));
  const float x = field.R - 13, y = field.MidY();
  if (value.fill) g.FillTriangle(color, x - 4, y - 2, x + 4, y - 2, x, y + 3);
}

}  // namespace

SettingsOverlay::SettingsOverlay(Host& host, std::vector<Setting> settings, Door door)
    : Card(host), mSettings(std::move(settings)), mDoor(std::move(door)) {
  SetTextEntryLength(8);
}

void SettingsOverlay::OnOpen(int) {
  // First the layout, since it tells the scroller how large its area and content are.
  LayOut();
  mScroll.JumpTo(0, 0);
}

// --- Places

void SettingsOverlay::OnResize() {
  KeepReadable();
  LayOut();
}

// Below the top panel. Where there is no room for that, it may cover it.
void SettingsOverlay::LayOut() {
  const IRECT window = Box();
  const float width = std::clamp(window.W() - 2 * kSide, 260.f, 460.f);
  // In a window 280 wide the panel is 260 wide, its least. A left edge of 20 would bring it up to
  // the window's edge, so it moves to 10.
  const float left = std::max(std::min(window.L + kSide, window.R - kMargin - width), window.L);
  mPanel = {left, 0, left + width, 0};
  const float content = 2 * kMargin + static_cast<float>(mSettings.size()) * Pitch();
  const float wanted = kHead + content;
  mPanel.T = std::max(Unzoomed(mHost.CanvasArea().T), window.T) + kMargin;
  // Example: the window ends at 300 and the canvas begins at 200, so the panel would start at 210
  // with only 80 left. That is less than 180, so a panel that wants 400 moves up to 10.
  if (window.B - kMargin - mPanel.T < std::min(wanted, 180.f))
    mPanel.T = std::max(window.B - kMargin - wanted, window.T + kMargin);
  mPanel.B = mPanel.T + std::max(std::min(window.B - kMargin - mPanel.T, wanted), 120.f);
  const IRECT view{mPanel.L, mPanel.T + kHead, mPanel.R, mPanel.B - 4};
  // The view ends 4 above the panel's lower edge, and the content is shortened by as much. A panel
  // at its full height therefore has nothing to scroll.
  mScroll.SetArea(view, view.W(), content - 4, Graphics() ? Graphics()->GetBackingPixelScale() * Zoom() : 1);
}

// Rows move with the scroll position, so a box may lie outside the view. The right side is wider
// while there is something to scroll, to make room for the thumb.
IRECT SettingsOverlay::RowBox(int row) const {
  const IRECT& view = mScroll.Area();
  const float top = view.T + kMargin - mScroll.Y() + static_cast<float>(row) * Pitch();
  return {view.L + kSide, top, view.R - (mScroll.Max(ScrollView::kY) > 0 ? 32 : kSide), top + Pitch()};
}

IRECT SettingsOverlay::Controls(int row) const {
  const IRECT box = RowBox(row);
  // A narrow panel puts the controls below the label, a wide one beside it.
  return IsNarrow() ? IRECT{box.L, box.T + 28, box.R, box.T + 60}
                    : IRECT{mPanel.L + kValues, box.T + 4, box.R, box.T + 32};
}

IRECT SettingsOverlay::SwitchBox(int row) const {
  const IRECT box = Controls(row);
  // A switch without values stands in the middle of the controls; with values, it stands to their
  // left.
  const bool isAlone = mSettings[static_cast<size_t>(row)].values.empty();
  const float left = isAlone && !IsNarrow() ? box.MidX() - kBox / 2 : box.L;
  return IRECT::Sized(left, box.T, kBox, kBox);
}

// Shares the room left by the switch, with gaps of 10. Of 200, a switch leaves 162, so two values
// are 76 wide each and the second starts 86 after the first. The setting must have at least one
// value, as its count divides the width.
IRECT SettingsOverlay::ValueBox(int row, int value) const {
  const Setting& setting = mSettings[static_cast<size_t>(row)];
  IRECT box = Controls(row);
  if (setting.isOn) box.L += kBox + 10;
  const float count = static_cast<float>(setting.values.size());
  const float width = (box.W() - (count - 1) * 10) / count;
  return IRECT::Sized(box.L + static_cast<float>(value) * (width + 10), box.T, width, kBox);
}

// Gives the number of settings when no label fits. SwitchOf() and ValueOf() use the result as an
// index, so their label has to exist.
int SettingsOverlay::Find(const std::string& label) const {
  const auto found = std::find_if(mSettings.begin(), mSettings.end(),
                                  [&](const Setting& setting) { return setting.label == label; });
  return static_cast<int>(found - mSettings.begin());
}
IRECT SettingsOverlay::SwitchOf(const std::string& label) const {
  return OnScreen(SwitchBox(Find(label)));
}
IRECT SettingsOverlay::ValueOf(const std::string& label, int value) const {
  return OnScreen(ValueBox(Find(label), value));
}

// The boxes hold for the present layout and scroll position only. Some of the paint functions keep
// references into mSettings, so that list must not change while the buttons are in use.
std::vector<CardButton> SettingsOverlay::Buttons() {
  std::vector<CardButton> buttons{
      {.box = {mPanel.R - 35, mPanel.T + 8, mPanel.R - 8, mPanel.T + 35},
       .hint = "Close Settings: Return to the instrument. Changes are saved automatically.",
       .press = [this] { Close(); },
       .paint =
           [](IGraphics& g, const IRECT& box, ButtonLight light) {
             const IRECT cross = box.Inset(6);
             const IColor color = light.isLit ? COLOR_WHITE : look::kCardTextQuiet;
             g.DrawLine(color, cross.L, cross.T, cross.R, cross.B, 2);
             g.DrawLine(color, cross.L, cross.B, cross.R, cross.T, 2);
           }}};
  if (!mDoor.caption.empty()) {
    buttons.push_back({.box = {mPanel.R - 185, mPanel.T + 7, mPanel.R - 45, mPanel.T + 35},
                       .hint = mDoor.hint,
                       .press = mDoor.open,
                       .paint = [this](IGraphics& g, const IRECT& box, ButtonLight light) {
                         DrawFace(g, box, look::kCardCell, {.hovered = light.isLit, .pressed = light.isHeld});
                         DrawFittedText(g, {15, look::kCardText, kBoldFont}, mDoor.caption, box.Inset(6, 0));
                       }});
  }
  for (int row = 0; row < static_cast<int>(mSettings.size()); ++row) {
    const Setting& setting = mSettings[static_cast<size_t>(row)];
    if (setting.isOn) {
      buttons.push_back(
          {.box = SwitchBox(row),
           .hint = setting.switchHint.empty() ? setting.hint : setting.switchHint,
           .press = setting.flip,
           .paint = [&setting](IGraphics& g, const IRECT& box,
                               ButtonLight light) { PaintSwitch(g, box, light, setting.isOn()); },
           .page = mScroll.Area()});
    }
    // An unused value is drawn quiet but can still be pressed, unless its setting is locked.
    const bool isUsed = IsUsed(setting);
    for (int i = 0; i < static_cast<int>(setting.values.size()); ++i) {
      const SettingValue& value = setting.values[static_cast<size_t>(i)];
      buttons.push_back(
          {.box = ValueBox(row, i),
           .face = {.canPress = isUsed || !setting.isLocked},
           .hint = value.hint.empty() ? setting.hint : value.hint,
           .press = [this, row, i] { Open(row, i); },
           .paint = [&value, isUsed](IGraphics& g, const IRECT& box,
                                     ButtonLight light) { PaintValue(g, box, light, value, isUsed); },
           .page = mScroll.Area()});
    }
  }
  return buttons;
}

std::string SettingsOverlay::HintAt(float x, float y) const {
  x = Unzoomed(x);
  y = Unzoomed(y);
  // From the narrowest to the widest: a button's own hint wins over that of its row. Points
  // outside the scrolled area are sorted out before the rows are searched, because rows that are
  // scrolled away still have boxes there.
  if (const std::string_view hint = mButtons.HintAt(x, y); !hint.empty()) return std::string(hint);
  if (!mScroll.Area().Contains(x, y))
    return "Settings: Adjust the interface, hints, audio options and global tuning.";
  if (mScroll.Max(ScrollView::kY) > 0 && x > mPanel.R - 14)
    return "Settings Scrollbar: Drag to reach settings below the visible area.";
  for (int row = 0; row < static_cast<int>(mSettings.size()); ++row) {
    if (RowBox(row).Contains(x, y)) return mSettings[static_cast<size_t>(row)].hint;
  }
  return "Settings: Scroll to see all available options.";
}

// --- The hand

void SettingsOverlay::Open(int row, int index) {
  const SettingValue& value = mSettings[static_cast<size_t>(row)].values[static_cast<size_t>(index)];
  const IRECT box = ValueBox(row, index);
  // Packs row and value into one number: row 2, value 1 gives 9, and 9 / 4 = 2 with a remainder of
  // 1 leads back.
  const int field = row * kMostValues + index;
  // A value with a type function is entered as text; the others must have a fill function for
  // their menu.
  if (value.type) {
    Graphics()->ReleaseMouseCapture();
    return Graphics()->CreateTextEntry(*this, {16 * Zoom(), COLOR_WHITE}, OnScreen(box),
                                       value.typed().c_str(), field);
  }
  mMenu.Clear();
  value.fill(mMenu);
  // Meant for the next menu that opens, so it has to be set before CreatePopupMenu().
  if (IPopupMenuControl* menu = Graphics()->GetPopupMenuControl()) menu->NextLayout().asWideAsAnchor = true;
  Graphics()->CreatePopupMenu(*this, mMenu, OnScreen(box), field);
}

void SettingsOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  x = Unzoomed(x);
  y = Unzoomed(y);
  // The order decides who gets the press: the thumb first, then the window around the panel, which
  // closes the card, then the buttons. Only a press that none of them took grabs the content.
  if (mScroll.GrabThumb(x, y)) return SetDirty(false);
  if (!mPanel.Contains(x, y)) return Close();
  if (!mButtons.Press(x, y, mod) && mScroll.Area().Contains(x, y)) mScroll.GrabContent(x, y);
  SetDirty(false);
}

void SettingsOverlay::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  // A drag that began on a button moves nothing.
  if (!mScroll.IsHeld()) return;
  mScroll.Pull(Unzoomed(x), Unzoomed(y));
  SetDirty(false);
}

void SettingsOverlay::EndPull() {
  mScroll.LetGo();
  SetDirty(false);
}

void SettingsOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  // Kept for PaintContent(), which passes the pointer's place to the thumbs.
  mX = Unzoomed(x);
  mY = Unzoomed(y);
  Card::OnMouseOver(x, y, mod);
}

void SettingsOverlay::OnMouseOut() {
  mX = mY = -1;
  Card::OnMouseOut();
}

void SettingsOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  if (mPanel.Contains(Unzoomed(x), Unzoomed(y)) && mScroll.Wheel(mod, d)) SetDirty(false);
}

void SettingsOverlay::OnPopupMenuSelection(IPopupMenu* menu, int field) {
  // A menu that was closed without a choice changes nothing.
  if (!menu || menu->GetChosenItemIdx() < 0) return;
  const Setting& setting = mSettings[static_cast<size_t>(field / kMostValues)];
  setting.values[static_cast<size_t>(field % kMostValues)].choose(menu->GetChosenItemIdx());
}

void SettingsOverlay::OnTextEntryCompletion(const char* text, int field) {
  const auto number = text ? FirstNumber(text) : std::nullopt;
  // Text without a readable number leaves the value as it was.
  if (!number) return;
  const Setting& setting = mSettings[static_cast<size_t>(field / kMostValues)];
  setting.values[static_cast<size_t>(field % kMostValues)].type(*number);
}

// --- Picture

bool SettingsOverlay::IsDirty() {
  if (mScroll.IsMoving() && mScroll.Advance(Graphics()->Now())) SetDirty(false);
  // One string stands for all that can change from outside: a setting that is on and used and
  // shows "48" adds "++48". When any part of it differs from mShown, the card has something new to
  // draw.
  std::string shown;
  for (const Setting& setting : mSettings) {
    if (setting.isOn) shown += setting.isOn() ? '+' : '-';
    shown += IsUsed(setting) ? '+' : '-';
    for (const SettingValue& value : setting.values) shown += value.text();
  }
  Update(mShown, std::move(shown));
  mButtons.Follow();
  return Card::IsDirty();
}

void SettingsOverlay::PaintRow(IGraphics& g, int row) const {
  const Setting& setting = mSettings[static_cast<size_t>(row)];
  const IRECT box = RowBox(row);
  // In a narrow panel the label has the whole width and ends above the controls; otherwise it
  // stops 10 before them.
  const IRECT label{box.L, box.T, IsNarrow() ? box.R : mPanel.L + kValues - 10,
                    box.T + (IsNarrow() ? 24 : 36)};
  DrawFittedText(g, {18, look::kCardText, kRegularFont, EAlign::Near}, setting.label, label);
}

void SettingsOverlay::PaintContent(IGraphics& g, const IRECT& window) {
  g.FillRect({200, 10, 10, 15}, window);
  DrawCard(g, mPanel, {255, 35, 35, 40});
  g.DrawText({23, COLOR_WHITE, kBoldFont, EAlign::Near}, "Settings",
             {mPanel.L + kSide, mPanel.T + 6, mPanel.R - 45, mPanel.T + 36});
  g.DrawLine(look::kCardFrame, mPanel.L + kMargin, mPanel.T + kHead, mPanel.R - kMargin, mPanel.T + kHead, 1);

  // Holds the labels of half-visible rows inside the scrolled area. The second call, without an
  // area, lifts the limit again, since the close button and the door lie above it.
  g.PathClipRegion(mScroll.Area());
  for (int row = 0; row < static_cast<int>(mSettings.size()); ++row) {
    if (RowBox(row).Intersects(mScroll.Area())) PaintRow(g, row);
  }
  g.PathClipRegion();
  mButtons.Paint(g);
  // Drawn last, so that the thumb lies over the rows and buttons.
  mScroll.DrawThumbs(g, mX, mY);
}

}  // namespace editor
