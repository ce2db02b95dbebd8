/*
 * Turns a press in the note view into a gesture and carries that gesture out on the open clip.
 * PressNotes tries the buttons first, then the ruler and the piano keys, and last the notes, where
 * the chosen tool decides. The gesture then gets the pointer through Move, Hold and Release; it
 * stays in charge by returning null, or hands over by returning another gesture. What is chosen
 * and what is edited go through NoteDesk, which also brings linked copies along. A drag that edits
 * keeps one SongEdit for as long as it lasts, so it is a single undo step.
 */
#include "editor/song/note_gestures.h"

#include <cmath>

#include "editor/song/song_gestures.h"
#include "instrument/sequencer/clip_cuts.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kFrameAfter = 0.25;  // seconds until a press on no note draws a frame
constexpr float kFingerHeight = 52;   // a note is kept so far above the finger that holds it
constexpr float kShortest = 0.01f;    // beats, without a grid
constexpr double kHair = 0.001;       // likewise
constexpr double kPlayed = 1.25;      // a quarter note that was played is somewhat shorter than a beat
constexpr double kNarrow = 16;        // units: finer lines than these would be hard to hit

// Built afresh for each use, since the view may scroll while a gesture is under way and older
// places would be off.
NotePlaces PlacesOf(const SongTools& tools) {
  return {tools.places, tools.model.view};
}

