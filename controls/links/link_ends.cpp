/*
 * Finds the places on the window between which a source's links are drawn. FindLinkEnds gathers
 * the linked params once each, then walks the controls twice: first for those that take such a
 * param, then, for params still without a place, for those that lead to them. FindSourceHandle
 * needs a single walk and stops at the first handle in view. An empty rectangle means that no
 * place is known.
 */
#include "controls/links/link_ends.h"

#include "controls/links/front_to_back.h"
#include "instrument/numbers/param_ids.h"

namespace controls {
namespace {

// For kAnyOutput, performance sources from kFirstOutputSource upwards count; any other source must
// be equal.
bool IsFrom(const Link& link, const LinkSource& source) {
  if (source != kAnyOutput) return link.source == source;
  return link.source.kind == LinkSource::kPerformance && link.source.index >= kFirstOutputSource;
}

// Where a card covers the canvas' edge, scrolling there shows nothing.
IRECT EdgeTowards(const Host& host, IGraphics& graphics, const Control& control) {
  const IRECT edge = host.EdgeTowards(control);
  for (int i = 0; i < graphics.NControls(); ++i) {
    const auto* card = graphics.GetControl(i)->As<Card>();
    if (card && !card->IsHidden() && card->IsHit(edge.MidX(), edge.MidY())) return {};
  }
  return edge;
}

}  // namespace

bool IsLinked(const Host& host, const LinkSource& source, int param) {
  const std::vector<Link>& links = host.LinksTo(param);
  return std::any_of(links.begin(), links.end(), [&](const Link& link) { return IsFrom(link, source); });
}

std::vector<LinkEnd> FindLinkEnds(const Host& host, IGraphics& graphics, const LinkSource& source) {
  std::vector<LinkEnd> ends;
  for (const Link& link : host.Links()) {
    // With kAnyOutput, two outputs may move the same param, which still gets a single end.
    const bool isKnown =
        std::any_of(ends.begin(), ends.end(), [&](const LinkEnd& end) { return end.param == link.param; });
    if (IsFrom(link, source) && !isKnown) ends.push_back({{}, link.param});
  }
  if (ends.empty()) return ends;

  FromFrontToBack(graphics, [&](Control& control, const auto& isSeen) {
    const IRECT place = control.LinkPlace();
    const int param = control.TakesLink(place.MidX(), place.MidY());
    for (LinkEnd& end : ends) {
      // A param can have several controls: the first one in view settles its end, while an edge
      // found earlier only holds until then.
      if (end.isSeen) continue;
      if (end.param == param && isSeen(place)) {
        end = {place, param, true};
      } else if (end.param == param && end.place.Empty()) {
        end.place = EdgeTowards(host, graphics, control);
      }
    }
    return false;
  });
  FromFrontToBack(graphics, [&](Control& control, const auto& isSeen) {
    for (LinkEnd& end : ends) {
      if (!end.place.Empty()) continue;
      if (const IRECT way = control.LeadsTo(end.param); !way.Empty())
        end.place = isSeen(way) ? way : EdgeTowards(host, graphics, control);
    }
    return false;
  });
  std::vector<LinkEnd> once;
  for (const LinkEnd& end : ends) {
    const bool isNew = std::none_of(once.begin(), once.end(),
                                    [&](const LinkEnd& other) { return other.place == end.place; });
    // Params hidden behind the same tab share its place, so only the first of them is kept.
    if (!end.place.Empty() && isNew) once.push_back(end);
  }
  return once;
}

IRECT FindSourceHandle(const Host& host, IGraphics& graphics, const LinkSource& source) {
  const int knob = source.kind == LinkSource::kMacro ? GlobalParam::kMacro + source.index : -1;
  IRECT handle, way;
  FromFrontToBack(graphics, [&](Control& control, const auto& isSeen) {
    // Without a macro, or once a way is known, the place is empty, and isSeen is false for that.
    if (const IRECT there = knob >= 0 && way.Empty() ? control.LeadsTo(knob) : IRECT{}; isSeen(there))
      way = there;
    const IRECT place = control.SourceHandle(source);
    if (place.Empty()) return false;
    if (isSeen(place)) {
      handle = place;
      return true;
    }
    if (handle.Empty()) handle = EdgeTowards(host, graphics, control);
    return false;
  });
  // A handle at the canvas' edge still goes before the way to the macro's knob.
  return handle.Empty() ? way : handle;
}

}  // namespace controls
