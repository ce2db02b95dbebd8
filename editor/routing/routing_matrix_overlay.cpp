/*
 * A card that stacks its parts in one view that scrolls and zooms, and hands pointer, hints and
 * menus on to them. Parts work in units of the window divided by mZoom, with the scroll position
 * already in their places, so a scroll or zoom has to be followed by PlaceParts. A press goes to
 * the first part that takes it, which is then mHeld until the release; otherwise the view itself
 * is dragged. Arrange measures the parts and tells the view how large its content is.
 */
#include "editor/routing/routing_matrix_overlay.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace editor {
namespace {

using controls::DrawFittedText;

constexpr float kMargin = 8, kTitle = 26, kBelowTitle = 10, kBetweenParts = 28;  // at a zoom of 1
constexpr float kFooter = 28, kFoldWidth = 110;
constexpr IColor kGround{255, 12, 16, 26}, kTitleGround{255, 32, 38, 62};

}  // namespace

RoutingMatrixOverlay::RoutingMatrixOverlay(controls::Host& host, std::function<std::string(int param)> hintOf)
    : Card(host, "ROUTING MATRIX"), mHintOf(std::move(hintOf)) {
  // Double clicks have to arrive as such, because parts answer them differently from a press.
  SetDblAsSingleClick(false);
}

// --- Places

IRECT RoutingMatrixOverlay::Viewport() const {
  const IRECT content = Content();
  return {content.L + 12, content.T + 8, content.R - 12, content.B - kFooter};
}
IRECT RoutingMatrixOverlay::FoldButton() const {
  const IRECT box = Box();
  return {box.R - kTitleHeight - 8 - kFoldWidth, box.T + 5, box.R - kTitleHeight - 8,
          box.T + kTitleHeight - 5};
}

// x carries the scroll position and left does not. With the area at 20, a scroll of 100 and a zoom
// of 2, content starts at -40 while titles stay near 10.
void RoutingMatrixOverlay::PlaceParts() {
  const IRECT area = mView.Area();
  const float width = area.W() / mZoom;
  const float x = (area.L - mView.X()) / mZoom, left = area.L / mZoom;
  float y = (area.T - mView.Y()) / mZoom + kMargin;
  for (Placed& placed : mParts) {
    const float top = y + kTitle + kBelowTitle;
    const RoutingPart::Size size = placed.part->PlaceAt(x + kMargin, top, width - 2 * kMargin);
    // Titles stay in sight when the content moves sideways.
    placed.box = {left + kMargin / 2, y, left + width - kMargin / 2, top + size.height};
    // A part may need more width than it was offered; Arrange takes the widest for the size of the
    // content.
    placed.width = size.width + 2 * kMargin;
    y = placed.box.B + kBetweenParts;
  }
}

void RoutingMatrixOverlay::Arrange() {
  // Without parts, back() and front() below would have nothing to refer to.
  if (!Graphics() || IsHidden() || mParts.empty()) return;
  const IRECT view = Viewport();
  const auto measure = [&](float width, float height) {
    mView.SetArea(view, width, height, Graphics()->GetBackingPixelScale());
    PlaceParts();
  };
  // The parts need the area before their size is known, and the view needs their size. A new area
  // is therefore set with a huge provisional size first, and the real one follows below.
  if (mView.Area() != view) measure(1e6f, 1e6f);
  PlaceParts();
  float width = 0;
  for (const Placed& placed : mParts) width = std::max(width, placed.width * mZoom);
  // From the top of the first title to the end of the last part, plus both margins, and times the
  // zoom because the view counts in window units. measure then places the parts again, from the
  // position the view has by then.
  measure(width, (mParts.back().box.B - mParts.front().box.T + 2 * kMargin) * mZoom);
}

void RoutingMatrixOverlay::Rearrange() {
  Arrange();
  Redraw();
}

// contentX and contentY name the point of the unzoomed content that shall lie under x and y
// afterwards. For 300 at a zoom of 1.5, with the pointer 50 inside the area, the view jumps to
// 400.
void RoutingMatrixOverlay::ZoomTo(float zoom, float x, float y, float contentX, float contentY) {
  // Zoom goes in steps of 0.02, so a change under 0.01 means the same step and ends here.
  zoom = std::clamp(std::round(zoom * 50) / 50, kLeastZoom, kMostZoom);
  if (std::fabs(zoom - mZoom) < 0.01f) return;
  mZoom = zoom;
  // The view gets the new size of the content before it jumps, and the parts are placed again
  // after it, as their places include the scroll.
  Arrange();
  mView.JumpTo(contentX * zoom - (x - mView.Area().L), contentY * zoom - (y - mView.Area().T));
  PlaceParts();
  Redraw();
}

