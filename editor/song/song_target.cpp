/*
 * Finds what lies under a point by testing places in order of precedence and returning the first
 * that contains it. TargetAt goes from buttons and scroll bars to the rows, and leaves ruler,
 * headers and clips to helpers. Handles of the focused clip are left out there and found by
 * HandleAt; both use ClipButtonAt, which is told which of the two sets to look through. The model
 * is only read.
 */
#include "editor/song/song_target.h"

#include <algorithm>
#include <span>

namespace editor {

using namespace velmora_seq;

namespace {

using Kind = SongTarget::Kind;

int ButtonAt(std::span<const IRECT> places, float x, float y) {
  const auto at =
      std::find_if(places.begin(), places.end(), [&](const IRECT& r) { return r.Contains(x, y); });
  return at == places.end() ? -1 : static_cast<int>(at - places.begin());
}

SongTarget RulerTarget(const SongPlaces& p, const SongModel& model, float x, float y) {
  if (p.addRegion.Contains(x, y)) return {Kind::kAddRegion};
  if (p.removeLoop.Contains(x, y)) return {Kind::kRemoveLoop};
  const double beat = model.view.time.TimeAt(x);
  const std::vector<Region>& regions = model.Song().regions;
  // Later regions win, and both ends count as inside: with regions from 0 to 4 and from 4 to 8,
  // beat 4 gives the second. Outside the strip of regions the loop doesn't run at all.
  for (int i = static_cast<int>(regions.size()) - 1; i >= 0 && p.regions.Contains(x, y); --i)
    if (regions[i].start <= beat && beat <= regions[i].end) return {Kind::kRegion, -1, i};
  return {Kind::kRuler};
}

SongTarget HeaderTarget(const SongPlaces& p, const RowPlace& row, float x, float y) {
  // Counts whole lanes below the row's bottom: 45 pixels down, with lanes of 20, is lane 2.
  // TargetAt has already turned away points below the last lane.
  if (y >= row.bottom) return {Kind::kLane, row.row, static_cast<int>((y - row.bottom) / row.laneHeight)};
  if (p.FaderZone(row).Contains(x, y)) return {Kind::kFader, row.row};
  for (int i = 0; i < static_cast<int>(HeaderButton::kCount); ++i)
    if (p.Button(row, static_cast<HeaderButton>(i)).Contains(x, y)) return {Kind::kHeaderButton, row.row, i};
  return {Kind::kHeader, row.row};
}

// The one that is drawn last, which covers the others. It takes presses over the whole height of its row:
// what a first tap near the row's edge has made, a second one meets.
SongTarget ClipTarget(const SongPlaces& p, const SongModel& model, bool handlesOnLeft, const RowPlace& row,
                      float x) {
  const TimeAxis& time = model.view.time;
  const std::vector<Item>& clips = ClipsOf(model.Song(), row.row);
  for (size_t i = clips.size(); i-- > 0;) {
    const IRECT box = p.Clip(time, row, clips[i]);
    if (!box.Contains(x, box.MidY())) continue;
    const uint32_t clip = clips[i].identity;
    // Only the clip with the focus can have its edge at the start, so the side is decided for one
    // clip at a time.
    const bool atStart = handlesOnLeft && clip == model.selection.Focused();
    const bool isEdge = SongPlaces::ClipEdge(box, atStart).Contains(x, box.MidY());
    return {isEdge ? Kind::kClipEdge : Kind::kClip, row.row, -1, clip,
            model.PullsStart(clips[i], x < box.MidX())};
  }
  return {Kind::kRow, row.row};
}

bool IsHandle(int button) {
  const auto its = static_cast<ClipButton>(button);
  return its == ClipButton::kLength || its == ClipButton::kStretch || its == ClipButton::kSlide;
}

SongTarget ClipButtonAt(const SongPlaces& p, const SongModel& model, bool handles, float x, float y) {
  // A button of the other set is passed over, not returned, so one of the wanted set that overlaps
  // it can still be found.
  for (int i = 0; i < static_cast<int>(ClipButton::kCount); ++i)
    if (IsHandle(i) == handles && p.clipButtons[i].Contains(x, y))
      return {Kind::kClipButton, model.FocusedRow(), i, model.selection.Focused()};
  return {};
}

}  // namespace

SongTarget HandleAt(const SongPlaces& p, const SongModel& model, float x, float y) {
  const bool isEdited = model.tool == SongTool::kEdit && model.view.openClip == 0;
  return isEdited && p.rows.Contains(x, y) ? ClipButtonAt(p, model, true, x, y) : SongTarget{};
}

SongTarget TargetAt(const SongPlaces& p, const SongModel& model, bool handlesOnLeft, float x, float y,
                    bool withClipButtons) {
  if (const int button = ButtonAt(p.buttons, x, y); button >= 0) return {Kind::kButton, -1, button};
  // Thumbs are tested before the tracks they lie on, which would otherwise take their presses.
  if (p.hThumb.Contains(x, y)) return {Kind::kHThumb};
  if (p.hTrack.Contains(x, y)) return {Kind::kHTrack};
  if (p.vThumb.Contains(x, y)) return {Kind::kVThumb};
  if (p.vTrack.Contains(x, y)) return {Kind::kVTrack};
  if (!p.content.Contains(x, y)) return {Kind::kOther};
  // Nothing below this line is reached while a clip is open: its notes take the whole content.
  if (model.view.openClip != 0) return {Kind::kNotes, model.FocusedRow(), -1, model.view.openClip};
  if (p.playhead.Contains(x, y)) return {Kind::kPlayhead};
  if (p.ruler.Contains(x, y)) return RulerTarget(p, model, x, y);
  if (p.linkTracks.Contains(x, y)) return {Kind::kLinkTracks};
  if (!p.rows.Contains(x, y)) return {model.isChoosingTracks ? Kind::kSelecting : Kind::kOther};

  // Without clip buttons the caller learns what lies beneath them, such as the clip itself.
  const SongTarget button = withClipButtons ? ClipButtonAt(p, model, false, x, y) : SongTarget{};
  if (button.kind != Kind::kNothing) return button;
  if (p.addAudioTrack.Contains(x, y)) return {Kind::kAddAudioTrack};
  const RowPlace* row = p.RowAt(y);
  if (!row) return {Kind::kOther};
  // Asked before headers, lanes and clips, so the strip wins where it overlaps them. The row stays
  // in the target, and the group goes into its number.
  if (row->unlink > 0 && p.Strip(row->unlink).Contains(x, y))
    return {Kind::kUnlinkTracks, row->row, model.Song().tracks[row->row].linkGroup};
  if (y >= row->LaneTop(row->lanes)) return {Kind::kOther};
  // Headers reach down beside the automation lanes too, which is why HeaderTarget looks for lanes
  // itself.
  if (x < p.lanes.L) return HeaderTarget(p, *row, x, y);
  if (y >= row->bottom) return {Kind::kLane, row->row, static_cast<int>((y - row->bottom) / row->laneHeight)};
  return ClipTarget(p, model, handlesOnLeft, *row, x);
}

}  // namespace editor
