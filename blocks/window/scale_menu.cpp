/*
 * Offers the scales as a menu of percentages and applies the one that is picked. An item is known
 * by its place alone: FillScaleMenu and ChooseScale each build the list anew with Scales, so both
 * have to get the same list in the same order.
 */
#include "blocks/window/scale_menu.h"

#include <algorithm>
#include <cmath>
#include <iterator>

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

bool IsAlwaysThere(float scale) {
  // Compares what the menu would show: 0.552 gives 110 % like 0.55, and so isn't listed a second
  // time.
  return std::any_of(std::begin(kScales), std::end(kScales),
                     [=](float its) { return PercentOf(its) == PercentOf(scale); });
}

// Those that are always there, and that of a first start on this screen.
std::vector<float> Scales(const WindowSize& window) {
  std::vector<float> scales(std::begin(kScales), std::end(kScales));
  const float first = window.FirstScale();
  // Keeps the list ascending: 0.65 goes between 0.6 and 0.7, as 130 %.
  if (!IsAlwaysThere(first)) scales.insert(std::upper_bound(scales.begin(), scales.end(), first), first);
  return scales;
}

}  // namespace

std::string ScaleText(const WindowSize& window) {
  return Text(PercentOf(window.Scale()));
}

void FillScaleMenu(const WindowSize& window, IPopupMenu& menu) {
  const int now = PercentOf(window.Scale());
  for (const float scale : Scales(window)) {
    const int percent = PercentOf(scale);
    // If the present scale isn't in the list, no item is checked.
    menu.AddItem(Text(percent), -1, percent == now ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
}

void ChooseScale(WindowSize& window, int item) {
  const float scale = Scales(window)[static_cast<size_t>(item)];
  if (IsAlwaysThere(scale)) {
    window.SetScale(scale);
  } else {
    // The scale added for this screen brings the size of a first start with it, not the scale
    // alone.
    window.SetFirstSize();
  }
}

void ScaleMenuButton::OnMouseDown(float, float, const IMouseMod&) {
  mMenu.Clear();
  FillScaleMenu(mWindow, mMenu);
  Graphics()->CreatePopupMenu(*this, mMenu, GetRECT());
}

void ScaleMenuButton::OnPopupMenuSelection(IPopupMenu* menu, int) {
  if (menu) ChooseScale(mWindow, menu->GetChosenItemIdx());
}

void ScaleMenuButton::Paint(IGraphics& g, const IRECT& box) {
  const FrameLook& frame = kFrame[GetMouseIsOver()];
  g.FillRoundRect(look::kWindow, box.Inset(1), look::kCorner);  // knobs can pass below it
  DrawFrame(g, box, frame);
  DrawFrameText(g, box, ScaleText(mWindow), frame.text);
}

}  // namespace blocks
