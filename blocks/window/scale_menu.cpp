#include "blocks/window/scale_menu.h"

#include <cmath>

#include "controls/frame.h"

namespace blocks {
namespace {

constexpr float kScales[] = {0.5f, 0.55f, 0.6f, 0.7f, 0.75f, 1, 1.5f};

int PercentOf(float scale) {
  return static_cast<int>(std::lround(scale * 200));  // a scale of 0.5 is called 100 %
}

std::string Text(int percent) {
  return std::to_string(percent) + "%";
}

}  // namespace

int ScaleMenuButton::Percent() const {
  return PercentOf(mWindow.Scale());
}

// Those that are always there, and that of a first start on this screen.
std::vector<float> ScaleMenuButton::Scales() const {
  std::vector<float> scales(std::begin(kScales), std::end(kScales));
  const float first = mWindow.FirstScale();
  const auto isFirst = [&](float scale) { return PercentOf(scale) == PercentOf(first); };
  if (std::none_of(scales.begin(), scales.end(), isFirst)) scales.push_back(first);
  return scales;
}

void ScaleMenuButton::OnMouseDown(float, float, const IMouseMod&) {
  mMenu.Clear();
  for (const float scale : Scales()) {
    const int percent = PercentOf(scale);
    mMenu.AddItem(Text(percent), -1, percent == Percent() ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  Graphics()->CreatePopupMenu(*this, mMenu, GetRECT());
}

void ScaleMenuButton::OnPopupMenuSelection(IPopupMenu* menu, int) {
  if (!menu) return;
  const float scale = Scales()[static_cast<size_t>(menu->GetChosenItemIdx())];
  if (PercentOf(scale) == PercentOf(mWindow.FirstScale())) return mWindow.SetFirstSize();
  mWindow.SetScale(scale);
}

void ScaleMenuButton::Paint(IGraphics& g, const IRECT& box) {
  const FrameLook& look = kFrame[GetMouseIsOver()];
  DrawFrame(g, box, look);
  DrawFrameText(g, box, Text(Percent()), look.text);
}

}  // namespace blocks
