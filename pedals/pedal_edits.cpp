#include "pedals/pedal_edits.h"

#include "pedals/pedal_table.h"

namespace pedals {
namespace {

double ValueOf(const iplug::Plugin& plugin, int param) {
  const iplug::IParam* p = plugin.GetParam(param);
  return p ? p->Value() : 0;
}

constexpr double kClosed = 0.01;  // a mix below it

void SetSends(iplug::Plugin& plugin, int slot, bool on) {
  for (int block = 0; block < kFXBlocks; ++block) SetParam(plugin, FXSendParamNumber(slot, block), on);
}

int Sends(const iplug::Plugin& plugin, int slot) {
  int sends = 0;
  for (int block = 0; block < kFXBlocks; ++block) sends += HasSend(plugin, slot, block);
  return sends;
}

}  // namespace

void SetParam(iplug::Plugin& plugin, int param, double value) {
  const iplug::IParam* p = plugin.GetParam(param);
  if (!p) return;
  const double normalized = p->ToNormalized(p->Constrain(value));
  plugin.SendParameterValueFromUI(param, normalized);
  plugin.SendParameterValueFromDelegate(param, normalized, true);
}

bool HasSend(const iplug::Plugin& plugin, int slot, int block) {
  return ValueOf(plugin, FXSendParamNumber(slot, block)) > kLeastSend / 2;
}
bool HasAnySend(const iplug::Plugin& plugin, int slot) {
  return Sends(plugin, slot) > 0;
}
bool HasAllSends(const iplug::Plugin& plugin, int slot) {
  return Sends(plugin, slot) == kFXBlocks;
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
    const bool on = !HasAnySend(plugin, slot);
    SetSends(plugin, slot, on);
    if (on) OpenMix(plugin, slot);
  });
}

void ClearSends(PedalServices& services, iplug::Plugin& plugin, int slot) {
  services.Edit([&] { SetSends(plugin, slot, false); });
}

void LetInByMix(iplug::Plugin& plugin, int slot, double mixBefore) {
  if (mixBefore >= kClosed || ValueOf(plugin, MixParamOf(slot)) < kClosed || HasAnySend(plugin, slot)) return;
  SetSends(plugin, slot, true);
}

void LetInByLink(iplug::Plugin& plugin, int param) {
  const int slot = FXTargetOfParam(param).slot;
  if (slot < 0 || MixParamOf(slot) != param || ValueOf(plugin, param) >= kClosed || HasAnySend(plugin, slot))
    return;
  SetSends(plugin, slot, true);
}

}  // namespace pedals
