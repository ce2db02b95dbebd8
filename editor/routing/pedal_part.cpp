/*
 * Turns the pointer into edits of the pedal chain and its parameters. Press finds a target and
 * then opens an edit of a value, takes a pedal or stage in hand, or acts at once; Pull continues
 * the first two and Release completes them. A new chain is handed to mServices.Arrange, while
 * mStages is only the copy that the present layout was made from. Follow notices when the two
 * differ and asks for a new layout.
 */
#include "editor/routing/pedal_part.h"

#include <numeric>

#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"

namespace editor {
namespace {

using pedals::PedalKindOf;
using T = PedalTarget;

// A pull of 480 units covers the full range of a value, or more for wide bars; Shift or Ctrl makes
// that four times as long.
constexpr double kFullWay = 480, kFineFactor = 4;

}  // namespace

// The copy of the chain and the places are renewed together and nowhere else, because stage
// numbers found in mPlaces are used as indices into mStages.
RoutingPart::Size PedalPart::PlaceAt(float x, float y, float width) {
  mStages = mServices.Stages();
  mPlaces = PlacePedals(mStages, mOpen, x, y, width);
  return {mPlaces.width, mPlaces.height};
}

// Whoever changes the chain or a value: the board, an undo, another sound.
void PedalPart::Follow() {
  // A carried stage number belongs to the old chain, so the drag is dropped before the new layout
  // is made.
  if (mServices.Stages() != mStages) {
    Cancel();
    Table().Rearrange();
  }
  const Plugin& instrument = Table().Instrument();
  // The list holds one entry for each value in sight, so it also differs when a pedal is added or
  // unfolded. Only a difference costs a redraw.
  std::vector<double> shown;
  const auto add = [&](int param) {
    if (param >= 0) shown.push_back(instrument.GetParam(param)->Value());
  };
  for (const PedalRow& row : mPlaces.rows) {
    shown.push_back(mServices.IsSummed(row.slot));
    for (int block = 0; block < kFXBlocks; ++block) add(FXSendParamNumber(row.slot, block));
    add(pedals::MixParamOf(row.slot));
    for (size_t i = 0; i < row.faders.size(); ++i) add(ParamOf({T::kFader, row.slot, static_cast<int>(i)}));
  }
  if (shown == mShown) return;
  mShown = std::move(shown);
  Table().Redraw();
}

// The mix may give a negative number too, for a pedal that has none. Sends count as -1 here, which
// is why Press passes them on to Act.
int PedalPart::ParamOf(const PedalTarget& target) const {
  if (target.kind == T::kMix) return pedals::MixParamOf(target.slot);
  if (target.kind != T::kFader) return -1;
  return FXParamNumber(target.slot, PedalKindOf(target.slot).knobs[static_cast<size_t>(target.index)].param);
}

// --- The hand

void PedalPart::Act(const PedalTarget& target) {
  Plugin& instrument = Table().Instrument();
  switch (target.kind) {
    case T::kSend:
      return pedals::SwitchSend(mServices, instrument, target.slot, target.index);
    case T::kAll:
      return pedals::SwitchAllSends(mServices, instrument, target.slot);
    case T::kClear:
      return pedals::ClearSends(mServices, instrument, target.slot);
    case T::kSum:
      return mServices.Sum(target.slot, !mServices.IsSummed(target.slot));
    case T::kRemove:
      return mServices.Arrange(WithoutFXPedal(mStages, target.slot));
    case T::kAdd:
      return OpenMenu();
    default:
      return;
  }
}

bool PedalPart::Press(const RoutingPointer& at) {
  mHeld = mPlaces.Find(at.x, at.y);
  if (mHeld.kind == T::kNothing) return false;
  if (const int param = ParamOf(mHeld); param >= 0) {
    Plugin& instrument = Table().Instrument();
    const IParam& value = *instrument.GetParam(param);
    mEdit = EditGesture(instrument, param);
    // Keeps the exact position between pulls. Read back from a stepped parameter, small moves
    // could be rounded away each time.
    mTurned = value.GetNormalized();
    mMixBefore = value.Value();
    // A switch flips on the press itself. Emptying mHeld keeps the pulls that follow from turning
    // it again.
    if (value.Type() == IParam::kTypeBool) {
      pedals::SetParam(instrument, param, value.Value() < 0.5);
      mHeld = {};
    }
  } else if (mHeld.kind == T::kGrip || mHeld.kind == T::kTitle || mHeld.kind == T::kGroup) {
    // A group header has slot -1 and so finds no row; its stage is then the index. The stage is
    // set now, but isMoving waits for a pull, so that a click stays a click.
    const PedalRow* row = mPlaces.RowOf(mHeld.slot);
    mCarried = {mHeld.slot, row ? row->stage : mHeld.index};
  } else {
    Act(mHeld);
  }
  Table().Redraw();
  return true;
}

// On a value this restores the default in an edit of its own. Elsewhere the second click counts as
// another press, so fast clicks on a send switch it each time.
bool PedalPart::DoubleClick(const RoutingPointer& at) {
  const int param = ParamOf(mPlaces.Find(at.x, at.y));
  if (param < 0) return Press(at);
  Plugin& instrument = Table().Instrument();
  const EditGesture edit(instrument, param);
  pedals::SetParam(instrument, param, instrument.GetParam(param)->GetDefault());
  return true;
}

void PedalPart::Pull(const RoutingPointer& at) {
  if (mCarried.stage >= 0) {
    mCarried.isMoving = true;
    return Aim(at.x, at.y);
  }
  const int param = ParamOf(mHeld);
  if (param < 0 || !mEdit.IsOpen()) return;
  Table().Window().HoldPointer(at.mod);
  // A bar 144 wide needs 720 units for the full range, one 92 wide gets the least of 480. There a
  // pull of 48 adds 0.1, or 0.025 with Shift or Ctrl.
  const double way =
      std::max(kFullWay, 5.0 * mPlaces.BoxOf(mHeld).W()) * (at.mod.S || at.mod.C ? kFineFactor : 1);
  // The larger direction wins, and up counts as more: dX 3 with dY -5 gives 5.
  const float moved = std::abs(at.dY) <= std::abs(at.dX) ? at.dX : -at.dY;
  mTurned = std::clamp(mTurned + moved / way, 0.0, 1.0);
  Plugin& instrument = Table().Instrument();
  pedals::SetParam(instrument, param, instrument.GetParam(param)->FromNormalized(mTurned));
  // The parameter is compared, not the kind of target, so a fader for the same parameter counts as
  // well. mMixBefore stays the value from the press during the whole pull.
  if (param == pedals::MixParamOf(mHeld.slot))
    pedals::LetInByMix(mServices, instrument, mHeld.slot, mMixBefore);
}

void PedalPart::Aim(float x, float y) {
  mCarried.x = x;
  mCarried.y = y;
  mCarried.target = mPlaces.DropAt(x, y);
  // A drop on its own stage is no move. The comparison after it catches other places that would
  // leave the chain unchanged.
  const bool isHome = !mCarried.target.IsNewStage() && mCarried.target.stage == mCarried.stage;
  if (isHome || AfterDrop(mCarried) == mStages) mCarried.target = {};
  Table().Redraw();
}

void PedalPart::Release(const RoutingPointer& at) {
  // What was held is taken out of the members first, so calls made from here on find the hand
  // empty.
  const PedalTarget held = std::exchange(mHeld, {});
  mEdit.End();
  const Carried carried = std::exchange(mCarried, {});
  // A title unfolds only if it was never pulled.
  if (carried.isMoving) {
    if (carried.target.IsSomewhere()) mServices.Arrange(AfterDrop(carried));
  } else if (held.kind == T::kTitle && !PedalKindOf(held.slot).knobs.empty()) {
    mOpen.flip(static_cast<size_t>(held.slot));
    Table().Rearrange();
  }
  Table().Redraw();
}

// Aim and Release both ask here, so the chain that was tested during the drag is the one that a
// drop makes.
FXStages PedalPart::AfterDrop(const Carried& carried) const {
  const FXPlace& target = carried.target;
  if (!target.IsSomewhere()) return mStages;
  if (carried.slot >= 0) return WithFXPedal(mStages, carried.slot, target);
  return target.IsNewStage() ? WithFXStageBefore(mStages, carried.stage, target.stage)
                             : WithFXStagesMerged(mStages, carried.stage, target.stage);
}

// Drops what is carried without arranging anything. A value already turned is not set back here.
void PedalPart::Cancel() {
  mHeld = {};
  mCarried = {};
  mEdit.End();
  Table().Redraw();
}

void PedalPart::Hover(float x, float y) {
  const PedalTarget hovered = mPlaces.Find(x, y);
  if (hovered == mHovered) return;
  mHovered = hovered;
  Table().Redraw();
}

// Faders get no words here. The overlay then takes the number from ParamAt and asks for the hint
// of that parameter.
std::string PedalPart::HintAt(float x, float y) const {
  const PedalTarget target = mPlaces.Find(x, y);
  switch (target.kind) {
    case T::kGrip:
    case T::kTitle:
      return pedals::PedalTitle(target.slot) +
             ": Drag it between two rows to play it there, or onto a row to play it "
             "side by side with that one. A click shows its parameters.";
    case T::kGroup:
      return "Parallel group: Drag it to another place, or onto another row.";
    case T::kSend:
      return "OSC " + std::to_string(target.index + 1) + ": Send it through this pedal.";
    case T::kAll:
      return "ALL: Send all oscillators but modulators through this pedal, or none.";
    case T::kClear:
      return "CLR: No oscillator goes through this pedal.";
    case T::kSum:
      return "SUM: All oscillators share one effect, instead of having one each.";
    case T::kMix:
      return "Mix: How much of the effect is heard.";
    case T::kRemove:
      return "Remove: Take this pedal out of the sound.";
    case T::kAdd:
      return "Add a pedal at the end.";
    default:
      return {};
  }
}

// --- The menu

std::vector<int> PedalPart::FreePedals() const {
  std::vector<int> slots(kFXSlots);
  std::iota(slots.begin(), slots.end(), 0);
  return FreeFXPedals(mStages, slots);
}

void PedalPart::OpenMenu() {
  mMenu.Clear();
  // The slot travels as the tag of the item, and OnMenu reads it back.
  for (const int slot : FreePedals()) mMenu.AddItem(pedals::ShortPedalTitle(slot), slot);
  if (mMenu.NItems() > 0) Table().OpenMenu(mMenu, mPlaces.add);
}

void PedalPart::OnMenu(const IPopupMenu::Item* item) {
  // The overlay does not hold this part while a menu is open, so no Release follows the press that
  // opened it. A null item means that nothing was chosen.
  mHeld = {};
  if (!item) return;
  // A stage equal to the count, with -1 behind it, asks for a new stage at the end: {3, -1} after
  // three stages.
  mServices.Arrange(WithFXPedal(mStages, item->GetTag(), {static_cast<int>(mStages.size()), -1}));
  Table().Rearrange();
  // The row exists only after the new layout, hence the Rearrange before it.
  const PedalRow* row = mPlaces.RowOf(item->GetTag());
  Table().BringIntoSight(row ? row->box.Union(mPlaces.add) : mPlaces.add);
}

}  // namespace editor
