/*
 * Draws the open clip's notes as rows of pitches beside a piano, under a ruler and a velocity
 * slider. PaintNotes lays down the still picture from back to front, and PaintNoteCursor adds the
 * lines that follow the transport. Both take positions from a NotePlaces built on the same places
 * and view, so the lines match the grid. Both return when the desk has no clip, and the helpers
 * use the clip without testing it again.
 */
#include "editor/song/note_paint.h"

#include <array>
#include <cmath>

#include "controls/text.h"
#include "editor/song/note_places.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_paint.h"
#include "framework/graphics/faces.h"
#include "support/text.h"

namespace editor {

using namespace song;
using namespace velmora_seq;
using controls::DrawFittedText;

namespace {

constexpr IColor kBlackRow{255, 20, 25, 35}, kWhiteRow{255, 32, 39, 50}, kRowLine{255, 46, 54, 68};
constexpr IColor kBeatLine{255, 66, 77, 96};
constexpr IColor kCursor{255, 255, 180, 50};

bool IsBlack(int key) {
  // One bit for each key from C up: 0x54A has bits 1, 3, 6, 8 and 10 set, the sharps in kNames.
  // Key 61 gives 61 % 12 = 1 and is black, key 60 gives 0 and is white.
  return (0x54A >> (key % 12)) & 1;
}

void PaintKeys(IGraphics& g, const NotePlaces& p, const NoteDesk& desk, IColor color, float unit) {
  // One flag for each pitch, as several chosen notes can share a key. Pitches and row keys index
  // it unchecked, so they must stay within 0 to 127.
  std::array<bool, 128> chosen{};
  for (const Note& note : desk.Clip()->notes) {
    if (desk.Has(note.identity)) chosen[note.pitch] = true;
  }
  for (int key = p.KeyAt(p.notes.B - 1); key <= p.KeyAt(p.notes.T); ++key) {
    const IRECT row = p.KeyRow(key), cell = {p.keys.L, row.T, p.keys.R, row.B};
    g.FillRect(IsBlack(key) ? kBlackRow : kWhiteRow, row);
    g.FillRect(key % 12 == 0 ? kStrongLine : kRowLine, row.FromBottom(1));
    IColor text = IsBlack(key) ? kQuiet : song::kText;
    if (key == desk.HeardKey()) {
      g.FillRect(COLOR_WHITE.WithAlpha(215), cell);
      text = COLOR_BLACK;
    } else if (chosen[key]) {
      g.FillRect(color.WithAlpha(110), cell);
      text = COLOR_WHITE;
    }
    // Names shrink with the rows: at unit 1 a row 20 high gives 14, one 9 high gives 6.3 and stays
    // blank.
    const float size = std::min(17 * unit, 0.7f * cell.H());
    if (size >= 7) g.DrawText({size, text, key % 12 == 0 ? kBoldFont : kRegularFont}, NameOfKey(key), cell);
  }
  g.FillRect(kStrongLine, {p.keys.R - 1, p.keys.T, p.keys.R, p.keys.B});
}

void PaintGrid(IGraphics& g, const NotePlaces& p, const SongModel& model, const Item& clip) {
  const TimeAxis& time = model.view.time;
  const BeatGrid grid = model.Grid();
  // Lines stand on multiples of grid.lines from the song's start, not the clip's. With a clip at
  // 3, the view at 0.3 and lines of 0.25, 13.2 rounds up to 14: beat 3.5, or 0.5 in the clip. The
  // 0.001 keeps the last line when the added steps drift. grid.lines must be above zero.
  for (double beat = std::ceil((clip.start + time.Start()) / grid.lines) * grid.lines;
       beat <= EndOf(clip) + 0.001; beat += grid.lines) {
    const float x = time.XOf(beat - clip.start);
    if (x > p.notes.R) break;
    const bool isBeat = std::fabs(beat - std::round(beat)) < 0.001;
    g.DrawLine(grid.IsBar(beat) ? kBarLine : isBeat ? kBeatLine : kRowLine, x, p.notes.T, x, p.notes.B);
  }
}

void PaintNote(IGraphics& g, const IRECT& box, const IRECT& seen, const Note& note, IColor color,
               bool isChosen) {
  // Softer notes are paler, so that a line can be read at a glance.
  const float strength = 0.45f + 0.55f * static_cast<float>(note.velocity) / 127;
  const IColor body = look::Mix(kGround, color, strength);
  const IColor face = isChosen ? look::Lighter(body, 0.35f) : body;
  g.FillRoundRect(face, box, 2);
  g.FillRect(
      COLOR_WHITE.WithAlpha(200),
      {box.L + 1, box.B - 4, box.L + 1 + (box.W() - 2) * static_cast<float>(note.velocity) / 127, box.B - 1});
  if (box.W() > 24) g.FillRect(COLOR_WHITE.WithAlpha(70), NotePlaces::Edge(box).Inset(2, 3));
  g.DrawRoundRect(isChosen ? COLOR_WHITE : look::Lighter(body, 0.3f), box, 2, isChosen ? 2 : 1);
  // Only the part in view holds the name, so a long note whose start has scrolled away still shows
  // it.
  const IRECT room = box.Intersection(seen).Inset(4, 0);
  if (room.W() > 22 && room.H() > 12)
    DrawFittedText(g,
                   {std::min(13.f, 0.5f * box.H()), ReadableOn(face, COLOR_WHITE), kMediumFont, EAlign::Near},
                   NameOfKey(note.pitch), room);
}

// What waits behind the end of the song, and a first note of the next bar.
void PaintSilent(IGraphics& g, const NotePlaces& p, const TimeAxis& time, const NoteDesk& desk,
                 IColor color) {
  const Item& clip = *desk.Clip();
  for (const Note& note : clip.notes) {
    // Played notes are left to PaintNotes, which draws them over the shade. The shade follows
    // these silent ones and so dims them too.
    if (note.start < clip.length && !desk.IsPlayed(note))
      g.FillRoundRect(look::Mix(kGround, color, 0.45f), p.Note(time, clip.length, note).Inset(1, 0), 2);
  }
  g.FillRect(COLOR_BLACK.WithAlpha(120), {time.XOf(desk.Length()), p.notes.T, p.notes.R, p.notes.B});
}

// The bars of the song, and their beats when there is room for them: "9" and "9.2".
void PaintRuler(IGraphics& g, const NotePlaces& p, const SongModel& model, const Item& clip, float unit) {
  g.FillRect(kRuler, p.corner);
  DrawFittedText(g, {14 * unit, kQuiet, kBoldFont}, "KEYS / NOTES", p.corner.Inset(4, 0));
  g.FillRect(kRuler, p.ruler);
  const TimeAxis& time = model.view.time;
  const int beats = model.Song().meterNum;
  const double beat = model.Bar() / beats;
  // The step grows from a beat to a bar, then doubles, until numbers stand 44 units apart. With 4
  // beats to a bar and 8 pixels to a beat at unit 1, 1 gives 8, 4 gives 32 and 8 gives 64, so
  // every second bar is numbered. The density must be positive for this to end.
  int every = 1;  // beats from one number to the next
  while (every * beat * time.Density() < 44 * unit) every = every < beats ? beats : 2 * every;
  g.PathClipRegion(p.ruler);
  // Rounded down to a whole step, so a number whose line is just left of the view still shows the
  // rest of its text.
  const int first = static_cast<int>((clip.start + time.Start()) / (every * beat)) * every;
  for (int i = first; i * beat <= EndOf(clip); i += every) {
    const float x = time.XOf(i * beat - clip.start);
    if (x > p.ruler.R) break;
    const bool isBar = i % beats == 0;
    const std::string bar = std::to_string(i / beats + 1);
    g.DrawLine(isBar ? kBarLine : kRowLine, x, p.ruler.T, x, p.ruler.B);
    g.DrawText({13 * unit, isBar ? song::kText : kQuiet, isBar ? kBoldFont : kRegularFont, EAlign::Near},
               isBar ? bar : bar + "." + std::to_string(i % beats + 1),
               {x + 4, p.ruler.T, x + 60, p.ruler.B});
  }
  g.PathClipRegion();
  g.FillRect(kStrongLine, {p.corner.L, p.corner.B - 1, p.ruler.R, p.corner.B});
}

void PaintVelocity(IGraphics& g, const SongTools& tools, const NoteDesk& desk) {
  const IRECT box = NotePlaces::Velocity(tools.places);
  const Note* note = desk.Find(desk.Focused());
  g.FillRoundRect(song::kFace, box, look::kCorner);
  if (note) {
    const IRECT bar = box.Inset(1.2f);
    g.FillRoundRect(song::kOn,
                    bar.FromLeft(std::max(bar.W() * static_cast<float>(note->velocity) / 127, 4.f)), 3);
  }
  g.DrawRoundRect(song::kFaceLine, box, look::kCorner);
  const std::string text = note ? "VELOCITY " + std::to_string(note->velocity) : "VELOCITY";
  DrawFittedText(g, {13 * tools.places.unit, note ? song::kText : kDark, kBoldFont}, text, box.Inset(4, 0));
}

void PaintSmallButton(IGraphics& g, const IRECT& box, const char* text, IColor face) {
  g.FillRoundRect(face, box, look::kCorner);
  g.DrawRoundRect(look::Lighter(face, 0.4f), box, look::kCorner);
  DrawFittedText(g, {12, COLOR_WHITE, kBoldFont}, text, box.Inset(4, 0));
}

// The note in the hand says where it is.
void PaintReadout(IGraphics& g, const SongTools& tools, const Item& clip, const Note& note,
                  const IRECT& box) {
  // The 0.0001 lifts a start that rounding left just short of a bar: with a bar of 4, 11.9999
  // gives floor(3.000075) = 3, so BAR 4. The max below then turns the remaining -0.0001 into 0,
  // shown as BEAT 1.00.
  const double bar = tools.model.Bar(), start = clip.start + note.start,
               bars = std::floor(start / bar + 0.0001);
  // Converted to beats of the meter: with meterDen 8, 1.5 becomes 3 and reads 4.00. The length
  // stays unconverted.
  const double beat = std::max(start - bars * bar, 0.0) * tools.model.Song().meterDen / 4;
  const std::string text = NameOfKey(note.pitch) + "  |  BAR " + std::to_string(std::lround(bars) + 1) +
                           "  |  BEAT " + FixedText(beat + 1, 2) + "  |  LENGTH " + FixedText(note.length, 2);
  const float width = 290 * tools.places.unit, height = 30 * tools.places.unit;
  const IRECT& panel = tools.places.panel;
  // Centered on the note but kept 8 inside the panel. When the panel is narrower than the card,
  // the inner max keeps the upper limit from falling below the lower, as std::clamp requires.
  const float left =
      std::clamp(box.MidX() - width / 2, panel.L + 8, std::max(panel.R - width - 8, panel.L + 8));
  const float top = std::max(box.T - height - 14, tools.places.rows.T + 4);
  const IRECT card = IRECT::Sized(left, top, width, height);
  DrawCard(g, card);
  DrawFittedText(g, {13 * tools.places.unit, COLOR_WHITE, kBoldFont}, text, card.Inset(8, 0));
}

// In beats of the clip.
void PaintLoop(IGraphics& g, const NotePlaces& p, const SongModel& model, const Item& clip) {
  const Project& song = model.Song();
  const float left = model.view.time.XOf(song.loopStart - clip.start),
              right = model.view.time.XOf(song.loopEnd - clip.start);
  // Only the fill uses the band cut to the ruler. The outline keeps the true left and right under
  // a clip region, so a loop that runs out of view shows no false end there.
  const IRECT band = IRECT{left, p.ruler.B - 16, right, p.ruler.B}.Intersection(p.ruler);
  if (!song.HasLoop() || band.Empty()) return;
  g.FillRect(kLoop, band);
  g.PathClipRegion(p.ruler);
  g.DrawRect(kLoopLine, {left, band.T, right, band.B}, 1.5f);
  g.PathClipRegion();
}

}  // namespace

// Key 60 gives 60 % 12 = 0 and 60 / 12 - 1 = 4, so C4; key 0 is C-1. The key must not be negative,
// or it would index before the table.
std::string NameOfKey(int key) {
  static constexpr const char* kNames[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
  return kNames[key % 12] + std::to_string(key / 12 - 1);
}

void PaintNotes(IGraphics& g, const SongTools& tools, const NoteDesk& desk) {
  const Item* clip = desk.Clip();
  if (!clip) return;
  const SongModel& model = tools.model;
  const TimeAxis& time = model.view.time;
  const NotePlaces p(tools.places, model.view);
  const float unit = tools.places.unit;
  const IColor color = ColorOfRow(model, model.Place(clip->identity).row);

  g.FillRect(kGround, tools.places.content);
  g.PathClipRegion({p.keys.L, p.keys.T, p.notes.R, p.notes.B});
  PaintKeys(g, p, desk, color, unit);
  // From here on notes, marquee and buttons are cut at the grid, so they can't run over the piano.
  g.PathClipRegion(p.notes);
  PaintGrid(g, p, model, *clip);
  PaintSilent(g, p, time, desk, color);
  // Set even for a note out of view, since the split button and readout need its box. It points
  // into the clip's notes, which must not change meanwhile.
  const Note* focused = nullptr;
  for (const bool isChosen : {false, true}) {  // those that are chosen lie above the others
    for (const Note& note : clip->notes) {
      if (!desk.IsPlayed(note) || desk.Has(note.identity) != isChosen) continue;
      const IRECT box = p.Note(time, desk.Length(), note);
      if (note.identity == desk.Focused()) focused = &note;
      if (box.Intersects(p.notes)) PaintNote(g, box, p.notes, note, color, isChosen);
    }
  }
  if (!tools.held.marquee.Empty()) {
    g.FillRect(look::kAccent.WithAlpha(60), tools.held.marquee);
    g.DrawRect(look::Lighter(look::kAccent, 0.4f), tools.held.marquee, 1.5f);
  }
  if (focused && desk.CanSplit())
    PaintSmallButton(g, p.SplitButton(time, p.Note(time, desk.Length(), *focused), desk.Cursor()), "SPLIT",
                     song::kOn);
  if (!desk.Chosen().empty()) PaintSmallButton(g, p.DeleteButton(), "DELETE", song::kRed);
  g.PathClipRegion();
  PaintRuler(g, p, model, *clip, unit);
  PaintLoop(g, p, model, *clip);
  PaintVelocity(g, tools, desk);
  if (focused && desk.IsMoving())
    PaintReadout(g, tools, *clip, *focused, p.Note(time, desk.Length(), *focused));
}

void PaintNoteCursor(IGraphics& g, const SongTools& tools, const NoteDesk& desk) {
  const Item* clip = desk.Clip();
  if (!clip) return;
  const SongModel& model = tools.model;
  const TimeAxis& time = model.view.time;
  const NotePlaces p(tools.places, model.view);
  const auto line = [&](double beat, IColor color) {
    const float x = time.XOf(beat), size = 12 * tools.places.unit;
    if (beat < 0 || beat > clip->length || x < p.notes.L || x > p.notes.R) return;
    g.DrawLine(color, x, p.ruler.T, x, p.notes.B, 2);
    g.PathMoveTo(x - size, p.ruler.T);
    g.PathLineTo(x + size, p.ruler.T);
    g.PathLineTo(x, p.ruler.T + 1.2f * size);
    g.PathClose();
    g.PathFill(color);
  };
  const PlayMoment now = model.Services().Now();
  // The sign is tested on now.jump, the place in the song, because the one relative to the clip is
  // also negative for a jump before the clip.
  if (const double jump = now.jump - clip->start; now.playing && now.jump >= 0 && time.Shows(jump, jump)) {
    const float x = time.XOf(jump), u = tools.places.unit;
    g.DrawDottedLine(kJump, x, p.ruler.T, x, p.notes.B, 2, 6);
    g.DrawTriangle(kJump, x - 9 * u, p.ruler.T + 2, x + 9 * u, p.ruler.T + 2, x, p.ruler.T + 14 * u, 2);
  }
  if (!tools.transport.IsPlaying()) line(desk.Cursor(), kCursor);
  // While stopped, the playhead is drawn only where it differs from the cursor; at the same place
  // it would cover it.
  const double position = tools.transport.Position() - clip->start;
  if (tools.transport.IsPlaying() || std::fabs(position - desk.Cursor()) > 0.001) line(position, kPlayhead);
}

}  // namespace editor
