/*
 * Turns a wished set of routes into parameter changes. Switched() and Blending() only alter a
 * copy; EditRoutes() compares such a copy with the routes before it, asks WhyRefused() and passes
 * the differences to Send(). The check comes first, so a refused edit sends nothing.
 */
#include "blocks/routes/route_edits.h"

#include <algorithm>

#include "controls/cards/hint_overlay.h"
#include "framework/plugin/param.h"
#include "framework/plugin/plugin.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

using P = BlockParam;

// Ties a block's own parameter number to its flag in BlockRouting, so that one loop can compare
// and send them all.
struct Switch {
  int param;
  bool BlockRouting::*on;
};
// Blocks that wake up do so first: nothing falls silent on the way.
constexpr Switch kSwitches[] = {{P::kOscOn, &BlockRouting::on},
                                {P::kDFM, &BlockRouting::dfm},
                                {P::kAFM, &BlockRouting::afm},
                                {P::kAM, &BlockRouting::am}};

void Send(const controls::Host& host, iplug::Plugin& plugin, int block, int own, double value) {
  const int number = host.NumberOf(block, own);
  const iplug::IParam* param = plugin.GetParam(number);
  if (!param) return;
  const double normalized = param->ToNormalized(value);
  plugin.SendParameterValueFromUI(number, normalized);
  plugin.SendParameterValueFromDelegate(number, normalized, true);
}

}  // namespace

BlockRoutings Switched(BlockRoutings routes, uint32_t blocks, int param, bool on) {
  const auto at = std::find_if(std::begin(kSwitches), std::end(kSwitches),
                               [param](const Switch& its) { return its.param == param; });
  // A number that is not in kSwitches leaves the routes as they are.
  for (size_t b = 0; b < routes.size() && at != std::end(kSwitches); ++b) {
    if (blocks >> b & 1) routes[b].*at->on = on;
  }
  return routes;
}

BlockRoutings Blending(BlockRoutings routes, uint32_t blocks) {
  // This only sets the flag: a blend already in use stays so, whether or not its block has a bit
  // here.
  for (size_t b = 0; b < routes.size(); ++b) routes[b].blend |= blocks >> b & 1;
  return routes;
}

std::string WhyRefused(const BlockRoutings& before, const BlockRoutings& after) {
  if (!BroughtIntoCircle(before, after)) return {};
  // Each new circle has a new route in it: from one that is named to the other.
  for (int a = 0; a < kNumBlocks; ++a) {
    // Say 0 feeds 1, and 1 is now to feed 0: `added` for a = 1 holds bit 0, and 0 reaches 1, so
    // these two are named.
    const uint32_t added = TargetsOf(after, a) & ~TargetsOf(before, a);
    for (int b = 0; b < kNumBlocks; ++b) {
      if (!(added >> b & 1) || !Reaches(after, b, a)) continue;
      return "Cannot Loop: OSC " + std::to_string(std::min(a, b) + 1) + " and OSC " +
             std::to_string(std::max(a, b) + 1) + " would feed each other, and both fall silent.";
    }
  }
  return {};
}

bool EditRoutes(const controls::Host& host, controls::IGraphics& window, const BlockRoutings& before,
                BlockRoutings after, const controls::IRECT& from) {
  if (std::string why = WhyRefused(before, after); !why.empty()) {
    controls::TellBeside(window, from, std::move(why));
    return false;
  }
  iplug::Plugin& plugin = *window.Delegate();
  for (int b = 0; b < kNumBlocks; ++b) {
    // A bit found only in `after` is a new modulator. The flag has to be set before the loops
    // below, which then send kOscOn like any other difference.
    if (ModulatorsOf(after, b) & ~ModulatorsOf(before, b)) after[static_cast<size_t>(b)].on = true;
  }
  // The switches are the outer loop, so kOscOn has gone out for all blocks before the first kDFM
  // does.
  for (const Switch& its : kSwitches) {
    for (int b = 0; b < kNumBlocks; ++b) {
      const bool is = after[static_cast<size_t>(b)].*its.on;
      if (is != before[static_cast<size_t>(b)].*its.on) Send(host, plugin, b, its.param, is);
    }
  }
  // The targets go last: a block that gains a modulator has been switched on by then.
  for (int b = 0; b < kNumBlocks; ++b) {
    const uint32_t sendTo = after[static_cast<size_t>(b)].sendTo;
    if (sendTo != before[static_cast<size_t>(b)].sendTo) Send(host, plugin, b, P::kSendTo, sendTo);
  }
  return true;
}

}  // namespace blocks