void RoutingMatrixOverlay::Glide() {
  // One animation serves all movement: if it already runs, it picks up the new aim of the view by
  // itself.
  if (GetAnimationFunction()) return;
  SetAnimation([this](IControl*) {
    if (mView.Advance(Graphics()->Now())) {
      PlaceParts();
      if (mHeld) {  // what lies under the hand has changed
        float x, y;
        Graphics()->GetMouseLocation(x, y);
        // A pull without distance lets a carried pedal aim again at the same point of the window,
        // while a held value stays as it is.
        mHeld->Pull(At(x, y, 0, 0, {.L = true}));
      }
    }
    if (!mView.IsMoving()) OnEndAnimation();
  });
}

// --- Open and closed

void RoutingMatrixOverlay::OnOpen(int subject) {
  // The parts open and are laid out first, since BoxOf needs finished places. Where a part has a
  // box for the subject, the view is then centred on it.
  mView.JumpTo(0, 0);
  for (Placed& placed : mParts) placed.part->Open(subject);
  Rearrange();
  for (const Placed& placed : mParts) {
    const IRECT box = OnContent(placed.part->BoxOf(subject));
    if (box.Empty()) continue;
    const IRECT& area = mView.Area();
    mView.JumpTo(box.MidX() - area.W() / 2, box.MidY() - area.H() / 2);
    PlaceParts();
  }
}

// Adds the scroll position back, which gives the place within the whole content however far it is
// scrolled. An empty box stays as it is, so that callers can still test for it.
IRECT RoutingMatrixOverlay::OnContent(const IRECT& box) const {
  return box.Empty() ? box : OnWindow(box).Moved(mView.X() - mView.Area().L, mView.Y() - mView.Area().T);
}

void RoutingMatrixOverlay::BringIntoSight(const IRECT& box) {
  constexpr float kAround = 10;
  mView.Reveal(OnContent(box).Grown(kAround));
  Glide();
}

// Tells the part nothing. FinishEdits cancels it before, and OnMouseUp releases it after.
void RoutingMatrixOverlay::LetGo() {
  mHeld = nullptr;
  mView.LetGo();
  mView.EndCarry();
  Redraw();
}

void RoutingMatrixOverlay::FinishEdits() {
  if (mHeld) mHeld->Cancel();
  LetGo();
}

bool RoutingMatrixOverlay::OnKey(const IKeyPress& key) {
  // Escape is taken only while something is held; otherwise the key is reported as unused.
  if (key.VK != iplug::kVK_ESCAPE || !mHeld) return false;
  FinishEdits();
  return true;
}

bool RoutingMatrixOverlay::IsDirty() {
  // The framework asks this again and again, which serves here as a clock for the parts. Follow
  // comes first, so that a redraw it asks for can count in the same answer.
  for (Placed& placed : mParts) placed.part->Follow();
  return Card::IsDirty();
}

// --- The hand

RoutingPointer RoutingMatrixOverlay::At(float x, float y, float dX, float dY, const IMouseMod& mod) const {
  // Only the position is divided by the zoom. Distances stay in window units, so a value needs the
  // same movement of the hand at any zoom.
  return {x / mZoom, y / mZoom, dX, dY, mod};
}

bool RoutingMatrixOverlay::Press(float x, float y, const IMouseMod& mod, bool twice) {
  const RoutingPointer at = At(x, y, 0, 0, mod);
  for (Placed& placed : mParts) {
    if (!(twice ? placed.part->DoubleClick(at) : placed.part->Press(at))) continue;
    if (!Graphics()->IsMenuOpen()) mHeld = placed.part.get();  // a menu hears the rest of the press
    return true;
  }
  return false;
}

void RoutingMatrixOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // An earlier press that never got its release is ended before a new one begins.
  FinishEdits();
  if (FoldButton().Contains(x, y)) {
    for (Placed& placed : mParts) placed.part->FoldAll();
    return Rearrange();
  }
  if (mView.GrabThumb(x, y)) return Redraw();
  if (!mView.Area().Contains(x, y)) return Card::OnMouseDown(x, y, mod);
  // Where no part takes the press, the ground itself is grabbed and scrolls the content.
  if (!Press(x, y, mod, false)) mView.GrabContent(x, y);
}

void RoutingMatrixOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  // A thumb or a place outside the view has no double click of its own. OnMouseDown lets go of the
  // thumb grabbed here and grabs it anew.
  if (!mView.Area().Contains(x, y) || mView.GrabThumb(x, y)) return OnMouseDown(x, y, mod);
  FinishEdits();
  if (!Press(x, y, mod, true)) mView.GrabContent(x, y);
}

void RoutingMatrixOverlay::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (mView.IsHeld()) {
    mView.Pull(x, y);
    return Glide();
  }
  if (!mHeld) return;
  mHeld->Pull(At(x, y, dX, dY, mod));
  // mHeld is tested again because the call before may have ended the hold. Only something carried
  // takes the view along; turning a value does not.
  if (!mHeld || !mHeld->Carries()) return;
  mView.Carry(x, y);
  Glide();
}

void RoutingMatrixOverlay::OnMouseUp(float x, float y, const IMouseMod& mod) {
  // The part is remembered and mHeld emptied first, so an animation started by the release no
  // longer pulls it.
  RoutingPart* held = mHeld;
  LetGo();
  if (held) held->Release(At(x, y, 0, 0, mod));
}

void RoutingMatrixOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  if (mod.C) {
    const IRECT& area = mView.Area();
    // A pointer outside the area zooms around the nearest point of its edge.
    x = std::clamp(x, area.L, area.R);
    y = std::clamp(y, area.T, area.B);
    // One notch is 0.08, four steps of the zoom. At a zoom of 1, a scroll of 100 and a pointer 50
    // inside, the fixed point is 150 and the scroll becomes 112.
    ZoomTo(mZoom + 0.08f * d, x, y, (mView.X() + x - area.L) / mZoom, (mView.Y() + y - area.T) / mZoom);
  } else if (mView.Wheel(mod, d)) {
    Glide();
  }
}

void RoutingMatrixOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const bool inside = mView.Area().Contains(x, y);
  // Outside the view the parts get a point far from everything, so that rows scrolled under the
  // frame do not light up.
  for (Placed& placed : mParts) placed.part->Hover(inside ? x / mZoom : -1e6f, inside ? y / mZoom : -1e6f);
  Update(mIsOverFold, FoldButton().Contains(x, y));
  Card::OnMouseOver(x, y, mod);
}

void RoutingMatrixOverlay::OnMouseOut() {
  for (Placed& placed : mParts) placed.part->Hover(-1e6f, -1e6f);
  Update(mIsOverFold, false);
  Card::OnMouseOut();
}

bool RoutingMatrixOverlay::OnGesture(const IGestureInfo& info) {
  const IRECT& area = mView.Area();
  if (info.state == EGestureState::Began) {
    FinishEdits();
    // Remembers the zoom at the start and the content under the fingers. A pinch that begins
    // outside the area is not taken.
    mPinch = {area.Contains(info.x, info.y), mZoom, (mView.X() + info.x - area.L) / mZoom,
              (mView.Y() + info.y - area.T) / mZoom};
    return mPinch.isOn;
  }
  // Also reached by later events of a pinch that was not taken; the exchange answers whether one
  // was on and ends it.
  if (info.state == EGestureState::Ended || !mPinch.isOn) return std::exchange(mPinch.isOn, false);
  // The scale applies to the zoom at the start, so rounding to steps does not add up over the
  // gesture.
  ZoomTo(mPinch.zoom * std::max(info.scale, 0.01f), info.x, info.y, mPinch.x, mPinch.y);
  // ZoomTo returns early when the step stays the same, but the content still has to follow fingers
  // that move together.
  mView.JumpTo(mPinch.x * mZoom - (info.x - area.L), mPinch.y * mZoom - (info.y - area.T));
  PlaceParts();
  Redraw();
  return true;
}

