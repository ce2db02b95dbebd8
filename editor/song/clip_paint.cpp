/*
 * Paints a row of the timeline and what is held above the rows, and tells which clips sound at the
 * moment. PaintTimeline lays down the ground and grid, lets a ClipPainter draw the clips, and puts
 * crossfades, hints and the unlink strip on top. PaintHeld draws over that: clips on their way to
 * other rows, or the marquee, or the buttons of the focused clip. Both use ClipPainter, which
 * collects frames and narrow bodies and paints the rest of them when it is destroyed, so its scope
 * decides what lies above what.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

#include "controls/text.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_paint.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/plan.h"
#include "support/text.h"

// Rows with their clips, and what a hand holds above them.
namespace editor {

using namespace song;
using namespace velmora_seq;

namespace {

constexpr float kPlainClip = 10;  // units: narrower ones are bodies only, or they would run into one bar
// Narrower clips get square corners and no label; the edge for stretching needs twice this width.
constexpr float kLabelRoom = 26;
constexpr float kCorner = 3;

// The grid shines through everything but clips.
void PaintGrid(IGraphics& g, const SongTools& tools, const IRECT& box) {
  const TimeAxis& time = tools.model.view.time;
  const BeatGrid grid = tools.model.Grid();
  // The small addition keeps the line at the song's end, even if adding up steps has carried the
  // beat slightly past it.
  const double end = std::min(time.Start() + time.Shown(), time.Length() + 0.001);
  // Starts with the first line at or after the left edge: with lines every 0.5 beats and a view
  // from 3.2, ceil(6.4) * 0.5 = 3.5.
  for (double beat = std::ceil(time.Start() / grid.lines) * grid.lines; beat <= end; beat += grid.lines) {
    const float x = time.XOf(beat);
    g.DrawLine(grid.IsBar(beat) ? kBarLine : kGrid, x, box.T, x, box.B);
  }
}

// The short form matters only for clips with several played notes, where it is the bare number.
// Audio clips and single notes return the same text either way.
std::string LabelOf(const Item& clip, float heard, bool isShort) {
  if (!clip.samplePath.empty()) {
    std::string name = std::filesystem::path(clip.samplePath).stem().string();
    if (name.empty()) name = "AUDIO";
    // Differences up to 0.01 count as unstretched, so a rate of 1.005 adds nothing to the name.
    const bool isStretched = clip.resample && std::fabs(clip.rate - 1) > 0.01f;
    return isStretched ? name + " (" + FixedText(clip.rate, 2) + "x)" : name;
  }
  // After a clip was shortened, some of its notes wait behind its end.
  const auto isPlayed = [&](const Note& note) { return IsPlayed(note, heard); };
  const auto notes = std::count_if(clip.notes.begin(), clip.notes.end(), isPlayed);
  if (isShort && notes > 1) return std::to_string(notes);
  const std::string text =
      notes == 0   ? "MIDI..."
      : notes == 1 ? NameOfKey(std::find_if(clip.notes.begin(), clip.notes.end(), isPlayed)->pitch)
                   : std::to_string(notes) + " NOTES";
  return clip.linkId != 0 ? text + " [L]" : text;
}

// Paints the clips of one lane, in the order in which Paint is called. It holds the clip region of
// the graphics from constructor to destructor, and keeps pointers to clips, so their vector must
// not change in between.
class ClipPainter {
 public:
  ClipPainter(IGraphics& graphics, const SongTools& tools, blocks::WavePicture& waves, const IRECT& lane,
              IColor color)
      : g(graphics), mTools(tools), mWaves(waves), mLane(lane), mColor(color) {
    g.PathClipRegion(mLane);
  }
  // The ends of what is chosen are seen below other clips, too.
  ~ClipPainter() {
    // The last run of narrow bodies is still waiting here, since AddPlain paints one only when the
    // next begins. Frames follow, and the region is lifted last so that it still cuts them.
    PaintPlain();
    for (const IRECT& box : mChosen) PaintFrame(box, COLOR_WHITE, 2);
    g.PathClipRegion();
  }

  void Paint(const Item& clip, const IRECT& box, bool sounds) {
    if (box.Empty()) return;  // it waits behind the song's end
    const bool isChosen = mTools.model.selection.Has(clip.identity);
    // Taken before the early returns, so that narrow clips count as covering, too. What is kept is
    // how far the clips before this one reach.
    const float before = std::exchange(mCovered, std::max(mCovered, box.R));
    const IColor body = isChosen || sounds ? mStrongBody : mBody;
    // Narrow clips get no frame, so a lighter body is the only sign that they are chosen.
    if (box.W() < kPlainClip) return AddPlain(box, isChosen ? look::Lighter(body, 0.5f) : body);
    IRECT seen = box.Intersection(mLane);
    if (seen.Empty()) return;
    const bool isSmall = box.W() < kLabelRoom;
    if (isSmall)
      g.FillRect(body, box);
    else
      g.FillRoundRect(Shade{look::Lighter(body, 0.06f), look::Darker(body, 0.12f)}, box, kCorner);
    if (clip.samplePath.empty()) {
      // What lies below sounds with it, and shines through.
      for (const auto& [below, place] : mPainted)
        if (place.R > box.L + 1) PaintNotes(*below, place, place.Intersection(seen), mNotesBelow);
      PaintNotes(clip, box, seen, mNotes);
      // Added after the loop, or the clip would find itself among those below.
      mPainted.emplace_back(&clip, box);
    } else {
      PaintWave(clip, box, seen);
    }
    if (isChosen) {
      PaintChosen(clip, box);
      // The white frame waits for the destructor, since a later clip would paint over it.
      mChosen.push_back(box);
    } else {
      PaintFrame(box, sounds ? mNotes : mFrame, 1);
    }
    // The label moves behind whatever covers the beginning: if an earlier clip ends at 120 and
    // this one runs from 100 to 200, the text starts from 120.
    if (isSmall) return;
    // Where the clip before it fades out, nothing can be read.
    if (!clip.samplePath.empty()) seen.L = std::max(seen.L, before);
    if (seen.W() < kLabelRoom || box.H() < kLabelRoom) return;
    PaintLabel(clip, seen.Inset(4, 2).FromTop(16 * mTools.places.unit));
  }

 private:
  // Bodies that can't be told apart are painted as one.
  void AddPlain(const IRECT& box, IColor color) {
    const float right = std::max(box.R - (box.W() > 2.5f ? 1 : 0), box.L + 0.5f);
    if (!mPlain.Empty() && mPlainColor == color && box.L <= mPlain.R + 0.4f) {
      mPlain.R = std::max(mPlain.R, right);
      return;
    }
    // Paints the finished run before its rectangle is replaced.
    PaintPlain();
    mPlain = {box.L, box.T, right, box.B};
    mPlainColor = color;
  }
  // Doesn't empty mPlain: one caller replaces it right afterwards, and the other is the
  // destructor.
  void PaintPlain() {
    if (!mPlain.Empty()) g.FillRect(mPlainColor, mPlain);
  }
  void PaintNotes(const Item& clip, const IRECT& box, const IRECT& seen, IColor color) {
    if (clip.notes.empty()) return;
    const float unit = mTools.places.unit;
    // Built from all notes, even those behind the clip's end, so the others keep their heights
    // when the clip is shortened.
    const NoteHeights heights(clip.notes, box, unit);
    // One key's share of the room, within limits. With a unit of 1, a clip 70 high has a room of
    // 45, and 12 keys give 45 / 13, about 3.5 pixels.
    const float thick = std::clamp(heights.room.H() / (heights.keys + 1), 2.f, 5 * unit);
    // The box stands for the heard length only, so that is what its width is divided by.
    const float heard = HeardLength(mTools.model.Song(), clip), beat = box.W() / heard;
    for (const Note& note : clip.notes) {
      if (!IsPlayed(note, heard)) continue;
      const float left = std::max(box.L + note.start * beat, seen.L);
      // Ends a pixel early so that repeated notes stay apart, but is at least 2 wide. At 40 pixels
      // a beat, a quarter of a beat from beat 1 is drawn from 40 to 49 within the box, and one of
      // 0.05 beats from 40 to 42.
      const float right =
          std::min(std::max(left + 2, box.L + (note.start + note.length) * beat - 1), seen.R - 1);
      if (right <= left) continue;
      const float y = heights.YOf(note.pitch);
      g.FillRect(color, {left, y - thick / 2, right, y + thick / 2});
    }
  }
  void PaintWave(const Item& clip, const IRECT& box, const IRECT& seen) {
    const auto sample = mTools.model.Services().SampleOf(clip.samplePath);
    // Without a sample the clip keeps its body, frame and label, and only the wave is left out.
    if (!sample) return;
    // Frames of the sample per beat at a rate of 1: 48000 a second at tempo 120 make 24000. The
    // lower limit keeps a tempo of zero out of the division.
    const double perBeat = sample->sampleRate * 60 / std::max(mTools.model.Song().tempo, 10.0);
    // A copy is shortened, so offset and length fit what is heard while the song's clip stays as
    // it is.
    Item heard = clip;
    Shorten(heard, HeardLength(mTools.model.Song(), clip));
    // The rate says how much of the sample passes in a beat: 4 beats at rate 1.5 and 24000 frames
    // a beat cover 144000 frames.
    mWaves.Draw(g, {sample, heard.sourceOffset * perBeat, heard.length * clip.rate * perBeat, clip.reverse},
                {box.L, box.T + 16 * mTools.places.unit, box.R, box.B - 2}, seen, mNotes);
    // Sets the lane's region again after the wave, as the frame, the label and the clips that
    // follow rely on it.
    g.PathClipRegion(mLane);
  }
  // All of it, or the number of notes, or nothing: what can't be read is no label.
  void PaintLabel(const Item& clip, const IRECT& box) {
    const IText text(12.5f * mTools.places.unit, COLOR_WHITE, kMediumFont, EAlign::Near);
    const float heard = HeardLength(mTools.model.Song(), clip);
    std::string label = LabelOf(clip, heard, false);
    // The short form is tried only if the full one is too wide. Then a text may still exceed its
    // box by a third, so one of 100 needs at least 75; beyond that nothing is drawn.
    if (g.TextWidth(text, label) > box.W()) label = LabelOf(clip, heard, true);
    if (g.TextWidth(text, label) * 0.75f <= box.W()) controls::DrawFittedText(g, text, label, box);
  }
  // The rounded frame is inset by half its line, so the stroke stays within the box. The limit is
  // the one by which Paint chooses square or rounded bodies, and the two have to agree.
  void PaintFrame(const IRECT& box, IColor color, float line) {
    if (box.W() < kLabelRoom)
      g.DrawRect(color, box, line);
    else
      g.DrawRoundRect(color, box.Inset(line / 2), kCorner, line);
  }
  // With the edge that stretches it.
  void PaintChosen(const Item& clip, const IRECT& box) {
    g.FillRect(COLOR_WHITE.WithAlpha(38), box);
    // Handles on the left concern the focused clip alone; other chosen ones show their edge at the
    // end.
    const bool atStart = mTools.held.handlesOnLeft && clip.identity == mTools.model.selection.Focused();
    if (box.W() > 2 * kLabelRoom)
      g.FillRoundRect(COLOR_WHITE.WithAlpha(90), SongPlaces::ClipEdge(box, atStart).Inset(2), 2);
  }

  IGraphics& g;
  const SongTools& mTools;
  blocks::WavePicture& mWaves;
  const IRECT mLane;
  const IColor mColor;
  // Members are initialised in the order of their declaration, so mColor has to stay above the
  // colours mixed from it.
  const IColor mBody = look::Mix(kGround, mColor, 0.65f), mStrongBody = look::Mix(kGround, mColor, 0.82f);
  const IColor mFrame = look::Lighter(mColor, 0.15f), mNotes = look::Lighter(mColor, 0.5f);
  const IColor mNotesBelow = look::Mix(kGround, mColor, 0.25f);
  float mCovered = 0;  // by the clips so far
  IRECT mPlain;
  IColor mPlainColor;
  std::vector<IRECT> mChosen;
  std::vector<std::pair<const Item*, IRECT>> mPainted;  // with notes
};

// Where two audio clips overlap, each of them gives way.
void PaintCrossfades(IGraphics& g, const SongTools& tools, const RowPlace& place) {
  const AudioTrack& track = tools.model.Song().audioTracks[place.row - kFirstAudioRow];
  const TimeAxis& time = tools.model.view.time;
  const float top = place.top + 9 * tools.places.unit, bottom = place.bottom - 9 * tools.places.unit;
  for (const auto& fades : CompileAudioCrossfades(track)) {
    for (const AudioCrossfade& fade : fades) {
      const float from = std::max(time.XOf(fade.start), tools.places.lanes.L);
      const float to = std::min(time.XOf(fade.end), tools.places.lanes.R);
      if (to - from < 2) continue;
      g.PathClear();
      // Runs one step too far so that the curve reaches its end: from 10 to 13 the points lie at
      // 10, 12 and 13.
      for (float x = from; x < to + 2; x += 2) {
        // The gain is read slightly before the right end, so the last point still gets a value
        // from within the fade.
        const double beat = time.TimeAt(std::min(x, to - 0.01f));
        g.PathLineTo(std::min(x, to), bottom - static_cast<float>(fade.Gain(beat)) * (bottom - top));
      }
      // The same path is stroked twice, a wide dark line under a thin coloured one, so it must
      // outlast the first stroke.
      g.PathStroke({220, 10, 15, 25}, 4, EJoin::Round, true);
      const bool falls = fade.kind == AudioCrossfade::kFadeOut || fade.kind == AudioCrossfade::kMakeRoom;
      g.PathStroke(falls ? IColor{255, 255, 195, 90} : IColor{255, 155, 245, 255}, 1.8f, EJoin::Round);
    }
  }
}

void PaintStrip(IGraphics& g, const SongPlaces& p, float top) {
  const IRECT strip{p.content.L, top, p.lanes.R, top + 26 * p.unit}, box = p.Strip(top);
  g.FillRect(kStrip, strip);
  g.FillRoundRect({245, 140, 36, 48}, box);
  g.DrawRoundRect({255, 255, 90, 110}, box);
  controls::DrawFittedText(g, {11 * p.unit, COLOR_WHITE, kBoldFont}, "UNLINK", box);
}

void PaintHint(IGraphics& g, const SongTools& tools, const IRECT& box, IColor color, const char* text) {
  controls::DrawFittedText(g, {13 * tools.places.unit, color.WithAlpha(150), kMediumFont}, text, box);
}

// Where no block listens, nobody hears what lies on the first audio track. It says so behind its last clip,
// or wherever that clip's buttons leave room.
void PaintUnheard(IGraphics& g, const SongTools& tools, const RowPlace& place, const IRECT& lane) {
  const SongPlaces& p = tools.places;
  const float u = p.unit;
  const std::vector<Item>& clips = ClipsOf(tools.model.Song(), place.row);
  // The clip that ends last need not be the last one in the list, as a long one may outlast those
  // that begin after it. The list must not be empty here; PaintTimeline checks that.
  const auto last = std::max_element(clips.begin(), clips.end(),
                                     [](const Item& a, const Item& b) { return EndOf(a) < EndOf(b); });
  const IRECT clip = p.Clip(tools.model.view.time, place, *last);
  const bool isChosen = std::any_of(clips.begin(), clips.end(), [&](const Item& clip) {
    return tools.model.selection.Has(clip.identity);  // a pull at others scrolls
  });
  const std::string text = std::string("TO HEAR IT, ") + (isChosen ? "PULL" : "TAP IT, THEN PULL") +
                           " IT ONTO \"+ ADD AUDIO TRACK\"";
  const IText style(12 * u, COLOR_WHITE, kBoldFont);
  const float width = std::min(g.TextWidth(style, text) + 16 * u, lane.W()), gap = 6 * u;
  // In order of preference: behind the clip, behind one of its buttons, before the clip, and at
  // either end of the lane.
  std::vector<float> places{clip.R + gap};
  for (const IRECT& button : p.clipButtons)
    if (!button.Empty()) places.push_back(button.R + gap);
  places.insert(places.end(), {clip.L - gap - width, lane.L, lane.R - width});
  IRECT box;
  for (const float x : places) {
    const float left = std::clamp(x, lane.L, std::max(lane.R - width, lane.L));
    const IRECT wanted = IRECT::Sized(left, clip.MidY() - 11 * u, width, 22 * u);
    // The first place is kept as a fallback, so the text is shown even when buttons lie on all of
    // them.
    if (box.Empty()) box = wanted;
    const bool isFree = std::none_of(p.clipButtons.begin(), p.clipButtons.end(), [&](const IRECT& button) {
      return !button.Empty() && button.Intersects(wanted);
    });
    if (!isFree) continue;
    box = wanted;
    break;
  }
  g.FillRoundRect(kGround.WithAlpha(225), box, kCorner);
  g.DrawRoundRect(kAudio, box, kCorner);
  controls::DrawFittedText(g, style, text, box.Inset(6 * u, 0));
}

}  // namespace

// Empty when nothing plays or the row is silent. A solo on any track, of either sort, silences the
// audio tracks without one.
std::vector<uint32_t> SoundingClips(const SongTools& tools, int row) {
  std::vector<uint32_t> sounding;
  const PlayMoment now = tools.model.Services().Now();
  const Project& song = tools.model.Song();
  const bool isAudio = KindOfRow(row) == RowKind::kAudio;
  if (!now.playing) return sounding;
  const TrackSwitches switches(song);
  const bool anySolo = switches.soloed != 0 || switches.audioSoloed;
  const bool isHeard = isAudio ? !song.audioTracks[row - kFirstAudioRow].muted &&
                                     (!anySolo || song.audioTracks[row - kFirstAudioRow].solo)
                               : (switches.Audible() >> row & 1) != 0;
  if (!isHeard) return sounding;
  for (const Item& clip : ClipsOf(song, row)) {
    const double at = now.beat - clip.start;
    // The end is exclusive: of two clips that meet at beat 8, only the second sounds there.
    if (at < 0 || at >= clip.length) continue;
    // Audio sounds throughout its clip, but a clip with notes only while one of them is held, so
    // rests leave it dark.
    const bool sounds = isAudio || std::any_of(clip.notes.begin(), clip.notes.end(), [&](const Note& note) {
                          return note.start <= at && at < note.start + note.length && IsPlayed(note, clip);
                        });
    if (sounds) sounding.push_back(clip.identity);
  }
  return sounding;
}

// Leaves 19 units above the notes, where the label lies, and 6 below them. Without notes, keys and
// base keep their defaults.
NoteHeights::NoteHeights(const std::vector<Note>& notes, const IRECT& clip, float unit)
    : room{clip.L, clip.T + 19 * unit, clip.R, clip.B - 6 * unit} {
  if (notes.empty()) return;
  const auto [low, high] = std::minmax_element(
      notes.begin(), notes.end(), [](const Note& a, const Note& b) { return a.pitch < b.pitch; });
  // At least 12 keys are shown, with the notes in their middle. Pitches 60 and 64 give 62 - 6 = 56
  // as base, while 48 and 72 need 24 keys from 48.
  keys = static_cast<float>(std::max(high->pitch - low->pitch, 12));
  base = static_cast<float>(low->pitch + high->pitch) / 2 - keys / 2;
}

namespace {

// "R" alone doesn't record a voice: the song can be heard with it.
const char* TextOfEmptyRow(const SongTools& tools, int row) {
  if (row > kFirstAudioRow) return "+ TAP TO LOAD AUDIO FILE";
  const bool isArmed = std::any_of(tools.parts.begin(), tools.parts.end(), [row](const SongPart* part) {
    return part->Handles(HeaderButton::kArm, row) && part->IsOn(HeaderButton::kArm, row);
  });
  if (!isArmed) return "FEEDS VOCODERS AND SIDECHAINS - TAP TO LOAD AUDIO FILE";
  return tools.model.IsRecording() ? "RECORDING" : "PRESS REC TO RECORD YOUR VOICE";
}

}  // namespace

// Counts the clips whose wave can be drawn now, by the same condition that PaintWave uses.
size_t ClipsWithWaves(const SongTools& tools, int row) {
  const std::vector<Item>& clips = ClipsOf(tools.model.Song(), row);
  return static_cast<size_t>(std::count_if(clips.begin(), clips.end(), [&](const Item& clip) {
    return !clip.samplePath.empty() && tools.model.Services().SampleOf(clip.samplePath);
  }));
}

void PaintTimeline(IGraphics& g, const SongTools& tools, const RowPlace& place, blocks::WavePicture& waves) {
  const SongPlaces& p = tools.places;
  const SongModel& model = tools.model;
  const int row = place.row;
  // The ground and grid fill the whole timeline box, while clips and hints keep to the part within
  // the lanes.
  const IRECT box = p.Timeline(place), lane = box.Intersection(p.lanes);
  g.FillRect(row % 2 == 0 ? kRowEven : kRowOdd, box);
  PaintGrid(g, tools, box);
  g.DrawLine(kLine, box.L, box.B - 1, box.R, box.B - 1);
  const std::vector<Item>& clips = ClipsOf(model.Song(), row);
  if (row == kGlobalRow)
    PaintHint(g, tools, lane, kGlobal, "GLOBAL AUTOMATION (MACROS & FX) - USE ENVELOPE LANE BELOW");
  else if (clips.empty() && row >= kFirstAudioRow)
    PaintHint(g, tools, lane, kAudio, TextOfEmptyRow(tools, row));

  const std::vector<uint32_t> sounding = SoundingClips(tools, row);
  // Clips on their way to another row are left out here, as PaintHeld shows them at their goal.
  // Pulled sideways only, they have already moved in the song and are painted as usual.
  const auto* away = tools.held.rowsDown != 0 ? tools.held.clips : nullptr;
  {
    // The braces end the painter before the crossfades: its destructor paints the frames below
    // them and lifts the clip region.
    ClipPainter painter(g, tools, waves, lane, ColorOfRow(model, row));
    for (const Item& clip : clips) {
      if (!model.view.time.Shows(clip.start, EndOf(clip)) || (away && away->contains(clip.identity)))
        continue;
      const bool sounds = std::find(sounding.begin(), sounding.end(), clip.identity) != sounding.end();
      painter.Paint(clip, p.Clip(model.view.time, place, clip), sounds);
    }
  }
  if (row >= kFirstAudioRow) PaintCrossfades(g, tools, place);
  if (row == kFirstAudioRow && !clips.empty() && !model.Services().HasListeningBlock())
    PaintUnheard(g, tools, place, lane);
  // The value is the strip's top, and zero or less means that the row has none.
  if (place.unlink > 0) PaintStrip(g, p, place.unlink);
}

namespace {

// Stretching shows two arrowheads and a pair of bars in the middle, whatever the side. The length
// shows one head pointing away from the clip and a bar at the end next to it.
void PaintSizeSign(IGraphics& g, const IRECT& box, bool stretch, bool onLeft, float u) {
  const float left = box.L + 9 * u, right = box.R - 9 * u, y = box.MidY(), head = 4 * u, bar = 7 * u;
  const auto line = [&](float x1, float y1, float x2, float y2) {
    g.DrawLine(COLOR_WHITE, x1, y1, x2, y2, 1.8f * u, EEnds::Round);
  };
  // The second argument is the direction, 1 for right and -1 for left; the head's lines run back
  // from the tip against it.
  const auto arrow = [&](float tip, float way) {
    line(tip, y, tip - way * head, y - head);
    line(tip, y, tip - way * head, y + head);
  };
  line(left, y, right, y);
  if (stretch || !onLeft) arrow(right, 1);
  if (stretch || onLeft) arrow(left, -1);
  if (stretch) {
    for (const float x : {box.MidX() - 3 * u, box.MidX() + 3 * u}) line(x, y - bar, x, y + bar);
  } else {
    const float x = onLeft ? right : left;
    line(x, y - bar, x, y + bar);
  }
}

void PaintClipButtons(IGraphics& g, const SongTools& tools) {
  const SongPlaces& p = tools.places;
  const Item* clip = tools.model.FocusedClip();
  if (!clip) return;
  const float u = p.unit;
  // False for a button that got no place, so neither its text nor its sign is painted.
  const auto face = [&](ClipButton button, IColor color) {
    const IRECT& box = p.Of(button);
    if (box.Empty()) return false;
    g.DrawShadow(box);
    g.FillRoundRect(color, box);
    g.DrawRoundRect(COLOR_WHITE.WithAlpha(200), box);
    return true;
  };
  const auto labelled = [&](ClipButton button, IColor color, const std::string& text) {
    if (face(button, color))
      controls::DrawFittedText(g, {12 * u, COLOR_WHITE, kBoldFont}, text, p.Of(button).Inset(3, 0));
  };
  const IColor on{255, 30, 110, 145}, off{255, 38, 44, 54};
  if (face(ClipButton::kLength, {255, 50, 125, 95}))
    PaintSizeSign(g, p.Of(ClipButton::kLength), false, tools.held.handlesOnLeft, u);
  if (face(ClipButton::kStretch, {255, 45, 105, 140}))
    PaintSizeSign(g, p.Of(ClipButton::kStretch), true, false, u);
  labelled(ClipButton::kSplit, {255, 210, 115, 25}, "SPLIT");
  labelled(ClipButton::kSlide, on, "SLIDE");
  labelled(ClipButton::kReverse, clip->reverse ? on : off, "REVERSE");
  labelled(ClipButton::kResample, clip->resample ? on : off,
           "RESAMPLE " + (clip->resample ? FixedText(clip->rate, 2) + "x" : std::string("1.0")));
  labelled(ClipButton::kUnlink, {255, 55, 75, 100}, "UNLINK");
  if (!face(ClipButton::kDelete, {255, 205, 40, 60})) return;
  const IRECT cross = p.Of(ClipButton::kDelete).Inset(10 * u);
  g.DrawLine(COLOR_WHITE, cross.L, cross.T, cross.R, cross.B, 2.5f * u, EEnds::Round);
  g.DrawLine(COLOR_WHITE, cross.L, cross.B, cross.R, cross.T, 2.5f * u, EEnds::Round);
}

}  // namespace

// Shows one of three things, and the early returns keep them apart. The pointers in held belong to
// the gesture that moves clips, which sets both together and clears them when it ends.
void PaintHeld(IGraphics& g, const SongTools& tools, blocks::WavePicture& waves) {
  const SongPlaces& p = tools.places;
  const SongModel& model = tools.model;
  if (const ClipSet* clips = tools.held.clips; clips && tools.held.rowsDown != 0) {
    for (const RowPlace& from : p.order) {
      // Nothing is shown for a row whose goal has no place.
      const RowPlace* to = p.Find(from.row + tools.held.rowsDown);
      if (!to) continue;
      // One painter for each goal, so the clips take on that row's colour and are cut to its lane.
      ClipPainter painter(g, tools, waves, p.Timeline(*to).Intersection(p.lanes), ColorOfRow(model, to->row));
      for (const Item& clip : ClipsOf(model.Song(), from.row))
        if (clips->contains(clip.identity) && tools.held.going->contains(clip.identity))
          painter.Paint(clip, p.Clip(model.view.time, *to, clip), false);
    }
    return;
  }
  if (!tools.held.marquee.Empty()) {
    const IRECT frame = tools.held.marquee.Intersection(p.lanes);
    g.FillRect({50, 64, 160, 255}, frame);
    g.DrawRect({220, 140, 200, 255}, frame, 1.5f);
    return;
  }
  // Clips pulled within their row get here, too, and their buttons stay hidden until they are let
  // go.
  if (!tools.held.clips) PaintClipButtons(g, tools);
}

}  // namespace editor
