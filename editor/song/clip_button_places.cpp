/*
 * Finds places for the buttons around the focused clip and writes them into clipButtons.
 * PlaceClipButtons first measures how far the clip reaches together with chosen neighbours and
 * linked copies, then collects the middles of clips nearby, and hands both to a Placer. The Placer
 * moves a wanted rectangle into view and on to the nearest free spot. Order matters: a button put
 * earlier is an obstacle for those put later, and a rectangle left in clipButtons from before
 * would count as taken, too.
 */
#include "editor/song/clip_button_places.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace editor {
namespace {

constexpr float kGap = 3;
constexpr float kMiddle = 8;                  // of a clip's height: nobody else's buttons lie there
constexpr float kFar = 1e6f;                  // rather anywhere else
constexpr float kReach = 170, kReachUp = 70;  // from the clip to its buttons, at most

// Edges that merely touch don't collide, and an empty rectangle collides with nothing, so buttons
// without a place stand in nobody's way.
bool Collide(const IRECT& a, const IRECT& b) {
  return !a.Empty() && !b.Empty() && a.L < b.R && b.L < a.R && a.T < b.B && b.T < a.B;
}

// Writes through its reference to the places, so what one Put has stored is seen by the next.
class Placer {
 public:
  // For a clip, among others that are better left free, too.
  Placer(SongPlaces& places, const IRECT& clip, const IRECT& others, std::vector<IRECT> middles)
      : p(places),
        mArea(places.lanes.Inset(2 * places.unit)),
        mClip(clip.Intersection(places.lanes)),
        mOthers(others.Intersection(places.lanes)),
        mMiddles(std::move(middles)) {}

  // Lengths are those of a wide window.
  IRECT Put(ClipButton button, float left, float top, float width, float height) {
    // Left and top are final coordinates already; only width and height are scaled here.
    const IRECT wanted = Inside(IRECT::Sized(left, top, width * p.unit, height * p.unit));
    return p.clipButtons[static_cast<size_t>(button)] = NearestRoom(wanted);
  }

 private:
  // The max comes last, so the left and top edges win if a rectangle is larger than the area. In
  // an area from 0 to 100, one of width 30 wanted at 90 moves to 70.
  IRECT Inside(const IRECT& r) const {
    const float x = std::max(std::min(r.L, mArea.R - r.W()), mArea.L);
    const float y = std::max(std::min(r.T, mArea.B - r.H()), mArea.T);
    return r.Moved(x - r.L, y - r.T);
  }
  bool IsFree(const IRECT& r) const {
    return !Collide(r, p.addAudioTrack) && !Collide(r, mClip) &&
           std::none_of(p.clipButtons.begin(), p.clipButtons.end(),
                        [&](const IRECT& taken) { return Collide(r, taken); });
  }
  // A wish and no condition: NearestRoom adds a price for it, while IsFree rules spots out.
  bool SparesOthers(const IRECT& r) const {
    return std::none_of(mMiddles.begin(), mMiddles.end(),
                        [&](const IRECT& middle) { return Collide(r, middle); });
  }
  // Beside, above or below one of those that stand there.
  IRECT NearestRoom(const IRECT& wanted) const {
    if (IsFree(wanted) && SparesOthers(wanted)) return wanted;
    const float gap = kGap * p.unit;
    // Only spots in line with the wanted place or a gap away from something are tried. Each x is
    // combined with each y, so corners between two obstacles are found as well.
    std::vector<float> xs{wanted.L}, ys{wanted.T};
    const auto addEdges = [&](const IRECT& taken) {
      if (taken.Empty()) return;
      xs.insert(xs.end(), {taken.L - gap - wanted.W(), taken.R + gap});
      ys.insert(ys.end(), {taken.T - gap - wanted.H(), taken.B + gap});
    };
    std::for_each(p.clipButtons.begin(), p.clipButtons.end(), addEdges);
    addEdges(p.addAudioTrack);
    addEdges(mClip);
    // The group offers its edges as spots, but IsFree doesn't test it, so lying on it isn't ruled
    // out.
    addEdges(mOthers);
    IRECT nearest = wanted;
    // Twice kFar, so that a spot on a middle, which costs kFar plus its distance, is still taken
    // when there is no better one. If none passes, the wanted place is returned although it may
    // overlap.
    float least = 2 * kFar;
    for (const float x : xs) {
      for (const float y : ys) {
        const IRECT room = wanted.Moved(x - wanted.L, y - wanted.T);
        const float way = std::hypot(x - wanted.L, y - wanted.T) + (SparesOthers(room) ? 0 : kFar);
        if (way >= least || !mArea.Contains(room) || !IsFree(room)) continue;
        nearest = room;
        least = way;
      }
    }
    return nearest;
  }

