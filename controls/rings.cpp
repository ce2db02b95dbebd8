#include "controls/rings.h"

#include <cmath>

#include "instrument/links/link_names.h"

namespace controls {
namespace {

constexpr float kAngle = 135, kWidth = 3, kPitch = 3.5f;
constexpr float kVisible = 0.25f / (2 * kAngle);  // less than this and nobody sees it move

}  // namespace

bool Ring::LooksLike(const Ring& other) const {
  return color == other.color && std::fabs(depth - other.depth) < kVisible &&
         std::fabs(live - other.live) < kVisible;
}

std::vector<Ring> RingsOf(const Host& host, int paramIdx) {
  const std::vector<Link>& links = host.LinksTo(paramIdx);
  std::vector<Ring> rings;
  rings.reserve(links.size());
  for (const Link& link : links) {
    const bool inner = link.source.kind == LinkSource::kLfo || link.source.kind == LinkSource::kArp;
    const auto reach = static_cast<float>(link.amount * host.ReachOf(link));
    const auto live = static_cast<float>(host.LiveValue(link.source, paramIdx));
    rings.push_back({ColorOf(link.source), std::fabs(reach), reach * live, inner});
  }
  return rings;
}

void DrawRings(Painter& g, const IRECT& dial, const std::vector<Ring>& rings, float value) {
  const float radius = dial.W() / 2 - 5, angle = value * 2 * kAngle - kAngle;
  float inner = radius, outer = radius + 5;
  for (const Ring& ring : rings) {
    const float at = ring.inner ? inner : outer;
    if (at <= 0) continue;
    (ring.inner ? inner : outer) += ring.inner ? -kPitch : kPitch;
    const auto arc = [&](IColor color, float from, float to) {
      from = std::max(from, -kAngle);
      to = std::min(to, kAngle);
      if (to - from > 0.1f) g.StrokeArc(color, dial.MidX(), dial.MidY(), at, from, to, kWidth);
    };
    const float depth = ring.depth * 2 * kAngle, live = angle + ring.live * 2 * kAngle;
    arc(ring.color.WithAlpha(40), angle - depth, angle + depth);
    arc(ring.color, std::min(angle, live), std::max(angle, live));
  }
}

}  // namespace controls
