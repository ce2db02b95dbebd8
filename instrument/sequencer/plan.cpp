#include "instrument/sequencer/plan.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>
#include <tuple>
#include <vector>

#include "instrument/sequencer/clip_cuts.h"

namespace velmora_seq {
namespace {

// Clips that lie on each other deeper than this are long inaudible; their crossfades would only fill the
// memory.
constexpr size_t kDeepestStack = 32;
constexpr double kSameBeat = 0.001;

BeatRange Covers(const Item& item) {
  return {item.start, double{item.start} + item.length};
}

bool IsBefore(double a, double b) {
  return a < b - kSameBeat;
}

bool IsInside(const BeatRange& inner, const BeatRange& outer) {
  return IsBefore(outer.start, inner.start) && IsBefore(inner.end, outer.end);
}

// A note as it lies in a clip, and the span where it is heard.
struct Part {
  double off;
  size_t span;
};

// Where a note that was cut with its clip sounds already, and goes on in this one. Null when its first half
// doesn't lie there any more.
const Part* FirstHalf(const std::vector<Part>& parts, const std::vector<Span>& spans, const Span& rest,
                      double struck) {
  for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
    const Span& span = spans[part->span];
    if (span.track != rest.track) return nullptr;
    const bool isAlike = span.pitch == rest.pitch && span.velocity == rest.velocity && span.tag == rest.tag;
    if (isAlike && std::fabs(part->off - rest.on) < kSameBeat && span.on < struck + kSameBeat) return &*part;
  }
  return nullptr;
}

// The notes of each key in order of time. Those that touch, but for rounding, end where the next one begins.
// Tells which ones begin together with another one.
std::vector<bool> PartTouching(std::vector<Span>& spans) {
  std::vector<size_t> order(spans.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) {
    const Span &x = spans[a], &y = spans[b];
    return std::tie(x.track, x.pitch, x.on) < std::tie(y.track, y.pitch, y.on);
  });
  std::vector<bool> areDouble(spans.size());
  double struck = 0;
  for (size_t i = 0; i < order.size(); ++i) {
    const Span& next = spans[order[i]];
    Span* const span = i > 0 ? &spans[order[i - 1]] : nullptr;
    const bool isOnKey = span && next.track == span->track && next.pitch == span->pitch;
    if (isOnKey && next.on - struck < kSameBeat) {
      areDouble[order[i]] = true;
      continue;
    }
    struck = next.on;
    if (isOnKey && next.on < span->off && span->off < next.on + kSameBeat) span->off = next.on;
  }
  return areDouble;
}

// The kind for a; b is the other clip. The rounds of a voice lie on the same beats but for rounding.
AudioCrossfade::Kind KindOf(const BeatRange& a, const BeatRange& b) {
  const bool beginAlike = std::fabs(a.start - b.start) <= kSameBeat;
  if (beginAlike && std::fabs(a.end - b.end) <= kSameBeat) return AudioCrossfade::kHalf;
  if (IsInside(b, a)) return AudioCrossfade::kMakeRoom;
  if (IsInside(a, b)) return AudioCrossfade::kWithin;
  const bool first = beginAlike ? a.end < b.end : a.start < b.start;
  return first ? AudioCrossfade::kFadeOut : AudioCrossfade::kFadeIn;
}

}  // namespace

Plan Compile(const Project& project, bool includeAll) {
  Plan plan;
  plan.length = project.length;
  plan.loop =
      project.HasLoop() ? BeatRange{project.loopStart, project.loopEnd} : BeatRange{0, project.length};
  plan.audibleMask = EnabledTrackMask(project);

  std::vector<Part> parts;
  for (int t = 0; t < kRetiredTrack; ++t) {
    if (!includeAll && !(plan.audibleMask >> t & 1)) continue;
    for (const Item& item : project.tracks[t].items) {
      const double end = std::min(Covers(item).end, plan.length);
      for (const Note& note : item.notes) {
        const double on = double{item.start} + note.start;
        const double off = std::min(on + note.length, end);
        if (!(on < off) || !IsPlayed(note, end - item.start) || note.pitch < 0 || note.pitch > 127) continue;
        const auto track = static_cast<uint8_t>(t), pitch = static_cast<uint8_t>(note.pitch);
        const auto velocity = static_cast<uint8_t>(std::clamp(note.velocity, 1, 127));
        const auto tag = static_cast<uint8_t>(note.tag < 0 ? note.pitch : std::min(note.tag, 127));
        const Span span{on, off, track, pitch, velocity, tag};
        const Note* whole = WholeOf(item, note);
        const Part* half = whole ? FirstHalf(parts, plan.spans, span, item.start + whole->start) : nullptr;
        const size_t heard = half ? half->span : plan.spans.size();
        if (!half) plan.spans.push_back(span);
        plan.spans[heard].off = std::max(plan.spans[heard].off, off);
        parts.push_back({off, heard});
      }
    }
  }
  const std::vector<bool> areDouble = PartTouching(plan.spans);
  plan.events.reserve(2 * plan.spans.size());
  for (size_t i = 0; i < plan.spans.size(); ++i) {
    const Span& span = plan.spans[i];
    plan.events.push_back(
        {span.on, span.off, span.track, span.pitch, span.velocity, span.tag, true, areDouble[i]});
    plan.events.push_back({span.off, span.off, span.track, span.pitch, 0, span.tag, false});
  }
  std::stable_sort(plan.events.begin(), plan.events.end(), [](const Event& a, const Event& b) {
    return a.beat != b.beat ? a.beat < b.beat : a.isOn < b.isOn;
  });
  return plan;
}

double AudioCrossfade::Gain(double beat) const {
  if (beat < start || beat > end) return 1;
  if (kind == kHalf) return 0.5;
  double t = std::clamp((beat - start) / (end - start), 0.0, 1.0);
  if (kind == kMakeRoom || kind == kWithin) t = 2 * std::min(t, 1 - t);
  const double rising = std::expm1(3 * t), falling = std::expm1(3 * (1 - t));
  return (kind == kFadeOut || kind == kMakeRoom ? falling : rising) / (rising + falling);
}

std::vector<std::vector<AudioCrossfade>> CompileAudioCrossfades(const AudioTrack& track) {
  const std::vector<Item>& items = track.items;
  std::vector<std::vector<AudioCrossfade>> fades(items.size());
  std::vector<size_t> order;  // clips with a sample, by start
  for (size_t i = 0; i < items.size(); ++i)
    if (!items[i].samplePath.empty()) order.push_back(i);
  std::stable_sort(order.begin(), order.end(),
                   [&](size_t a, size_t b) { return items[a].start < items[b].start; });
  for (auto first = order.begin(); first != order.end(); ++first) {
    const BeatRange a = Covers(items[*first]);
    for (auto second = first + 1; second != order.end(); ++second) {
      const BeatRange b = Covers(items[*second]);
      if (b.start >= a.end) break;
      if (fades[*first].size() >= kDeepestStack && fades[*second].size() >= kDeepestStack) continue;
      const double end = std::min(a.end, b.end);
      fades[*first].push_back({b.start, end, KindOf(a, b)});
      fades[*second].push_back({b.start, end, KindOf(b, a)});
    }
  }
  return fades;
}

}  // namespace velmora_seq
