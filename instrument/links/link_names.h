#pragma once

#include <array>
#include <string>

#include "framework/plugin/color.h"
#include "instrument/links/link_model.h"

namespace iplug {
class Plugin;
}

// What both ends of a link are called, and the colour of its source, wherever they are shown.
using MacroNames = std::array<std::string, kLinkMacros>;

iplug::IColor ColorOf(const LinkSource& source);
std::string NameOf(const LinkSource& source, const MacroNames& macros);  // "LFO 4-2" is the fourth block's
// "OSC3 Cutoff", without the block's number at the end.
std::string DestinationName(const iplug::Plugin& plugin, int param, const MacroNames& macros,
                            const ParamMap& params = kVelmoraParams);
