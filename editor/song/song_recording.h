#pragma once

#include <array>
#include <bitset>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "editor/song/lane_services.h"
#include "editor/song/record_services.h"
#include "editor/song/song_transport.h"
#include "instrument/sequencer/note_edits.h"
#include "instrument/sequencer/song_recorder.h"
#include "instrument/sequencer/steps.h"

namespace editor {

// Everything that is played into the song: keys, wheels, knobs, steps and the voice. It goes on while the
// song's editor is closed. [UI thread]
class SongRecording {
 public:
  SongRecording(SongModel& model, SongTransport& transport, RecordServices& services,
                const LaneServices& lanes);

  enum class State { kOff, kCountingIn, kOn };
  State Now() const { return mState; }
  // REC: with a bar that is counted in, when that is switched on and the song rests.
  void Toggle();
  // What was played comes into the song as soon as a pass ends, or now.
  bool HasPlayed() const { return !mRecorder.IsEmpty(); }
  void PutInto(velmora_seq::Project& copy) const;  // of the song, which stays as it is
  void Store(bool everything = false);             // what is over, or also what is held
  void Finish();                                   // with what is still held

  // The grid, as its menu offers it. A bar follows the meter.
  struct Grid {
    float beats = 0.25f;
    velmora_seq::RecordGrid::Kind kind = velmora_seq::RecordGrid::kStraight;
    bool isBar = false;
    bool operator==(const Grid&) const = default;
  };
  const Grid& ShownGrid() const { return mGrid; }
  void SetGrid(const Grid& grid);

  // STEP: each key or chord goes to the cursor, which moves on. It counts from the beginning of the clip
  // whose notes are being edited, else from that of the song.
  bool TakesSteps() const { return mTakesSteps; }
  void ToggleSteps();
  double StepCursor() const { return mModel.view.openClip != 0 ? mModel.view.noteCursor : mCursor; }
  // The notes of the last step in that clip, as soon as they are there.
  std::function<void(const velmora_seq::NoteChoice& notes)> onStep;
  // Whether steps and empty clips take keys at this moment: nobody writes into a song that lies hidden.
  std::function<bool()> takesKeys = [] { return true; };

  // From the instrument. Rows begin or end to record knobs; one of these was moved, to a value from 0 to 1.
  void OnArmed();
  void OnMove(int row, int32_t target, float value, bool isHeld);
  void OnLetGo(int32_t target);

  // Once a frame, at all times. Keys are heard of while the editor is open, or it records.
  void Follow(bool isOpen);
  // A row's track with what was played and isn't in the song yet. False when there is nothing.
  bool Show(int row, velmora_seq::Track& track) const;

 private:
  struct HeldKey {
    int velocity = 0, tracks = 0;
    double since = 0;  // seconds
  };
  // A key that was let go of again while a bar was counted in.
  struct Tap {
    int channel, key;
    HeldKey held;
    double seconds;  // that it was down
  };
  using Keys = std::bitset<128>;
  struct EnteredKey {
    PlayedInput input;
    Keys down;  // with it
  };

  void SetState(State state);
  void Start(bool countsIn);
  void ArmTracks();
  void StartArmedRows();
  void Begin(double from, bool asPlayed);
  void TakeTaps(const velmora_seq::SongTime& at, double seconds);
  void End();
  void Drain();
  void TakeNote(const PlayedInput& input);
  void TakeWheel(int32_t target, double value, int rows, const velmora_seq::SongTime& at);
  bool IsDue(bool everything) const;
  void Put(bool everything = false);
  void CloseStep();
  void ChooseTaken();
  bool IsStoppedLate(const velmora_seq::Item& voice) const;
  void TakeMicrophone();
  void FollowSong();
  void Forget();
  void FollowFocus();
  void EnterKeys();
  void EnterKey(const EnteredKey& key);
  void EnterNote(const PlayedInput& input);
  void EnterNotes(const PlayedInput& input);
  void FollowSteps();
  void PlaceSteps(double beat);
  Keys KeysDown() const;
  void Capture(const EnteredKey& key);
  void BeginChord(const EnteredKey& key);
  void EndChord();
  void MoveStepCursor(double beat);
  velmora_seq::SongTime Moment() const;
  velmora_seq::SongRecorder::Settings Settings() const;

  SongModel& mModel;
  SongTransport& mTransport;
  RecordServices& mServices;
  const LaneServices& mLanes;
  velmora_seq::SongRecorder mRecorder;
  State mState = State::kOff;
  Grid mGrid;
  double mFrom = 0;               // where the count-in leads to
  velmora_seq::SongTime mPlayed;  // where the song was last while it ran
  // Clips that the take went to, and what was chosen when it began.
  std::vector<uint32_t> mTaken, mChosenBefore;
  bool mHasTaken = false;  // they aren't chosen yet
  float mSungTo = 0;       // the end of the take's last pass of the microphone
  bool mWasPlaying = false;
  uint64_t mInstalls;
  bool mTakesKeys = true;
  bool mIsEditing = false;  // what was played comes into the song at this moment
  std::array<std::array<HeldKey, 128>, 16> mHeld{};
  std::vector<Tap> mTaps;
  std::vector<EnteredKey> mEntered;  // for steps and empty clips, until no hand is at work on the song

  bool mTakesSteps = false;
  double mCursor = 0;
  int mMovesBefore = 0;  // of the playhead, as they were seen last
  struct Step {
    std::vector<std::pair<uint32_t, uint32_t>> notes;  // by the identities of clip and note
    double from = 0, next = 0;                         // cursors
    uint32_t openClip = 0;                             // that they count in, 0: the song
  };
  bool IsThere(const Step& step) const;
  std::vector<Step> mSteps;  // all that were entered
  size_t mStepsThere = 0;    // behind these come those that were undone
  velmora_seq::ChordTimer mChord;
  bool mIsInChord = false;
  uint32_t mFocused = 0;  // the clip that was looked at last
  uint32_t mOpen = 0;     // one that was empty then: what is played lasts for all of it
  std::unordered_map<uint32_t, velmora_seq::Note> mCaptured;  // all that was played into it, by identity
};

}  // namespace editor
