/*
 * Works out how far each link moves a parameter and draws that as arcs around a dial or as bars.
 * RingsOf turns the host's links into offsets from the knob's own place, in the order of the
 * links. DrawRings and DrawBars add these offsets to the place they are given and cut off what
 * leaves the parameter's way. Both draw the whole reach faintly first and the present offset over
 * it in full colour.
 */
#include "controls/rings.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "instrument/links/link_names.h"

namespace controls {
namespace {

constexpr float kAngle = 135, kWidth = 3, kPitch = 3.5f;
constexpr int kFull = 6;  // so many rings have their full width, more share the same room
// A quarter of a degree out of the 270 that the knob turns, as a share of its way: about 0.0009.
constexpr float kVisible = 0.25f / (2 * kAngle);  // less than this and nobody sees it move

// Narrow ones keep a gap between them, or they would run into one haze.
float WidthOf(float share) {
  // With a share of 0.5 each ring has 1.75 units; the gap takes 0.7 of them and leaves a width of
  // 1.05.
  return share < 1 ? kPitch * share - std::min(0.7f, 0.4f * kPitch * share) : kWidth;
}

}  // namespace

bool Ring::LooksLike(const Ring& other) const {
  return color == other.color && std::fabs(low - other.low) < kVisible &&
         std::fabs(high - other.high) < kVisible && std::fabs(live - other.live) < kVisible;
}

std::vector<Ring> RingsOf(const Host& host, int paramIdx) {
  const std::vector<Link>& links = host.LinksTo(paramIdx);
  std::vector<Ring> rings;
  rings.reserve(links.size());
  for (const Link& link : links) {
    const bool inner = link.source.kind == LinkSource::kLfo || link.source.kind == LinkSource::kArp;
    const auto moved = [&](double source) {
      // ReachOf gets the amount as this source value makes it, sign included, so its answer may
      // differ between the two directions.
      const Link its{link.source, link.param, link.amount * source};
      return static_cast<float>(its.amount * host.ReachOf(its));
    };
    // A negative amount swaps the two ends, hence the sorting. Given a list, minmax returns values
    // and not references, so nothing dangles.
    const auto [low, high] = std::minmax({moved(-1), moved(1)});
    rings.push_back({ColorOf(link.source), low, high, moved(host.LiveValue(link.source, paramIdx)), inner});
  }
  return rings;
}

void DrawRings(Painter& g, const IRECT& dial, const std::vector<Ring>& rings, float value) {
  const float radius = dial.W() / 2 - 5, angle = value * 2 * kAngle - kAngle;
  const auto inside = std::count_if(rings.begin(), rings.end(), [](const Ring& ring) { return ring.inner; });
  const auto shareOf = [](auto count) {
    // Up to six rings have a share of 1. Twelve have 0.5 each, so they still fill 6 * 3.5 = 21
    // units. Inner and outer rings are counted apart.
    return static_cast<float>(kFull) / static_cast<float>(std::max<ptrdiff_t>(count, kFull));
  };
  const float innerShare = shareOf(inside), outerShare = shareOf(std::ssize(rings) - inside);
  float inner = radius, outer = radius + 5;
  for (const Ring& ring : rings) {
    const float at = ring.inner ? inner : outer, share = ring.inner ? innerShare : outerShare;
    // Inner rings move towards the centre, and on a small dial they can run out of radius. Those
    // are left out, while the outer ones go on.
    if (at <= 0) continue;
    (ring.inner ? inner : outer) += (ring.inner ? -kPitch : kPitch) * share;
    const auto arc = [&](IColor color, float from, float to) {
      from = std::max(from, -kAngle);
      to = std::min(to, kAngle);
      if (to - from > 0.1f) g.StrokeArc(color, dial.MidX(), dial.MidY(), at, from, to, WidthOf(share));
    };
    const float live = angle + ring.live * 2 * kAngle;
    arc(ring.color.WithAlpha(40), angle + ring.low * 2 * kAngle, angle + ring.high * 2 * kAngle);
    arc(ring.color, std::min(angle, live), std::max(angle, live));
  }
}

void DrawBars(Painter& g, const IRECT& area, const std::vector<Ring>& rings, float at, bool forwards) {
  if (rings.empty()) return;
  const float pitch = std::min(kBarPitch, area.H() / static_cast<float>(rings.size()));
  // In whole pixels, or they would look unequally thick.
  const float height = std::max(std::round(0.7f * pitch * g.Scale()), 1.f) / g.Scale();
  float y = area.T;
  for (const Ring& ring : rings) {
    const auto bar = [&](IColor color, float a, float b) {
      // The ends are sorted before they are cut, because running backwards turns low and high
      // around.
      const float from = std::clamp(std::min(a, b), 0.f, 1.f), to = std::clamp(std::max(a, b), 0.f, 1.f);
      // Only the drawn edge is rounded to a whole pixel. y goes on unrounded, so the errors don't
      // add up from bar to bar.
      const float top = std::round(y * g.Scale()) / g.Scale();
      const IRECT box{area.L + from * area.W(), top, area.L + to * area.W(), top + height};
      if (box.W() > 0.25f) g.FillRect(color, box);
    };
    const float way = forwards ? 1 : -1;
    bar(ring.color.WithAlpha(90), at + way * ring.low, at + way * ring.high);
    bar(ring.color, at, at + way * ring.live);
    y += pitch;
  }
}

}  // namespace controls
