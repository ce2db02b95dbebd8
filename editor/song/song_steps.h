#pragma once

#include <bitset>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "editor/song/record_services.h"
#include "editor/song/song_transport.h"
#include "instrument/sequencer/note_edits.h"
#include "instrument/sequencer/steps.h"

namespace editor {

// What keys write while nothing is recorded: steps, and chords into clips that were empty. [UI thread]
class SongSteps {
 public:
  SongSteps(SongModel& model, SongTransport& transport) : mModel(model), mTransport(transport) {}

  // STEP: each key or chord goes to the cursor, which moves on. It counts from the beginning of the clip
  // whose notes are being edited, else from that of the song.
  bool AreOn() const { return mAreOn; }
  void Switch(bool on);
  double Cursor() const { return mModel.view.openClip != 0 ? mModel.view.noteCursor : mCursor; }
  // The notes of the last step in that clip, as soon as they are there.
  std::function<void(const velmora_seq::NoteChoice& notes)> onStep;

  // A key, and all that are down with it. It is written as soon as no hand is at work on the song.
  using Keys = std::bitset<128>;
  void Take(const PlayedInput& input, const Keys& down) { mPlayed.push_back({input, down}); }
  void Write();
  bool IsWriting() const { return mIsWriting; }  // at this moment
  bool IsInChord() const { return mIsInChord; }
  void EndChord();
  void CloseUndoStep();  // what is played next is another one

  // Once a frame: before what was played is read, and afterwards.
  void FollowFocus();
  void Follow(double seconds);
  void Forget();  // there is another song

 private:
  struct PlayedKey {
    PlayedInput input;
    Keys down;
  };
  struct Step {
    std::vector<std::pair<uint32_t, uint32_t>> notes;  // by the identities of clip and note
    double from = 0, next = 0;                         // cursors
    uint32_t openClip = 0;                             // that they count in, 0: the song
  };

  void Write(const PlayedKey& key);
  void EnterNote(const PlayedInput& input);
  void EnterNotes(const PlayedInput& input);
  void Capture(const PlayedKey& key);
  void BeginChord(const PlayedKey& key);
  void Place(double beat);
  void MoveCursor(double beat);
  void FollowHistory();
  bool IsThere(const Step& step) const;

  SongModel& mModel;
  SongTransport& mTransport;
  std::vector<PlayedKey> mPlayed;
  bool mIsWriting = false;
  velmora_seq::ChordTimer mChord;
  bool mIsInChord = false;

  bool mAreOn = false;
  double mCursor = 0;
  int mMovesBefore = 0;      // of the playhead, as they were seen last
  std::vector<Step> mSteps;  // all that were entered
  size_t mStepsThere = 0;    // behind these come those that were undone

  uint32_t mFocused = 0;  // the clip that was looked at last
  uint32_t mOpen = 0;     // one that was empty then: what is played lasts for all of it
  std::unordered_map<uint32_t, velmora_seq::Note> mCaptured;  // all that was played into it, by identity
};

}  // namespace editor
