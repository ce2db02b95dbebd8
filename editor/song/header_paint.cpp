/*
 * Paints the row headers and the level meters afresh from the song, the services and what is held,
 * and keeps nothing between calls. PaintHeader works in layers, from background and marks through
 * name, fader and buttons to a veil for a block that is off, so its order decides what stays
 * visible. PaintMeters is a separate pass over the rows in view. It fills the fader slots with an
 * opaque colour and so covers what was painted in them before.
 */
#include <algorithm>
#include <cmath>

#include "controls/text.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_gestures.h"
#include "editor/song/song_paint.h"

// The headers of rows, with their levels.
namespace editor {

using namespace song;
using namespace velmora_seq;

namespace {

// The global row has to be sorted out before the subtraction, which gives a valid index for audio
// rows alone. The first audio row has a fixed name whatever its track is called, so numbering
// starts with the second one, "AUDIO 1".
std::string NameOfRow(const Project& song, int row) {
  if (row < kOscTracks) return "OSC " + std::to_string(row + 1);
  if (row == kGlobalRow) return "GLOBAL";
  const std::string& name = song.audioTracks[row - kFirstAudioRow].name;
  return row == kFirstAudioRow ? "MIC SC"
         : name.empty()        ? "AUDIO " + std::to_string(row - kFirstAudioRow)
                               : name;
}

struct ButtonLook {
  const char* label;
  IColor fill, line, text;
  bool isOn;
};

void PaintButton(IGraphics& g, const IRECT& box, const ButtonLook& b, float size) {
  g.FillRoundRect(b.isOn ? b.fill : kFace, box);
  g.DrawRoundRect(b.isOn ? b.line : kLine, box);
  if (b.label) g.DrawText({size, b.isOn ? b.text : kQuiet, kBoldFont}, b.label, box);
}

void PaintButtons(IGraphics& g, const SongTools& tools, const RowPlace& place) {
  const SongPlaces& p = tools.places;
  const Project& song = tools.model.Song();
  const int row = place.row;
  const bool isAudio = KindOfRow(row) == RowKind::kAudio;
  // Takes the same flag as a member pointer of both track types and reads the one that fits the
  // row.
  const auto is = [&](auto track, auto audio) {
    return isAudio ? song.audioTracks[row - kFirstAudioRow].*audio : song.tracks[row].*track;
  };
  const float size = 16 * p.unit;
  PaintButton(g, p.Button(place, HeaderButton::kMute),
              {"M", kRed, kRedLine, COLOR_WHITE, is(&Track::muted, &AudioTrack::muted)}, size);
  PaintButton(
      g, p.Button(place, HeaderButton::kSolo),
      {"S", {255, 230, 165, 40}, {255, 255, 220, 90}, COLOR_BLACK, is(&Track::solo, &AudioTrack::solo)},
      size);
  // The parts decide about these buttons. One is lit when the caller's starting value or a part
  // that handles it says so; when no part handles it, it is drawn unlit and veiled whatever the
  // starting value was. A lanes button therefore lights up for open lanes even if its part doesn't
  // report it as on.
  const auto paintOther = [&](HeaderButton button, const char* label, bool isOn) {
    const IRECT box = p.Button(place, button);
    bool handled = false;
    for (const SongPart* part : tools.parts) {
      if (!part->Handles(button, row)) continue;
      handled = true;
      isOn |= part->IsOn(button, row);
    }
    const bool records = button == HeaderButton::kArm;
    PaintButton(g, box,
                {label, records ? kRed : kOn, records ? kRedLine : kOnLine, COLOR_WHITE, isOn && handled},
                size);
    // One unit larger than the box, so that the outline is dimmed too.
    if (!handled) g.FillRoundRect(kHeader.WithAlpha(170), box.Grown(1));
    return box;
  };
  paintOther(HeaderButton::kArm, row > kFirstAudioRow ? "X" : "R", false);
  const IRECT lanes = paintOther(HeaderButton::kLanes, nullptr, place.lanes > 0);
  // The sign of the way turns the arrow. As y grows downwards, 3 puts the tip below the ends,
  // pointing down to open the lanes, and -3 puts it above them, pointing up while they are shown.
  const float x = lanes.MidX(), y = lanes.MidY(), way = (place.lanes > 0 ? -3 : 3) * p.unit,
              side = 6 * p.unit;
  g.PathClear();
  g.PathMoveTo(x - side, y - way);
  g.PathLineTo(x, y + way);
  g.PathLineTo(x + side, y - way);
  g.PathStroke(kQuiet, 2 * p.unit, EJoin::Round);
}

void PaintFader(IGraphics& g, const SongTools& tools, const RowPlace& place, IColor color) {
  const SongPlaces& p = tools.places;
  const double level = LevelOf(tools.model, place.row);
  const bool held = tools.held.fader == place.row;
  // Slot and knob come from the same places that the Fader gesture asks, so the picture agrees
  // with where a press takes hold.
  const IRECT slot = p.FaderSlot(place), knob = p.FaderKnob(place, level);
  g.DrawLine({255, 34, 41, 58}, knob.MidX(), slot.T, knob.MidX(), slot.B, 2 * p.unit, EEnds::Round);
  g.FillRoundRect(held ? look::kFaceOn : Shade{{255, 96, 104, 126}, {255, 62, 69, 90}}, knob, 2.5f);
  g.DrawLine(held ? color : COLOR_WHITE, knob.L + 4, knob.MidY(), knob.R - 4, knob.MidY(), 1.5f);
}

}  // namespace

IColor ColorOfRow(const SongModel& model, int row) {
  if (row == kGlobalRow) return kGlobal;
  if (KindOfRow(row) == RowKind::kAudio) return kAudio;
  return model.Services().IsBlockModulator(row) ? kModulator : kCarrier;
}

void PaintHeader(IGraphics& g, const SongTools& tools, const RowPlace& place) {
  const SongPlaces& p = tools.places;
  const SongModel& model = tools.model;
  const float u = p.unit;
  const IRECT box = p.Header(place);
  const IColor color = ColorOfRow(model, place.row);
  // The row is tested first, so only oscillator rows are looked up in the key mask.
  const bool isArmed = place.row < kOscTracks && (model.KeyTracks() >> place.row & 1);
  const bool isFocused = model.FocusedRow() == place.row;
  g.FillRect(isArmed ? kHeaderArmed : isFocused ? kHeaderFocused : kHeader, box);
  g.FillRect(color, box.FromLeft(4.5f * u));
  g.DrawLine(kLine, box.L, box.B - 1, box.R, box.B - 1);
  // While tracks are being chosen, each armed row gets the frame; otherwise it goes to the focused
  // row alone.
  if (model.isChoosingTracks ? isArmed : isFocused) g.DrawRect(kFocusLine, box.Inset(0.5f), 1.5f);

  const bool sounds = !SoundingClips(tools, place.row).empty();
  g.FillCircle(sounds ? color : IColor{255, 38, 44, 58}, box.L + 12 * u, box.MidY(), 3.5f * u);
  if (sounds) g.DrawCircle(COLOR_WHITE, box.L + 12 * u, box.MidY(), 3.5f * u, 1.2f);

  if (place.row < kOscTracks && model.Song().tracks[place.row].linkGroup != 0)
    g.DrawText({10 * u, {255, 100, 240, 180}, kBoldFont}, "L",
               IRECT::Sized(box.L + 5 * u, box.T + 3 * u, 15 * u, 14 * u));
  const std::string name = NameOfRow(model.Song(), place.row);
  // The name is turned by 90 degrees, so its length is limited by the height of the header. With a
  // unit of 1 and a height of 80 the room is 72, and a name 96 wide shrinks from size 17 to 12.75.
  const float room = std::min(90 * u, box.H() - 8 * u), x = box.L + 34 * u;
  IText text{17 * u, COLOR_WHITE, kBoldFont};
  const float width = g.TextWidth(text, name);
  if (width > room) text.size *= room / width;
  text.angle = -90;
  g.DrawText(text, name, IRECT::Around(x, box.MidY(), 26 * u, room));
  PaintFader(g, tools, place, color);
  PaintButtons(g, tools, place);
  // Comes last so that the veil lies over the name, fader and buttons as well.
  if (place.row < kOscTracks && !(model.Services().BlocksOn() >> place.row & 1)) g.FillRect(kAsleep, box);
}

// From -60 dB up, red when it is too much.
void PaintMeters(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  // Rows at the edge may be partly scrolled out; the clip keeps their meters inside the area and
  // is lifted again at the end.
  g.PathClipRegion(p.rows);
  for (const RowPlace& place : p.order) {
    const IRECT slot = p.FaderSlot(place);
    if (!slot.Intersects(p.rows)) continue;
    const float level = tools.model.Services().Meter(place.row);
    // Three decades fill the slot: a level of 1 gives 1, 0.1 gives about 0.67, and 0.001 gives 0.
    // The lower bound also keeps silence away from the logarithm of zero.
    const float part = std::clamp(std::log10(std::max(level, 0.001f)) / 3 + 1, 0.f, 1.f);
    g.FillRect({255, 8, 13, 20}, slot);
    if (part > 0)
      g.FillRect(level >= 1 ? IColor{255, 245, 80, 70} : IColor{255, 70, 210, 150},
                 slot.FromBottom(part * slot.H()));
  }
  g.PathClipRegion();
}

}  // namespace editor
