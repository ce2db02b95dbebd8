/*
 * Lets the targets of a block be chosen from a popup menu. A click builds the menu from the
 * present routes and tries out each possible change with WhyRefused(); the choice comes back as an
 * item's tag and goes to EditRoutes(), which checks it again and sends it. Paint() takes the text
 * from the bound parameter's bits and the glow from mShownActive, which IsDirty() keeps.
 */
#include "blocks/parts/send_menu.h"

#include <bit>

#include "blocks/routes/route_edits.h"
#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "framework/plugin/param.h"

namespace blocks {
namespace {

// It has to lie outside the block numbers, which are the tags of the targets.
constexpr int kRoutingMatrix = 100;  // the tag of its item

}  // namespace

MultiTargetMenuControl::MultiTargetMenuControl(const Services& services, const IRECT& box, int block,
                                               int param)
    : Control(services.host, box, param), mBlocks(services.blocks), mCards(services.cards), mBlock(block) {
  SetDblAsSingleClick(true);
}

int MultiTargetMenuControl::Targets() const {
  const IParam* param = GetParam();
  // The block's own bit is masked out: for block 2, a value of 7 leaves 3, which is blocks 0 and
  // 1.
  return param ? param->Int() & 0xFF & ~(1 << mBlock) : 0;
}

// One target more or less.
BlockRoutings MultiTargetMenuControl::With(BlockRoutings routes, int target) const {
  routes[static_cast<size_t>(mBlock)].sendTo ^= 1u << target;
  return routes;
}

void MultiTargetMenuControl::OnMouseDown(float, float, const IMouseMod&) {
  mMenu.Clear();
  mMenu.AddItem("Select Targets...", -1, IPopupMenu::kTitle);
  const BlockRoutings routes = mBlocks.Routes();
  for (int b = 0; b < kNumBlocks; ++b) {
    // Taking a target away adds no route, so WhyRefused() finds nothing against it, and what is on
    // can still be unticked.
    const bool isOn = Targets() >> b & 1, loops = b != mBlock && !WhyRefused(routes, With(routes, b)).empty();
    const int flags = b == mBlock || loops ? IPopupMenu::kDisabled
                      : isOn               ? IPopupMenu::kChecked
                                           : IPopupMenu::kNoFlags;
    // Shown from 1, but tagged from 0.
    mMenu.AddItem("OSC " + std::to_string(b + 1) + (loops ? " (would loop)" : ""), b, flags);
  }
  if (mCards.Has(CardId::kRouting)) {
    mMenu.AddSeparator();
    mMenu.AddItem("Routing Matrix", kRoutingMatrix);
  }
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

void MultiTargetMenuControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // No menu, or no chosen item, ends as -1, which the range check below turns away.
  const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr;
  const int target = item ? item->GetTag() : -1;
  if (target == kRoutingMatrix) return mCards.Open(CardId::kRouting, mBlock);
  if (target < 0 || target >= kNumBlocks || target == mBlock || !GetParam()) return;
  // Read anew: the routes may have changed while the menu was open.
  const BlockRoutings routes = mBlocks.Routes();
  EditRoutes(mHost, *Graphics(), routes, With(routes, target), WithName(mRECT));
}

bool MultiTargetMenuControl::IsDirty() {
  Update(mShownActive, mBlocks.IsModulator(mBlock));
  return Control::IsDirty();
}

void MultiTargetMenuControl::Paint(IGraphics& g, const IRECT& box) {
  const auto targets = static_cast<unsigned>(Targets());
  const bool active = targets && mShownActive;
  DrawWell(g, box.Inset(1), active ? IColor{255, 24, 92, 50} : look::kStrip,
           active ? IColor{255, 100, 230, 140} : look::kStripFrame);
  if (GetMouseIsOver()) g.FillRoundRect(look::kHover, box.Inset(1));
  // A single bit gives its place: 4 has two zeros below its bit, hence "OSC 3".
  const std::string text = !targets ? "None"
                           : std::has_single_bit(targets)
                               ? "OSC " + std::to_string(std::countr_zero(targets) + 1)
                               : "MULT";
  DrawFittedText(g, {14, look::kText, kBoldFont}, text, box.Inset(4, 0));
}

}  // namespace blocks
