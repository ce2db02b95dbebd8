/*
 * Measures and draws one item of a popup menu: check mark, badge, text, submenu arrow and a small
 * picture of a waveform. MenuItemWidth and DrawMenuItem share ShownText, BadgeOf and
 * PopupWaveformPreviewKind, so what is measured is also what is drawn; a change to one of the two
 * usually needs the same change in the other. Nothing is kept between calls.
 */
#include "framework/graphics/menus/menu_cell.h"

#include <cmath>

#include "framework/graphics/fitted_text.h"
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

constexpr int kMaxCharacters = 30, kMaxCharactersBesideBadge = 28;
constexpr float kBadgeWidth = 16, kBadgeGap = 6;
constexpr float kWaveRoom = 62, kWaveWidth = 56;
constexpr float kPi = 3.14159265f;

// A text may begin with a mark for samples that come with a video or a picture.
struct Badge {
  const char* letter;
  IColor fill, border;
};

const Badge* BadgeOf(std::string_view text) {
  static constexpr Badge kVideo{"V", {255, 240, 185, 45}, {255, 255, 220, 85}};
  static constexpr Badge kPicture{"I", {255, 0, 190, 235}, {255, 100, 230, 255}};
  return text.starts_with("[V] ") ? &kVideo : text.starts_with("[I] ") ? &kPicture : nullptr;
}

std::string ShownText(std::string_view text) {
  // Drops the four characters of the mark, its space included: "[V] Rain" shows as "Rain" beside a
  // V.
  if (BadgeOf(text)) return GetTruncatedItemText(text.substr(4), kMaxCharactersBesideBadge);
  return GetTruncatedItemText(text, kMaxCharacters);
}

// Height of a wave, -1 to 1, at point i of 0 to 28.
float WaveAt(int kind, int i) {
  // Indexed by kind without a check, so kind must be 0 to 9; DrawWave deals with 10 itself.
  static constexpr float kStart[] = {0, -1, -1, 1, 1, -1, 1, 0, 0.23608112f, -1};
  if (i == 0) return kStart[kind];
  const float q = static_cast<float>(i) / 28;
  // Computed from the point's index and not from a random generator, so the noise looks the same
  // at each redraw.
  const auto scramble = [](uint32_t s) { return s ^ (s >> 16); };
  switch (kind) {
    case 0:
      return std::sin(2 * kPi * q);
    case 1:
      // Rises from -1 to 1 at the middle and falls back: q = 0.25 gives 0, 0.5 gives 1, 0.75 gives
      // 0.
      return q < 0.5f ? 4 * q - 1 : 3 - 4 * q;
    case 2:
      return 2 * q - 1;
    case 3:
      return 1 - 2 * q;
    case 4:
      return q < 0.5f ? 1 : -1;
    case 5:
      return 2 * q * q - 1;
    case 6:
      return 2 * (1 - q) * (1 - q) - 1;
    case 7:
      return (0.35f * std::sin(6 * kPi * q) + 0.55f) * std::sin(2 * kPi * q);
    case 8:
      // Dividing by 2 to the 32nd gives 0 to 1, which is then stretched to -1 to 1.
      return static_cast<float>(
          scramble(0x3C6EF362u + 0x9E3779B1u * static_cast<uint32_t>(i)) / 4294967296.0 * 2 - 1);
    default:
      // The whole-number division holds one level for five points: 5 to 9 all give 1, so they
      // share the same lowest bit and the same height.
      return scramble((static_cast<uint32_t>(i) / 5 + 1) * 0x9E3779B1u) & 1 ? 1 : -1;
  }
}

void DrawWave(Painter& g, IColor color, int kind, const IRECT& r) {
  g.DrawRect(color.WithAlpha(40), r);
  // A full wave takes 68% of the height, which leaves a margin above and below.
  const float swing = r.H() * 0.34f;
  g.PathClear();
  if (kind == 10) {
    const auto height = [&](int i) {
      const float q = static_cast<float>(i) / 28;
      // The first sine is 0 at both ends, so the shape tapers to a point left and right.
      return std::sin(kPi * q) * swing * (0.55f * std::sin(31.4159f * q) * std::sin(12.566f * q) + 0.45f);
    };
    for (int i = 0; i <= 28; ++i)
      g.PathLineTo(r.L + r.W() * static_cast<float>(i) / 28, r.MidY() - height(i));
    // The lower edge runs back from right to left, so the outline closes without crossing itself.
    for (int i = 28; i >= 0; --i)
      g.PathLineTo(r.L + r.W() * static_cast<float>(i) / 28, r.MidY() + height(i));
    g.PathClose();
    g.PathFill(color.WithAlpha(140));
    return;
  }
  for (int i = 0; i <= 28; ++i) {
    g.PathLineTo(r.L + r.W() * static_cast<float>(i) / 28, r.MidY() - WaveAt(kind, i) * swing);
  }
  g.PathStroke(color, 2);
}

}  // namespace

