#pragma once

#include <array>
#include <string>

#include "framework/plugin/color.h"
#include "instrument/links/link_model.h"
#include "instrument/links/palette.h"

namespace iplug {
class Plugin;
}

// What a player moves, by LinkSource::Played.
struct PlayedSource {
  const char *name, *mark;  // the mark stands on dials
  iplug::IColor color;
  const char* listed = name;  // among the links
  const char* helped = name;  // by the help of its dials
};
inline constexpr PlayedSource kPlayedSources[kFirstOutputSource] = {
    {"Pitch Bend", "PB", UIConstants::kPbColor},
    {"Mod Wheel", "MW", UIConstants::kMwColor, "ModWheel"},
    {"Velocity", "VL", UIConstants::kVelColor},
    {"Aftertouch", "AT", UIConstants::kAtColor},
    {"Keytrack", "KT", UIConstants::kKtColor},
    {"Flip Flop", "FF", UIConstants::kFfColor},
    {"Breath", "BC", UIConstants::kBcColor, "Breath", "Breath Control"}};

// What both ends of a link are called, and the colour of its source, wherever they are shown.
using MacroNames = std::array<std::string, kLinkMacros>;

iplug::IColor ColorOf(const LinkSource& source);
std::string NameOf(const LinkSource& source, const MacroNames& macros);  // "LFO 4-2" is the fourth block's
// "OSC3 Cutoff", without the block's number at the end.
std::string DestinationName(const iplug::Plugin& plugin, int param, const MacroNames& macros,
                            const ParamMap& params = kVelmoraParams);
