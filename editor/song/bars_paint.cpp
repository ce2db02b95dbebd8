/*
 * Paints the frame around the song: ground, title, buttons and both scroll bars, with marks on the
 * vertical one. PaintBars() works from back to front, so the ground and the bottom strip have to
 * come before what lies on them. The song's parts are asked first: any of them can light a button,
 * and the first that has a label or a title gives it. The texts built in here serve when none
 * does. All rectangles come ready from tools.places.
 */
#include <algorithm>
#include <bitset>
#include <vector>

#include "controls/text.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_paint.h"

// The ground, the buttons that always stand there, and the scroll bars.
namespace editor {

using namespace song;

namespace {

// In the order of SongButton, since LabelOf() picks by number; a button added in between needs its
// text at the same place.
const char* const kLabels[] = {"DONE",   "",      "",     "CLEAR", "REC",  "STEP",   "MIRROR",
                               "SELECT", "ERASE", "COPY", "PASTE", "JOIN", "IMPORT", "RENDER"};

bool IsOn(const SongTools& tools, SongButton button) {
  // A part is asked for the state only of buttons that it handles.
  const auto isOn = [button](const SongPart* part) { return part->Handles(button) && part->IsOn(button); };
  return std::any_of(tools.parts.begin(), tools.parts.end(), isOn) || tools.held.button == button ||
         (button == SongButton::kPlay && tools.transport.IsPlaying()) ||
         (button == SongButton::kSelect && tools.model.tool == SongTool::kSelect) ||
         (button == SongButton::kErase && tools.model.tool == SongTool::kErase);
}

std::string LabelOf(const SongTools& tools, SongButton button) {
  for (const SongPart* part : tools.parts)
    if (std::string label = part->LabelOf(button); !label.empty()) return label;
  const int bars = tools.commands.Bars();
  if (button == SongButton::kBars) return std::to_string(bars) + (bars == 1 ? " BAR" : " BARS");
  return kLabels[static_cast<int>(button)];
}

std::string TitleOf(const SongTools& tools) {
  for (const SongPart* part : tools.parts)
    if (std::string title = part->Title(); !title.empty()) return title;
  return "MIDI SEQUENCER";
}

bool CanPress(const SongTools& tools, SongButton button) {
  // A button with a command follows that command's own condition; the switch is only for those
  // without one.
  if (const auto command = CommandOf(button)) return Can(tools, *command);
  switch (button) {
    case SongButton::kRecord:
    case SongButton::kStep:
    case SongButton::kImport:
    case SongButton::kRender:
      // These do their work through a part, so they stay dim while no part handles them.
      return IsHandled(tools, button);
    default:
      return true;
  }
}

// What playing leads to: a triangle, or a square to stop.
void PaintPlaySign(IGraphics& g, const IRECT& box, bool isPlaying) {
  // The sign follows the shorter side: a box of 40 by 20 gives a half of 6, so a square of 12. It
  // stops growing at a half of 9.
  const float half = std::min(0.3f * std::min(box.W(), box.H()), 9.f), x = box.MidX(), y = box.MidY();
  if (isPlaying)
    g.FillRect(COLOR_WHITE, IRECT::Around(x, y, 2 * half, 2 * half));
  else
    g.FillTriangle(COLOR_WHITE, x - 0.7f * half, y - half, x - 0.7f * half, y + half, x + half, y);
}

void PaintButton(IGraphics& g, const SongTools& tools, SongButton button) {
  const IRECT& box = tools.places.Of(button);
  const float u = tools.places.unit;
  const bool on = IsOn(tools, button), can = CanPress(tools, button);
  // Being on goes before being pressable, so a lit button keeps its colour even when it can't be
  // pressed.
  g.FillRoundRect(on ? kOn : can ? kFace : look::Mix(kGround, kFace, 0.5f), box);
  g.DrawRoundRect(on ? kOnLine : can ? kFaceLine.WithAlpha(150) : kLine, box);
  if (button == SongButton::kPlay) return PaintPlaySign(g, box, on);
  const IText text(15 * u, on ? COLOR_WHITE : can ? kText : kDark, kBoldFont);
  controls::DrawFittedText(g, text, LabelOf(tools, button), box.Inset(4 * u, 0));
}

void PaintScrollBar(IGraphics& g, const IRECT& track, const IRECT& thumb) {
  if (track.Empty()) return;
  g.FillRoundRect(kStrip, track);
  g.FillRoundRect(look::kFaceQuiet, thumb.Inset(1));
}

// Where clips lie, or notes.
void PaintMarks(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  if (p.vTrack.Empty()) return;
  const auto mark = [&](float y, IColor color) {  // among everything that can be scrolled
    // y counts from the top of the rows without scrolling. The ruler is added because p.height is
    // taken to include it, and the share of that height becomes the same share of the track.
    const float at = p.vTrack.T + (SongPlaces::kRulerHeight + y) / p.height * p.vTrack.H();
    g.DrawLine(color, p.vTrack.L + 2, at, p.vTrack.R - 2, at, 1.5f * p.unit);
  };
  const SongModel& model = tools.model;
  for (const RowPlace& row : p.order) {
    // Row places are on the screen, already scrolled. Taking off the top of the rows and adding
    // scrollY undoes that, so a mark stays put while the view moves.
    if (!ClipsOf(model.Song(), row.row).empty())
      mark((row.top + row.bottom) / 2 - p.rows.T + model.view.scrollY, ColorOfRow(model, row.row));
  }
  const velmora_seq::Item* clip = model.Clip(model.view.openClip);
  // One bit for each pitch, so a key with many notes gets a single mark. Without an open clip no
  // bit is set.
  std::bitset<128> keys;
  for (const velmora_seq::Note& note : clip ? clip->notes : std::vector<velmora_seq::Note>())
    keys.set(note.pitch);
  const float keyHeight = SongPlaces::kKeyHeight * p.unit * model.view.rowZoom;
  // The highest key lies on top: the middle of key 127 is half a key down, that of key 0 is 127.5
  // keys down.
  for (int key = 0; key < 128; ++key)
    if (keys[key]) mark((127.5f - static_cast<float>(key)) * keyHeight, {255, 255, 200, 90});
}

}  // namespace

bool IsHandled(const SongTools& tools, SongButton button) {
  return std::any_of(tools.parts.begin(), tools.parts.end(),
                     [&](const SongPart* part) { return part->Handles(button); });
}

void PaintBars(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  g.FillRect(kGround, p.panel);
  g.DrawLine(kStrongLine, p.panel.L, p.panel.T + 46, p.panel.R, p.panel.T + 46);
  g.DrawText({p.panel.W() < 420 ? 15.f : 18.f, kText, kBoldFont, EAlign::Near}, TitleOf(tools), p.title);
  g.FillRect(kStrip, p.bottomBar);
  // Goes through the numbers up to kCount, so each button needs a place and a label, even an empty
  // one.
  for (int i = 0; i < static_cast<int>(SongButton::kCount); ++i)
    PaintButton(g, tools, static_cast<SongButton>(i));
  PaintScrollBar(g, p.hTrack, p.hThumb);
  PaintScrollBar(g, p.vTrack, p.vThumb);
  PaintMarks(g, tools);
}

}  // namespace editor
