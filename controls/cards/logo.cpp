/*
 * Draws the logo into a box of any size and shows it as a control that can be pressed. DrawLogo
 * lays everything out in a drawing of 250 by 120 units and scales it: the strings, the spaced
 * name, and a foot line if there is a version. SynthLogoControl passes in the version that
 * VersionOf reads from the plugin.
 */
#include "controls/cards/logo.h"

#include <cmath>

#include "framework/plugin/plugin.h"

namespace controls {
namespace {

constexpr float kWidth = 250, kHeight = 120;  // that it was drawn for
constexpr IColor kFirst{255, 230, 80, 120}, kLast{255, 0, 190, 235};

// Eight strings that swing together and meet at both ends.
void DrawStrings(IGraphics& g, const IRECT& box) {
  constexpr int kStrings = 8, kSteps = 64;
  for (int string = 0; string < kStrings; ++string) {
    // Goes from 0 for the first string to 1 for the last. It sets the phase, the swing, the colour
    // and the opacity: the last string has 0.28 of the first one's swing, and an alpha of 145
    // instead of 235.
    const float part = static_cast<float>(string) / (kStrings - 1);
    g.PathClear();
    for (int step = 0; step <= kSteps; ++step) {
      const float at = static_cast<float>(step) / kSteps;
      const float envelope = std::pow(std::sin(at * 3.14159265f), 1.6f);
      const float swing = std::sin(at * 3.14159265f * 5 - part * 1.9f) * (1 - 0.72f * part);
      const float x = box.L + at * box.W(), y = box.MidY() - swing * envelope * box.H() / 2;
      if (step == 0) {
        g.PathMoveTo(x, y);
      } else {
        g.PathLineTo(x, y);
      }
    }
    g.PathStroke(look::Mix(kFirst, kLast, part).WithAlpha(235 - static_cast<int>(90 * part)), 1.3f,
                 EJoin::Round);
  }
}

// One letter after the other, with air between them.
void DrawSpaced(IGraphics& g, const IText& text, std::string_view str, const IRECT& box) {
  float width = 0;
  for (const char& letter : str) width += g.TextWidth(text, {&letter, 1});
  // What the letters leave free is shared among the gaps between them, so the last letter ends at
  // the right edge: 7 letters have 6 gaps. The text needs at least two letters, each of a single
  // byte.
  const float gap = (box.W() - width) / static_cast<float>(str.size() - 1);
  float x = box.L;
  for (const char& letter : str) {
    const float w = g.TextWidth(text, {&letter, 1});
    g.DrawText(text.WithAlign(EAlign::Near), {&letter, 1}, {x, box.T, x + w, box.B});
    x += w + gap;
  }
}

}  // namespace

std::string VersionOf(const Plugin& plugin) {
  // Major number from bit 16 up, then 8 bits each for the other two: 0x01003F becomes "1.0.63".
  const int version = plugin.GetConfig().vendorVersion;
  return std::to_string(version >> 16) + "." + std::to_string(version >> 8 & 0xFF) + "." +
         std::to_string(version & 0xFF);
}

void DrawLogo(IGraphics& g, const IRECT& box, const std::string& version, const char* motto) {
  const IRECT all = box.Fitted(kWidth, kHeight);
  // One unit serves both directions. In a drawing 125 wide it is 0.5, so the name's top at 60 lies
  // 30 below the upper edge.
  const float unit = all.W() / kWidth;
  const auto part = [&](float left, float top, float right, float bottom) {
    return IRECT{all.L + left * unit, all.T + top * unit, all.L + right * unit, all.T + bottom * unit};
  };
  DrawStrings(g, part(8, 8, 242, 60));
  const IText name{38 * unit, {255, 236, 239, 246}, kMediumFont};
  DrawSpaced(g, name, "VELMORA", part(10, 60, 240, 96));
  if (version.empty()) return;
  const IText small{11.5f * unit, look::kTextQuiet, kRegularFont, EAlign::Near};
  const IRECT foot = part(12, 98, 239, 114);
  g.DrawText(small, motto, foot);
  g.DrawText(small.WithAlign(EAlign::Far), version, foot);
}

// `motto` is kept as a bare pointer, so its text must outlive the control. `press` must hold a
// function, as calling an empty std::function throws.
SynthLogoControl::SynthLogoControl(Host& host, const IRECT& box, std::function<void()> press,
                                   const char* motto)
    : Control(host, box), mPress(std::move(press)), mMotto(motto) {
  SetDblAsSingleClick(true);
}

void SynthLogoControl::Paint(IGraphics& g, const IRECT& box) {
  DrawLogo(g, box, "v " + VersionOf(*Delegate()), mMotto);
}

}  // namespace controls
