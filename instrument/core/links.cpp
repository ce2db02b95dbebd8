/*
 * Turns the link model into the lists that the sound plays with and works out which blocks feed
 * others. An edit changes mLinks inside an EditScope, and SendLinks then rebuilds only what
 * TakeChanged names: one modulation list for each changed block, and together the links to the
 * master, the pedals and the step triggers. The lists are built before Change and merely swapped
 * in by it. The routing functions read the parameters afresh, and a linked blend counts there as
 * well.
 */
#include <algorithm>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/core/routes.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/synth/modulation.h"

using P = BlockParam;

namespace {

// The finished list that a block plays with.
std::unique_ptr<Modulation> ModulationOf(const LinkModel& links, int block) {
  std::vector<ModLink> list;
  for (const Link& link : links.ToBlock(block)) {
    list.push_back({ModSourceOf(link.source), kVelmoraParams.PlaceOf(link.param).param,
                    static_cast<float>(link.amount)});
  }
  return std::make_unique<Modulation>(list);
}

FXLink FXLinkOf(const Link& link) {
  const LinkSource& from = link.source;
  switch (from.kind) {
    case LinkSource::kMacro:
      return {link.param, FXLink::kMacro, from.index, 0, link.amount};
    case LinkSource::kPerformance:
      // Performance sources share one numbering: from kFirstOutputSource on they are outputs,
      // which the pedals count from 0 again.
      if (from.index < kFirstOutputSource) {
        return {link.param, FXLink::kPerformance, from.index, 0, link.amount};
      }
      return {link.param, FXLink::kOutput, from.index - kFirstOutputSource, 0, link.amount};
    case LinkSource::kLfo:
      return {link.param, FXLink::kLfo, from.index, from.block, link.amount};
    case LinkSource::kArp:
      return {link.param, FXLink::kArp, from.index, from.block, link.amount};
  }
  return {};
}

}  // namespace

bool Velmora::SetLink(const LinkSource& source, int param, double amount) {
  // An amount that is already set opens no edit and sends nothing.
  if (mLinks->Get(source, param) == amount) return false;
  const EditScope edit(*this);
  if (!mLinks->Set(source, param, amount)) return false;
  SendLinks();
  Song().SyncSequencerCarrierModulatorRouting();  // a link to a blend makes a modulator
  return true;
}
bool Velmora::ToggleLink(const LinkSource& source, int param) {
  if (!mLinks->CanLink(source, param)) return false;
  const EditScope edit(*this);
  if (!mLinks->Toggle(source, param)) return false;
  SendLinks();
  return true;
}
void Velmora::SetLinks(const LinkTables& tables) {
  const EditScope edit(*this);
  mLinks->Replace(tables);
  SendLinks();
}

void Velmora::SendLinks() {
  // One bit for each block whose links changed, and kGlobals for targets that belong to no block's
  // list.
  const uint32_t changed = mLinks->TakeChanged();
  for (int b = 0; b < kNumBlocks; ++b) {
    if (!(changed >> b & 1)) continue;
    Change([this, b, links = ModulationOf(*mLinks, b)]() mutable {
      // The old list comes back into the closure, so the swap itself needn't free it on the audio
      // thread.
      links = Block(b).SwapModulation(std::move(links));
    });
  }
  if (!(changed & LinkModel::kGlobals)) return;

  std::vector<Link> master;
  std::vector<FXLink> pedals;
  StepTriggerLinks triggers;
  std::array<uint32_t, kNumBlocks> lfos{};
  for (const Link& link : mLinks->ToGlobals()) {
    const int target = link.param - MasterValues::kFirst;
    const ParamPlace place = kVelmoraParams.PlaceOf(link.param);
    // Step triggers are asked for first, because they are sorted by the block they start and not
    // by their place among the globals.
    if (place.block >= 0 && place.param == P::kStepTrigger) {
      // Sources without a block, such as macros, may carry a negative one; it becomes 0 so that it
      // can serve as an index.
      triggers[place.block].push_back(
          {ModSourceOf(link.source), std::max(link.source.block, 0), static_cast<float>(link.amount)});
    } else if (target >= 0 && target < MasterValues::kCount) {
      master.push_back(link);
    } else {
      pedals.push_back(FXLinkOf(link));
    }
    // The target block doesn't matter here, only the source: LFO 2 of block 5 sets bit 2, or 4, in
    // lfos[5], so that block 5 knows which of its LFOs are needed outside.
    if (link.source.kind == LinkSource::kLfo) lfos[link.source.block] |= 1u << link.source.index;
  }
  Change([this, lfos, master = std::move(master), triggers, pedals = FXLinks(pedals)]() mutable {
    // All of it goes in one change, so no slice plays new master links with old pedal links. The
    // swaps leave the old lists in the closure.
    std::swap(mEngine->master.links, master);
    mEngine->synth.SwapStepTriggers(triggers);
    std::swap(mEffects->links, pedals);
    for (int b = 0; b < kNumBlocks; ++b) Block(b).FollowLfos(lfos[b]);
  });
}

double Velmora::GetLiveMacroValue(int macro) const {
  return macro >= 0 && macro < 8 ? mView->mMacros[macro].load(std::memory_order_relaxed) : 0;
}

BlockRouting RoutingOf(const Velmora& velmora, int block) {
  BlockRouting routing;
  routing.on = velmora.BlockSwitch(block, P::kOscOn);
  routing.sendTo = static_cast<uint32_t>(velmora.BlockValue(block, P::kSendTo));
  routing.dfm = velmora.BlockSwitch(block, P::kDFM);
  routing.afm = velmora.BlockSwitch(block, P::kAFM);
  routing.am = velmora.BlockSwitch(block, P::kAM);
  // A link can raise a blend that rests at 0, so a linked one counts as if it were turned up.
  routing.blend =
      velmora.BlockValue(block, P::kBlend) > 0 || velmora.Links().IsLinked(BlockParamIndex(block, P::kBlend));
  return routing;
}
BlockRoutings RoutesOf(const Velmora& velmora) {
  BlockRoutings routes;
  for (int b = 0; b < kNumBlocks; ++b) routes[static_cast<size_t>(b)] = RoutingOf(velmora, b);
  return routes;
}

// Returns a bit for each block that isn't wholly spent on feeding others. Unlike RoutingOf, it
// takes a blend only from 1 on and leaves links aside: a block with a blend of 0.5 and none of the
// three switches on is still heard, though IsBlockModulator calls it a modulator.
uint32_t BlocksHeardAlone(const Velmora& velmora) {
  uint32_t heard = 0;
  for (int b = 0; b < kNumBlocks; ++b) {
    BlockRouting routing{.sendTo = static_cast<uint32_t>(velmora.BlockValue(b, P::kSendTo))};
    // The three switches are gathered in one flag, as it makes no difference here which of them is
    // on.
    for (const int param : {P::kDFM, P::kAFM, P::kAM}) routing.dfm |= velmora.BlockSwitch(b, param);
    routing.blend = velmora.BlockValue(b, P::kBlend) >= 1;  // below, a part of it is heard
    if (!IsBlockModulator(routing, b)) heard |= 1u << b;
  }
  return heard;
}

bool Velmora::IsBlockModulator(int block) const {
  return block >= 0 && block < kNumBlocks && ::IsBlockModulator(RoutingOf(*this, block), block);
}
