/*
 * Draws the case of one pedal and turns presses on it into actions. BoxOf lays out the spots,
 * SpotAt finds the one under the pointer, and press, hover and hint all go by its answer. A press
 * acts at once, while drags and releases are handed to the board with the slot number. IsDirty
 * gathers what can change in the picture into mState, and the painting reads it from there, so a
 * new changing detail has to be added to State as well.
 */
#include "pedals/pedal_body.h"

#include "controls/text.h"
#include "pedals/board.h"
#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"

namespace pedals {
namespace {

constexpr float kBadges = 17.5f;  // the height of their row
constexpr float kReach = 6;       // badges are hit from a little beside them

}  // namespace

FXPedalBody::FXPedalBody(Host& host, FXOverlay& board, int slot)
    : Control(host, {}), mBoard(board), mSlot(slot) {
  // A quick second press would otherwise come as a double click, which isn't handled here. So two
  // fast presses on "ALL" switch it twice.
  SetDblAsSingleClick(true);
}

// --- What lies where

IRECT FXPedalBody::SendsBox(const IRECT& pedal, bool isVolume) {
  // With a pedal 500 high at T = 0, the sends of an effect begin at 500 - 81.25 + 17.5 = 436.25
  // and reach the lower edge. Those of a volume pedal go from 53.5 to 490.
  return {pedal.L, isVolume ? pedal.T + 36 + kBadges : pedal.B - 81.25f + kBadges, pedal.R,
          isVolume ? pedal.B - 10 : pedal.B};
}

IRECT FXPedalBody::BoxOf(Spot spot, const IRECT& box) const {
  // The badges hang on the upper edge of the sends, so whoever moves SendsBox moves them too.
  const float badges = SendsBox(box, IsVolumeSlot(mSlot)).T - kBadges;
  const bool hasSends = mBoard.Setup().hasSends;
  switch (spot) {
    case Spot::kTitle:
      return box.FromTop(kTitle);
    case Spot::kRemove:
      return IRECT::Sized(box.L + 4, box.T + 4, 18, 18);
    case Spot::kPage:
      // Pedals without a second page get an empty box, by which Paint knows that there is no
      // switch to draw.
      return PageParamOf(mSlot) < 0 ? IRECT{} : IRECT{box.R - 58, box.T + 2, box.R - 2, box.T + 23};
    case Spot::kAll:
      return hasSends ? IRECT::Sized(box.L + 4, badges + 1, 34, 15) : IRECT{};
    case Spot::kSum:
      return hasSends ? IRECT::Sized(box.R - 38, badges + 1, 34, 15) : IRECT{};
    case Spot::kNone:
      break;
  }
  return {};
}

FXPedalBody::Spot FXPedalBody::SpotAt(const IRECT& box, float x, float y) const {
  // The order matters: the remove and page buttons lie within the 25 units of the title strip, so
  // the title would swallow them if it were asked first.
  for (const Spot spot : {Spot::kRemove, Spot::kPage, Spot::kTitle}) {
    if (BoxOf(spot, box).Contains(x, y)) return spot;
  }
  for (const Spot spot : {Spot::kAll, Spot::kSum}) {
    // Emptiness is checked before growing, since an empty box would gain an area by it and could
    // be hit where no badge is.
    if (const IRECT badge = BoxOf(spot, box); !badge.Empty() && badge.Grown(kReach).Contains(x, y))
      return spot;
  }
  // Asked last, so that the free ground of the case counts as title only where no button or badge
  // lies.
  return mBoard.Setup().dragsAnywhere && box.Contains(x, y) ? Spot::kTitle : Spot::kNone;
}

bool FXPedalBody::Hits(const IRECT& box, float x, float y) const {
  return SpotAt(box, x, y) != Spot::kNone;
}

// --- The hand

void FXPedalBody::Press(Spot spot) {
  PedalServices& services = mBoard.Services();
  switch (spot) {
    case Spot::kRemove:
      return mBoard.Remove(mSlot);
    case Spot::kPage:
      return services.Edit([&] {
        const int page = PageParamOf(mSlot);
        // Turns the page: a value below 0.5 is "BASIC" and becomes 1, anything else becomes 0. The
        // same middle decides in IsDirty and in PedalView::Page.
        SetParam(*Delegate(), page, Delegate()->GetParam(page)->Value() < 0.5);
      });
    case Spot::kAll:
      return SwitchAllSends(services, *Delegate(), mSlot);
    case Spot::kSum:
      return services.Sum(mSlot, !services.IsSummed(mSlot));
    case Spot::kTitle:
      return mBoard.Take(mSlot);
    case Spot::kNone:
      break;
  }
}

void FXPedalBody::OnMouseDown(float x, float y, const IMouseMod&) {
  Press(SpotAt(Box(), x, y));
}

void FXPedalBody::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  // The spot of the press isn't remembered, so a drag that began on a badge comes here too. Carry
  // and Drop must therefore bear calls for a pedal that was never taken.
  mBoard.Carry(mSlot, x, y);
}

void FXPedalBody::OnMouseUp(float x, float y, const IMouseMod&) {
  mBoard.Drop(mSlot, x, y);
}

void FXPedalBody::OnTouchCancelled(float, float, const IMouseMod&) {
  mBoard.PutBack();
}

void FXPedalBody::OnMouseOver(float x, float y, const IMouseMod&) {
  // Only noted here; the next IsDirty takes it over into the state that is drawn.
  mHovered = SpotAt(Box(), x, y);
}
void FXPedalBody::OnMouseOut() {
  mHovered = Spot::kNone;
}

bool FXPedalBody::IsOnBadge(float x, float y) const {
  const Spot spot = SpotAt(Box(), x, y);
  return spot == Spot::kAll || spot == Spot::kSum;
}

