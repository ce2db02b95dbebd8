/*
 * Reads and writes the parameters that send blocks to a pedal, and opens its mix where needed.
 * Sets of blocks travel as bit masks, bit 0 for block 0. The functions that switch or clear sends
 * wrap their writes in Edit, whereas SetParam, OpenMix and the two LetIn functions open no undo
 * step and leave that to the caller.
 */
#include "pedals/pedal_edits.h"

#include "pedals/pedal_table.h"

namespace pedals {
namespace {

double ValueOf(const iplug::Plugin& plugin, int param) {
  const iplug::IParam* p = plugin.GetParam(param);
  // A missing parameter reads as 0, which means no send or a closed mix to the callers.
  return p ? p->Value() : 0;
}

constexpr double kClosed = 0.01;  // a mix below it

// On for these blocks, and off for the others.
void SetSends(iplug::Plugin& plugin, int slot, uint32_t blocks) {
  for (int block = 0; block < kFXBlocks; ++block)
    SetParam(plugin, FXSendParamNumber(slot, block), blocks >> block & 1);
}

uint32_t Sends(const iplug::Plugin& plugin, int slot) {
  uint32_t sends = 0;
  for (int block = 0; block < kFXBlocks; ++block) sends |= uint32_t{HasSend(plugin, slot, block)} << block;
  return sends;
}

}  // namespace

void SetParam(iplug::Plugin& plugin, int param, double value) {
  const iplug::IParam* p = plugin.GetParam(param);
  if (!p) return;
  // Constrained first, so that a value out of range ends at the limit. Both calls below take the
  // normalized value; `true` says so to the second.
  const double normalized = p->ToNormalized(p->Constrain(value));
  plugin.SendParameterValueFromUI(param, normalized);
  plugin.SendParameterValueFromDelegate(param, normalized, true);
}

bool HasSend(const iplug::Plugin& plugin, int slot, int block) {
  // The limit is 0.005, so that a share of just 0.01 still counts if rounding took a little off.
  return ValueOf(plugin, FXSendParamNumber(slot, block)) > kLeastSend / 2;
}
bool HasAnySend(const iplug::Plugin& plugin, int slot) {
  return Sends(plugin, slot) != 0;
}
bool HasAllSends(const iplug::Plugin& plugin, int slot, uint32_t heard) {
  // Without the first check, an empty mask would count as all on. Sends beyond `heard` don't
  // matter.
  return heard && (Sends(plugin, slot) & heard) == heard;
}

bool IsAnyPedalHeard(const iplug::Plugin& plugin, const FXStages& stages) {
  for (const std::vector<int>& stage : stages) {
    for (const int slot : stage) {
      if (IsVolumeSlot(slot) || HasAnySend(plugin, slot)) return true;
    }
  }
  return false;
}

void OpenMix(iplug::Plugin& plugin, int slot) {
  constexpr double kHalf = 50;
  const int mix = MixParamOf(slot);
  if (mix >= 0 && ValueOf(plugin, mix) < kClosed) SetParam(plugin, mix, kHalf);
}

void SwitchSend(PedalServices& services, iplug::Plugin& plugin, int slot, int block) {
  services.Edit([&] {
    const bool on = !HasSend(plugin, slot, block);
    SetParam(plugin, FXSendParamNumber(slot, block), on);
    if (on) OpenMix(plugin, slot);
  });
}

void SwitchAllSends(PedalServices& services, iplug::Plugin& plugin, int slot) {
  services.Edit([&] {
    // One send is enough to count as on, so a partly fed pedal is first emptied and only filled by
    // the next press.
    const bool on = !HasAnySend(plugin, slot);
    SetSends(plugin, slot, on ? services.HeardBlocks() : 0);
    if (on) OpenMix(plugin, slot);
  });
}

void ClearSends(PedalServices& services, iplug::Plugin& plugin, int slot) {
  services.Edit([&] { SetSends(plugin, slot, 0); });
}

void LetInByMix(const PedalServices& services, iplug::Plugin& plugin, int slot, double mixBefore) {
  if (mixBefore >= kClosed || ValueOf(plugin, MixParamOf(slot)) < kClosed || HasAnySend(plugin, slot)) return;
  SetSends(plugin, slot, services.HeardBlocks());
}

void LetInByLink(const PedalServices& services, iplug::Plugin& plugin, int param) {
  // Parameters outside the pedals give a negative slot, which has to be ruled out before
  // MixParamOf is asked.
  const int slot = FXTargetOfParam(param).slot;
  if (slot < 0 || MixParamOf(slot) != param || ValueOf(plugin, param) >= kClosed || HasAnySend(plugin, slot))
    return;
  SetSends(plugin, slot, services.HeardBlocks());
}

}  // namespace pedals
