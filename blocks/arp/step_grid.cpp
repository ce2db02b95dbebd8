/*
 * Shows and edits the steps of one block's arpeggio: a row of ties on top, three rows of bars for
 * length, pitch and velocity, and a line for the step trigger if the block has that parameter. The
 * parameters are the only store of the steps. Steps reads them into an ArpSteps, the mouse methods
 * change a copy, and Send writes back what differs. A press keeps the steps as they were in
 * mBefore, and a drag works from there until the button is let go. While the block follows another
 * one's arpeggio, the grid takes no edits and only names the leader.
 */
#include "blocks/arp/step_grid.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "instrument/links/palette.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/arpeggiator/arp_settings.h"

namespace blocks {
namespace {

using P = BlockParam;

// Value i belongs to row i / kSteps and step i % kSteps.
constexpr int kSteps = ArpSteps::kCount, kTies = 3 * kSteps;  // the last values are the ties
constexpr float kLabels = 16, kTieHeight = 20, kRowHeight = 100.f / 3, kTieWidth = 24;
constexpr float kLineTop = kTieHeight + 3 * kRowHeight;  // of the trigger's
constexpr IColor kPlaying{255, 255, 230, 50};
constexpr IColor kRowColors[] = {{255, 100, 255, 100}, {255, 100, 200, 255}, {255, 255, 180, 50}};

// SpotAt and Paint both take the column width from here, so that clicks hit what is drawn.
float Column(const IRECT& box) {
  return (box.W() - kLabels) / kSteps;
}
IRECT TriggerLine(const IRECT& box) {
  return {box.L + kLabels, box.T + kLineTop, box.R, box.B};
}
IRECT CellOf(const IRECT& column, int row) {
  const float top = column.T + kRowHeight * static_cast<float>(row);
  return {column.L + 2, top + 2, column.R - 2, top + kRowHeight - 2};
}

}  // namespace

ArpGridControl::ArpGridControl(const Services& services, const IRECT& box, int block)
    : BlockControl(services.host, box, block),
      mBlocks(services.blocks),
      mTrigger(services.host.NumberOf(block, P::kStepTrigger)) {
  // The order has to match the rows of ArpSteps, with the ties last. Each group's parameters must
  // also be numbered without gaps, as the step is simply added to the first.
  constexpr int kFirst[] = {P::kArpGate, P::kArpPitch, P::kArpVelocity, P::kArpJoint};
  SetNVals(4 * kSteps);
  for (int i = 0; i < NVals(); ++i)
    SetParamIdx(services.host.NumberOf(block, kFirst[i / kSteps] + i % kSteps), i);
}

// --- Steps and their parameters

ArpSteps ArpGridControl::Steps() const {
  ArpSteps steps;
  for (int i = 0; i < kTies; ++i)
    steps.rows[static_cast<size_t>(i / kSteps)][static_cast<size_t>(i % kSteps)] =
        GetParam(i)->FromNormalized(GetValue(i));
  // A tie is a switch, so its value counts as on from the middle up.
  for (int s = 0; s < kSteps; ++s) steps.tied[static_cast<size_t>(s)] = GetValue(kTies + s) >= 0.5;
  return steps;
}

void ArpGridControl::Send(const ArpSteps& steps) {
  // This is what the parameters hold now, not what they held at the press. A drag that comes back
  // to its start therefore sends the former values again, while untouched steps send nothing.
  const ArpSteps old = Steps();
  for (int i = 0; i < kTies; ++i) {
    const auto row = static_cast<size_t>(i / kSteps), step = static_cast<size_t>(i % kSteps);
    if (steps.rows[row][step] != old.rows[row][step])
      SetValueFromUserInput(GetParam(i)->ToNormalized(steps.rows[row][step]), i);
  }
  for (int s = 0; s < kSteps; ++s) {
    const auto step = static_cast<size_t>(s);
    if (steps.tied[step] != old.tied[step]) SetValueFromUserInput(steps.tied[step], kTies + s);
  }
}

// --- Hands

ArpGridControl::Spot ArpGridControl::SpotAt(float x, float y) const {
  const IRECT box = Box();
  const float column = (Unzoomed(x) - box.L - kLabels) / Column(box), top = Unzoomed(y) - box.T;
  // Places above the box have to go here: the casts below round towards zero and would put a
  // slightly negative place into the first row.
  if (column < 0 || column >= kSteps || top < 0) return {};
  if (top < kTieHeight) {
    const int line = static_cast<int>(std::lround(column));
    return line >= 1 && line < kSteps ? Spot{line - 1, -1} : Spot{};
  }
  // The trigger's line would be the row after the last one, so it gives no spot.
  const int row = static_cast<int>((top - kTieHeight) / kRowHeight);
  return row < ArpSteps::kRows ? Spot{static_cast<int>(column), row} : Spot{};
}

void ArpGridControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // Cleared before anything can return, so that a press on nothing leaves a drag without effect.
  mPressed = {};
  mResets = false;
  const Spot spot = SpotAt(x, y);
  if (IsLinked() || spot.step < 0) return;
  mBefore = Steps();
  mWay = 0;
  if (spot.row >= 0) {
    mPressed = spot;
    if (mod.R) OnMouseDrag(x, y, 0, 0, mod);  // the chain is evened out
    return;
  }
  // mPressed stays empty for a tie, so moving on with the button down doesn't toggle it again.
  ArpSteps steps = mBefore;
  steps.ToggleTie(spot.step);
  Send(steps);
}

