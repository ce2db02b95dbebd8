/*
 * Creates the controls of one pedal and shows, hides and moves them as a group. The board sets
 * `target`, Move brings `now` closer to it, and Place lays everything out in a box of the window.
 * Follow has to run before every frame: it notices a turned page and remembers the mix from before
 * a pull, which the action of the "Mix" knob needs.
 */
#include "pedals/pedal_view.h"

#include <cmath>

#include "pedals/board.h"
#include "pedals/pedal_edits.h"
#include "pedals/routing_slot.h"

namespace pedals {
namespace {

constexpr float kCell = 125, kKnobs = 43.75f;  // the height of a row of knobs, and where the first one begins

void Show(Control& control, const IRECT& box, bool shown) {
  if (shown) control.PlaceZoomed(box, 1);
  // Hide is only called when the state really changes.
  if (control.IsHidden() == shown) control.Hide(!shown);
}

IRECT KnobBox(const IRECT& pedal, int cell) {
  const float width = pedal.W() / 2;
  // On a pedal of 225 by 500, cell 3 is column 1, row 1, with its middle at 168.75, 231.25. Three
  // rows end at 418.75, just where the badges begin.
  return IRECT::Around(pedal.L + width * (static_cast<float>(cell % 2) + 0.5f),
                       pedal.T + kKnobs + kCell * (static_cast<float>(cell / 2) + 0.5f), 0.95f * width,
                       ModulatableKnob::kHeight);
}

IRECT SendBox(const IRECT& pedal, int slot, int block) {
  const bool isVolume = IsVolumeSlot(slot);
  const IRECT area = FXPedalBody::SendsBox(pedal, isVolume);
  // Four columns put block 5 into column 1, row 1. The division drops a remainder, so kFXBlocks
  // must be a multiple of the columns.
  const int columns = isVolume ? 1 : 4, rows = kFXBlocks / columns;
  const float width = area.W() / static_cast<float>(columns), height = area.H() / static_cast<float>(rows);
  const IRECT cell = IRECT::Sized(area.L + width * static_cast<float>(block % columns),
                                  area.T + height * static_cast<float>(block / columns), width, height);
  return isVolume ? cell.Inset(10, 5) : cell.Inset(3);
}

}  // namespace

PedalView::PedalView(Host& host, FXOverlay& board, ScrollPane& pane, int slot) : mSlot(slot) {
  const auto add = [&](auto* control) {
    control->SetScrollPane(&pane);
    control->Hide(true);
    return board.Graphics()->AttachControl(control);
  };
  const PedalKind& kind = PedalKindOf(slot);
  // Attached first, so that knobs and sends lie in front of it.
  mBody = add(new FXPedalBody(host, board, slot));
  for (const PedalKnob& row : kind.knobs) {
    const IColor color = look::Lighter(kind.color, 0.25f);
    auto* knob = add(new ModulatableKnob(host, {}, FXParamNumber(slot, row.param), row.caption, color));
    if (const IParam* param = knob->GetParam(); param && param->GetMin() < 0 && param->GetMax() > 0)
      knob->GrowFromMiddle();
    mKnobs.push_back({row, knob});
    // What follows is for the "Mix" knob alone. Without sends mMix stays null.
    if (knob->GetParamIdx() != MixParamOf(slot) || !board.Setup().hasSends) continue;
    mMix = knob;
    // The action keeps `this`, so the view must neither move in memory nor go before the knob.
    knob->SetActionFunction(
        [this, &board](IControl* mix) { LetInByMix(board.Services(), *mix->Delegate(), mSlot, mMixBefore); });
  }
  for (int block = 0; board.Setup().hasSends && block < kFXBlocks; ++block)
    mSends.push_back(add(new FXRoutingMatrixSlot(host, board, slot, block)));
}

int PedalView::Page() const {
  const int page = PageParamOf(mSlot);
  if (page < 0) return PedalKnob::kAlways;
  return mBody->Delegate()->GetParam(page)->Value() > 0.5 ? PedalKnob::kAdvanced : PedalKnob::kBasic;
}

double PedalView::Mix() const {
  return mMix && mMix->GetParam() ? mMix->GetParam()->Value() : 0;
}

void PedalView::Move(float part) {
  const float x = target.L - now.L, y = target.T - now.T;
  // Steps by a share never quite arrive: 100 away with part 0.25 leaves 75, then 56.25. Below half
  // a unit it jumps, which ends IsUnderWay. The size is taken from the target at once.
  const bool arrives = std::hypot(x, y) < 0.5f;
  now = arrives ? target : IRECT::Sized(now.L + part * x, now.T + part * y, target.W(), target.H());
}

void PedalView::Place(const IRECT& box, const IRECT& area) {
  const bool shown = box.Intersects(area);
  // A pedal that was out of sight and stays there is left alone; one that has just left must go
  // on, to be hidden.
  if (!shown && !mShown) return;
  mBox = box;
  mArea = area;
  mShown = shown;
  mPage = Page();
  const auto place = [&](Control& control, const IRECT& r, bool wanted = true) {
    Show(control, r, shown && wanted && r.Intersects(area));
  };
  place(*mBody, box);
  for (const Knob& knob : mKnobs) {
    const bool onPage = knob.row.page == PedalKnob::kAlways || knob.row.page == mPage;
    place(*knob.control, KnobBox(box, knob.row.cell), onPage);
  }
  for (size_t i = 0; i < mSends.size(); ++i) place(*mSends[i], SendBox(box, mSlot, static_cast<int>(i)));
}

void PedalView::Hide() {
  if (mShown) Place({}, mArea);
}

void PedalView::Follow() {
  // Stands still while a control is captured, so during a pull it keeps the value from before.
  if (mMix && !mMix->Graphics()->ControlIsCaptured()) mMixBefore = Mix();
  if (mShown && mPage != Page()) Place(mBox, mArea);
}

}  // namespace pedals
