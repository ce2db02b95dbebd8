/*
 * Edits oscillator blocks and the routes between them by way of cards on the routing table.
 * PlaceAt takes a snapshot of the routes and lays the cards out from it; pointer calls then find
 * their target in that layout. Press starts a toggle, a menu, a fader pull or a carried card, and
 * Pull, Release and the menu calls go on from what it left in mTurned, mCarried, mMenu and mEdit.
 * Values leave through Send, routes through EditRoutes or Swap. Follow compares the current state
 * with the snapshot and asks for a new layout or a redraw.
 */
#include "editor/routing/osc_part.h"

#include <algorithm>
#include <cmath>

#include "blocks/blend/gain_fader.h"
#include "blocks/routes/route_edits.h"
#include "blocks/waves/wave_menu.h"
#include "instrument/synth/waves/wave_generator.h"

namespace editor {
namespace {

using P = BlockParam;
using blocks::kModulations;

// Pixels of pointer travel from one end of a fader to the other. With the fine factor it takes 480
// * 4 = 1920.
constexpr double kFullWay = 480, kFineFactor = 4;
constexpr int kBlendRow = 0;
// On a card "Blend" comes first, as its name says most.
constexpr int kModulationOfRow[] = {3, 0, 1, 2};

// The values Follow watches. A parameter that is drawn on the cards but not listed here would not
// cause a redraw when it changes elsewhere.
constexpr int kShown[] = {P::kOscOn,     P::kWaveform, P::kTune,    P::kOctave, P::kFine,
                          P::kVolume,    P::kDFM,      P::kAFM,     P::kAM,     P::kBlend,
                          P::kBlendGain, P::kDFMGain,  P::kAFMGain, P::kAMGain, P::kSpectralBlend};

// Expands the indices 0 to kNumBlocks - 1 into one menu per block. Each is built in place, so
// BlendMenu needs no default constructor.
template <size_t... I>
std::array<blocks::BlendMenu, kNumBlocks> BlendMenus(const blocks::Services& services,
                                                     std::index_sequence<I...>) {
  return {blocks::BlendMenu(services.host, services.blocks, static_cast<int>(I))...};
}

}  // namespace

OscPart::OscPart(const blocks::Services& services)
    : mServices(services),
      mHost(services.host),
      mBlendMenus(BlendMenus(services, std::make_index_sequence<kNumBlocks>())) {}

// The given width is ignored: the trees decide the size. The hovered target is looked up again
// because another card may now lie under a resting pointer.
RoutingPart::Size OscPart::PlaceAt(float x, float y, float) {
  mRoutes = mServices.blocks.Routes();
  mPlaces = PlaceOscillators(mRoutes, mOpen, x, y);
  mHovered = mPlaces.At(mX, mY);
  return {mPlaces.width, mPlaces.height};
}

// The range check also keeps the shift valid, as shifting by a negative number is undefined. It
// only sets the bit; the layout shows it after the next PlaceAt.
void OscPart::Open(int block) {
  if (block >= 0 && block < kNumBlocks) mOpen |= 1u << block;
}

// If a block has several cards, the first one in the list counts. Without a card the result is an
// empty box.
IRECT OscPart::BoxOf(int block) const {
  const auto at = std::find_if(mPlaces.cards.begin(), mPlaces.cards.end(),
                               [block](const OscCard& card) { return card.block == block; });
  return at == mPlaces.cards.end() ? IRECT{} : at->box;
}

// Whatever changes a block: a knob, an undo, another sound.
void OscPart::Follow() {
  // The snapshot is left as it is here, since PlaceAt renews it. A moving card is put down first,
  // because its target and drop were worked out from the old routes.
  if (mServices.blocks.Routes() != mRoutes) {
    if (mCarried.isMoving) Cancel();
    Table().Rearrange();
  }
  std::vector<double> shown;
  shown.reserve(std::size(kShown) * kNumBlocks);
  for (int b = 0; b < kNumBlocks; ++b) {
    for (const int param : kShown) shown.push_back(Param(b, param).Value());
  }
  // Nothing is redrawn while the values are the same. The first call finds mShown empty and so
  // redraws.
  if (shown == mShown) return;
  mShown = std::move(shown);
  Table().Redraw();
}

// --- Values

IParam& OscPart::Param(int block, int param) const {
  return *Table().Instrument().GetParam(mHost.NumberOf(block, param));
}

// The table lookup before the switch is done for all kinds, so the index must stay within 0 to 3
// even where it is unused. Swap, badge and card have no parameter and give -1.
int OscPart::ParamOf(const OscTarget& target) const {
  const auto& modulation = kModulations[kModulationOfRow[target.index]];
  switch (target.kind) {
    case OscTarget::kLamp:
      return P::kOscOn;
    case OscTarget::kWave:
      return P::kWaveform;
    case OscTarget::kSlider:
      return kOscSliders[target.index].param;
    case OscTarget::kModulation:
      return modulation.on;
    case OscTarget::kGain:
      return modulation.gain;
    default:
      return -1;
  }
}

// Sends one normalized value to the same parameter of the given block, or of all blocks when the
// host says the modifiers reach them. Blocks that differed before are then equal; no offset
// between them is kept.
void OscPart::Send(int block, int param, double normalized, const IMouseMod& mod) {
  Plugin& instrument = Table().Instrument();
  for (int b = 0; b < kNumBlocks; ++b) {
    if (b != block && !mHost.ReachesAllBlocks(mod)) continue;
    const int number = mHost.NumberOf(b, param);
    instrument.SendParameterValueFromUI(number, normalized);
    instrument.SendParameterValueFromDelegate(number, normalized, true);
  }
}

// The new state comes from the pressed block alone: below 0.5 it switches on, otherwise off. Other
// blocks that are reached take that same state instead of each flipping its own. The gesture stays
// open until the function returns, around both ways of sending.
void OscPart::Toggle(const OscTarget& target, const IMouseMod& mod) {
  const int block = CardOf(target).block, param = ParamOf(target);
  const bool on = Param(block, param).GetNormalized() < 0.5;
  const EditGesture edit(Table().Instrument(), mHost.NumberOf(block, param));
  if (target.kind == OscTarget::kLamp) return Send(block, param, on, mod);
  const uint32_t reached = mHost.ReachesAllBlocks(mod) ? 0xFF : 1u << block;
  blocks::EditRoutes(mHost, Table().Window(), mRoutes, blocks::Switched(mRoutes, reached, param, on),
                     Table().OnWindow(target.box));
}

// --- Routes

OscPart::Role OscPart::RoleOf(int block) const {
  // Having targets is asked first, so a block in the middle of a chain, which both feeds and is
  // fed, counts as a modulator.
  if (TargetsOf(mRoutes, block)) return kModulator;
  return ModulatorsOf(mRoutes, block) ? kCarrier : kSingle;
}

// As one undo step.
void OscPart::TakeRoutes(int source, const BlockRoutings& routes, const IRECT& from) {
  const EditGesture edit(Table().Instrument(), mHost.NumberOf(source, P::kSendTo));
  blocks::EditRoutes(mHost, Table().Window(), mRoutes, routes, Table().OnWindow(from));
}

// What would happen at a release here.
void OscPart::Aim(float x, float y) {
  constexpr float kNear = 8;
  mCarried.x = x;
  mCarried.y = y;
  mCarried.target = -1;
  mCarried.drop = RouteDrop::kNothing;
  // Any card of the carried block counts as home, with 8 pixels around it, so a small slip of the
  // hand changes nothing. Home wins over a neighbour's card inside that margin.
  mCarried.isHome = std::any_of(mPlaces.cards.begin(), mPlaces.cards.end(), [&](const OscCard& card) {
    return card.block == mCarried.block && card.box.Grown(kNear).Contains(x, y);
  });
  const int at = mCarried.isHome ? -1 : mPlaces.CardAt(x, y);
  if (at < 0) return;
  const OscCard& card = mPlaces.cards[static_cast<size_t>(at)];
  mCarried.target = card.block;
  // The half of the card matters: it goes into DropOnto here and decides in Drop whether the block
  // feeds the new target alone.
  mCarried.onLeft = x < card.box.MidX();
  mCarried.drop = DropOnto(mRoutes, mCarried.block, card.block, mCarried.onLeft);
}

void OscPart::Drop() {
  // The hand is emptied before any route changes, so that Follow finds no moving card to cancel
  // when it sees the new routes.
  const Carried carried = std::exchange(mCarried, {});
  if (carried.isHome) return;
  if (carried.target < 0) {
    if (TargetsOf(mRoutes, carried.block))
      TakeRoutes(carried.block, NotFeeding(mRoutes, carried.block, carried.parent), {});
  } else if (carried.drop != RouteDrop::kNothing) {
    // False only on the left half and for a block that already has targets. A block without
    // targets gives true on either half.
    const bool alone = !carried.onLeft || !TargetsOf(mRoutes, carried.block);
    TakeRoutes(carried.block, Feeding(mRoutes, carried.block, carried.target, alone), BoxOf(carried.target));
  }
}

// --- The hand

bool OscPart::Press(const RoutingPointer& at) {
  const OscTarget target = mPlaces.At(at.x, at.y);
  if (target.kind == OscTarget::kNothing) return false;
  // A copy, because a case below may lead to a new layout, and a reference into mPlaces.cards
  // would then dangle.
  const OscCard card = CardOf(target);
  switch (target.kind) {
    case OscTarget::kSwap:
      mServices.blocks.Swap(card.block, card.parent);
      break;
    case OscTarget::kBadge:
      mOpen ^= 1u << card.block;
      Table().Rearrange();
      break;
    case OscTarget::kLamp:
      Toggle(target, at.mod);
      break;
    case OscTarget::kModulation:
      if (target.index != kBlendRow) {
        Toggle(target, at.mod);
        break;
      }
      // The Blend row opens a menu instead of switching. The gesture begun here outlives the
      // press: Release leaves it open while mMenu is set, and OnMenu ends it.
      mMenu = OscTarget::kModulation;
      mMenuBlock = card.block;
      mEdit = EditGesture(Table().Instrument(), mHost.NumberOf(card.block, P::kBlend));
      Table().OpenMenu(mBlendMenus[static_cast<size_t>(card.block)].Open(
                           Table().Window(), mHost.ReachesAllBlocks(at.mod), Table().OnWindow(target.box)),
                       target.box);
      break;
    case OscTarget::kWave:
      OpenWaves(target);
      break;
    case OscTarget::kSlider:
    case OscTarget::kGain:
      mEdit = EditGesture(Table().Instrument(), mHost.NumberOf(card.block, ParamOf(target)));
      mTurned = {card.block, ParamOf(target), Param(card.block, ParamOf(target)).GetNormalized()};
      break;
    default:
      // Only picked up so far. The first Pull makes it a drag; a Release without one makes it a
      // click that folds or unfolds the card.
      mCarried = {.block = card.block, .parent = card.parent};
  }
  Table().Redraw();
  return true;
}

// On a fader it brings the default back.
bool OscPart::DoubleClick(const RoutingPointer& at) {
  const OscTarget target = mPlaces.At(at.x, at.y);
  // Anything but a fader takes the second click as another press, so quick clicks on a lamp keep
  // switching it.
  if (target.kind != OscTarget::kSlider && target.kind != OscTarget::kGain) return Press(at);
  const int block = CardOf(target).block, param = ParamOf(target);
  const EditGesture edit(Table().Instrument(), mHost.NumberOf(block, param));
  const IParam& turned = Param(block, param);
  Send(block, param, turned.ToNormalized(turned.GetDefault()), at.mod);
  return true;
}

void OscPart::Pull(const RoutingPointer& at) {
  mX = at.x;
  mY = at.y;
  if (mCarried.block >= 0) {
    mCarried.isMoving = true;
    Aim(at.x, at.y);
    return Table().Redraw();
  }
  if (mTurned.block < 0) return;
  Table().Window().HoldPointer(at.mod);
  // The axis with the larger movement decides, the horizontal one on a tie. Upward counts as more,
  // hence the minus: dX 3 and dY -10 give 10.
  const float way = std::fabs(at.dY) <= std::fabs(at.dX) ? at.dX : -at.dY;
  const double full = kFullWay * (at.mod.S || at.mod.C ? kFineFactor : 1);
  // The sum is kept unrounded and only the sent value is fitted to the parameter's steps.
  // Otherwise slow pulls on a stepped parameter would be rounded away each time. 48 pixels add
  // 0.1, or 0.025 in fine mode.
  mTurned.value = std::clamp(mTurned.value + static_cast<double>(way) / full, 0.0, 1.0);
  const IParam& param = Param(mTurned.block, mTurned.param);
  Send(mTurned.block, mTurned.param, param.ToNormalized(param.Constrain(param.FromNormalized(mTurned.value))),
       at.mod);
}

void OscPart::Release(const RoutingPointer& at) {
  mTurned = {};
  // An open menu still needs its gesture for previews and the final choice.
  if (mMenu == OscTarget::kNothing) mEdit.End();
  if (mCarried.isMoving) {
    Aim(at.x, at.y);
    Drop();
  } else if (mCarried.block >= 0) {  // a click
    // A badge was already handled in Press and leaves mCarried empty, so it is not toggled twice.
    mOpen ^= 1u << std::exchange(mCarried, {}).block;
  }
  Table().Rearrange();
}

// Lets go without dropping. Fader values that were already sent stay.
void OscPart::Cancel() {
  mTurned = {};
  mCarried = {};
  if (mMenu == OscTarget::kNothing) mEdit.End();
  Table().Redraw();
}

void OscPart::Hover(float x, float y) {
  mX = x;
  mY = y;
  const OscTarget there = mPlaces.At(x, y);
  // Over a place without a parameter the host keeps the last one hovered.
  if (const int param = ParamAt(x, y); param >= 0) mHost.hovered = {controls::Hovered::kParam, param};
  if (there == mHovered) return;
  mHovered = there;
  Table().Redraw();
}

int OscPart::ParamAt(float x, float y) const {
  const OscTarget there = mPlaces.At(x, y);
  // The card is checked first, since ParamOf and CardOf are meant for a target that was hit.
  const int param = there.card < 0 ? -1 : ParamOf(there);
  return param < 0 ? -1 : mHost.NumberOf(CardOf(there).block, param);
}

std::string OscPart::HintAt(float x, float y) const {
  const OscTarget there = mPlaces.At(x, y);
  if (there.card < 0) return {};
  const OscCard& card = CardOf(there);
  const std::string name = "OSC " + std::to_string(card.block + 1);
  if (there.kind == OscTarget::kSwap)
    return "Swap Carrier/Modulator: Exchange routing & modulation between " + name + " and OSC " +
           std::to_string(card.parent + 1) + ".";
  if (there.kind == OscTarget::kBadge)
    return card.isOpen ? "Fold: Show no more than the name of " + name + "."
                       : "Unfold: Show what can be turned on " + name + ".";
  if (there.kind == OscTarget::kCard)
    return name +
           ": Drag it onto another oscillator to shape that one's sound. Drop it on free ground to detach "
           "it.";
  return {};
}

// --- Menus

void OscPart::OpenWaves(const OscTarget& target) {
  mMenu = OscTarget::kWave;
  mMenuBlock = CardOf(target).block;
  const IParam& waves = Param(mMenuBlock, P::kWaveform);
  // Kept before the first preview overwrites it; OnMenuCancel sends it back.
  mWaveBefore = waves.GetNormalized();
  mEdit = EditGesture(Table().Instrument(), mHost.NumberOf(mMenuBlock, P::kWaveform));
  mWaveMenu.Clear();
  blocks::AddWaves(mWaveMenu, waves, false);
  Table().OpenMenu(mWaveMenu, target.box);
}

// The item's tag is the plain parameter value, so it is normalized before sending.
void OscPart::SendWave(const IPopupMenu::Item& item) {
  Send(mMenuBlock, P::kWaveform, Param(mMenuBlock, P::kWaveform).ToNormalized(item.GetTag()));
}

void OscPart::OnMenuPreview(const IPopupMenu::Item& item) {
  if (mMenu == OscTarget::kWave) {
    SendWave(item);
  } else {
    mBlendMenus[static_cast<size_t>(mMenuBlock)].Try(item);
  }
}

void OscPart::OnMenuCancel() {
  if (mMenu == OscTarget::kWave) {
    Send(mMenuBlock, P::kWaveform, mWaveBefore);
  } else {
    mBlendMenus[static_cast<size_t>(mMenuBlock)].PutBack();
  }
}

void OscPart::OnMenu(const IPopupMenu::Item* item) {
  // mMenu is cleared first, so a later Release or Cancel may end gestures again. A null item sends
  // nothing, but the gesture is ended all the same.
  const bool isWave = std::exchange(mMenu, OscTarget::kNothing) == OscTarget::kWave;
  if (item && isWave) SendWave(*item);
  if (item && !isWave) mBlendMenus[static_cast<size_t>(mMenuBlock)].Take(*item);
  mEdit.End();
  // Runs after the gesture has ended, so it is not part of that edit, and only for a final choice,
  // not for previews.
  if (item && isWave)
    blocks::OnWaveChosen(mServices.samples, mServices.cards, mMenuBlock, -1, item->GetTag());
}

}  // namespace editor