void ArpGridControl::OnMouseDrag(float x, float y, float, float dY, const IMouseMod& mod) {
  if (mPressed.step < 0) return;
  const bool all = mHost.ReachesAllBlocks(mod);
  if (mResets) {
    const Spot spot = SpotAt(x, y);
    if (spot.step < 0 || spot.row < 0) return;
    // After a double click the drag resets each step it passes, in the row under the pointer. It
    // starts from the present steps, not from mBefore, or the steps already reset would come back.
    ArpSteps steps = Steps();
    steps.Reset(static_cast<ArpSteps::Row>(spot.row), spot.step, all);
    return Send(steps);
  }
  // y grows downwards, so dragging up adds to the way: a dY of -5 at zoom 2 adds 2.5.
  mWay -= dY / Zoom();
  const ArpSteps::Row row = PressedRow();
  const double from = mBefore.ValueAt(row, mPressed.step);
  // Each move is worked out anew from the steps at the press and the whole way since then. Small
  // moves add up like this, and the chain keeps the length it had.
  ArpSteps steps = mBefore;
  steps.Set(row, mPressed.step, DraggedStep(row, from, mWay, mod.S, mBefore.ChainOf(mPressed.step).Length()),
            all);
  Send(steps);
}

void ArpGridControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const Spot spot = SpotAt(x, y);
  if (IsLinked() || spot.step < 0) return;
  // The second click on a tie, or with the right button, counts as one more press, so fast
  // clicking toggles a tie each time.
  if (spot.row < 0 || mod.R) return OnMouseDown(x, y, mod);
  mPressed = spot;
  mResets = true;
  // A drag of no distance resets the step under the pointer at once.
  OnMouseDrag(x, y, 0, 0, mod);
}

void ArpGridControl::OnMouseUp(float, float, const IMouseMod&) {
  mPressed = {};
  mResets = false;
}

void ArpGridControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockControl::OnMouseOver(x, y, mod);
  Update(mHovered, IsLinked() ? Spot{} : SpotAt(x, y));
}

void ArpGridControl::OnMouseOut() {
  Update(mHovered, Spot{});
  BlockControl::OnMouseOut();
}

std::string ArpGridControl::HintAt(float x, float y) const {
  if (mTrigger >= 0 && !IsLinked() && TriggerLine(Box()).Contains(Unzoomed(x), Unzoomed(y))) {
    return mShown.picksStep ? "Step Trigger: What is linked to the steps sets which one plays."
                            : "Step Trigger: Each time what is linked to the steps comes over the middle, "
                              "the next one plays.";
  }
  const Spot spot = SpotAt(x, y);
  if (spot.step < 0) return "";
  constexpr const char* kTexts[] = {"Step Length: Drag up or down to set how long the step sounds.",
                                    "Step Pitch: Drag up or down to transpose the step.",
                                    "Step Velocity: Drag up or down to set how loud the step is."};
  return spot.row < 0 ? "Tie: Click to tie two steps into one note." : kTexts[spot.row];
}

