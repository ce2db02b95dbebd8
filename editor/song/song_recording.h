#pragma once

#include <array>
#include <functional>
#include <vector>

#include "editor/song/lane_services.h"
#include "editor/song/record_services.h"
#include "editor/song/song_steps.h"
#include "editor/song/song_transport.h"
#include "instrument/sequencer/song_recorder.h"

namespace editor {

// Takes of a running song: keys, wheels, knobs and the voice. It goes on while the song's editor is closed.
// Keys that no take wants go to the steps. [UI thread]
class SongRecording {
 public:
  SongRecording(SongModel& model, SongTransport& transport, RecordServices& services,
                const LaneServices& lanes);

  enum class State { kOff, kCountingIn, kOn };
  State Now() const { return mState; }
  // REC: with a bar that is counted in, when that is switched on and the song rests. What "R" of a row has
  // begun becomes its take, as long as nothing was played.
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

  SongSteps steps;
  void ToggleSteps();  // a recording ends before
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

  void SetState(State state);
  void Start(bool countsIn);
  void ArmTracks();
  void StartArmedRows();
  void CallOff();
  bool HoldsSomething();
  void TakeOver();
  void Begin(double from, bool asPlayed);
  void TakeTaps(const velmora_seq::SongTime& at, const velmora_seq::SongRecorder::Settings& settings);
  void End();
  void Drain();
  void TakeNote(const PlayedInput& input);
  void TakeWheel(int32_t target, double value, int rows, const velmora_seq::SongTime& at);
  bool IsDue(bool everything) const;
  void Put(bool everything = false);
  void ChooseTaken();
  float MeantLength(const velmora_seq::Item& voice) const;
  void TakeMicrophone();
  void PutVoice(velmora_seq::Item voice);
  void LeaveFormerRounds(std::vector<uint32_t>& taken) const;
  void FollowSong();
  void EndPass();
  void CloseStep();
  void Forget();
  SongSteps::Keys KeysDown() const;
  velmora_seq::SongTime Moment() const;
  velmora_seq::SongRecorder::Settings Settings() const;

  SongModel& mModel;
  SongTransport& mTransport;
  RecordServices& mServices;
  const LaneServices& mLanes;
  velmora_seq::SongRecorder mRecorder;
  State mState = State::kOff;
  bool mIsByRec = false;       // else an "R" has begun it
  bool mHasBegunSong = false;  // which stood still before
  bool mHasPlayed = false;     // keys, wheels or knobs
  Grid mGrid;
  double mFrom = 0;               // where the count-in leads to
  velmora_seq::SongTime mPlayed;  // where the song was last while it ran
  // Clips that the take went to, and what was chosen when it began.
  std::vector<uint32_t> mTaken, mChosenBefore;
  bool mHasTaken = false;  // they aren't chosen yet
  double mSongBegan = 0;   // seconds, when the song began after a count-in
  velmora_seq::Take mTake;
  float mSungTo = -1;             // the end of the take's last pass of the microphone
  velmora_seq::ClipSet mGoingOn;  // its clips that a new tempo has begun
  // What the take goes round in, and whether that is less than the song. Its last voice comes when Stop has
  // left the region.
  velmora_seq::BeatRange mRange;
  bool mLoops = false;
  bool mWasPlaying = false;
  std::optional<double> mTurnedAt;  // on the song's clock, until the pass before is a step
  bool mAwaitsVoice = false;        // of that pass
  bool mHasVoice = false;           // the step that is open
  uint64_t mInstalls;
  bool mTakesKeys = true;
  bool mIsEditing = false;  // what was played comes into the song at this moment
  std::array<std::array<HeldKey, 128>, 16> mHeld{};
  std::vector<Tap> mTaps;
};

}  // namespace editor