// Moves the chosen notes, or stretches them if the press was on the edge of one. The edit is
// opened by the first move, so a mere tap leaves the song as it was.
class MoveNotes final : public SongGesture {
 public:
  MoveNotes(SongTools& tools, NoteDesk& desk, const Note& note, bool stretches, const SongPointer& at)
      : mTools(tools),
        mDesk(desk),
        mNote(note),
        mFirst(note.start),
        mStretches(stretches),
        mBeat(tools.model.view.time.TimeAt(at.x)) {
    mKey = PlacesOf(tools).KeyAt(at.y);
    // Together with the key, this tells where on the note the pointer sits, and still does when
    // the view has scrolled.
    mGrip = at.y - PlacesOf(tools).TopOf(mKey);
    mHeard = note.pitch;
    // From afar the grid has bars alone. A note moves by its own length even there, and gets shorter by half.
    const TimeAxis& time = tools.model.view.time;
    const double lines = std::max(note.length * kPlayed / (stretches ? 2 : 1), kNarrow / time.Density());
    mStep = tools.model.Grid(std::min(time.Shown(), BeatGrid::ShownFor(lines))).step;
    // A note that swing has put late on the doubled grid belongs to that grid. With a step of
    // 0.25, one that lies late among steps of 0.5 moves by 0.5.
    if (!stretches && desk.LiesLate(note.start, 2 * mStep)) mStep *= 2;  // however short it is
  }
  // In the destructor, so that the flag falls however the gesture ends.
  ~MoveNotes() override { mDesk.SetMoving(false); }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kBothWays; }

  SongGesturePtr Move(const SongPointer& at) override {
    if (!mDesk.Clip()) return nullptr;
    if (!mEdit) {
      mDesk.SetMoving(true);
      mEdit = std::make_unique<SongEdit>(mTools.model);
      const Item* clip = mDesk.Clip();  // it lies elsewhere if notes that were played have just come in
      if (!clip) return nullptr;
      mDrag = NoteDrag(*clip, mDesk.Chosen());
      // The pressed note may not be the earliest of the chosen ones. If it lies at 2.03 and
      // another at 2.00, the drag snaps the one at 2.00 and the rest keep their distance.
      for (const Note& note : clip->notes)
        if (mDesk.Has(note.identity)) mFirst = std::min(mFirst, note.start);
    }
    // The whole way since the press, not since the last move: rounding to the grid doesn't add up
    // over a long drag.
    const double way = mTools.model.view.time.TimeAt(at.x) - mBeat;
    const double density = mTools.model.view.time.Density();
    if (mStretches) {
      const double end = std::min(mNote.start + mNote.length, mDesk.Length());  // where it is seen
      const double to = at.Pull(end, way, density, [this](double beat) { return mDesk.Snap(beat, mStep); });
      // What a note may shrink to: one step on the grid, or a hundredth of a beat when the pointer
      // is free of it.
      const double shortest = at.isFree ? kShortest : mStep;
      Change(
          [&](Item& its) { mDrag.Stretch(its, static_cast<float>(to - end), static_cast<float>(shortest)); });
      return nullptr;
    }
    // A strummed chord lies on the beat with its first note, whichever is held. Where the grid swings, whole
    // steps lead beside it.
    const double late = at.isFree ? 0 : mDesk.LateBy(mStep);
    // With swing, the snapping itself finds the late lines, so no step is passed on, neither here
    // nor to the drag below. A snapped start doesn't go before the clip's beginning.
    double start = at.Pull(
        mFirst, way, density, [this](double beat) { return std::max(mDesk.SnapNote(beat, mStep), 0.0); },
        late > 0 ? 0 : mStep);
    if (late > 0) {  // the clip's end cuts what is late in its last step
      const double last = mDesk.SnapDownNote(mFirst + mDrag.Ahead(mDesk.Length()) + late + kHair, mStep);
      // The limit is at least where the first note lay, so notes that are already beyond the last
      // line aren't pulled back by it.
      start = std::min<double>(start, std::max<double>(last, mFirst));
    }
    const int keys = KeysAway(at);
    const auto step = static_cast<float>(at.isFree || late > 0 ? 0 : mStep);
    // The distance is counted from the first chosen note. Notes that come to lie late may then be
    // cut at the end of their step: one at 0.6 on a step of 0.5 can get 0.4 beats, to end at 1.0.
    Change([&](Item& its) {
      mDrag.Move(its, static_cast<float>(start) - mFirst, keys, step, static_cast<float>(late));
      for (Note& note : its.notes)
        if (late > 0 && mDesk.Has(note.identity)) mDesk.EndInStep(note, mStep);
    });
    const Note* now = mDesk.Find(mNote.identity);
    // Sounds once for each new pitch, not at every move. The pitch is read back after the edit, so
    // what is heard is what the note has become.
    if (now && std::exchange(mHeard, now->pitch) != now->pitch)
      mDesk.Audition(now->pitch, now->velocity, now->tag);
    return nullptr;
  }
  void Release(const SongPointer& at) override {
    // A press on one of several chosen notes keeps them all, as they may be about to be dragged.
    // If no drag came, the tap meant this one alone. With Ctrl it was an addition, and the others
    // stay.
    if (!mEdit && !at.mod.C && mDesk.Has(mNote.identity)) mDesk.Choose({mNote.identity});
  }

 private:
  // A finger that goes sideways changes no key, however it slants. Once it goes up or down, it sees what it
  // holds.
  int KeysAway(const SongPointer& at) {
    const NotePlaces p = PlacesOf(mTools);
    if (!at.mod.IsTouch()) return p.KeyAt(at.y) - mKey;
    // Compares with where the grip is now, so scrolling counts too. With keys 20 high, more than
    // 10 up or down lifts the note. It stays lifted even if the finger comes back, or the key
    // would jump between two ways of reading it.
    mIsLifted = mIsLifted || std::fabs(at.y - p.TopOf(mKey) - mGrip) > p.keyHeight / 2;
    return mIsLifted ? p.KeyAt(at.y - kFingerHeight) - mKey : 0;
  }
  template <class F>
  void Change(F change) {
    // Needs the edit that the first move opened.
    mDesk.Change(*mEdit, change);
  }

  SongTools& mTools;
  NoteDesk& mDesk;
  const Note mNote;  // the one that was pressed, as it was
  float mFirst;      // where the first of the chosen ones lay
  const bool mStretches;
  // In beats rather than on the screen, so it holds while the view scrolls at its edge.
  const double mBeat;
  double mStep = 0;
  int mKey = 0, mHeard = 0;
  float mGrip = 0;  // below the key's upper edge
  bool mIsLifted = false;
  std::unique_ptr<SongEdit> mEdit;
  NoteDrag mDrag;
};