// --- Picture

bool ArpGridControl::IsDirty() {
  // What Paint needs beyond the parameter values and the pointer: the playing step, the leader,
  // the number of steps in use, and whether the trigger picks the step or moves on to the next.
  Update(mShown,
         {mBlocks.PlayingStep(mBlock), mBlocks.ArpLeader(mBlock), static_cast<int>(ParamValue(P::kArpSteps)),
          static_cast<int>(ParamValue(P::kArpType)) == ArpSettings::kUnlocked});
  if (mTrigger >= 0 && !IsLinked()) FollowTrigger();
  return BlockControl::IsDirty();
}

// While it moves, the steps needn't be drawn anew.
void ArpGridControl::FollowTrigger() {
  const IRECT line = TriggerLine(Box());
  std::vector<controls::Ring> rings = RingsOf(mHost, mTrigger);
  // -1 means that nothing is linked to the trigger, and then no marker is drawn.
  const float place = rings.empty() ? -1 : mBlocks.TriggerPlace(mBlock);
  const bool same =
      std::fabs(place - mTriggerPlace) * line.W() < 0.5f &&
      std::equal(rings.begin(), rings.end(), mRings.begin(), mRings.end(),
                 [](const controls::Ring& a, const controls::Ring& b) { return a.LooksLike(b); });
  if (same) return;
  mRings = std::move(rings);
  mTriggerPlace = place;
  SetPartDirty(OnScreen(line));
}

void ArpGridControl::Paint(IGraphics& g, const IRECT& box) {
  const IRECT line = TriggerLine(box);
  // Without a trigger parameter the background ends where its line would begin.
  g.FillRect({255, 20, 20, 30}, {box.L, box.T, box.R, mTrigger < 0 ? line.T : box.B});
  if (IsLinked()) {
    g.DrawText({16, {200, 255, 180, 50}, kBoldFont}, "Linked to OSC" + std::to_string(mShown.leader + 1),
               box);
    return;
  }
  g.FillRect({200, 30, 35, 40}, {box.L, box.T, box.R, box.T + kTieHeight});
  constexpr const char* kLetters[] = {"L", "T", "V"};
  const IRECT labels{box.L, box.T + kTieHeight, box.L + kLabels, box.B};
  for (int row = 0; row < ArpSteps::kRows; ++row)
    g.DrawText({12, {150, 200, 200, 200}, kBoldFont}, kLetters[row], CellOf(labels, row));

  if (mTrigger >= 0) PaintTrigger(g, line);
  const ArpSteps steps = Steps();
  const float width = Column(box), left = box.L + kLabels;
  for (int s = 0; s < kSteps; ++s) {
    const float x = left + width * static_cast<float>(s);
    PaintStep(g, {x, box.T + kTieHeight, x + width, box.T + kTieHeight + 3 * kRowHeight}, s, steps);
    // Ties are drawn only between steps in use: with four steps, after the first three.
    if (s + 1 < mShown.steps)
      PaintTie(g, IRECT::Around(x + width, box.T + kTieHeight / 2, kTieWidth, kTieHeight), s,
               steps.tied[static_cast<size_t>(s)]);
  }
}

void ArpGridControl::PaintTrigger(IGraphics& g, const IRECT& line) const {
  g.FillRect({255, 38, 42, 54}, line.Inset(0, 1));
  IRECT way = line;
  // The trigger's whole range covers just the steps in use, so the marker stands under the step it
  // picks. With half of the steps in use, it stays in the left half.
  if (mShown.picksStep) way.R = line.L + line.W() * static_cast<float>(mShown.steps) / kSteps;
  DrawBars(g, way.Inset(0, 1), mRings, 0.5f);
  // The middle is marked only when crossing it is what plays the next step.
  const bool isHurdle = mTriggerPlace >= 0 && !mShown.picksStep;
  g.DrawLine(isHurdle ? kPlaying : IColor{255, 160, 160, 170}, way.MidX(), line.T + 1, way.MidX(), line.B - 1,
             isHurdle ? 2.f : 1.f);
  if (mTriggerPlace < 0) return;
  const float x = way.L + std::clamp(mTriggerPlace, 0.f, 1.f) * way.W();
  if (mShown.picksStep)
    return g.FillRect(kPlaying, IRECT{x - 1.5f, line.T, x + 1.5f, line.B}.Intersection(line));
  // The circle is held inside the line at both ends, while its colour goes by the true place:
  // yellow past the middle.
  const float radius = line.H() / 2 - 1, inside = std::clamp(x, line.L + radius, line.R - radius);
  g.FillCircle(mTriggerPlace > 0.5f ? kPlaying : COLOR_WHITE, inside, line.MidY(), radius);
  g.DrawCircle(COLOR_BLACK, inside, line.MidY(), radius);
}