int PopupWaveformPreviewKind(const IPopupMenu::Item* item) {
  static constexpr std::string_view kNames[] = {"Sine",   "Triangle",    "Saw Up",        "Saw Down",
                                                "Square", "Exp Ramp Up", "Exp Ramp Down", "Custom",
                                                "Noise",  "Rnd Square",  "Sample"};
  if (!item || item->GetSubmenu() || item->GetIsTitle() || item->GetIsSeparator()) return -1;
  const int tag = item->GetTag();
  // Keeps the lookup in kNames within its eleven entries.
  if (tag < 0 || tag > 10) return -1;
  // Tag and text must agree, since items of other menus may carry the same small tags. Tag 2 with
  // "Saw Up" gives 2, but tag 2 with "Sine" gives -1.
  return item->GetText() == kNames[tag] || (tag == 1 && item->GetText() == "Tri") ? tag : -1;
}

float MenuItemWidth(const Painter& g, const IText& text, const IPopupMenu::Item& item) {
  if (item.GetIsSeparator()) return 0;
  float width = g.TextWidth(text, ShownText(item.GetText()));
  if (BadgeOf(item.GetText())) width += kBadgeWidth + kBadgeGap;
  if (PopupWaveformPreviewKind(&item) >= 0) width += 72;
  // Room for marks is counted on both sides even if the item has none, so checking an item doesn't
  // change its width.
  return width + 2 * (kMenuTextPadding + kMenuMarkSpace);
}

void DrawMenuItem(Painter& g, const IText& text, IColor color, const IPopupMenu::Item& item,
                  const IRECT& cell) {
  IRECT room = cell.Inset(kMenuTextPadding, 0);
  const float y = cell.MidY();
  // Marks grow with the text, within limits: size 14 or less gives 1, 18 about 1.29, and 21 or
  // more 1.5.
  const float mark = std::clamp(text.size / 14, 1.f, 1.5f);
  if (item.GetChecked()) {
    const float x = room.L + 1;
    g.PathClear();
    g.PathMoveTo(x, y + 0.5f * mark);
    g.PathLineTo(x + 3.5f * mark, y + 4 * mark);
    g.PathLineTo(x + 10 * mark, y - 4 * mark);
    g.PathStroke(color, 2 * mark, EJoin::Round);
  }
  if (item.GetSubmenu()) {
    const float x = room.R - 2;
    g.PathClear();
    g.PathMoveTo(x - 4 * mark, y - 4 * mark);
    g.PathLineTo(x, y);
    g.PathLineTo(x - 4 * mark, y + 4 * mark);
    // Two thirds of the text's opacity, so 255 becomes 170 and the arrow stays quieter than the
    // words.
    g.PathStroke(color.WithAlpha(color.A * 2 / 3), 1.6f * mark, EJoin::Round);
  }
  if (const int kind = PopupWaveformPreviewKind(&item); kind >= 0) {
    const float right = cell.R - kMenuTextPadding - 3;
    DrawWave(g, color, kind, {right - kWaveWidth, cell.T + 5, right, cell.B - 5});
  }
  // Moved for unchecked items too, so that all texts start in one line.
  room.L += kMenuMarkSpace;
  if (const Badge* badge = BadgeOf(item.GetText())) {
    // At most 14 high, with 3 free above and below in low cells: a cell of 16 gives a badge of 10.
    const float height = std::min(cell.H() - 6, 14.f);
    const IRECT r = IRECT::Sized(room.L, y - height / 2, kBadgeWidth, height);
    g.FillRoundRect(badge->fill, r, 2.5f);
    g.DrawRoundRect(badge->border, r, 2.5f);
    g.DrawText({10, {255, 20, 20, 20}, kBoldFont}, badge->letter, r);
    room.L += kBadgeWidth + kBadgeGap;
  }
  if (item.GetSubmenu()) room.R -= kMenuMarkSpace / 2;
  // The half unit of slack keeps small rounding errors from shortening a text that just fits.
  g.DrawText(text.WithColor(color).WithAlign(EAlign::Near),
             FittedStart(g, text, ShownText(item.GetText()), room.W() + 0.5f), room);
}

}  // namespace iplug::igraphics
