/*
 * Turns the window's bounds and the song's model into the rectangles that drawing and touching
 * share. PlaceSong leads: the bars come first, then the rows, whose total height decides whether a
 * scroll bar takes some width, then the time axis, and last what stands at a time, such as the
 * loop's buttons, the playhead and the focused clip's buttons. It writes scroll position, height
 * and axis back to the model's view, so laying out also changes state. ZoomRows and FitRows build
 * on this: they lay out to measure, change the view, and lay out again to bring it within its
 * limits.
 */
#include "editor/song/song_places.h"

#include <algorithm>
#include <bit>

#include "editor/song/clip_button_places.h"

namespace editor {

using namespace velmora_seq;

namespace {

// Lengths for a wide window; a narrow one has them smaller, by `unit`.
constexpr float kFullWidth = 700, kNarrowest = 820;
constexpr float kHeaderWidth = 172, kPianoWidth = 132, kRowHeight = 66, kLaneHeight = 80;
constexpr float kStrip = 26, kAudioStrip = 28, kBelowRows = 44;
constexpr float kTopBar = 50, kBottomBar = 52, kEdge = 8;
constexpr float kLeastRowZoom = 0.75f, kMostRowZoom = 8, kMostKeyZoom = 4;
constexpr int kAllTracks = (1 << kOscTracks) - 1;

// At 656 wide this gives 0.8; from 574 down it stays at 0.7. A width of zero or less counts as
// full size.
float UnitOf(float width) {
  return width > 0 && width < kFullWidth ? std::max(width / kNarrowest, 0.7f) : 1;
}

void PlaceBars(SongPlaces& p) {
  const IRECT& all = p.panel;
  // Seven buttons share what the title leaves; 40 is two edges of 8 and six gaps of 4. A panel 400
  // wide sets 120 aside for the title, so each button gets 240 / 7, about 34.
  const float width = std::min((all.W() - std::min(0.3f * all.W(), 170.f) - 40) / 7, 72 * p.unit);
  float right = all.R - kEdge;
  // Walks from the right edge to the left in the order of the enum, so kMirror must stay the last
  // of the upper buttons. What remains goes to the title.
  for (int i = 0; i <= static_cast<int>(SongButton::kMirror); ++i, right -= width + 4)
    p.buttons[static_cast<size_t>(i)] = {right - width, all.T + 7, right, all.T + 39};
  p.title = {all.L + kEdge, all.T + 7, right - 4, all.T + 39};

  p.bottomBar = {all.L, all.B - 32, all.R, all.B};
  const float top = all.B - 30, bottom = all.B - 2, plain = 68 * p.unit;
  const auto place = [&](SongButton button, float left, float w) {
    p.buttons[static_cast<size_t>(button)] = {left, top, left + w, bottom};
  };
  const SongButton fromLeft[] = {SongButton::kSelect, SongButton::kErase, SongButton::kCopy,
                                 SongButton::kPaste,  SongButton::kJoin,  SongButton::kImport,
                                 SongButton::kRender};
  for (int i = 0; i < 5; ++i) place(fromLeft[i], all.L + kEdge + static_cast<float>(i) * (plain + 4), plain);
  const float render = all.R - kEdge - 32 - plain, import = render - 3 - 18 - plain;
  place(SongButton::kRender, render, 32 + plain);
  place(SongButton::kImport, import, 18 + plain);
  // Five buttons from the left and two wider ones from the right fit without touching. Otherwise
  // all seven are placed again with equal widths, six gaps of 3 between them.
  if (p.Of(SongButton::kJoin).R + 4 <= import) return;
  const float narrow = (all.W() - 2 * kEdge - 18) / 7;
  for (int i = 0; i < 7; ++i)
    place(fromLeft[i], all.L + kEdge + static_cast<float>(i) * (narrow + 3), narrow);
}

// Several tracks are chosen by their headers, and aren't one group yet.
bool CanLinkTracks(const SongModel& model) {
  const int tracks = model.ChosenTracks() & kAllTracks;
  if (model.tool == SongTool::kSelect || !model.selection.IsEmpty()) return false;
  // Also makes sure that countr_zero below finds a set bit, and so a valid track.
  if (std::popcount(static_cast<unsigned>(tracks)) < 2) return false;
  const Project& song = model.Song();
  // The lowest chosen track gives the group to compare with. Groups 2 and 2 leave nothing to link;
  // 2 and 0, or 0 and 0, do.
  const int group = song.tracks[std::countr_zero(static_cast<unsigned>(tracks))].linkGroup;
  for (int t = 0; t < kOscTracks; ++t)
    if ((tracks >> t & 1) && (group == 0 || song.tracks[t].linkGroup != group)) return true;
  return false;
}

// Needs p.rows and p.lanes in place and p.order empty, as it appends. The scroll position is
// already taken off every y here.
void PlaceRows(SongPlaces& p, const SongModel& model) {
  const Project& song = model.Song();
  const float zoom = std::max(model.view.rowZoom, 1.f) * p.unit;
  const std::vector<int> order = RowOrder(song);
  float y = p.rows.T - model.view.scrollY;
  for (size_t i = 0; i < order.size(); ++i) {
    const int row = order[i];
    RowPlace place{.row = row, .top = y, .bottom = y + kRowHeight * zoom, .laneHeight = kLaneHeight * zoom};
    const bool showsLanes = row < kFirstAudioRow ? song.tracks[row].lanesShown
                                                 : song.audioTracks[row - kFirstAudioRow].lanesShown;
    if (showsLanes) place.lanes = std::max(static_cast<int>(LanesOf(song, row).size()), 1);
    y = place.LaneTop(place.lanes);
    const int group = row < kOscTracks ? song.tracks[row].linkGroup : 0;
    // The last track of a group carries the strip. Looking one entry ahead relies on RowOrder
    // putting the rows from kGlobalRow on behind the tracks.
    if (group != 0 && (order[i + 1] >= kOscTracks || song.tracks[order[i + 1]].linkGroup != group)) {
      place.unlink = y;
      y += kStrip * p.unit;
    }
    // Set before the band for the audio track button is added, so RowAt finds no row there. With
    // no audio rows below, that band of 28 fits into the 44 of kBelowRows.
    place.end = y;
    p.order.push_back(place);
    if (row != kGlobalRow) continue;
    p.addAudioTrack = IRECT::Sized(p.lanes.L + 10 * p.unit, y + 4 * p.unit, 140 * p.unit, 20 * p.unit);
    y += kAudioStrip * p.unit;
  }
}

// A difference of two places, so the scroll position cancels out.
float HeightOfRows(const SongPlaces& p) {
  return p.order.back().end - p.order.front().top;
}

void PlaceScrollBars(SongPlaces& p, const SongView& view) {
  const float left = p.lanes.L, width = p.content.R - left;
  p.hTrack = {left, p.panel.B - 46, p.content.R, p.panel.B - 34};
  const float thumb = width / static_cast<float>(view.time.Zoom());
  const float start = width * static_cast<float>(view.time.Start() / view.time.Length());
  // The thumb's start is held back so that its end stays on the track.
  p.hThumb = p.hTrack.Moved(std::min(start, width - thumb), 0).FromLeft(thumb);
  if (p.maxScroll <= 0) return;
  const float height = p.vTrack.H();
  // With 300 of 1200 in view, a track of 300 gets a thumb of 75. It is at least 24 long, unless
  // the track itself is shorter.
  const float vThumb = std::clamp(p.content.H() / p.height * height, std::min(24.f, height), height);
  // The thumb travels only the length it leaves free: half of maxScroll puts it at half of that.
  // scrollY must be clamped by now.
  const float top = p.vTrack.T + view.scrollY / p.maxScroll * (height - vThumb);
  p.vThumb = {p.vTrack.L, top, p.vTrack.R, top + vThumb};
}

// The two buttons of the loop stand in the ruler below it.
void PlaceLoopButtons(SongPlaces& p, const TimeAxis& time, const SongLook& look) {
  const float start = time.XOf(look.loopStart), end = time.XOf(look.loopEnd);
  if (look.loopStart >= look.loopEnd || end < p.lanes.L || start > p.lanes.R) return;
  const float u = p.unit, left = std::max(start, p.lanes.L), right = std::min(end, p.lanes.R);
  const float remove = 28 * u, gap = 4 * u;
  float add = 84 * u;
  // The left button gives way first. With 100 in view at unit 1 it shrinks from 84 to 64, and
  // never below 36.
  if (right - left < add + gap + remove + 8 * u) add = std::max(right - left - remove - 8 * u, 36 * u);
  const float all = add + gap + remove, height = std::min(p.bars.H() - 2, 24 * u);
  // Centred in the visible piece of the loop, then kept off its right end; where both can't hold,
  // the left end wins.
  const float x = std::max(std::min((left + right - all) / 2, right - 2 - all), left + 2);
  p.addRegion = IRECT::Sized(x, p.bars.MidY() - height / 2, add, height);
  p.removeLoop = IRECT::Sized(x + add + gap, p.addRegion.T, remove, height);
}

}  // namespace

// The first track of a group pulls the others up behind it: groups 1, 0, 1 give 0, 2, 1. The
// search in the result keeps them from being added again at their own turn.
std::vector<int> RowOrder(const Project& song) {
  std::vector<int> order;
  for (int t = 0; t < kOscTracks; ++t) {
    const int group = song.tracks[t].linkGroup;
    for (int other = t; other < kOscTracks; ++other) {
      const bool belongs = other == t || (group != 0 && song.tracks[other].linkGroup == group);
      if (belongs && std::find(order.begin(), order.end(), other) == order.end()) order.push_back(other);
    }
  }
  for (int row = kGlobalRow; row < CountRows(song); ++row) order.push_back(row);
  return order;
}

// The pointer leads into `order` and lasts only until that changes. While a clip's notes are open
// there are no rows, so it is null.
const RowPlace* SongPlaces::Find(int row) const {
  const auto at = std::find_if(order.begin(), order.end(), [&](const RowPlace& p) { return p.row == row; });
  return at == order.end() ? nullptr : &*at;
}

// The end is excluded, so a y on the border of two rows belongs to the lower one.
const RowPlace* SongPlaces::RowAt(float y) const {
  const auto at =
      std::find_if(order.begin(), order.end(), [&](const RowPlace& p) { return y >= p.top && y < p.end; });
  return at == order.end() ? nullptr : &*at;
}

// A square of two by two around the row's middle: mute and solo above, arm and lanes below, with
// gaps of 3.
IRECT SongPlaces::Button(const RowPlace& row, HeaderButton button) const {
  const int i = static_cast<int>(button);
  const bool isRight = button == HeaderButton::kSolo || button == HeaderButton::kLanes;
  const float middle = (row.top + row.bottom) / 2;
  return IRECT::Sized(lanes.L - (isRight ? 33 : 65) * unit, middle + (i < 2 ? -30.5f : 1.5f) * unit,
                      29 * unit, 29 * unit);
}

IRECT SongPlaces::Strip(float top) const {
  return IRECT::Sized(content.L + (lanes.L - content.L - 110 * unit) / 2, top + 3 * unit, 110 * unit,
                      20 * unit);
}

IRECT SongPlaces::FaderSlot(const RowPlace& row) const {
  return {content.L + 65 * unit, row.top + 7 * unit, content.L + 74 * unit, row.bottom - 7 * unit};
}

// Level 0 is the bottom of the slot and 1 its top; the level isn't clamped here.
IRECT SongPlaces::FaderKnob(const RowPlace& row, double level) const {
  const IRECT slot = FaderSlot(row);
  return IRECT::Around(content.L + 88.5f * unit, slot.B - static_cast<float>(level) * slot.H(), 24 * unit,
                       11 * unit);
}

IRECT SongPlaces::FaderZone(const RowPlace& row) const {
  return {content.L + 61 * unit, row.top, content.L + 104.5f * unit, row.bottom};
}

IRECT SongPlaces::Clip(const TimeAxis& time, const RowPlace& row, const Item& clip) const {
  const double end = std::min<double>(EndOf(clip), time.Length());
  return {time.XOf(clip.start), row.top + 5 * unit, time.XOf(end), row.bottom - 5 * unit};
}

// At most 35% each, so the two edges never meet: a clip 40 wide has edges of 14 and 12 between
// them.
IRECT SongPlaces::ClipEdge(const IRECT& clip, bool atStart) {
  const float width = std::min(0.35f * clip.W(), 20.f);
  return atStart ? clip.FromLeft(width) : clip.FromRight(width);
}

SongPlaces PlaceSong(const IRECT& bounds, SongModel& model, const SongLook& look) {
  SongPlaces p;
  SongView& view = model.view;
  p.panel = bounds;
  p.unit = UnitOf(bounds.W());
  PlaceBars(p);
  p.content = {bounds.L + kEdge, bounds.T + kTopBar, bounds.R - kEdge, bounds.B - kBottomBar};

  const bool showsNotes = view.openClip != 0;
  const float headers = (showsNotes ? kPianoWidth : kHeaderWidth) * p.unit;
  // Runs a second time when the scroll bar narrows the content or the scroll position was out of
  // range, hence the clear.
  const auto placeRows = [&] {
    p.rows = {p.content.L, p.content.T + SongPlaces::kRulerHeight, p.content.R, p.content.B};
    p.lanes = {p.content.L + headers, p.rows.T, 0, p.rows.B};
    p.lanes.R = std::max(p.content.R, p.lanes.L + 1);
    p.order.clear();
    if (!showsNotes) PlaceRows(p, model);
  };
  placeRows();
  p.height = SongPlaces::kRulerHeight + (showsNotes ? 128 * SongPlaces::kKeyHeight * p.unit * view.rowZoom
                                                    : HeightOfRows(p) + kBelowRows * p.unit);
  // Rows that got shorter, say by hiding lanes, don't make the view jump. With 500 of rows left,
  // 900 before, 400 in view and a scroll of 300, the height stays at 700 and 300 remains allowed.
  // Scrolling up then gives the surplus back.
  if (!showsNotes) p.height = std::max(p.height, std::min(view.scrollY + p.content.H(), view.height));
  view.height = showsNotes ? 0 : p.height;
  p.maxScroll = std::max(p.height - p.content.H(), 0.f);
  const float scroll = std::clamp(view.scrollY, 0.f, p.maxScroll);
  if (p.maxScroll > 0) {
    p.vTrack = {p.content.R - 12, p.content.T, p.content.R, p.content.B};
    // 12 for the bar and 4 beside it; the horizontal track ends there too.
    p.content.R -= 16;
  }
  if (p.maxScroll > 0 || scroll != view.scrollY) {
    view.scrollY = scroll;
    placeRows();
  }

  // Everything below that asks the axis for an x depends on this, and on the final width of the
  // lanes.
  view.time.Place(p.lanes.L, p.lanes.R);
  view.time.SetMargin(showsNotes ? 0 : 92 * p.unit);  // whatever is chosen, or a tap would move the view
  p.ruler = {p.lanes.L, p.content.T, p.lanes.R, p.rows.T};
  p.regions = p.ruler.FromTop(30 * p.unit);
  p.bars = {p.ruler.L, p.regions.B, p.ruler.R, p.ruler.B};
  if (!showsNotes && CanLinkTracks(model)) p.linkTracks = p.Corner().FromBottom(30).Inset(12 * p.unit, 3);
  PlaceScrollBars(p, view);
  // With notes open, the loop's buttons, the playhead's handle and the clip's buttons stay empty.
  if (showsNotes) return p;
  PlaceLoopButtons(p, view.time, look);
  const float at = view.time.XOf(look.position);
  if (at >= p.lanes.L && at <= p.lanes.R)
    p.playhead = IRECT::Sized(at - 16 * p.unit, p.ruler.T, 32 * p.unit, 22 * p.unit);

  const ClipPlace focused = model.Place(model.selection.Focused());
  if (!focused.IsValid()) return p;
  const Item& clip = ClipsOf(model.Song(), focused.row)[focused.index];
  // Find is dereferenced at once, which relies on the focused clip's row being among those just
  // placed.
  const IRECT box = p.Clip(view.time, *p.Find(focused.row), clip);
  if (box.Intersects(p.lanes)) PlaceClipButtons(p, model, look, clip, focused.row, box);
  return p;
}

void ZoomRows(const IRECT& bounds, SongModel& model, float zoom, float y) {
  SongView& view = model.view;
  const float least = view.openClip != 0 ? 0 : 1;  // rows don't get lower than usual
  const float old = view.rowZoom, top = PlaceSong(bounds, model, {}).rows.T;
  view.isZoomed = true;
  view.rowZoom = std::clamp(zoom, kLeastRowZoom, view.openClip != 0 ? kMostKeyZoom : kMostRowZoom);
  // Compares zooms as they are seen: rows treat anything below 1 as 1, so going from 0.75 to 1
  // gives a ratio of 1 and moves nothing.
  const float ratio = std::max(view.rowZoom, least) / std::max(old, least), above = std::max(y - top, 0.f);
  // From zoom 1 to 2, with a scroll of 100 and the pointer 50 below the top: 150 * 2 - 50 = 250.
  view.scrollY = (view.scrollY + above) * ratio - above;
  // Forgets the old height, or PlaceSong would hold on to it after zooming out.
  view.height = 0;
  PlaceSong(bounds, model, {});
  model.Touch();
}

void FitRows(const IRECT& bounds, SongModel& model) {
  SongView& view = model.view;
  // The scroll position as it would be at zoom 1, to be scaled by the new zoom below.
  const float scroll = view.scrollY / std::max(view.rowZoom, 1.f);
  view.scrollY = view.height = 0;
  view.rowZoom = 1;
  const SongPlaces p = PlaceSong(bounds, model, {});
  const float room = p.rows.H() - (kBelowRows + kAudioStrip) * p.unit;
  // Counts clip heights alone. Six rows at unit 1 take 396; with 600 below the ruler, 528 is free
  // and the zoom becomes 1.33.
  const float rows = static_cast<float>(p.order.size()) * kRowHeight * p.unit;
  view.rowZoom = std::clamp(room / rows, kLeastRowZoom, kMostRowZoom);
  view.scrollY = scroll * std::max(view.rowZoom, 1.f);
  PlaceSong(bounds, model, {});
  model.Touch();
}

}  // namespace editor
