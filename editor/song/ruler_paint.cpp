/*
 * Three entry points paint from the places, the model and the transport. PaintRuler layers
 * regions, bar numbers and loop inside one clip region, so later ones cover earlier ones.
 * PaintPlayhead sets a clip region of its own that reaches from the ruler down over the rows.
 * PaintTime fills the corner with the time or, while tracks are being chosen, with a badge.
 */
#include <algorithm>
#include <cmath>

#include "controls/text.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_paint.h"

// The ruler with its regions and the loop, and what runs over everything while the song plays.
namespace editor {

using namespace song;

namespace {

constexpr float kNumberRoom = 56;  // units from one bar's number to the next

void PaintRegions(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  const std::vector<velmora_seq::Region>& regions = tools.model.Song().regions;
  for (size_t i = 0; i < regions.size(); ++i) {
    const velmora_seq::Region& region = regions[i];
    const TimeAxis& time = tools.model.view.time;
    // The pixel taken off on the right keeps neighbouring regions apart.
    const IRECT all{time.XOf(region.start), p.regions.T + 2, time.XOf(region.end) - 1, p.regions.B - 2};
    const IRECT box = all.Intersection(p.regions);
    if (box.Empty()) continue;
    const bool waits = region.identity == tools.transport.WaitingRegion();
    const bool plays = region.identity == tools.transport.PlayingRegion();
    // The colour follows the index, so removing a region shifts the colours of those after it.
    const IColor color = kRegions[i % std::size(kRegions)];
    g.FillRoundRect(plays ? look::Lighter(color, 0.2f) : color.WithAlpha(190), box);
    if (waits || plays)
      g.DrawRoundRect(waits ? IColor{255, 255, 225, 70} : kPlayhead, box.Inset(1), look::kCorner, 2);
    const std::string name = region.name + (waits ? " >" : "");
    if (box.W() > 12)
      controls::DrawFittedText(g, {13 * p.unit, COLOR_WHITE, kMediumFont}, name, box.Inset(4, 0));
  }
}

void PaintBarNumbers(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  const SongModel& model = tools.model;
  const TimeAxis& time = model.view.time;
  const BeatGrid grid = model.Grid();
  // Beats are measured in quarter notes: in 6/8 a beat is 0.5.
  const double bar = model.Bar(), beat = 4.0 / model.Song().meterDen;
  const int every = std::max(static_cast<int>(grid.lines / bar + 0.5), 1);
  // Doubled until the numbers have room: at 20 pixels a bar it goes 1, 2, 4, and bars 1, 5 and 9
  // are numbered. It stays a multiple of every, so the loop below reaches each numbered bar.
  int numbered = every;
  while (numbered * bar * time.Density() < kNumberRoom) numbered *= 2;
  const int last =
      static_cast<int>(std::ceil(std::min(time.Start() + time.Shown(), double{model.Song().length}) / bar));
  // Starts at a multiple of every, so the same bars keep their lines while the view scrolls: from
  // bar index 6 with every at 4 it starts at 4.
  for (int i = static_cast<int>(time.Start() / bar) / every * every; i < last; i += every) {
    const float x = time.XOf(i * bar);
    if (x >= p.bars.L - 1) g.DrawLine({255, 90, 110, 145}, x, p.bars.T, x, p.bars.B, 1.5f);
    // A number may still show when its line has just scrolled out on the left.
    if (i % numbered == 0 && x >= p.bars.L - 20)
      g.DrawText({14 * p.unit, kText, kMediumFont, EAlign::Near}, std::to_string(i + 1),
                 {x + 5, p.bars.T, x + 60, p.bars.B});
    // No beat ticks when bars are skipped or beats lie closer than 6 units.
    if (every > 1 || beat * time.Density() < 6 * p.unit) continue;
    for (int b = 1; b < model.Song().meterNum; ++b) {
      const float tick = time.XOf(i * bar + b * beat);
      if (tick >= p.bars.L) g.DrawLine({255, 58, 70, 94}, tick, p.bars.MidY(), tick, p.bars.B);
    }
  }
}

void PaintLoop(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  const velmora_seq::Project& song = tools.model.Song();
  const SongHeld& held = tools.held;
  // While a loop is being drawn, the held one takes the place of the stored one, which changes
  // only on release.
  const double start = held.drawsLoop ? held.loopStart : song.loopStart;
  const double end = held.drawsLoop ? held.loopEnd : song.loopEnd;
  if (start >= end) return;
  const TimeAxis& time = tools.model.view.time;
  const IRECT band = IRECT{time.XOf(start), p.bars.T, time.XOf(end), p.bars.B}.Intersection(p.bars);
  if (band.Empty()) return;
  g.FillRect(kLoop, band);
  g.DrawRect(kLoopLine, band, 1.5f);
  // The buttons act on the stored loop, so they are left out while another is being drawn.
  if (held.drawsLoop) return;
  const auto button = [&](const IRECT& box, IColor fill, IColor line, const char* text) {
    if (box.Empty()) return;
    g.FillRoundRect(fill, box);
    g.DrawRoundRect(line, box);
    controls::DrawFittedText(g, {13 * p.unit, COLOR_WHITE, kBoldFont}, text, box.Inset(3, 0));
  };
  button(p.addRegion, kGreen, kGreenLine, p.addRegion.W() < 56 * p.unit ? "+ R" : "+ REGION");
  button(p.removeLoop, kRed, kRedLine, "X");
}

}  // namespace

void PaintRuler(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  g.FillRect(kRuler, p.ruler);
  g.PathClipRegion(p.ruler);
  PaintRegions(g, tools);
  g.DrawLine({255, 52, 64, 88}, p.ruler.L, p.regions.B, p.ruler.R, p.regions.B);
  PaintBarNumbers(g, tools);
  PaintLoop(g, tools);
  g.PathClipRegion();
}

void PaintPlayhead(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  const TimeAxis& time = tools.model.view.time;
  const PlayMoment now = tools.model.Services().Now();
  // Ends at the last row if the rows do not fill the view. The order must hold at least one row.
  const float bottom = std::min(p.rows.B, p.order.back().end), u = p.unit;
  g.PathClipRegion({p.lanes.L, p.ruler.T, p.lanes.R, p.rows.B});
  // The place the song will jump to is drawn first, so that the playhead lies over it.
  if (now.playing && now.jump >= 0) {
    const float x = time.XOf(now.jump);
    g.DrawDottedLine(kJump, x, p.ruler.T, x, bottom, 2, 6);
    g.DrawTriangle(kJump, x - 9 * u, p.ruler.T + 2, x + 9 * u, p.ruler.T + 2, x, p.ruler.T + 14 * u, 2);
  }
  const float x = time.XOf(now.beat);
  g.DrawLine(kPlayhead, x, p.ruler.T, x, bottom, 2);
  g.FillTriangle(kPlayhead, x - 10 * u, p.ruler.T, x + 10 * u, p.ruler.T, x, p.ruler.T + 13 * u);
  g.PathClipRegion();
}

void PaintTime(IGraphics& g, const SongTools& tools, const IRECT& corner) {
  g.FillRect(kRuler, corner);
  g.DrawLine(kLine, corner.R - 1, corner.T, corner.R - 1, corner.B);
  const float u = tools.places.unit;
  const IRECT& link = tools.places.linkTracks;
  if (!link.Empty()) {
    g.FillRoundRect({245, 20, 100, 75}, link);
    g.DrawRoundRect({255, 60, 220, 160}, link);
    controls::DrawFittedText(g, {13 * u, COLOR_WHITE, kBoldFont}, "LINK", link);
  }
  // The time moves up into what the link button leaves free.
  const IRECT box = link.Empty() ? corner : IRECT{corner.L, corner.T, corner.R, link.T};
  if (tools.model.isChoosingTracks) {
    const IRECT badge = box.Inset(12 * u, link.Empty() ? 14 : 3);
    g.FillRoundRect(kOn, badge);
    return controls::DrawFittedText(g, {15 * u, COLOR_WHITE, kBoldFont}, "SELECTING", badge.Inset(6, 0));
  }
  // Beats to seconds: 180 beats at a tempo of 120 are 90 seconds, shown as 01:30. A position
  // before the start counts as 0.
  const double seconds =
      std::max(tools.transport.Position(), 0.0) * 60 / tools.model.Services().GetMidiSeqTempo();
  char text[16];
  // Minutes are not turned into hours: 3600 seconds read 60:00.
  std::snprintf(text, sizeof text, "%02d:%02d", static_cast<int>(seconds) / 60,
                static_cast<int>(seconds) % 60);
  g.DrawText({19 * u, kQuiet, kBoldFont}, text, box);
}

}  // namespace editor
