#pragma once

#include "framework/plugin/plugin.h"
#include "pedals/pedal_services.h"

// What the buttons of a pedal do, the same on the board and on the routing card. Each is one undo step.
namespace pedals {

// A smaller share counts as none: the block goes past the pedal.
inline constexpr double kLeastSend = 0.01;

bool HasSend(const iplug::Plugin& plugin, int slot, int block);
bool HasAnySend(const iplug::Plugin& plugin, int slot);
bool HasAllSends(const iplug::Plugin& plugin, int slot, uint32_t heard = 0xFF);  // of these blocks
// Whether anything goes through one of these pedals.
bool IsAnyPedalHeard(const iplug::Plugin& plugin, const FXStages& stages);

// A pedal whose mix is closed is opened half way when it gets a block, or nothing would be heard of it.
void OpenMix(iplug::Plugin& plugin, int slot);
void SwitchSend(PedalServices& services, iplug::Plugin& plugin, int slot, int block);
// All off, or all blocks on that are heard: an effect on one that only shapes others would change their tone.
void SwitchAllSends(PedalServices& services, iplug::Plugin& plugin, int slot);
void ClearSends(PedalServices& services, iplug::Plugin& plugin, int slot);
// After a hand has pulled "Mix", within its undo step. Where it began at 0 and no block feeds the pedal, all
// that are heard do from now on. A mix that was open changes nothing: there somebody has shut them out.
void LetInByMix(const PedalServices& services, iplug::Plugin& plugin, int slot, double mixBefore);
// The same after the first link to a parameter was made, if that is a closed "Mix".
void LetInByLink(const PedalServices& services, iplug::Plugin& plugin, int param);

// As from a control, and all others follow.
void SetParam(iplug::Plugin& plugin, int param, double value);

}  // namespace pedals