  SongPlaces& p;
  const IRECT mArea, mClip, mOthers;
  const std::vector<IRECT> mMiddles;
};

std::vector<IRECT> MiddlesAround(const SongPlaces& p, const SongModel& model, int row, const IRECT& box) {
  const float u = p.unit;
  const IRECT around{box.L - kReach * u, box.T - kReachUp * u, box.R + kReach * u, box.B + kReachUp * u};
  std::vector<IRECT> middles;
  for (const RowPlace& other : p.order) {
    if (other.bottom < around.T || other.top > around.B) continue;
    for (const velmora_seq::Item& clip : velmora_seq::ClipsOf(model.Song(), other.row)) {
      const IRECT its = p.Clip(model.view.time, other, clip);
      // The hand may take any of those that are chosen, wherever it likes. Others beside this one are below
      // its handles.
      const bool isChosen = model.selection.Has(clip.identity);
      if (other.row == row && !isChosen) continue;
      // A chosen clip is spared over its full height, another one only 4 units up and down from
      // its middle.
      const float half = isChosen ? its.H() / 2 : kMiddle / 2 * u;
      const IRECT middle{its.L, its.MidY() - half, its.R, its.MidY() + half};
      if (middle.Intersects(around)) middles.push_back(middle);
    }
  }
  return middles;
}

// With the chosen clips beside it in its row, and with its copies in the next ones.
IRECT BoxWithOthers(const SongPlaces& p, const SongModel& model, const velmora_seq::Item& clip, int row,
                    IRECT box) {
  using velmora_seq::Item;
  const auto own =
      std::find_if(p.order.begin(), p.order.end(), [=](const RowPlace& its) { return its.row == row; });
  const auto takeIn = [&](const Item& its, const RowPlace& place) {
    const IRECT other = p.Clip(model.view.time, place, its);
    const bool touches = other.L <= box.R + kGap * p.unit && other.R >= box.L - kGap * p.unit;
    if (touches && model.selection.Has(its.identity)) box = box.Union(other);
  };
  const std::vector<Item>& clips = velmora_seq::ClipsOf(model.Song(), row);
  // Two passes, since the box grows on the way. With chosen clips at 0-10 and 10-20 and the focus
  // at 20-30, the way forward meets the first one too early and adds only the second; the way back
  // then adds the first, which touches by now.
  for (const Item& its : clips) takeIn(its, *own);
  for (auto its = clips.rbegin(); its != clips.rend(); ++its) takeIn(*its, *own);
  const auto takeCopy = [&](const RowPlace& place) {
    const std::vector<Item>& others = velmora_seq::ClipsOf(model.Song(), place.row);
    const auto copy = std::find_if(others.begin(), others.end(), [&](const Item& its) {
      return its.linkId != 0 && its.linkId == clip.linkId && its.start == clip.start;
    });
    if (copy != others.end()) box = box.Union(p.Clip(model.view.time, place, *copy));
    return copy != others.end();
  };
  // Ends at the first row without a copy, so the box covers adjoining rows only.
  for (auto below = own + 1; below != p.order.end() && takeCopy(*below); ++below) continue;
  for (auto above = own; above != p.order.begin() && takeCopy(*(above - 1)); --above) continue;
  return box;
}

}  // namespace

void PlaceClipButtons(SongPlaces& p, const SongModel& model, const SongLook& look,
                      const velmora_seq::Item& clip, int row, const IRECT& box) {
  const TimeAxis& time = model.view.time;
  const float u = p.unit;
  const bool left = look.handlesOnLeft;
  // Two handles of 40 with 2 between them and 6 to the clip take 88 units; 2 more keep them within
  // the Placer's inset area.
  const bool hasRoom = left ? box.L - 88 * u >= p.lanes.L + 2 * u : box.R + 90 * u <= p.lanes.R;
  const IRECT taken = BoxWithOthers(p, model, clip, row, box);
  Placer placer(p, box, taken, MiddlesAround(p, model, row, taken));
  // Below the clip; in the lowest row there is room only above it.
  const auto beside = [&](float height) {
    // Measured from the whole group, so that the button clears copies in the rows below.
    const float below = taken.B + kGap * u;
    return below + height * u <= p.lanes.B - 2 * u ? below : taken.T - (kGap + height) * u;
  };
  // The handle for the length is the one next to the clip.
  const auto putHandles = [&](float x, float y, float height) {
    placer.Put(left ? ClipButton::kStretch : ClipButton::kLength, x, y, 40, height);
    placer.Put(left ? ClipButton::kLength : ClipButton::kStretch, x + 42 * u, y, 40, height);
  };
  if (hasRoom) putHandles(left ? box.L - 88 * u : box.R + 6 * u, box.MidY() - 20 * u, 40);
  const float cut = time.XOf(look.position);
  if (look.position > clip.start + 0.001 && look.position < EndOf(clip) - 0.001 && cut >= p.lanes.L &&
      cut <= p.lanes.R)
    placer.Put(ClipButton::kSplit, cut - 24 * u, beside(26), 48, 26);
  if (velmora_seq::KindOfRow(row) == velmora_seq::RowKind::kAudio) {
    // Slide, a gap of 4 and Resample make 48 + 4 + 112 = 164 units: starting 82 left of the middle
    // centres the pair.
    const IRECT slide = placer.Put(ClipButton::kSlide, box.MidX() - 82 * u, box.T - 24 * u, 48, 22);
    // Put returns where Slide really went, so Resample follows it when it had to give way.
    placer.Put(ClipButton::kResample, slide.R + 4 * u, slide.T, 112, 22);
    placer.Put(ClipButton::kReverse, box.MidX() - 36 * u, beside(22), 72, 22);
  }
  const IRECT remove = placer.Put(ClipButton::kDelete, left ? box.L : box.R - 30 * u, beside(30), 30, 30);
  // Beside Delete the handles take its height, and on its left 82 units plus a gap of 4.
  if (!hasRoom) putHandles(left ? remove.R + 4 * u : remove.L - 86 * u, remove.T, 30);
  if (clip.linkId == 0) return;
  const float before = remove.L - 72 * u;
  placer.Put(ClipButton::kUnlink, before >= p.lanes.L ? before : remove.R + 4 * u, remove.T, 68, 30);
}

}  // namespace editor