// Chooses what the frame touches; with Shift or Ctrl in addition to what was chosen.
class NoteFrame final : public SongGesture {
 public:
  // Begins where the press was, not where the pointer has got to during the hold. Moving at once
  // shows the frame before the pointer stirs, and needs what was chosen before to be noted first.
  NoteFrame(SongTools& tools, NoteDesk& desk, const SongPointer& at)
      : mTools(tools), mDesk(desk), mBeat(tools.model.view.time.TimeAt(at.pressX)) {
    mKey = PlacesOf(tools).KeyAt(at.pressY);
    if (at.mod.S || at.mod.C) mBefore = desk.Chosen();
    Move(at);
  }
  ~NoteFrame() override {
    // The marquee is shared with what paints the song, and would outlast the gesture.
    mTools.held.marquee = {};
    mTools.model.Touch();
  }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kBothWays; }

  SongGesturePtr Move(const SongPointer& at) override {
    const Item* clip = mDesk.Clip();
    if (!clip) return nullptr;
    const TimeAxis& time = mTools.model.view.time;
    const NotePlaces p = PlacesOf(mTools);
    const double beat = time.TimeAt(at.x), from = std::min(beat, mBeat), to = std::max(beat, mBeat);
    const auto [low, high] = std::minmax({p.KeyAt(at.y), mKey});
    // Higher keys lie further up, so the upper edge of the key below the lowest one closes the
    // frame. From key 60 to 64 it reaches from the top of 64 to the top of 59.
    mTools.held.marquee = {time.XOf(from), p.TopOf(high), time.XOf(to), p.TopOf(low - 1)};
    // Starts over from the earlier choice at each move, so notes that the frame has left again are
    // dropped.
    NoteChoice chosen = mBefore;
    // A note of the bar before that rings into this one for a hair isn't meant.
    const double hair = std::min<double>(kBeside, 2 * at.Slack() / time.Density());
    for (const Note& note : clip->notes) {
      // At most half the note, or a very short one could never be caught. With a hair of 0.1, a
      // note of 0.04 beats at 2.0 is tested at its middle, 2.02.
      const double beside = std::min<double>(hair, note.length / 2);
      const bool isInTime =
          note.start + note.length - beside > from && note.start + beside < to && mDesk.IsPlayed(note);
      if (isInTime && note.pitch >= low && note.pitch <= high) chosen.insert(note.identity);
    }
    mDesk.Choose(std::move(chosen));
    return nullptr;
  }

 private:
  SongTools& mTools;
  NoteDesk& mDesk;
  const double mBeat;
  int mKey = 0;
  NoteChoice mBefore;
};

// On no note: a tap adds one, a press that is held draws a frame, a swipe moves the view.
class EmptyPlace final : public SongGesture {
 public:
  EmptyPlace(SongTools& tools, NoteDesk& desk) : mTools(tools), mDesk(desk) {}
  SongGesturePtr Move(const SongPointer& at) override { return MakePan(mTools, at); }
  double HoldSeconds() const override { return kFrameAfter; }
  SongGesturePtr Hold(const SongPointer& at) override {
    return std::make_unique<NoteFrame>(mTools, mDesk, at);
  }
  // Comes here if the press neither moved nor was held. The place of the press counts, not that of
  // the release.
  void Release(const SongPointer& at) override {
    const NotePlaces p = PlacesOf(mTools);
    const Item* clip = mDesk.Clip();
    if (!clip || !p.HasKeyAt(at.pressY)) return;
    const double beat = mTools.model.view.time.TimeAt(at.pressX);
    if (beat > mDesk.Length())
      return mTools.dialogs.TellAt(at.x, at.y, "The song ends here. BARS makes it longer.");
    // The cell is found downwards: without swing, and in a clip that begins on a line, a tap at
    // 1.9 with steps of 0.5 puts the note at 1.5.
    mDesk.AddNote(mDesk.CellAt(beat), p.KeyAt(at.pressY));
  }

 private:
  SongTools& mTools;
  NoteDesk& mDesk;
};

// Calls for each note that the pointer passes, however fast.
class Sweep : public SongGesture {
 public:
  Sweep(SongTools& tools, NoteDesk& desk) : mTools(tools), mDesk(desk) {}
  SongGesturePtr Move(const SongPointer& at) override {
    const Item* clip = mDesk.Clip();
    if (!clip) return nullptr;
    // The first move starts from the press, later ones from where the last ended, so the pieces
    // join without gaps. The box is widened a little, so that a press that stands still has an
    // area too.
    const float fromX = mHasMoved ? mX : at.pressX, fromY = mHasMoved ? mY : at.pressY;
    const IRECT way =
        IRECT{std::min(fromX, at.x), std::min(fromY, at.y), std::max(fromX, at.x), std::max(fromY, at.y)}
            .Grown(2);
    std::tie(mX, mY, mHasMoved) = std::tuple(at.x, at.y, true);
    const NotePlaces p = PlacesOf(mTools);
    NoteChoice passed;
    for (const Note& note : clip->notes) {
      if (mDesk.IsPlayed(note) && p.Note(mTools.model.view.time, mDesk.Length(), note).Intersects(way))
        passed.insert(note.identity);
    }
    // Those who take the notes may rely on there being at least one.
    if (!passed.empty()) Pass(passed);
    return nullptr;
  }

 protected:
  virtual void Pass(const NoteChoice& notes) = 0;

  SongTools& mTools;
  NoteDesk& mDesk;

 private:
  float mX = 0, mY = 0;
  bool mHasMoved = false;
};

// The first one decides whether notes are chosen or left.
class ChooseSweep final : public Sweep {
 public:
  using Sweep::Sweep;