std::string FXPedalBody::HintAt(float x, float y) const {
  switch (SpotAt(Box(), x, y)) {
    case Spot::kTitle:
      return PedalTitle(mSlot) + ": Drag it between other pedals, above or below one to play " +
             (mBoard.Setup().playsInLine ? "before or after it, " : "side by side with it, ") +
             "or onto the shelf.";
    case Spot::kRemove:
      return "Remove: Take this pedal out of the sound.";
    case Spot::kPage:
      return "BASIC/ADV: Show the other knobs of this pedal.";
    case Spot::kAll:
      return "ALL: Send all oscillators but modulators through this pedal, or none.";
    case Spot::kSum:
      return "SUM: All oscillators share one effect, instead of having one each.";
    case Spot::kNone:
      break;
  }
  return {};
}

// --- Picture

bool FXPedalBody::IsDirty() {
  const iplug::Plugin& plugin = *Delegate();
  const int page = PageParamOf(mSlot);
  const bool hasSends = mBoard.Setup().hasSends;
  // Read afresh whenever IsDirty is asked, so the picture also follows changes that didn't come
  // from this control. The checks of `page` and `hasSends` stand first because there may be no
  // such parameter to read.
  Update(mState, {.carried = mBoard.Carried() == mSlot,
                  .advanced = page >= 0 && plugin.GetParam(page)->Value() > 0.5,
                  .all = hasSends && HasAllSends(plugin, mSlot, mBoard.Services().HeardBlocks()),
                  .sum = hasSends && mBoard.Services().IsSummed(mSlot),
                  .lit = mHovered});
  return Control::IsDirty();
}

void FXPedalBody::PaintCase(IGraphics& g, const IRECT& box, int slot, float weight) {
  constexpr float kCorner = 5;
  const IColor color = PedalKindOf(slot).color;
  // A tenth of the pedal's colour on a dark base: red 200, 50, 50 gives 34, 19, 19. The grey of
  // volume pedals is set apart, as the formula would make it much darker.
  const IColor ground = IsVolumeSlot(slot)
                            ? IColor{255, 58, 58, 58}
                            : IColor{255, color.R / 10 + 14, color.G / 10 + 14, color.B / 10 + 14};
  g.FillRoundRect(look::Faded(ground, weight), box, kCorner);
  g.DrawRoundRect(look::Faded(color, weight), box, kCorner, 2);
  const IRECT title = box.FromTop(kTitle);
  // Comes after the outline and covers its upper part. The factors multiply: a pedal carried at
  // weight 0.4 has its strip at 0.32.
  g.FillRoundRect(look::Faded(color, 0.8f * weight), title, kCorner);
  const IText text{14, look::Faded(COLOR_WHITE, weight), kBoldFont};
  DrawRaisedText(g, text, PedalTitle(slot), title.Inset(4, 0));
}

void FXPedalBody::PaintBadge(IGraphics& g, const IRECT& box, Spot spot, bool on) const {
  const bool lit = mState.lit == spot;
  // The first number is alpha. Hovering changes only that, so green keeps meaning on and grey off.
  const IColor fill = on ? IColor{lit ? 200 : 160, 50, 180, 80} : IColor{lit ? 140 : 100, 80, 80, 80};
  g.FillRoundRect(fill, box, 3);
  g.DrawRoundRect(COLOR_WHITE.WithAlpha(lit ? 200 : 140), box, 3);
  DrawFittedText(g, {9, COLOR_WHITE, kBoldFont}, spot == Spot::kAll ? "ALL" : "SUM", box);
}

void FXPedalBody::Paint(IGraphics& g, const IRECT& box) {
  PaintCase(g, box, mSlot, mState.carried ? 0.4f : 1);

  const IRECT remove = BoxOf(Spot::kRemove, box);
  const float x = remove.MidX(), y = remove.MidY();
  g.FillCircle(COLOR_BLACK.WithAlpha(mState.lit == Spot::kRemove ? 153 : 102), x, y, remove.W() / 2);
  g.DrawCircle(COLOR_WHITE.WithAlpha(204), x, y, remove.W() / 2);
  // Two strokes that meet below the middle, as y grows downwards: an arrowhead pointing down.
  g.DrawLine(COLOR_WHITE, x - 3.5f, y - 2, x, y + 2.5f, 1.5f);
  g.DrawLine(COLOR_WHITE, x, y + 2.5f, x + 3.5f, y - 2, 1.5f);

  if (const IRECT page = BoxOf(Spot::kPage, box); !page.Empty()) {
    const bool lit = mState.lit == Spot::kPage, on = mState.advanced;
    g.FillRoundRect(COLOR_WHITE.WithAlpha(on ? (lit ? 220 : 190) : (lit ? 76 : 38)), page, 3);
    g.DrawRoundRect(COLOR_WHITE.WithAlpha(on ? 255 : lit ? 153 : 102), page, 3, lit ? 1.5f : 1);
    DrawFittedText(g, {11, on ? COLOR_BLACK : COLOR_WHITE, kBoldFont}, on ? "ADV" : "BASIC", page);
  }
  if (!mBoard.Setup().hasSends) return;
  const IRECT all = BoxOf(Spot::kAll, box), sum = BoxOf(Spot::kSum, box);
  PaintBadge(g, all, Spot::kAll, mState.all);
  PaintBadge(g, sum, Spot::kSum, mState.sum);
  // Fills what the badges leave between them: on a pedal 225 wide from 42 to 183.
  DrawFittedText(g, {12, look::kText, kBoldFont}, "Routing matrix:", {all.R + 4, all.T, sum.L - 4, all.B});
}

}  // namespace pedals