void ArpGridControl::PaintTie(IGraphics& g, const IRECT& box, int step, bool tied) const {
  const bool hovered = mHovered == Spot{step, -1};
  if (tied) {
    g.FillRoundRect(hovered ? IColor{255, 255, 200, 100} : IColor{255, 255, 150, 0}, box.Inset(1), 2);
    return g.DrawText({14, COLOR_WHITE, kBoldFont}, "<|>", box);
  }
  g.FillRoundRect(hovered ? IColor{255, 100, 100, 100} : IColor{100, 60, 60, 60}, box.Inset(3), 2);
  g.DrawText({14, hovered ? COLOR_WHITE : IColor{200, 200, 200, 200}}, ">", box);
}

void ArpGridControl::PaintStep(IGraphics& g, const IRECT& column, int step, const ArpSteps& steps) const {
  const bool active = step < mShown.steps;
  g.DrawRect(active ? IColor{255, 60, 60, 80} : IColor{255, 30, 30, 40}, column);
  const auto at = static_cast<size_t>(step);
  const bool toNext = steps.tied[at], toLast = step > 0 && steps.tied[at - 1];
  for (int row = 0; row < ArpSteps::kRows; ++row) {
    const IRECT cell = CellOf(column, row);
    IRECT bar{cell.L - (toLast ? 2.f : 0), cell.T, cell.R + (toNext ? 2.f : 0), cell.B};  // tied ones touch
    const auto value = static_cast<float>(steps.rows[static_cast<size_t>(row)][at]);
    const IColor color = active ? kRowColors[row] : UIConstants::kArpColors[row].WithAlpha(102);
    if (row == ArpSteps::kPitch) {
      g.DrawLine(active ? IColor{100, 255, 255, 255} : IColor{50, 150, 150, 100}, cell.L, cell.MidY(), cell.R,
                 cell.MidY());
      // Half the cell's height stands for 24 semitones, so +12 reaches a quarter of the height
      // above the middle. A negative value ends below it, hence the min and max for the bar's
      // edges.
      const float end = cell.MidY() - cell.H() / 2 * value / 24;
      if (value != 0)
        g.FillRect(color, {bar.L, std::min(end, cell.MidY()), bar.R, std::max(end, cell.MidY())});
      // Tied steps sound as one note, so only the first of a chain shows the number.
      if (active && value != 0 && !toLast) {
        const int semitones = static_cast<int>(value);
        // In the half that its bar leaves free.
        const IRECT free{cell.L, value > 0 ? cell.MidY() : cell.T, cell.R, value > 0 ? cell.B : cell.MidY()};
        DrawFittedText(g, {13, COLOR_WHITE, kBoldFont},
                       (semitones > 0 ? "+" : "") + std::to_string(semitones), free);
      }
    } else if (value > 0.001f) {
      if (row == ArpSteps::kVelocity) bar.T = bar.B - value * bar.H();
      // Length grows from the left, so 0.5 fills half the cell. A full step tied to the next keeps
      // its widened right edge, so that the two bars touch.
      if (row == ArpSteps::kGate && !(toNext && value > 0.99f)) bar.R = bar.L + value * (cell.R - bar.L);
      g.FillRect(color, bar);
    }
    if (mHovered == Spot{step, row}) g.DrawRect({250, 255, 255, 255}, cell, 2);
  }
  if (step == mShown.playing) g.DrawRect(kPlaying, column.Inset(1), 2);
  // Drawn last, so that it dims all that lies in a column not in use.
  if (!active) g.FillRect({150, 0, 0, 0}, column);
}

}  // namespace blocks