 private:
  void Pass(const NoteChoice& notes) override {
    // Decided once and kept, so going over a note again doesn't turn it back. If several are
    // passed at once, the first in the set's order decides.
    if (!mAdds) mAdds = !mDesk.Has(*notes.begin());
    for (const uint32_t note : notes) {
      if (*mAdds) {
        mDesk.Add(note);
      } else {
        mDesk.Remove(note);
      }
    }
  }
  std::optional<bool> mAdds;
};

// One undo step for all that it takes away.
class EraseSweep final : public Sweep {
 public:
  EraseSweep(SongTools& tools, NoteDesk& desk) : Sweep(tools, desk), mEdit(tools.model) {}

 private:
  void Pass(const NoteChoice& notes) override {
    mDesk.Change(mEdit, [&](Item& clip) { EraseNotes(clip, notes); });
    // Otherwise the choice would still name notes that are gone.
    for (const uint32_t note : notes) mDesk.Remove(note);
  }
  SongEdit mEdit;
};

// A key of the piano chooses all its notes, and sounds.
class KeySweep final : public SongGesture {
 public:
  KeySweep(SongTools& tools, NoteDesk& desk, const SongPointer& at)
      : mTools(tools), mDesk(desk), mLast(PlacesOf(tools).KeyAt(at.y)) {
    const NoteChoice notes = NotesOf(mLast, mLast);
    const bool adds = at.mod.C || at.mod.S || tools.model.tool == SongTool::kSelect;
    // Must be settled before the choice changes below. A key without notes would pass the test for
    // all of them, hence the check for empty.
    mRemoves = adds && !notes.empty() &&
               std::all_of(notes.begin(), notes.end(), [&](uint32_t note) { return desk.Has(note); });
    if (!adds) desk.Choose({});
    Take(notes);
    desk.Audition(mLast, 100);
  }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kBothWays; }

  SongGesturePtr Move(const SongPointer& at) override {
    const int key = PlacesOf(mTools).KeyAt(at.y);
    if (key == mLast) return nullptr;
    // Takes in the keys that a fast pointer skipped. The last key comes again, which changes
    // nothing in what is chosen.
    Take(NotesOf(std::min(key, mLast), std::max(key, mLast)));
    mLast = key;
    mDesk.Audition(key, 100);
    return nullptr;
  }

 private:
  NoteChoice NotesOf(int low, int high) const {
    NoteChoice notes;
    const Item* clip = mDesk.Clip();
    for (int i = 0; clip && i < std::ssize(clip->notes); ++i) {
      const Note& note = clip->notes[i];
      if (mDesk.IsPlayed(note) && note.pitch >= low && note.pitch <= high) notes.insert(note.identity);
    }
    return notes;
  }
  void Take(const NoteChoice& notes) {
    for (const uint32_t note : notes) {
      if (mRemoves) {
        mDesk.Remove(note);
      } else {
        mDesk.Add(note);
      }
    }
  }

  SongTools& mTools;
  NoteDesk& mDesk;
  int mLast;
  bool mRemoves = false;
};

// Moves the place in the song along the ruler, and the notes' cursor with it while the song rests.
class Cursor final : public SongGesture {
 public:
  Cursor(SongTools& tools, NoteDesk& desk, const SongPointer& at, bool snapsDown)
      : mTools(tools), mDesk(desk) {
    const TimeAxis& time = tools.model.view.time;
    const double hair = at.Hair(time.Density(), tools.model.Grid().step);
    // The hair lets a press just before a line count as on it: with steps of 0.5 and a hair of
    // 0.05, 0.97 goes to 1.0 and not to 0.5. When the handle itself is pressed, nothing moves
    // until the pointer does.
    if (snapsDown) Put(desk.SnapDown(time.TimeAt(at.x) + hair), true);
  }
  SongGesturePtr Move(const SongPointer& at) override {
    const double beat = mTools.model.view.time.TimeAt(at.x);
    Put(at.isFree ? beat : mDesk.Snap(beat), !at.isFree);
    return nullptr;
  }

 private:
  void Put(double beat, bool snaps) {
    const Item* clip = mDesk.Clip();
    if (!clip) return;
    // On the grid the last place is one step before the end, so that a note has room there: 3.5 in
    // 4 beats with steps of 0.5. In a clip shorter than a step it is 0.
    const double last = mDesk.Length() - (snaps ? mTools.model.Grid().step : 0);
    beat = std::clamp(beat, 0.0, std::max(last, 0.0));
    // Beats here count from the clip's beginning, the transport's from the song's.
    mTools.transport.MoveTo(clip->start + beat);
    // Moving the cursor also ends a row of pasted copies, so the next paste goes where the cursor
    // is.
    if (!mTools.transport.IsPlaying()) mDesk.MoveCursor(beat);
  }

