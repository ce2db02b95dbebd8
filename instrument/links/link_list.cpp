/*
 * Turns links into entries with readable names and a colour, one for each link, sorted by kind of
 * source, then source name, then destination.
 */
#include "instrument/links/link_list.h"

#include <algorithm>
#include <tuple>

namespace {

// Differs from the enum's order, where kPerformance comes before kArp: here the arpeggiator is 2
// and performance 3.
int Rank(LinkSource::Kind kind) {
  switch (kind) {
    case LinkSource::kMacro:
      return 0;
    case LinkSource::kLfo:
      return 1;
    case LinkSource::kArp:
      return 2;
    case LinkSource::kPerformance:
      break;
  }
  return 3;
}

}  // namespace

std::vector<LinkEntry> ListLinks(const std::vector<Link>& links, const iplug::Plugin& plugin,
                                 const MacroNames& macros, const ParamMap& params) {
  std::vector<LinkEntry> list;
  for (const Link& link : links) {
    list.push_back({link, NameOf(link.source, macros), DestinationName(plugin, link.param, macros, params),
                    ColorOf(link.source)});
  }
  std::stable_sort(list.begin(), list.end(), [](const LinkEntry& a, const LinkEntry& b) {
    // Named storage, since std::tie binds only to lvalues. Entries that tie in all three keep the
    // order of `links`.
    const int kinds[] = {Rank(a.link.source.kind), Rank(b.link.source.kind)};
    return std::tie(kinds[0], a.source, a.destination) < std::tie(kinds[1], b.source, b.destination);
  });
  return list;
}
