/*
 * Draws the pedals on the routing card from the boxes already laid out in mPlaces, so what is seen
 * and what the pointer finds share one geometry. Paint goes from back to front: the frames of
 * groups, the rows, the note for an empty chain, then the add button. PaintCarried is a pass of
 * its own for what the hand drags. Colours follow mHovered, mHeld and mCarried, while values are
 * read from the parameters at the moment of drawing. None of these methods changes the state of
 * the part.
 */
#include <cmath>

#include "controls/text.h"
#include "editor/routing/pedal_part.h"
#include "framework/graphics/faces.h"
#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"

namespace editor {
namespace {

using controls::DrawFittedText;
using pedals::PedalKindOf;
using T = PedalTarget;

// The first number of an IColor is its alpha, so 255 in front means opaque. While something is
// dragged, kSignal marks a drop that makes a new stage and kStacks one that joins a stage.
constexpr IColor kCell{255, 26, 30, 42}, kCellFrame{255, 65, 75, 100}, kSignal{255, 0, 215, 255};
constexpr IColor kStacks{255, 255, 210, 60};

IText Letters(float size, IColor color = look::kText, EAlign align = EAlign::Center) {
  return {size, color, kBoldFont, align};
}

// Six dots in two columns and three rows: dot % 2 picks the side, and dot / 2 - 1 gives -1, 0 or 1
// for the row. Dot 5 lands 2 to the right of the middle and 5 below it.
void PaintGrip(IGraphics& g, const IRECT& box, IColor color) {
  for (int dot = 0; dot < 6; ++dot) {
    const float x = box.MidX() + (dot % 2 ? 2.f : -2.f), y = box.MidY() + 5 * static_cast<float>(dot / 2 - 1);
    g.FillCircle(color, x, y, 1.2f);
  }
}

void PaintCell(IGraphics& g, const IRECT& box, IColor fill, IColor frame, float width = 1) {
  g.FillRoundRect(fill, box, 3);
  g.DrawRoundRect(frame, box, 3, width);
}

}  // namespace

void PedalPart::Paint(IGraphics& g, const IRECT& seen) {
  for (int stage = 0; stage < std::ssize(mPlaces.groups); ++stage) {
    const PedalGroup& group = mPlaces.groups[static_cast<size_t>(stage)];
    // A lone pedal has an empty header and so gets no frame. Frames come before the rows, because
    // their fill would cover them.
    if (!group.header.Empty() && group.box.Intersects(seen)) PaintGroup(g, group, stage);
  }
  for (const PedalRow& row : mPlaces.rows) {
    // An open pedal can have its row scrolled out of sight while the panel below is still seen, so
    // both are tested together.
    if (row.box.Union(row.panel).Intersects(seen)) PaintRow(g, row);
  }
  if (!mPlaces.none.Empty()) {
    PaintCell(g, mPlaces.none, kCell, kCellFrame);
    DrawFittedText(g, Letters(11, look::kTextQuiet),
                   "NO PEDALS IN ACTIVE CHAIN - CLICK '+ ADD PEDAL' BELOW TO INSERT", mPlaces.none);
  }
  if (mPlaces.add.Intersects(seen)) PaintAdd(g);
}

void PedalPart::PaintGroup(IGraphics& g, const PedalGroup& group, int stage) {
  // Targets are compared in all three fields, so this one is built just as Find returns it: slot
  // -1 and the stage as index.
  const bool lit = mHovered == PedalTarget{T::kGroup, -1, stage};
  g.FillRoundRect({255, 20, 26, 38}, group.box, 4);
  g.FillRect(lit ? IColor{255, 44, 58, 88} : IColor{255, 32, 42, 65}, group.header);
  g.DrawRoundRect({255, 65, 80, 115}, group.box, 4, 1.5f);
  g.FillRect({255, 0, 200, 240}, group.box.FromLeft(4));
  PaintGrip(g, group.header.FromLeft(22), kSignal);
  // Stages count from 0 in the code and from 1 in the picture: stage 0 with three pedals reads
  // "STAGE 1 (3 STACKED PEDALS)".
  const std::string title = "[PARALLEL GROUP] STAGE " + std::to_string(stage + 1) + " (" +
                            std::to_string(group.pedals) + " STACKED PEDALS)";
  const IRECT& header = group.header;
  DrawFittedText(g, Letters(11, {255, 210, 230, 255}, EAlign::Near), title,
                 {header.L + 28, header.T, header.R - 160, header.B});
  DrawFittedText(g, Letters(10, kSignal, EAlign::Far), "SUMMED PARALLEL ROUTE",
                 {header.R - 155, header.T, header.R - 10, header.B});
}

// A button that is on keeps its green under the pointer; the hover then shows only in the thicker
// frame.
void PedalPart::PaintButton(IGraphics& g, const PedalTarget& target, const char* caption, bool on) {
  const IRECT box = mPlaces.BoxOf(target);
  const bool lit = mHovered == target;
  PaintCell(g, box,
            on    ? IColor{255, 60, 160, 120}
            : lit ? IColor{255, 50, 60, 86}
                  : IColor{255, 34, 40, 58},
            on ? IColor{255, 140, 240, 180} : IColor{255, 75, 85, 110}, lit ? 1.5f : 1);
  DrawFittedText(g, Letters(10, COLOR_WHITE), caption, box.Inset(2, 0));
}

void PedalPart::PaintRow(IGraphics& g, const PedalRow& row) {
  const pedals::PedalKind& kind = PedalKindOf(row.slot);
  // Whether it is open is read from the panel, not from mOpen, because PlacePedals gives a volume
  // slot no panel even if its bit is set.
  const bool isOpen = !row.panel.Empty(), lit = mHovered == PedalTarget{T::kTitle, row.slot};
  const Plugin& instrument = Table().Instrument();

  PaintCell(g, row.Grip(), {255, 24, 28, 40}, {255, 50, 60, 80});
  PaintGrip(g, row.Grip(), look::kTextQuiet);
  const IRECT title = row.Title();
  PaintCell(g, title, isOpen || lit ? IColor{255, 45, 54, 76} : IColor{255, 32, 38, 54},
            isOpen ? kind.color
            : lit  ? IColor{255, 140, 165, 210}
                   : look::Mix(kCellFrame, kind.color, 0.4f),
            isOpen || lit ? 2 : 1.5f);
  // Without knobs there is nothing to unfold, so the arrow is left out and the title gets 12 more
  // units of width.
  const bool opens = !kind.knobs.empty();
  DrawFittedText(g, Letters(11, COLOR_WHITE), pedals::ShortPedalTitle(row.slot),
                 {title.L + 4, title.T, title.R - (opens ? 16.f : 4.f), title.B});
  if (opens) {
    // The sign of d turns the arrow over. Folded, d is 2: the base lies at y - 2 and the tip at y
    // + 2, so it points down. Open, it points up.
    const float x = title.R - 10, y = title.MidY(), d = isOpen ? -2.f : 2.f;
    g.FillTriangle(look::kText, x - 4, y - d, x + 4, y - d, x, y + d);
  }

  for (int block = 0; block < kFXBlocks; ++block) {
    const PedalTarget target{T::kSend, row.slot, block};
    const bool on = pedals::HasSend(instrument, row.slot, block);
    PaintCell(g, row.Send(block), on ? IColor{255, 45, 165, 90} : kCell,
              mHovered == target ? COLOR_WHITE
              : on               ? IColor{255, 120, 255, 160}
                                 : kCellFrame);
    DrawFittedText(g, Letters(12, on ? COLOR_WHITE : look::kTextQuiet), std::to_string(block + 1),
                   row.Send(block));
  }
  PaintButton(g, {T::kAll, row.slot}, "ALL");
  PaintButton(g, {T::kClear, row.slot}, "CLR");
  PaintButton(g, {T::kSum, row.slot}, "SUM", mServices.IsSummed(row.slot));
  // A negative number means that the pedal has no mix parameter. PaintFader dereferences the
  // parameter, so such a pedal must not get there.
  if (pedals::MixParamOf(row.slot) >= 0) {
    DrawFittedText(g, Letters(10, look::kTextQuiet), "MIX", row.MixLabel());
    PaintFader(g, {T::kMix, row.slot}, kSignal, false);
  }

  const IRECT remove = row.Remove();
  const bool removes = mHovered == PedalTarget{T::kRemove, row.slot};
  PaintCell(g, remove, removes ? IColor{255, 160, 45, 55} : IColor{255, 36, 40, 54},
            removes ? IColor{255, 255, 90, 100} : kCellFrame);
  const float x = remove.MidX(), y = remove.MidY(), arm = 3.5f;
  const IColor cross = removes ? COLOR_WHITE : look::kText;
  g.DrawLine(cross, x - arm, y - arm, x + arm, y + arm, 2);
  g.DrawLine(cross, x - arm, y + arm, x + arm, y - arm, 2);

  if (!isOpen) return;
  PaintCell(g, row.panel, {255, 18, 22, 32}, {255, 48, 58, 80});
  g.FillRect(kind.color, row.panel.FromLeft(4));
  // The index of a fader is also that of its knob in the pedal's table; PaintFader finds the
  // caption by it and ParamOf the parameter.
  for (size_t i = 0; i < row.faders.size(); ++i)
    PaintFader(g, {T::kFader, row.slot, static_cast<int>(i)}, kind.color, true);
}

// A bar as long as the value, from the middle where it may be negative.
void PedalPart::PaintFader(IGraphics& g, const PedalTarget& target, IColor color, bool withLabel) {
  IRECT bar = mPlaces.BoxOf(target);
  // The caption takes the first 50 units of the box and a gap of 2, and the bar keeps the rest.
  // The pointer still finds the whole box, caption included.
  if (withLabel) {
    const char* name = PedalKindOf(target.slot).knobs[static_cast<size_t>(target.index)].longCaption;
    DrawFittedText(g, Letters(10, look::kTextQuiet, EAlign::Near), name, {bar.L, bar.T, bar.L + 50, bar.B});
    bar.L += 52;
    bar = bar.Inset(0, 1);
  }
  const IParam& param = *Table().Instrument().GetParam(ParamOf(target));
  const auto value = static_cast<float>(param.GetNormalized());
  // The range has to pass zero clearly at both ends: one from -0.001 to 1 still fills from the
  // left.
  const bool bothWays = param.GetMin() < -0.01 && param.GetMax() > 0.01;
  const bool held = mHeld == target, lit = held || mHovered == target;
  g.FillRoundRect(look::kStrip, bar, 3);
  const IRECT inner = bar.Inset(1, 2);
  // With an inner box from 0 to 100, a value of 0.25 fills 25 to 50 if the range goes both ways,
  // and 0 to 25 if not. The first case runs leftwards, hence the min and max below.
  const float from = bothWays ? inner.MidX() : inner.L, to = inner.L + value * inner.W();
  // Half a unit or less is not drawn, so a value at its starting point leaves no sliver.
  if (std::fabs(to - from) > 0.5f)
    g.FillRect(look::Darker(color, lit ? 0.25f : 0.4f),
               {std::min(from, to), inner.T, std::max(from, to), inner.B});
  for (const float end : {bar.T + 3, bar.B - 3})  // the middle is marked above and below the value
    if (bothWays) g.DrawLine(look::kTextQuiet, inner.MidX(), end - 2, inner.MidX(), end + 2);
  g.DrawRoundRect(held ? color : lit ? look::kTextQuiet : kCellFrame, bar, 3, held ? 2.f : 1.f);
  std::string text = param.DisplayText();
  if (*param.GetLabel()) text = text + " " + param.GetLabel();
  controls::DrawRaisedText(g, Letters(10.5f, COLOR_WHITE), text, bar.Inset(4, 0));
}

void PedalPart::PaintAdd(IGraphics& g) {
  // Find returns kAdd even when no pedal is free, so the hover counts only together with canAdd.
  const bool canAdd = !FreePedals().empty(), lit = canAdd && mHovered.kind == T::kAdd;
  PaintCell(g, mPlaces.add, lit ? IColor{255, 45, 60, 92} : IColor{255, 30, 38, 58},
            lit      ? kSignal
            : canAdd ? IColor{255, 75, 95, 135}
                     : IColor{255, 50, 58, 75},
            lit ? 2 : 1.5f);
  DrawFittedText(g, Letters(11, canAdd ? COLOR_WHITE : look::kTextQuiet),
                 canAdd ? "+ ADD PEDAL" : "ALL 10 PEDALS IN CHAIN", mPlaces.add.Inset(6, 0));
}

// --- What the hand holds

std::string PedalPart::WhatDropDoes() const {
  const FXPlace& target = mCarried.target;
  // A slot of 0 or more is a single pedal; -1 stands for a whole stage, whose words are chosen
  // here.
  if (mCarried.slot >= 0) return pedals::DropText(target);
  if (!target.IsSomewhere()) return "Drag to Move or Merge Group";
  return target.IsNewStage() ? "Drop to Move Group as Serial Stage" : "Drop to Merge into Target Group";
}

void PedalPart::PaintCarried(IGraphics& g, const IRECT& seen) {
  // Nothing is drawn before the first pull sets isMoving, so a plain click on a title shows no
  // ghost.
  if (!mCarried.isMoving) return;
  const bool isStage = mCarried.slot < 0;
  // Aim empties the target when a drop would leave the chain as it is, and then no mark appears.
  if (const FXPlace& target = mCarried.target; target.IsSomewhere()) {
    // For a new stage this is a strip whose middle is the line to draw; for a merge it is the
    // whole frame of the stage.
    const IRECT zone = mPlaces.DropBox(target);
    const bool isGap = target.IsNewStage();
    const IColor color = isGap ? kSignal : kStacks;
    if (isGap) {
      g.DrawLine(color, zone.L, zone.MidY(), zone.R, zone.MidY(), 3.5f);
    } else {
      g.DrawRoundRect(color, zone, 4, 2.5f);
    }
    const IRECT label = IRECT::Around(zone.MidX(), isGap ? zone.MidY() : zone.T + 12, 190, 18);
    PaintCell(g, label, {255, 20, 28, 44}, color, 1.5f);
    DrawFittedText(g, Letters(10, COLOR_WHITE),
                   isGap     ? "+ INSERT NEW STAGE"
                   : isStage ? "[PARALLEL] MERGE INTO GROUP"
                             : "[PARALLEL] STACK IN GROUP",
                   label.Inset(4, 0));
  }
  // The slot of a carried stage is -1, so that case is ruled out before the table is asked.
  const IColor color = isStage ? kSignal : PedalKindOf(mCarried.slot).color;
  const IRECT ghost = BoxInHand(mCarried.x, mCarried.y, 190, 42, seen);
  DrawCard(g, ghost, {240, 32, 40, 58});
  g.DrawRoundRect(color, ghost, look::kCardCorner, 2.5f);
  // Pull sets isMoving only for a stage of 0 or more, so just the upper end is checked here; past
  // it the count is 0.
  const size_t pedals =
      mCarried.stage < std::ssize(mStages) ? mStages[static_cast<size_t>(mCarried.stage)].size() : 0;
  DrawFittedText(g, Letters(12, COLOR_WHITE),
                 isStage ? "PARALLEL GROUP (" + std::to_string(pedals) + " PEDALS)"
                         : "PEDAL: " + pedals::ShortPedalTitle(mCarried.slot),
                 {ghost.L + 6, ghost.T + 3, ghost.R - 6, ghost.T + 21});
  DrawFittedText(g, Letters(10, {255, 180, 210, 245}), WhatDropDoes(),
                 {ghost.L + 6, ghost.T + 20, ghost.R - 6, ghost.B - 3});
}

}  // namespace editor