  SongTools& mTools;
  NoteDesk& mDesk;
};

class Velocity final : public SongGesture {
 public:
  // The edit is open from the press on, and the press already sets a value, so a tap on the slider
  // is enough.
  Velocity(SongTools& tools, NoteDesk& desk, const IRECT& slider, const SongPointer& at)
      : mDesk(desk), mSlider(slider), mEdit(tools.model) {
    Move(at);
  }
  SongGesturePtr Move(const SongPointer& at) override {
    const float part = (at.x - mSlider.L) / std::max(mSlider.W(), 1.f);
    // The middle gives 63.5, rounded to 64. The left end gives 1 and not 0, since in MIDI a
    // note-on with velocity 0 ends a note.
    const int velocity = std::clamp(static_cast<int>(std::lround(part * 127)), 1, 127);
    mDesk.Change(mEdit, [&](Item& clip) { SetVelocity(clip, mDesk.Chosen(), velocity); });
    return nullptr;
  }

 private:
  NoteDesk& mDesk;
  const IRECT mSlider;
  SongEdit mEdit;
};

}  // namespace

// Gives the note's identity, or 0 for none. It searches from the back, so where notes overlap the
// later one in the list is taken. Notes that aren't heard can't be hit.
uint32_t NoteAt(const SongTools& tools, const Item& clip, float x, float y) {
  const NotePlaces p = PlacesOf(tools);
  if (!p.notes.Contains(x, y)) return 0;  // below the keys or the ruler
  const float heard = HeardLength(tools.model.Song(), clip);
  for (auto note = clip.notes.rbegin(); note != clip.notes.rend(); ++note) {
    if (IsPlayed(*note, heard) && p.Note(tools.model.view.time, heard, *note).Contains(x, y))
      return note->identity;
  }
  return 0;
}

SongGesturePtr PressVelocity(SongTools& tools, NoteDesk& desk, const SongPointer& at) {
  // Without chosen notes there is nothing to set, and no edit is opened.
  if (desk.Chosen().empty()) return nullptr;
  return std::make_unique<Velocity>(tools, desk, NotePlaces::Velocity(tools.places), at);
}

SongGesturePtr PressNotes(SongTools& tools, NoteDesk& desk, const SongPointer& at) {
  const Item* clip = desk.Clip();
  if (!clip) return nullptr;
  const NotePlaces p = PlacesOf(tools);
  const TimeAxis& time = tools.model.view.time;
  // Both buttons come before the notes, which they may cover. They act on the press itself, and no
  // gesture follows.
  if (desk.IsOnSplit(at.x, at.y)) {
    desk.Split();
    return nullptr;
  }
  if (desk.IsOnDelete(at.x, at.y)) {
    desk.Erase(desk.Chosen());
    return nullptr;
  }
  if (p.ruler.Contains(at.x, at.y))
    return std::make_unique<Cursor>(tools, desk, at, !desk.IsOnCursor(at.x, at.y));
  if (p.keys.Contains(at.x, at.y)) return std::make_unique<KeySweep>(tools, desk, at);
  if (!p.notes.Contains(at.x, at.y) || at.mod.S) return MakePan(tools, at);

  const uint32_t pressed = NoteAt(tools, *clip, at.x, at.y);
  if (tools.model.tool != SongTool::kEdit) {
    SongGesturePtr sweep;
    if (tools.model.tool == SongTool::kErase)
      sweep = std::make_unique<EraseSweep>(tools, desk);
    else
      sweep = std::make_unique<ChooseSweep>(tools, desk);
    // The press counts as the first move, so a tap with these tools already takes the note under
    // it.
    sweep->Move(at);
    return sweep;
  }
  desk.taken = pressed;
  if (pressed == 0) return std::make_unique<EmptyPlace>(tools, desk);

  if (at.mod.C)
    desk.Add(pressed);
  else
    desk.Choose(desk.Has(pressed) ? desk.Chosen() : NoteChoice{pressed}, pressed);
  // It was found in this same clip and choosing doesn't alter the notes, so it is there. The
  // gesture needs a copy, as its own edits will change the original.
  const Note note = *desk.Find(pressed);
  desk.Audition(note.pitch, note.velocity, note.tag);
  const bool stretches = NotePlaces::Edge(p.Note(time, desk.Length(), note)).Contains(at.x, at.y);
  return std::make_unique<MoveNotes>(tools, desk, note, stretches, at);
}

}  // namespace editor
