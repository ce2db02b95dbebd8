#pragma once

#include <string>
#include <vector>

#include "instrument/links/link_names.h"

// A link as a list shows it.
struct LinkEntry {
  Link link;
  std::string source, destination;
  iplug::IColor color;
};

// Every link, whoever made it: macros, LFOs, arpeggiators, then what is played; each kind by the names of
// source and destination.
std::vector<LinkEntry> ListLinks(const std::vector<Link>& links, const iplug::Plugin& plugin,
                                 const MacroNames& macros, const ParamMap& params = kVelmoraParams);
