#include "controls/links/link_ends.h"

#include "controls/card.h"

namespace controls {
namespace {

bool IsFrom(const Link& link, const LinkSource& source) {
  if (source != kAnyOutput) return link.source == source;
  return link.source.kind == LinkSource::kPerformance && link.source.index >= kFirstOutputSource;
}

// From the front to the back: take(control, isSeen) is called with a function that tells whether a place on
// this control is seen, until it returns true.
template <class F>
void ForEachControl(IGraphics& graphics, F&& take) {
  std::vector<const Card*> cards;  // open ones, in front of what comes next
  for (int i = graphics.NControls() - 1; i >= 0; --i) {
    auto* control = graphics.GetControl(i)->As<Control>();
    if (!control) continue;
    const auto isSeen = [&](const IRECT& place) {
      const float x = place.MidX(), y = place.MidY();
      return !control->IsHidden() && !place.Empty() && control->IsHit(x, y) &&
             std::none_of(cards.begin(), cards.end(), [=](const Card* card) { return card->IsHit(x, y); });
    };
    if (take(*control, isSeen)) return;
    const auto* card = control->As<Card>();
    if (card && !card->IsHidden()) cards.push_back(card);
  }
}

}  // namespace

bool IsLinked(const Host& host, const LinkSource& source, int param) {
  const std::vector<Link>& links = host.LinksTo(param);
  return std::any_of(links.begin(), links.end(), [&](const Link& link) { return IsFrom(link, source); });
}

std::vector<LinkEnd> FindLinkEnds(const Host& host, IGraphics& graphics, const LinkSource& source) {
  std::vector<LinkEnd> ends;
  for (const Link& link : host.Links()) {
    const bool isKnown =
        std::any_of(ends.begin(), ends.end(), [&](const LinkEnd& end) { return end.param == link.param; });
    if (IsFrom(link, source) && !isKnown) ends.push_back({{}, link.param});
  }
  if (ends.empty()) return ends;

  ForEachControl(graphics, [&](Control& control, const auto& isSeen) {
    const IRECT place = control.LinkPlace();
    const int param = control.TakesLink(place.MidX(), place.MidY());
    for (LinkEnd& end : ends) {
      if (end.isSeen) continue;
      if (end.param == param && isSeen(place)) {
        end = {place, param, true};
      } else if (end.param == param && end.place.Empty()) {
        end.place = host.EdgeTowards(control);
      }
    }
    return false;
  });
  ForEachControl(graphics, [&](Control& control, const auto& isSeen) {
    for (LinkEnd& end : ends) {
      if (!end.place.Empty()) continue;
      if (const IRECT way = control.LeadsTo(end.param); !way.Empty())
        end.place = isSeen(way) ? way : host.EdgeTowards(control);
    }
    return false;
  });
  std::vector<LinkEnd> once;
  for (const LinkEnd& end : ends) {
    const bool isNew = std::none_of(once.begin(), once.end(),
                                    [&](const LinkEnd& other) { return other.place == end.place; });
    if (!end.place.Empty() && isNew) once.push_back(end);
  }
  return once;
}

IRECT FindSourceHandle(const Host& host, IGraphics& graphics, const LinkSource& source) {
  IRECT handle;
  ForEachControl(graphics, [&](Control& control, const auto& isSeen) {
    const IRECT place = control.SourceHandle(source);
    if (place.Empty()) return false;
    if (isSeen(place)) {
      handle = place;
      return true;
    }
    if (handle.Empty()) handle = host.EdgeTowards(control);
    return false;
  });
  return handle;
}

}  // namespace controls