std::string RoutingMatrixOverlay::HintAt(float x, float y) const {
  if (FoldButton().Contains(x, y)) return "Collapse All: Fold all oscillators and pedals.";
  if (IsOnCloseBox(x, y)) return "Close: Return to the oscillators.";
  for (const Placed& placed : mParts) {
    if (!mView.Area().Contains(x, y)) break;
    std::string hint = placed.part->HintAt(x / mZoom, y / mZoom);
    const int param = placed.part->ParamAt(x / mZoom, y / mZoom);
    // The words of the part itself go first; a parameter without any gets those of mHintOf.
    if (hint.empty() && param >= 0) hint = mHintOf(param);
    if (!hint.empty()) return hint;
  }
  return "Routing Matrix: Which oscillator shapes which, and the way of each through the pedals. Drag "
         "oscillators and pedals to change it.";
}

// --- Menus

void RoutingMatrixOverlay::OpenMenu(IPopupMenu& menu, const IRECT& anchor) {
  // During a press mHeld is not set yet, so the owner is found by the centre of the anchor, which
  // is in the same units as the boxes of the parts.
  mMenuOwner = mHeld;
  for (Placed& placed : mParts) {
    if (placed.box.Contains(anchor.MidX(), anchor.MidY())) mMenuOwner = placed.part.get();
  }
  Graphics()->CreatePopupMenu(*this, menu, OnWindow(anchor));
}

void RoutingMatrixOverlay::OnPopupMenuPreview(IPopupMenu* menu, int) {
  if (mMenuOwner && menu->GetChosenItem()) mMenuOwner->OnMenuPreview(*menu->GetChosenItem());
}
void RoutingMatrixOverlay::OnPopupMenuPreviewCancel(int) {
  if (mMenuOwner) mMenuOwner->OnMenuCancel();
}
void RoutingMatrixOverlay::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // The owner is cleared before the call, so if OnMenu opens another menu, the owner of that one
  // is kept. Null tells the part that nothing was chosen.
  if (mMenuOwner) std::exchange(mMenuOwner, nullptr)->OnMenu(menu ? menu->GetChosenItem() : nullptr);
}

// --- Picture

void RoutingMatrixOverlay::PaintContent(IGraphics& g, const IRECT& content) {
  const IRECT fold = FoldButton(), footer = content.FromBottom(kFooter);
  DrawFace(g, fold, look::kFaceQuiet, {.hovered = mIsOverFold, .shadow = false});
  DrawFittedText(g, {12, look::kText, kBoldFont}, "COLLAPSE ALL", fold.Inset(6, 0));
  g.FillRect(kGround, {content.L, content.T, content.R, footer.T});
  if (content.W() > 640)
    DrawFittedText(g, {11, look::kTextQuiet, kBoldFont, EAlign::Near},
                   "OSC BLEND / DFM / AFM / AM & FX ROUTING",
                   {content.L + 174, content.T - kTitleHeight, fold.L - 16, content.T});
  DrawFittedText(
      g, {12, look::kTextQuiet, kMediumFont, EAlign::Near},
      content.W() < 600
          ? "DRAG OSC/PEDAL (STACK / PARALLEL GROUP)  |  SWAP  |  EXPAND"
          : "DRAG OSC TO ROUTE  |  DRAG PEDAL/GROUP (SERIAL / PARALLEL GROUP)  |  CLICK BADGE TO EXPAND",
      footer.Inset(16, 0));

  // Scrolled parts would otherwise paint over the title bar and the footer.
  g.PathClipRegion(mView.Area());
  {
    // Lives just for this block: the thumbs below are drawn in window units again.
    const Painter::Zoom zoom(g, mZoom);
    const IRECT& area = mView.Area();
    const IRECT seen{area.L / mZoom, area.T / mZoom, area.R / mZoom, area.B / mZoom};
    for (const Placed& placed : mParts) {
      if (!placed.box.Intersects(seen)) continue;
      const IRECT title = placed.box.FromTop(kTitle);
      g.FillRoundRect(kTitleGround, title);
      DrawFittedText(g, {13, {255, 200, 215, 240}, kBoldFont, EAlign::Near}, placed.part->Title(),
                     title.Inset(12, 0));
      placed.part->Paint(g, seen);
    }
    // A second round after all parts, so that what is carried lies above them. No part is skipped,
    // because the hand may be outside the box of its own.
    for (const Placed& placed : mParts) placed.part->PaintCarried(g, seen);
  }
  // Without an argument this lifts the clipping.
  g.PathClipRegion();
  mView.DrawThumbs(g);
}

}  // namespace editor
