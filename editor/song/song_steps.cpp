/*
 * Queues played keys and turns them into notes once nobody is editing the song. With steps on, a
 * key goes to the cursor, into the open clip or onto the armed tracks; with steps off, it may fill
 * a clip that was empty when it got the focus. Both ways share one chord timer, so keys that come
 * close together make one chord and one undo step. Entered steps stay in a list, which Follow
 * compares with the song, so the cursor goes back when steps vanish and forward when they return.
 */
#include "editor/song/song_steps.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/links.h"

namespace editor {

using namespace velmora_seq;

static constexpr float kHair = 0.001f;  // beats

void SongSteps::Switch(bool on) {
  mAreOn = on;
  mSteps.clear();
  mStepsThere = 0;
  if (mAreOn && mModel.view.openClip == 0) {
    mModel.ArmForRecording();
    Place(mTransport.Position());
  }
  // Moves of the playhead up to now count as seen, or the next FollowHistory would place the
  // cursor again.
  mMovesBefore = mTransport.Moves();
  mModel.Touch();
}

// A chord ends here by time alone, even if no other key follows. The history comes second, because
// FollowHistory does nothing during a chord.
void SongSteps::Follow(double seconds) {
  if (mIsInChord && mChord.IsOver(seconds)) EndChord();
  if (mAreOn) FollowHistory();
}

void SongSteps::CloseUndoStep() {
  // The flag is cleared as it is read, so a second call with no key in between flushes nothing.
  if (std::exchange(mModel.keepsStepOpen, false)) mModel.Services().FlushMidiSequencerHistory();
}

void SongSteps::Forget() {
  mPlayed.clear();
  mIsInChord = false;
  mChord.Reset();
  mSteps.clear();
  mStepsThere = 0;
  mCursor = 0;
}

void SongSteps::Place(double beat) {
  // The last place leaves room for a whole step: in 16 beats with a step of 0.25 it is 15.75, also
  // for a beat of 16. A song shorter than a step gives 0.
  const double step = mModel.Grid().step, last = std::max(mModel.Song().length - step, 0.0);
  mCursor = std::clamp(SnapDown(beat, step), 0.0, last);
  mModel.Touch();
}

void SongSteps::MoveCursor(double beat) {
  (mModel.view.openClip != 0 ? mModel.view.noteCursor : mCursor) = beat;
  mModel.Touch();
}

// Works only when the focus changes. Whether the clip is empty is asked at that moment: the first
// chord fills it, yet mOpen stays, so the next chord can take its place.
void SongSteps::FollowFocus() {
  const uint32_t clip = mModel.view.openClip != 0 ? mModel.view.openClip : mModel.selection.Focused();
  if (std::exchange(mFocused, clip) == clip) return;
  const ClipPlace place = mModel.Place(clip);
  const bool takesNotes = place.IsValid() && KindOfRow(place.row) == RowKind::kBlock;
  mOpen = takesNotes && mModel.Clip(clip)->notes.empty() ? clip : 0;
  mCaptured.clear();
}

void SongSteps::Write() {
  if (mModel.IsBeingEdited()) return;
  for (const PlayedKey& key : std::exchange(mPlayed, {})) Write(key);
}

// The key itself is heard, so nothing else has to sound.
void SongSteps::Write(const PlayedKey& key) {
  if (!mAreOn) return Capture(key);
  // Has to come before the test below: it ends a chord whose time is over, which moves the cursor
  // on and makes this key the first of a new step.
  BeginChord(key);
  const PlayedInput& input = key.input;
  if (!mIsInChord) {
    // Undone steps are cut off before the new one is added: with 5 in the list and 3 there, it
    // shrinks to 3 and then holds 4, all there.
    mSteps.resize(mStepsThere++);
    mSteps.push_back({.from = Cursor(), .openClip = mModel.view.openClip});
  }
  mIsWriting = mIsInChord = mModel.keepsStepOpen = true;
  if (mModel.view.openClip != 0) {
    EnterNote(input);
  } else {
    EnterNotes(input);
  }
  mIsWriting = false;
}

// Into the clip whose notes are being edited.
void SongSteps::EnterNote(const PlayedInput& input) {
  auto cursor = static_cast<float>(Cursor());
  {
    SongEdit edit(mModel, SongEdit::By::kPlayer);
    const ClipPlace place = mModel.Place(mModel.view.openClip);
    if (!place.IsValid()) return;
    Item& clip = ClipsOf(edit.song, place.row)[place.index];
    int note = 0;
    ChangeHeard(edit.song, clip, [&](Item& its) {
      note = EnterStep(its, cursor, static_cast<float>(mModel.Grid().step), input.msg.NoteNumber(),
                       input.msg.Velocity());
    });
    mSteps.back().notes.push_back({clip.identity, clip.notes[note].identity});
    CopyNotesToLinked(edit.song, place);
  }
  MoveCursor(cursor);  // behind the clip's end it has gone back to the beginning
  if (!onStep) return;
  // The whole chord so far is reported, not just the note of this key.
  NoteChoice notes;
  for (const auto& [clip, note] : mSteps.back().notes) notes.insert(note);
  onStep(notes);
}

// Onto the armed tracks. Clips that are made for it are chosen.
void SongSteps::EnterNotes(const PlayedInput& input) {
  if (mModel.ArmedTracks() == 0) mModel.ArmForRecording();
  const auto cursor = static_cast<float>(Cursor()), step = static_cast<float>(mModel.Grid().step),
             bar = static_cast<float>(mModel.Bar());
  std::vector<uint32_t> made;
  {
    SongEdit edit(mModel, SongEdit::By::kPlayer);
    const int tracks = mModel.KeyTracks();
    for (int t = 0; t < kOscTracks; ++t) {
      if (!(tracks >> t & 1)) continue;
      std::vector<Item>& clips = edit.song.tracks[t].items;
      const size_t before = clips.size();
      const int index = EnterStep(edit.song.tracks[t], cursor, step, bar, edit.song.length,
                                  input.msg.NoteNumber(), input.msg.Velocity());
      // No place on this track. A step that finds none on any track keeps an empty list of notes,
      // which IsThere accepts.
      if (index < 0) continue;
      CopyNotesToLinked(edit.song, {t, index});
      const Item& clip = clips[index];
      // EnterStep tells only the clip, so the note is found by pitch and place: in a clip at 8, a
      // note at 1.5 matches a cursor at 9.5.
      for (const Note& note : clip.notes) {
        if (note.pitch == input.msg.NoteNumber() && std::fabs(clip.start + note.start - cursor) < kHair)
          mSteps.back().notes.push_back({clip.identity, note.identity});
      }
      if (clips.size() > before) made.insert(t == mModel.row ? made.begin() : made.end(), clip.identity);
    }
    LinkTake(edit.song, {made.begin(), made.end()});
  }
  if (!made.empty()) mModel.selection.Choose(std::move(made));
  mModel.Touch();
}

// Unless the key belongs to the last one. Each is an undo step.
void SongSteps::BeginChord(const PlayedKey& key) {
  const double seconds = key.input.at.seconds;
  if (mChord.IsOver(seconds)) {
    EndChord();
    CloseUndoStep();
  }
  mChord.Add(seconds);
}

void SongSteps::EndChord() {
  if (!std::exchange(mIsInChord, false)) return;
  mChord.Reset();
  // Captured chords have no entry in mSteps and no cursor to move.
  if (!mAreOn) return;
  const Item* clip = mModel.Clip(mModel.view.openClip);
  // Swing is counted in beats of the song, so the clip's start is added before and taken off
  // afterwards.
  const double start = clip ? clip->start : 0, step = mModel.Grid().step;
  // A note that was drawn there swings. What follows doesn't come as late.
  const double line = WithoutSwing(start + Cursor(), step, mModel.Services().Swing()) - start;
  mSteps.back().next = NextStep(static_cast<float>(line), static_cast<float>(step),
                                clip ? HeardLength(mModel.Song(), *clip) : mModel.Song().length);
  MoveCursor(mSteps.back().next);
}

// One remaining note is enough: deleting part of a chord doesn't take the cursor back.
bool SongSteps::IsThere(const Step& step) const {
  if (step.notes.empty()) return true;  // there was no room for it
  return std::any_of(step.notes.begin(), step.notes.end(), [this](const auto& entered) {
    const Item* clip = mModel.Clip(entered.first);
    return clip && std::any_of(clip->notes.begin(), clip->notes.end(),
                               [&](const Note& note) { return note.identity == entered.second; });
  });
}

// Steps go on where somebody puts the playhead. Those that are deleted or undone are played once more, unless
// they come back.
void SongSteps::FollowHistory() {
  if (mIsInChord) return;
  const int moves = mTransport.Moves();
  if (std::exchange(mMovesBefore, moves) != moves && mModel.view.openClip == 0) Place(mTransport.Cursor());
  double cursor = Cursor();
  // A step counts only if the cursor stands exactly at its end, or its beginning for a redo, in
  // the same clip or song. A cursor that was put elsewhere is left alone.
  const auto leads = [&](const Step& step, double from) {
    return step.openClip == mModel.view.openClip && from == cursor;
  };
  // With steps from 0 to 1 and from 1 to 2, undoing both takes the cursor from 2 to 1 and on to 0.
  for (; mStepsThere > 0; --mStepsThere) {
    const Step& last = mSteps[mStepsThere - 1];
    if (!leads(last, last.next) || IsThere(last)) break;
    cursor = last.from;
  }
  for (; mStepsThere < mSteps.size(); ++mStepsThere) {
    const Step& undone = mSteps[mStepsThere];
    if (!leads(undone, undone.from) || !IsThere(undone)) break;
    cursor = undone.next;
  }
  if (cursor != Cursor()) MoveCursor(cursor);
}

// A clip that was empty takes the keys that are held together as a chord, and the next ones in their place.
// Notes that somebody has written there stay as they are.
void SongSteps::Capture(const PlayedKey& key) {
  // A note that was added, moved or changed by hand ends the capture for this clip. Erased notes
  // stay in mCaptured, so an undo that brings them back still passes.
  const Item* now = mModel.Clip(mOpen);
  const bool isAsPlayed = now && std::all_of(now->notes.begin(), now->notes.end(), [&](const Note& note) {
                            const auto its = mCaptured.find(note.identity);
                            return its != mCaptured.end() && note.start == 0 &&
                                   note.pitch == its->second.pitch && note.velocity == its->second.velocity &&
                                   (note.length == now->length || note.length == its->second.length);
                          });
  if (!isAsPlayed) mOpen = 0;
  if (mOpen == 0) return;
  const iplug::IMidiMsg& msg = key.input.msg;
  BeginChord(key);
  mIsWriting = mIsInChord = mModel.keepsStepOpen = true;
  {
    SongEdit edit(mModel, SongEdit::By::kPlayer);
    if (const ClipPlace place = mModel.Place(mOpen); place.IsValid()) {
      Item& clip = ClipsOf(edit.song, place.row)[place.index];
      // Notes whose keys are up make room: with 60 and 64 released, pressing 67 leaves only 67;
      // with 60 still held, 60 and 67 stay together.
      std::erase_if(clip.notes, [&key](const Note& note) { return !key.down[note.pitch]; });
      CaptureNote(clip, msg.NoteNumber(), msg.Velocity());
      for (const Note& note : clip.notes) mCaptured[note.identity] = note;
      CopyNotesToLinked(edit.song, place);
    }
  }
  mIsWriting = false;
}

}  // namespace editor
