/*
 * Makes two switches share the place of a knob. CenteredSnapButton sits on the cap: it flips on
 * release, and hands a drag or a double click to the knob it finds below, after a double click has
 * put back what the first click changed. TriangularAGButton takes only the part of its triangle
 * that the dial leaves free. Both narrow their boxes down in Hits().
 */
#include "blocks/parts/knob_buttons.h"

#include <cmath>
#include <utility>

#include "blocks/layout/colors.h"
#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "framework/plugin/param.h"
#include "framework/plugin/plugin.h"

namespace blocks {
namespace {

struct Point {
  float x, y;
};
// From the middle of the knob.
constexpr Point kCorners[3] = {{15.5f, -18.25f}, {60, 24}, {-2, 24}};
constexpr float kKnobRadius = 27.75f;  // the dial's own place

// A triangle with rounded corners.
void Trace(Painter& g, float midX, float midY, float radius) {
  g.PathClear();
  for (int i = 0; i < 3; ++i) {
    const Point at = kCorners[i], before = kCorners[(i + 2) % 3], after = kCorners[(i + 1) % 3];
    const float toBefore = std::hypot(before.x - at.x, before.y - at.y);
    const float toAfter = std::hypot(after.x - at.x, after.y - at.y);
    const Point u{(before.x - at.x) / toBefore, (before.y - at.y) / toBefore};
    const Point v{(after.x - at.x) / toAfter, (after.y - at.y) / toAfter};
    // `half` is the tangent of half the corner's angle. An arc of `radius` touches both edges at
    // radius / half from the corner: at a right angle, that is 5 for a radius of 5.
    const float angle = std::acos(u.x * v.x + u.y * v.y), half = std::tan(angle / 2);
    // Each end of an edge gives up 45 percent of it at most, so two roundings never meet.
    const float cut = std::min({0.45f * toBefore, 0.45f * toAfter, radius / half});
    // A cubic curve comes close to a circle's arc with handles of 4/3 * tan(sweep / 4) times its
    // radius, which is cut * half here. With a cut of 5 at a right angle, they end about 2.24 from
    // the corner.
    const float handle = cut * (1 - 4.f / 3 * std::tan((static_cast<float>(M_PI) - angle) / 4) * half);
    const auto x = [&](Point way, float d) { return midX + at.x + way.x * d; };
    const auto y = [&](Point way, float d) { return midY + at.y + way.y * d; };
    if (i == 0) {
      g.PathMoveTo(x(u, cut), y(u, cut));
    } else {
      g.PathLineTo(x(u, cut), y(u, cut));
    }
    g.PathCurveTo(x(u, handle), y(u, handle), x(v, handle), y(v, handle), x(v, cut), y(v, cut));
  }
  g.PathClose();
}

// Inside, each cross product is 0 or more, as the corners run clockwise on the screen; listed the
// other way round, inner points would be refused. A point on an edge counts as inside.
bool IsInTriangle(float x, float y) {
  for (int i = 0; i < 3; ++i) {
    const Point a = kCorners[i], b = kCorners[(i + 1) % 3];
    if ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x) < 0) return false;
  }
  return true;
}

}  // namespace

// --- On the cap

CenteredSnapButton::CenteredSnapButton(Host& host, const IRECT& box, int param, std::string caption)
    : Control(host, box, param), mCaption(std::move(caption)) {}

bool CenteredSnapButton::Hits(const IRECT& box, float x, float y) const {
  return std::hypot(x - box.MidX(), y - box.MidY()) <= kRadius;
}

std::array<int, kNumBlocks> CenteredSnapButton::Siblings() const {
  std::array<int, kNumBlocks> siblings;
  const int param = mHost.Params().PlaceOf(GetParamIdx()).param;
  for (int b = 0; b < kNumBlocks; ++b) siblings[static_cast<size_t>(b)] = mHost.NumberOf(b, param);
  return siblings;
}

