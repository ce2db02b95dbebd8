#pragma once

#include <array>
#include <vector>

#include "editor/song/song_model.h"
#include "framework/graphics/geometry.h"

namespace editor {

using iplug::igraphics::IRECT;

// The buttons that always stand in the editor: above from the right, below from the left.
enum class SongButton {
  kDone,
  kPlay,
  kBars,
  kClear,
  kRecord,
  kStep,
  kMirror,
  kSelect,
  kErase,
  kCopy,
  kPaste,
  kJoin,
  kImport,
  kRender,
  kCount
};
enum class HeaderButton { kMute, kSolo, kLanes, kArm, kCount };  // of each row
// Those of the clip that has the focus.
enum class ClipButton { kLength, kStretch, kSplit, kSlide, kResample, kReverse, kDelete, kUnlink, kCount };

template <class Button>
using ButtonPlaces = std::array<IRECT, static_cast<size_t>(Button::kCount)>;  // empty: it isn't there

// A row on screen, as far as it has to do with height. Its strip follows below its lanes.
struct RowPlace {
  int row = 0;
  float top = 0, bottom = 0;  // of its clips
  int lanes = 0;              // automation lanes below them, at least one when they are shown
  float laneHeight = 0;
  float unlink = 0;  // top of the strip to unlink a group, 0: none
  float end = 0;     // where the next row begins

  float LaneTop(int lane) const { return bottom + static_cast<float>(lane) * laneHeight; }
};

// Where everything lies, for drawing and touching alike.
struct SongPlaces {
  static constexpr float kRulerHeight = 60;
  static constexpr float kKeyHeight = 36;  // while a clip's notes are edited

  float unit = 1;  // what widths are multiplied by in a narrow window
  IRECT panel, title;
  IRECT content;               // ruler, headers and rows
  IRECT ruler, regions, bars;  // the whole strip, and its two halves
  IRECT rows;                  // all below the ruler, with the headers
  IRECT lanes;                 // the same without them: time runs here
  IRECT bottomBar;
  IRECT hTrack, hThumb, vTrack, vThumb;  // of the scroll bars
  IRECT playhead;                        // its handle
  IRECT addRegion, removeLoop, addAudioTrack;
  IRECT linkTracks;  // in the corner beside the ruler, as long as tracks are chosen that can be linked
  ButtonPlaces<SongButton> buttons{};
  ButtonPlaces<ClipButton> clipButtons{};
  std::vector<RowPlace> order;  // from top to bottom
  float height = 0;             // of all that can be scrolled
  float maxScroll = 0;

  const IRECT& Of(SongButton button) const { return buttons[static_cast<size_t>(button)]; }
  const IRECT& Of(ClipButton button) const { return clipButtons[static_cast<size_t>(button)]; }
  const RowPlace* Find(int row) const;
  const RowPlace* RowAt(float y) const;  // with its lanes and strip; null for none

  IRECT Header(const RowPlace& row) const { return {content.L, row.top, lanes.L, row.bottom}; }
  IRECT Timeline(const RowPlace& row) const { return {lanes.L, row.top, lanes.R, row.bottom}; }
  IRECT Lane(const RowPlace& row, int lane) const {
    return {lanes.L, row.LaneTop(lane), lanes.R, row.LaneTop(lane + 1)};
  }
  IRECT Button(const RowPlace& row, HeaderButton button) const;
  IRECT Strip(float top) const;  // the button in a strip
  IRECT Corner() const { return {content.L, ruler.T, lanes.L, ruler.B}; }
  // The way of a row's level, and its knob.
  IRECT FaderSlot(const RowPlace& row) const;
  IRECT FaderKnob(const RowPlace& row, double level) const;
  IRECT FaderZone(const RowPlace& row) const;
  // As far as it is heard, empty for one behind the song's end.
  IRECT Clip(const TimeAxis& time, const RowPlace& row, const velmora_seq::Item& clip) const;
  static IRECT ClipEdge(const IRECT& clip, bool atStart);  // stretches it
};

// Lays the editor out, and keeps what is in view within its limits.
struct SongLook {
  bool handlesOnLeft = false;        // the pointer is on the left half of the clip that has the focus
  double position = 0;               // of the song
  float loopStart = 0, loopEnd = 0;  // as they are shown, perhaps while being drawn
};
SongPlaces PlaceSong(const IRECT& bounds, SongModel& model, const SongLook& look);

// Zooms the rows so that what lies at y stays there, or so that all of them fit without their lanes. What was
// scrolled to stays in view.
void ZoomRows(const IRECT& bounds, SongModel& model, float zoom, float y);
void FitRows(const IRECT& bounds, SongModel& model);

// The rows from top to bottom: groups stand together.
std::vector<int> RowOrder(const velmora_seq::Project& song);

}  // namespace editor
