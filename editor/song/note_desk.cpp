#include "editor/song/note_desk.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/song/note_places.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/joining.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr float kHair = 0.001f;
constexpr double kHeardSeconds = 0.3;  // that a key is lit
constexpr double kMostBars = 4;        // in view, when a clip is opened
constexpr float kLeastBeat = 64;       // units that a beat is wide then
constexpr int kKeysAbove = 3;          // the highest note, when a clip is opened
constexpr int kHighestEmpty = 63;      // the upper key of a clip without notes, unless its block plays others
constexpr float kBelowEdge = 0.4f;  // of the keys in view: those below the last key of a part of the keyboard

// How far behind a phrase its copy begins. Music comes a hair early and rings on: both ends count at the
// nearest lines, and what fills more than half a bar takes whole ones, rests included. The beats that the
// first and the last note mean aren't covered.
double RepeatAfter(double start, double end, double first, double last, const BeatGrid& grid) {
  constexpr double kLate = 0.1;  // beats that an end rings on
  const bool isLong = end - start > grid.bar / 2 + kLate;
  const double step = isLong ? grid.bar : grid.step;
  const double filled = isLong ? SnapTo(end - start, step) : SnapTo(end, step) - SnapTo(start, step);
  return std::max(filled, BehindNotes(first, last, step));
}

}  // namespace

// A block with a part of the keyboard shows where that ends: there a drum lies beside the next ones.
int NoteDesk::HighestKeyOf(int row) const {
  const auto [low, high] = mTools.model.Services().KeysOf(row);
  if (low <= 0 && high >= 127) return kHighestEmpty;
  return (high < 127 ? high : low) + static_cast<int>((1 - kBelowEdge) * KeysInView());
}

float NoteDesk::KeysInView() const {
  return mTools.places.rows.H() / (SongPlaces::kKeyHeight * mTools.places.unit);
}

void NoteDesk::Open(uint32_t clip, float x) {
  SongModel& model = mTools.model;
  const ClipPlace place = model.Place(clip);
  if (!place.IsValid() || KindOfRow(place.row) == RowKind::kAudio) return;
  if (!std::exchange(mIsOpen, true)) mArrangement = model.view;
  const Item& item = *model.Clip(clip);
  model.selection.Choose({clip});
  model.isChoosingTracks = false;
  if (!model.IsRecording()) model.Arm(TracksOfClip(model.Song(), place), false);
  model.view.openClip = clip;
  const double tapped = model.view.time.TimeAt(x) - item.start;
  ShowAround(tapped, x);
  model.view.rowZoom = 1;
  model.view.isZoomed = true;
  int highest = item.notes.empty() && place.row < kOscTracks ? HighestKeyOf(place.row) : 0;
  const TimeAxis& time = model.view.time;
  const auto isSeen = [&](const Note& note) { return time.Shows(note.start, note.start + note.length); };
  const bool isAnySeen = std::any_of(item.notes.begin(), item.notes.end(), isSeen);
  int low = 127, high = 0;
  for (const Note& note : item.notes) {
    low = std::min(low, note.pitch);
    high = std::max(high, note.pitch);
  }
  const bool haveRoom = high + kKeysAbove - low < KeysInView() - 1;  // all of them
  for (const Note& note : item.notes)
    if (haveRoom || !isAnySeen || isSeen(note)) highest = std::max(highest, note.pitch + kKeysAbove);
  model.view.scrollY =
      static_cast<float>(std::max(127 - highest, 0)) * SongPlaces::kKeyHeight * mTools.places.unit;
  const double bar = model.Bar(), line = editor::SnapDown(item.start + tapped, bar) - item.start;
  MoveCursor(time.Start() > 0 ? std::max(line, 0.0) : 0);
  Choose({});
}

// Single notes can be taken. A clip that hardly takes more room is in view as a whole.
void NoteDesk::ShowAround(double beat, float x) {
  SongModel& model = mTools.model;
  const double length = Clip()->length;
  model.view.time = TimeAxis(length);
  const IRECT lanes = PlaceSong(mTools.places.panel, model, {}).lanes;  // beside the keys
  const double shown =
      std::min(kMostBars * model.Bar(), double{lanes.W() / (kLeastBeat * mTools.places.unit)});
  if (length > 1.25 * shown) model.view.time.ZoomTo(length / shown, x, beat);
}

void NoteDesk::Follow() {
  if (!mIsOpen) return;
  if (mHeardKey >= 0 && mTools.model.Services().Seconds() - mHeardAt > kHeardSeconds) {
    mHeardKey = -1;
    mTools.model.Touch();
  }
  const Item* clip = Clip();
  if (!clip || Length() <= 0) return Close();
  mTools.model.view.time.SetLength(clip->length);
  if (std::exchange(mSeen, mTools.model.Revision()) == mTools.model.Revision()) return;
  ForgetGone(*clip);
  FollowCopies();
}