ModulatableKnob* CenteredSnapButton::PassToKnob() {
  for (int i = Graphics()->NControls() - 1; i >= 0; --i) {
    IControl* below = Graphics()->GetControl(i);
    auto* knob = below->IsHidden() ? nullptr : below->As<ModulatableKnob>();
    // Asked at the button's middle, not at the pointer, which may have left the cap by now.
    if (!knob || !knob->IsHit(mRECT.MidX(), mRECT.MidY())) continue;
    mHeld = false;
    Graphics()->PassMouseTo(*knob);
    return knob;
  }
  return nullptr;
}

void CenteredSnapButton::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  ModulatableKnob* knob = PassToKnob();
  // With no knob below, mHeld stays set and the release still flips.
  if (!knob) return;
  // The knob is pressed where the pointer was before this move: at x = 105 with a dX of 5, that is
  // 100.
  knob->OnMouseDown(x - dX, y - dY, mod);
  knob->OnMouseDrag(x, y, dX, dY, mod);
}

void CenteredSnapButton::OnMouseUp(float, float, const IMouseMod& mod) {
  if (!std::exchange(mHeld, false)) return;
  // The values in all blocks are noted before the flip, not just this one's, so that a double
  // click can restore whichever have changed.
  const std::array<int, kNumBlocks> siblings = Siblings();
  for (size_t b = 0; b < siblings.size(); ++b)
    mBefore[b] = Delegate()->GetParam(siblings[b])->GetNormalized();
  Flip(mod);
}

// What the first click has flipped was meant for the knob, too.
void CenteredSnapButton::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const std::array<int, kNumBlocks> siblings = Siblings();
  for (size_t b = 0; b < siblings.size(); ++b) {
    if (Delegate()->GetParam(siblings[b])->GetNormalized() == mBefore[b]) continue;
    Delegate()->SendParameterValueFromUI(siblings[b], mBefore[b]);
    Delegate()->SendParameterValueFromDelegate(siblings[b], mBefore[b], true);
  }
  if (ModulatableKnob* knob = PassToKnob()) knob->OnMouseDblClick(x, y, mod);
}

void CenteredSnapButton::Paint(IGraphics& g, const IRECT& box) {
  const bool on = GetValue() >= 0.5;
  const IColor face = on ? look::kFaceOn : IColor{255, 75, 77, 86};
  DrawFace(g, IRECT::Around(box.MidX(), box.MidY(), 2 * kRadius, 2 * kRadius), face,
           {.hovered = GetMouseIsOver(), .shadow = false, .radius = kRadius});
  DrawFittedText(g, {11, on ? look::kTextOnFace : look::kText, kBoldFont}, mCaption, box.Inset(1, 0));
}

// --- Below the dial

TriangularAGButton::TriangularAGButton(Host& host, const IRECT& box, int param) : Control(host, box, param) {
  SetDblAsSingleClick(true);
}

bool TriangularAGButton::Hits(const IRECT& box, float x, float y) const {
  // BoxAt() starts kLeft to the left of the dial's middle and kLeft above it, so this is the
  // distance from that middle, as kCorners expects.
  const float dX = x - box.L - kLeft, dY = y - box.T - kLeft;
  return IsInTriangle(dX, dY) && std::hypot(dX, dY) > kKnobRadius;
}

void TriangularAGButton::OnMouseDown(float, float, const IMouseMod& mod) {
  Flip(mod);
}

void TriangularAGButton::Paint(IGraphics& g, const IRECT& box) {
  const bool on = GetValue() >= 0.5;
  const float x = box.L + kLeft, y = box.T + kLeft;
  IColor face = on ? kOrange : look::Mix(look::kPanel, kOrange, 0.4f);
  if (GetMouseIsOver()) face = look::Lighter(face, 0.2f);
  // The shadow is the same shape, moved down and filled first, so that the face covers most of it.
  Trace(g, x, y + look::kShadowDrop, 5);
  g.PathFill(look::kShadow);
  Trace(g, x, y, 5);
  g.PathFill(face);
  const IText text{12, on ? look::kTextOnFace : IColor{255, 255, 220, 170}, kBoldFont};
  g.DrawText(text, "AG", IRECT::Around(x + 37, y + 15, 28, 16));
}

}  // namespace blocks
