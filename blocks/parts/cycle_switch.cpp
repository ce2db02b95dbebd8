/*
 * Steps one parameter through as many evenly spaced values as there are captions. The value alone
 * holds the state: Place() works the caption's index out of it, for the click as for the paint.
 */
#include "blocks/parts/cycle_switch.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace blocks {

CycleSwitch::CycleSwitch(Host& host, const IRECT& box, int param, std::vector<std::string> captions)
    : ToggleControl(host, box, param, {"", ""}), mCaptions(std::move(captions)) {}

size_t CycleSwitch::Place() const {
  // With three captions, 0.5 * 2 gives place 1.
  return static_cast<size_t>(std::lround(GetValue() * static_cast<double>(mCaptions.size() - 1)));
}

void CycleSwitch::OnMouseDown(float, float, const IMouseMod& mod) {
  // After the last place comes the first. Size less one is a divisor, so there must be two
  // captions or more.
  const size_t next = (Place() + 1) % mCaptions.size();
  Change(static_cast<double>(next) / static_cast<double>(mCaptions.size() - 1), mod);
}

void CycleSwitch::Paint(IGraphics& g, const IRECT& box) {
  ToggleControl::Paint(g, box);  // for the lamp
  constexpr IColor kBeyond{255, 185, 164, 252};
  const IRECT face = IRECT{box.L, box.T, box.R - kLamp, box.B}.Inset(1);
  const IColor color = Place() == 0 ? look::kFace : Place() == 1 ? look::kFaceOn : kBeyond;
  DrawFace(g, face, color, {.hovered = GetMouseIsOver()});
  DrawFittedText(g, {14, TextOnFace(color, COLOR_BLACK, false), kBoldFont}, mCaptions[Place()],
                 face.Inset(3, 0));
}

}  // namespace blocks
