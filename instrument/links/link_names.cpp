/*
 * Gives the ends of a link their names and the source its colour. Indexes go straight into the
 * tables of names and colours, so the source must exist; numbers count from 0 inside and are shown
 * from 1.
 */
#include "instrument/links/link_names.h"

#include "framework/plugin/plugin.h"

namespace {

constexpr const char* kArpLanes[kLinkArpLanes] = {"Length", "Note", "Velocity", "Trigger"};

}  // namespace

iplug::IColor ColorOf(const LinkSource& source) {
  const auto i = static_cast<size_t>(source.index);
  switch (source.kind) {
    case LinkSource::kMacro:
      return UIConstants::kMacroColors[i];
    case LinkSource::kLfo:
      return UIConstants::kLfoColors[i];
    case LinkSource::kArp:
      return UIConstants::kArpColors[i];
    case LinkSource::kPerformance:
      break;
  }
  // Block outputs follow the played sources in the same numbering and share one colour.
  return source.index < kFirstOutputSource ? kPlayedSources[i].color : UIConstants::kOscOutColor;
}

std::string NameOf(const LinkSource& source, const MacroNames& macros) {
  const auto i = static_cast<size_t>(source.index);
  const std::string block = std::to_string(source.block + 1);
  switch (source.kind) {
    case LinkSource::kMacro:
      return macros[i];
    case LinkSource::kLfo:
      // Block 3 and index 1 give "LFO 4-2".
      return "LFO " + block + "-" + std::to_string(source.index + 1);
    case LinkSource::kArp:
      return "ARP " + block + " " + kArpLanes[i];
    case LinkSource::kPerformance:
      break;
  }
  return source.index < kFirstOutputSource ? kPlayedSources[i].listed
                                           : "OSC " + std::to_string(source.index - kFirstOutputSource + 1);
}

std::string DestinationName(const iplug::Plugin& plugin, int param, const MacroNames& macros,
                            const ParamMap& params) {
  if (const int macro = MacroOfParam(param); macro >= 0) return macros[static_cast<size_t>(macro)];
  const iplug::IParam* meaning = plugin.GetParam(param);
  // A parameter that is unknown or has no name still gets a word to show.
  std::string name = meaning && *meaning->GetName() ? meaning->GetName() : "Parameter";
  const int block = params.PlaceOf(param).block;
  if (block < 0) return name;
  const std::string number = std::to_string(block + 1), ending = " " + number;
  // For block 2, "Cutoff 3" becomes "OSC3 Cutoff". The space in the ending keeps a name such as
  // "Mode 13" whole.
  if (name.ends_with(ending)) name.resize(name.size() - ending.size());
  return "OSC" + number + " " + name;
}
