#pragma once

#include "editor/song/copy_row.h"
#include "editor/song/song_parts.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/links.h"
#include "instrument/sequencer/note_edits.h"

namespace editor {

// The notes of one clip, while they are edited in place of the arrangement: what is chosen there, and what is
// done to it. [UI thread]
class NoteDesk {
 public:
  explicit NoteDesk(SongTools& tools) : mTools(tools) {}

  bool IsOpen() const { return mTools.model.view.openClip != 0; }
  void Open(uint32_t clip, float x);  // at the place that was tapped there
  void Close();                       // back to the arrangement as it was
  void Follow();                      // the clip may have gone or grown

  const velmora_seq::Item* Clip() const { return mTools.model.Clip(mTools.model.view.openClip); }
  const velmora_seq::Note* Find(uint32_t note) const;  // null for one that is gone
  // What is heard of the clip. Notes that wait behind its end, or the song's, are dark: no hand takes them.
  float Length() const { return Clip() ? velmora_seq::HeardLength(mTools.model.Song(), *Clip()) : 0; }
  bool IsPlayed(const velmora_seq::Note& note) const { return velmora_seq::IsPlayed(note, Length()); }

  // --- What is chosen. One note has the focus: its velocity is shown.
  const velmora_seq::NoteChoice& Chosen() const { return mChosen; }
  uint32_t Focused() const { return mFocused; }
  bool Has(uint32_t note) const { return mChosen.contains(note); }
  void Choose(velmora_seq::NoteChoice notes, uint32_t focused = 0);
  void Add(uint32_t note);
  void Remove(uint32_t note);

  uint32_t taken = 0;  // the note that the last press took hold of

  // --- Commands. Each is one undo step, and linked copies follow.
  void AddNote(double place, int key);
  void Erase(const velmora_seq::NoteChoice& notes);
  void Split();
  bool CanSplit() const;
  bool CanJoin() const;
  void Join();
  void Mirror();
  void Copy();
  void Paste();
  bool CanPaste() const { return !mCopied.empty(); }
  // Changes the open clip. The edit may be a longer one that is open already.
  template <class F>
  void Change(F change) {
    SongEdit edit(mTools.model);
    Change(edit, change);
  }
  template <class F>
  void Change(SongEdit& edit, F change) {
    const velmora_seq::ClipPlace place = mTools.model.Place(mTools.model.view.openClip);
    if (!place.IsValid() || edit.IsLost()) return;
    velmora_seq::ChangeHeard(edit.song, velmora_seq::ClipsOf(edit.song, place.row)[place.index], change);
    velmora_seq::CopyNotesToLinked(edit.song, place);
    mTools.model.Touch();
  }

  // Sounds on all tracks that the clip reaches, while the song rests.
  void Audition(int key, int velocity, int lane = -1);
  int HeardKey() const { return mHeardKey; }

  // Notes are in a hand: they tell where they are.
  bool IsMoving() const { return mIsMoving; }
  void SetMoving(bool on) { mIsMoving = on; }

  bool IsOnSplit(float x, float y) const;   // the button
  bool IsOnDelete(float x, float y) const;  // likewise
  bool IsOnCursor(float x, float y) const;  // its handle
  double Cursor() const { return mTools.model.view.noteCursor; }
  void MoveCursor(double beat);
  // What snaps, snaps to the lines of the song, wherever the clip begins.
  double Snap(double beat) const { return Snap(beat, Step()); }
  double Snap(double beat, double step) const { return OnSong(beat, SnapTo, step); }
  double SnapDown(double beat) const { return OnSong(beat, editor::SnapDown, Step()); }
  double SnapNote(double beat, double step) const {
    return OnSong(beat, SnapWithSwing, step, mTools.model.Services().Swing());
  }
  double SnapDownNote(double beat, double step) const {
    return OnSong(beat, SnapDownWithSwing, step, mTools.model.Services().Swing());
  }
  double LateBy(double step) const { return editor::LateBy(step, mTools.model.Services().Swing()); }
  bool LiesLate(double beat, double step) const;  // where swing puts notes on a grid of this step
  // What is so late that it would pass for a note of the next bar, played early, ends with its step.
  void EndInStep(velmora_seq::Note& note, double step) const;
  double CellAt(double beat) const;  // where a new note begins

 private:
  void ShowAround(double beat, float x);
  double Step() const { return mTools.model.Grid().step; }
  template <class Way, class... Swing>
  double OnSong(double beat, Way snap, double step, Swing... swing) const {
    const double start = Clip() ? Clip()->start : 0;
    return snap(start + beat, step, swing...) - start;
  }
  void FollowCopies();
  void ForgetGone(const velmora_seq::Item& clip);
  int HighestKeyOf(int row) const;  // in view when an empty clip is opened
  float KeysInView() const;

  SongTools& mTools;
  velmora_seq::NoteChoice mChosen;
  uint32_t mFocused = 0;
  std::vector<velmora_seq::Note> mCopied;
  double mCopiedLength = 0;  // until the next copy begins
  double mCopiedLead = 0;    // of the first note, when it was meant for a beat but played a hair beside it
  double mCopiedSwing = 0;   // so much later it came on a grid of the next one, unless on its even lines
  double mCopiedStep = 0;
  CopyRow<velmora_seq::NoteChoice> mCopies;
  uint64_t mSeen = 0;  // revision of the song
  int mHeardKey = -1;
  double mHeardAt = 0;
  bool mIsMoving = false;
  bool mIsOpen = false;
  SongView mArrangement;  // its view, while notes are edited
};

}  // namespace editor