void NoteDesk::FollowCopies() {
  const bool rests = Cursor() == mCopies.Cursor();
  NoteChoice there;
  for (const Note& note : Clip()->notes) there.insert(note.identity);
  if (!mCopies.Follow([&](uint32_t note) { return there.contains(note); }) || !rests) return;
  mTools.model.view.noteCursor = mCopies.Cursor();
  mTools.model.Touch();
}

// An undo may take notes away that are chosen.
void NoteDesk::ForgetGone(const Item& clip) {
  if (mChosen.empty()) return;
  NoteChoice there;
  for (const Note& note : clip.notes)
    if (mChosen.contains(note.identity) && IsPlayed(note)) there.insert(note.identity);
  if (there.size() == mChosen.size()) return;
  const uint32_t focused = there.contains(mFocused) ? mFocused : 0;
  Choose(std::move(there), focused);
}

void NoteDesk::Close() {
  if (!std::exchange(mIsOpen, false)) return;
  SongModel& model = mTools.model;
  for (const auto& finish : model.beforeEdit) finish();
  const double length = model.Song().length;
  model.view = mArrangement;
  model.view.openClip = 0;
  model.view.time.SetLength(length);
  model.ArmChosenTracks();
  Choose({});
}

const Note* NoteDesk::Find(uint32_t note) const {
  const Item* clip = Clip();
  if (!clip || note == 0) return nullptr;
  const auto at =
      std::find_if(clip->notes.begin(), clip->notes.end(), [&](const Note& n) { return n.identity == note; });
  return at == clip->notes.end() ? nullptr : &*at;
}

// --- What is chosen

void NoteDesk::Choose(NoteChoice notes, uint32_t focused) {
  mChosen = std::move(notes);
  mFocused = focused != 0 || mChosen.empty() ? focused : *mChosen.begin();
  mTools.model.Touch();
}

void NoteDesk::Add(uint32_t note) {
  mChosen.insert(note);
  mFocused = note;
  mTools.model.Touch();
}

void NoteDesk::Remove(uint32_t note) {
  mChosen.erase(note);
  if (mFocused == note) mFocused = mChosen.empty() ? 0 : *mChosen.begin();
  mTools.model.Touch();
}

// --- Commands

void NoteDesk::AddNote(double place, int key) {
  uint32_t note = 0;
  // What swing has put late ends with its step all the same, and leaves the next bar alone.
  const auto length = static_cast<float>(SnapDown(place + kHair) + Step() - place);
  Change([&](Item& clip) { note = velmora_seq::AddNote(clip, static_cast<float>(place), length, key); });
  if (note == 0) return;
  Choose({note});
  MoveCursor(place);
  Audition(key, 100);
}

void NoteDesk::Erase(const NoteChoice& notes) {
  if (notes.empty()) return;
  const NoteChoice gone = notes;  // may be the choice itself
  Change([&](Item& clip) { EraseNotes(clip, gone); });
  for (const uint32_t note : gone) Remove(note);
}

bool NoteDesk::CanSplit() const {
  const Note* note = Find(mFocused);
  return note && note->start + kHair < Cursor() && Cursor() < note->start + note->length - kHair;
}

void NoteDesk::Split() {
  Change([&](Item& clip) { SplitNotes(clip, mChosen, static_cast<float>(Cursor())); });
}

bool NoteDesk::CanJoin() const {
  const Item* clip = Clip();
  std::vector<int> indices;
  for (int i = 0; clip && i < std::ssize(clip->notes); ++i) {
    if (Has(clip->notes[i].identity)) indices.push_back(i);
  }
  return clip && CanJoinNotes(*clip, indices);
}

void NoteDesk::Join() {
  NoteChoice joined = mChosen;
  mCopies.Settle();
  Change([&](Item& clip) { JoinNotes(clip, joined); });
  Choose(std::move(joined));
}

void NoteDesk::Mirror() {
  Change([&](Item& clip) { MirrorNotes(clip, mChosen); });
}

void NoteDesk::Copy() {
  const Item* clip = Clip();
  if (!clip) return;
  std::vector<Note> copied = CopyNotes(*clip, mChosen);
  if (copied.empty()) return;
  mCopied = std::move(copied);
  mCopiedStep = Step();
  const auto line = [&](const Note& note) {
    return clip->start + OnSong(note.start, WithoutSwing, mCopiedStep, mTools.model.Services().Swing());
  };
  const auto meant = [&](const Note& note) {
    return MeantBeat(line(note), double{clip->start} + note.start + note.length);
  };
  const double start = mCopied.front().start, inSong = clip->start + start, first = meant(mCopied.front());
  mCopiedSwing = inSong - line(mCopied.front());
  mCopiedLead = line(mCopied.front()) - first;
  mCopiedLength = RepeatAfter(inSong - mCopiedSwing, inSong + LengthOfNotes(mCopied), first,
                              meant(mCopied.back()), mTools.model.Grid());
  // What swings does so between the same beats, and whole bars stay whole.
  const bool swings = std::any_of(mCopied.begin(), mCopied.end(),
                                  [&](const Note& note) { return LiesLate(note.start, mCopiedStep); });
  const double pair = 2 * mCopiedStep;
  if (swings && !mTools.model.Grid().IsBar(mCopiedLength))
    mCopiedLength = std::ceil(mCopiedLength / pair - kHair) * pair;
  mCopies.Begin(Cursor(), start + mCopiedLength);
  mTools.commands.CopyNotes(mChosen);  // for the song, and for others
}

void NoteDesk::Paste() {
  mTools.model.Follow();  // an undo may have come since the last frame
  const Item* clip = Clip();
  if (!clip || mCopied.empty()) return;
  FollowCopies();
  const double step = mTools.model.Grid().step, length = Length();
  const bool goesOn = Cursor() == mCopies.Cursor();
  const auto straight = [&](double beat) {
    return OnSong(beat, WithoutSwing, mCopiedStep, mTools.model.Services().Swing());
  };
  const double line = std::clamp(Snap(straight(Cursor())), 0.0, std::max(length - step, 0.0));
  const double inPair = line - OnSong(line, editor::SnapDown, 2 * mCopiedStep);
  const bool swings = std::fabs(inPair - mCopiedStep) < kHair;
  const double lead = mCopiedLead + (swings ? mCopiedSwing : 0);
  const double place = goesOn ? mCopies.Place() : std::max(line + lead, 0.0);
  if (place > length - kHair)
    return mTools.model.Services().Tell(
        "The copy has no room before the end of the clip. Make the clip longer in the song.");
  NoteChoice pasted;
  Change([&](Item& its) { pasted = PasteNotes(its, mCopied, static_cast<float>(place)); });
  if (!goesOn) mCopies.Begin(Cursor(), place);
  const double next = place + mCopiedLength;
  mTools.model.view.noteCursor = std::min(straight(next - mCopiedLead), length);
  mCopies.Add(pasted, Cursor(), next);
  const size_t left = mCopied.size() - pasted.size();
  Choose(std::move(pasted));
  if (left != 0)
    mTools.model.Services().Tell("The clip ends here: " + std::to_string(left) +
                                 (left == 1 ? " note has" : " notes have") + " no room in it.");
}

bool NoteDesk::LiesLate(double beat, double step) const {
  return beat - OnSong(beat, WithoutSwing, step, mTools.model.Services().Swing()) > kHair;
}

void NoteDesk::EndInStep(Note& note, double step) const {
  if (!LiesLate(note.start, step)) return;
  const double line = OnSong(note.start, editor::SnapDown, step) + step;
  if (LiesBehind(note.start, double{note.start} + note.length, line))
    note.length = static_cast<float>(line - note.start);
}

// The beginning of the cell there, though the clip's end may cut it.
double NoteDesk::CellAt(double beat) const {
  const double last = Length() - 2 * kHair;
  return std::max(SnapDownNote(std::min(beat, last), Step()), 0.0);
}

void NoteDesk::MoveCursor(double beat) {
  mCopies.Begin(-1, 0);
  mTools.model.view.noteCursor = beat;
  mTools.model.Touch();
}

bool NoteDesk::IsOnSplit(float x, float y) const {
  if (!CanSplit()) return false;
  const NotePlaces p(mTools.places, mTools.model.view);
  const TimeAxis& time = mTools.model.view.time;
  return p.SplitButton(time, p.Note(time, Length(), *Find(mFocused)), Cursor()).Contains(x, y);
}

bool NoteDesk::IsOnDelete(float x, float y) const {
  return !Chosen().empty() && NotePlaces(mTools.places, mTools.model.view).DeleteButton().Contains(x, y);
}

bool NoteDesk::IsOnCursor(float x, float y) const {
  const float unit = mTools.places.unit;
  const IRECT& ruler = mTools.places.ruler;
  return std::fabs(mTools.model.view.time.XOf(Cursor()) - x) <= 16 * unit && ruler.Contains(x, y) &&
         y <= ruler.T + 22 * unit;
}

void NoteDesk::Audition(int key, int velocity, int lane) {
  SongModel& model = mTools.model;
  const ClipPlace place = model.Place(model.view.openClip);
  mHeardKey = key;
  mHeardAt = model.Services().Seconds();
  if (place.IsValid()) mTools.audition.Play(TracksOfClip(model.Song(), place), key, velocity, lane);
}

}  // namespace editor
