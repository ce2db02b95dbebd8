#include "editor/song/song_recording.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <unordered_map>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr int kAllTracks = (1 << kOscTracks) - 1;
constexpr float kHair = 0.001f;       // beats
constexpr int kVelocityOfHeld = 100;  // of keys that were down before the recording began
constexpr double kEarly = 0.08;       // seconds by which a tap may come before the first beat
constexpr double kBound = 0.2;        // seconds by which fingers and the pedal hold an upbeat over it
constexpr double kSamePlace = 0.001;  // beats
constexpr double kLingers = 1;        // beats that a pass waits for keys that are still down
constexpr float kMoment = 1;          // beats: a shorter voice may only have been stopped late

// The notes of all clips, to find those that somebody plays into: he may only strike them anew.
class KnownNotes {
 public:
  explicit KnownNotes(const Project& song) {
    ForEachClip(song, [this](int, const Item& clip) { mNotes[clip.identity] = clip.notes; });
  }
  bool HaveChanged(const Item& clip) const {
    const auto known = mNotes.find(clip.identity);
    return known == mNotes.end() ? !clip.notes.empty() : known->second != clip.notes;
  }

 private:
  std::unordered_map<uint32_t, std::vector<Note>> mNotes;
};

}  // namespace

SongRecording::SongRecording(SongModel& model, SongTransport& transport, RecordServices& services,
                             const LaneServices& lanes)
    : steps(model, transport),
      mModel(model),
      mTransport(transport),
      mServices(services),
      mLanes(lanes),
      mInstalls(services.Installs()) {
  // Whoever edits the song finds in it what was played until now.
  mModel.beforeEdit.push_back([this] { Store(); });
}

void SongRecording::Store(bool everything) {
  if (mIsEditing || steps.IsWriting()) return;
  steps.EndChord();
  if (everything && !mModel.IsBeingEdited()) {
    Drain();
    mRecorder.LetGoAll(Moment());
  }
  Put(everything);
}

SongRecorder::Settings SongRecording::Settings() const {
  const Project& song = mModel.Song();
  const int region = mTransport.IndexOf(mTransport.PlayingRegion());
  const auto bar = static_cast<float>(mModel.Bar());
  return {.grid = {mGrid.isBar ? bar : mGrid.beats, mGrid.kind, mModel.Services().Swing()},
          .range = RecordRange(song, region < 0 ? nullptr : &song.regions[region]),
          .bar = bar,
          .beatsPerSecond = mModel.Services().GetMidiSeqTempo() / 60};
}

// --- Beginning and end

void SongRecording::Toggle() {
  Drain();
  if (mState == State::kOn && !mIsByRec && !HoldsSomething()) return TakeOver();
  if (mState != State::kOff) return CallOff();
  mModel.ArmForRecording();
  mIsByRec = true;
  Start(mServices.CountsIn() && !mTransport.IsPlaying());
}

void SongRecording::CallOff() {
  if (mState == State::kOn) return End();
  mServices.CancelMidiSeqMetronomeCountIn();
  SetState(State::kOff);
}

// What was played since it began, unless that was taken back.
bool SongRecording::HoldsSomething() {
  mModel.Follow();
  return mHasPlayed && (!mRecorder.IsEmpty() || !Equal(mModel.Song(), mTake.before, false));
}

// A song that "R" has begun goes back to its beginning, unless the microphone has heard something since.
void SongRecording::TakeOver() {
  mIsByRec = true;
  if (!mHasBegunSong || mServices.IsMicArmed()) return;
  mServices.SetMidiSeqRecording(false);
  SetState(State::kOff);
  mRecorder = {};
  mTransport.Stop();
  Start(mServices.CountsIn());
}

void SongRecording::SetState(State state) {
  mState = state;
  mModel.SetRecording(state != State::kOff);
}

// Blocks whose knobs are recorded have their keys recorded too.
void SongRecording::ArmTracks() {
  const int rows = mServices.ArmedRows() & kAllTracks;
  if (rows & ~mModel.ArmedTracks()) mModel.Arm(mModel.ArmedTracks() | mModel.RelatedTracks(rows));
}

// An "R" that begins to record chooses its row.
void SongRecording::StartArmedRows() {
  const int rows = mServices.ArmedRows() & kAllTracks;
  if (rows == 0 || mState != State::kOff) return;
  mModel.Follow();
  mModel.ChooseRow(std::countr_zero(static_cast<unsigned>(rows)));
  mModel.Arm(mModel.RelatedTracks(rows));
  mIsByRec = false;
  Start(false);
}

void SongRecording::Start(bool countsIn) {
  mModel.Follow();
  steps.EndChord();
  if (steps.AreOn()) steps.Switch(false);
  ArmTracks();
  mFrom = mTransport.Position();
  if (countsIn) {
    mTaps.clear();
    SetState(State::kCountingIn);
    return mServices.StartMidiSeqMetronomeCountIn(mFrom);
  }
  mServices.SetMidiSeqRecording(true);
  mHasBegunSong = !mTransport.IsPlaying();
  if (mHasBegunSong) mTransport.Play();
  Begin(mFrom, false);
}

// Keys that are down become notes that begin here, and wheels that are up are so from the first key on.
void SongRecording::Begin(double from, bool asPlayed) {
  SongTime at = mServices.Now();
  const double begun = at.seconds - (at.beat - from) / Settings().beatsPerSecond;
  at.clock -= at.beat - from;
  at.beat = from;
  SetState(State::kOn);
  mModel.keepsStepOpen = true;
  mHasPlayed = false;
  mTurnedAt.reset();
  mTaken.clear();
  mHasTaken = mHasVoice = false;
  mTake = {NewIdentity(), mModel.Song(), {}};
  mSungTo = -1;
  mGoingOn.clear();
  mChosenBefore = mModel.selection.Clips();
  if (mRecorder.IsEmpty()) mRecorder.Begin(at);
  mSongBegan = asPlayed ? begun : 0;
  for (const int32_t wheel : {kTargetPitchBend, kTargetModWheel}) {
    for (int row = 0; row < kOscTracks; ++row) {
      const double value = mServices.WheelInHand(wheel, row);
      if ((mModel.KeyTracks() >> row & 1) && !StandsAtRest(value)) TakeWheel(wheel, value, 1 << row, at);
    }
  }
  mRecorder.WaitForKeys();
  // What came with the count-in becomes notes like all others, if the song begins on a line of the grid.
  SongRecorder::Settings settings = Settings();
  const double place = from >= settings.range.start ? from - settings.range.start : from;
  if (!asPlayed || std::fabs(settings.grid.Snap(place) - place) > kSamePlace) settings.grid.beats = 0;
  if (asPlayed) TakeTaps(at, settings);
  for (int channel = 0; channel < 16; ++channel) {
    for (int key = 0; key < 128; ++key) {
      const HeldKey& held = mHeld[channel][key];
      const int tracks = held.tracks & mModel.KeyTracks();
      if (held.velocity == 0 || tracks == 0) continue;
      mModel.WakeBlocks(tracks);
      const int velocity = asPlayed ? held.velocity : kVelocityOfHeld;
      mRecorder.Press(channel, {tracks, key, velocity}, at, settings, {.arps = tracks});
    }
  }
}

// Those that were over right before the first beat were meant for it.
void SongRecording::TakeTaps(const SongTime& at, const SongRecorder::Settings& settings) {
  for (const Tap& tap : std::exchange(mTaps, {})) {
    const int tracks = tap.held.tracks & mModel.KeyTracks();
    if (tracks == 0 || mSongBegan - tap.held.since > kEarly) continue;
    mModel.WakeBlocks(tracks);
    mRecorder.Press(tap.channel, {tracks, tap.key, tap.held.velocity}, at, settings);
    SongTime end = at;
    end.clock += tap.seconds * settings.beatsPerSecond;
    mRecorder.Release(tap.channel, tap.key, end);
  }
}

void SongRecording::End() {
  mTurnedAt.reset();
  Drain();
  mRecorder.LetGoAll(Moment());
  SetState(State::kOff);
  mServices.SetMidiSeqRecording(false);
  Put(!mTransport.IsPlaying());
}

void SongRecording::Finish() {
  if (mState == State::kOn) End();
  steps.EndChord();
  mRecorder.LetGoAll(Moment());
  Put(true);
}

// A song that stops goes back to where it began.
SongTime SongRecording::Moment() const {
  return mTransport.IsPlaying() ? mServices.Now() : mPlayed;
}

void SongRecording::SetGrid(const Grid& grid) {
  Drain();  // what was played with the old one
  mGrid = grid;
}

// --- What is played

void SongRecording::Drain() {
  PlayedInput input;
  while (mServices.ReadMidiSequencerInput(input)) {
    using iplug::IMidiMsg;
    const IMidiMsg& msg = input.msg;
    if (msg.IsNoteOn() || msg.IsNoteOff()) {
      TakeNote(input);
    } else if (input.isRunning) {
      const bool bends = msg.StatusMsg() == IMidiMsg::kPitchWheel;
      const double value = bends ? msg.PitchWheelValue() : msg.mData2 / 127.0;
      mHasPlayed |= !StandsAtRest(value);
      TakeWheel(bends ? kTargetPitchBend : kTargetModWheel, value, input.tracks, input.at);
    }
  }
  steps.Write();
}

// A wheel is in the hand until it is back at rest.
void SongRecording::TakeWheel(int32_t target, double value, int rows, const SongTime& at) {
  const auto amount = static_cast<float>(target == kTargetPitchBend ? (value + 1) / 2 : value);
  for (int row = 0; row <= kGlobalTrack; ++row) {
    if (rows >> row & 1) mRecorder.Move(row, target, amount, at, Settings(), !StandsAtRest(value));
  }
}

void SongRecording::TakeNote(const PlayedInput& input) {
  const bool isOn = input.msg.IsNoteOn();
  const int channel = input.msg.Channel(), key = input.msg.NoteNumber();
  // The instrument is a little ahead of the window.
  if (mState == State::kCountingIn && input.isRunning) Begin(mFrom, true);
  const double seconds = input.at.seconds;
  const HeldKey next = isOn ? HeldKey{input.msg.Velocity(), input.tracks, seconds} : HeldKey{};
  const HeldKey before = std::exchange(mHeld[channel][key], next);
  if (mState == State::kOn && input.isRunning) {
    if (isOn) {
      const int tracks = input.tracks & (input.wasDown ? mModel.KeyTracks() : kAllTracks);
      mHasPlayed |= tracks != 0;
      mModel.WakeBlocks(tracks);
      mRecorder.Press(channel, {tracks, key, input.msg.Velocity()}, input.at, Settings(), input.steps);
    } else {
      SongTime at = input.at;
      const double early = mSongBegan - before.since;
      // An upbeat that is only bound to the first beat is no note of it.
      if (early > kEarly && seconds - mSongBegan < std::min(early, kBound) && input.steps.arps == 0)
        return mRecorder.Forget(channel, key);
      // Without a grid, one that came early for the first beat is as long as it was struck.
      if (Settings().grid.beats <= 0 && input.steps.arps == 0 && early > 0 && early < kEarly)
        at.clock += early * Settings().beatsPerSecond;
      mRecorder.Release(channel, key, at, input.steps);
    }
  } else if (mState == State::kCountingIn && before.velocity > 0) {
    mTaps.push_back({channel, key, before, seconds - before.since});
  } else if (isOn && mState == State::kOff && mTakesKeys && !input.wasDown) {
    steps.Take(input, KeysDown());
  }
}

void SongRecording::OnArmed() {
  if (mServices.ArmedRows() == 0 && mState == State::kOn) return End();
  StartArmedRows();
  mModel.Touch();
}

void SongRecording::OnMove(int row, int32_t target, float value, bool isHeld) {
  if (!mTransport.IsPlaying()) return;
  mModel.Follow();
  mHasPlayed = true;
  mRecorder.Move(row, target, value, Moment(), Settings(), isHeld);
}

void SongRecording::OnLetGo(int32_t target) {
  Drain();  // a wheel that was let go with it would stay up in the song until that is
  mRecorder.LetGo(target, Moment());
  Put();
}

// --- Into the song

bool SongRecording::IsDue(bool everything) const {
  if (mModel.IsBeingEdited()) return false;  // that might be taken back
  if (mInstalls != mServices.Installs()) return false;
  if (mRecorder.IsEmpty()) return mState == State::kOff && mRecorder.HasOpenClips();
  return everything || mRecorder.HasNews(Moment());
}

void SongRecording::Put(bool everything) {
  if (!IsDue(everything)) return;
  mIsEditing = true;
  const SongRecorder before = mRecorder;
  const uint64_t replacements = mModel.Replacements();
  bool isDone = true;
  {
    SongEdit edit(mModel, SongEdit::By::kPlayer);
    const auto nameOf = [this](int32_t target) { return mLanes.NameOfTarget(target); };
    const KnownNotes known(edit.song);
    mRecorder.PutInto(edit.song, Moment(), Settings(), nameOf, everything);
    ForEachClip(edit.song, [&](int, const Item& clip) {
      if (!known.HaveChanged(clip)) return;
      std::erase(mTaken, clip.identity);
      mTaken.push_back(clip.identity);
      mHasTaken = true;
    });
    if (mState == State::kOff && mRecorder.IsEmpty()) mRecorder.CloseClips(edit.song);
    isDone = edit.Finish();
  }
  mIsEditing = false;
  if (!isDone && mModel.Replacements() != replacements) {
    mRecorder = before;  // somebody else was faster: next time
  } else if (!isDone) {
    mRecorder = {};  // the song is full, as the user was told
    if (mState == State::kOn) End();
  }
}

void SongRecording::PutInto(Project& copy) const {
  if (mRecorder.IsEmpty() && !mRecorder.HasOpenClips()) return;
  Project song = copy;
  SongRecorder played = mRecorder;
  played.LetGoAll(Moment());
  played.PutInto(
      song, Moment(), Settings(), [this](int32_t target) { return mLanes.NameOfTarget(target); }, true);
  played.CloseClips(song);
  if (WhyUnfit(song).empty()) copy = std::move(song);
}

// What was just played is chosen, so that "Delete" means it. Whoever has chosen something meanwhile keeps it.
void SongRecording::ChooseTaken() {
  if (!std::exchange(mHasTaken, false) || mModel.selection.Clips() != mChosenBefore) return;
  std::vector<uint32_t> taken;
  std::copy_if(mTaken.begin(), mTaken.end(), std::back_inserter(taken),
               [this](uint32_t clip) { return mModel.Clip(clip) != nullptr; });
  LeaveFormerRounds(taken);
  if (taken.empty()) return;  // it was taken back
  mChosenBefore = taken;      // more may come of the same take
  mTake.after = mModel.Song();
  mModel.selection.ChooseTake(std::move(taken), mTake);
  mModel.Touch();
}

// Of a voice, only the last time round is meant.
void SongRecording::LeaveFormerRounds(std::vector<uint32_t>& taken) const {
  std::vector<const Item*> round;
  for (size_t i = taken.size(); i-- > 0;) {
    const Item* clip = mModel.Clip(taken[i]);
    if (clip->samplePath.empty()) continue;
    const bool isBelow = std::any_of(round.begin(), round.end(), [clip](const Item* later) {
      return clip->start < EndOf(*later) - kHair && later->start < EndOf(*clip) - kHair;
    });
    if (isBelow)
      taken.erase(taken.begin() + static_cast<ptrdiff_t>(i));
    else
      round.push_back(clip);
  }
}

bool SongRecording::Show(int row, Track& track) const {
  if (mRecorder.IsEmpty() || row >= kOscTracks || !(mModel.KeyTracks() >> row & 1)) return false;
  track = mModel.Song().tracks[row];
  return mRecorder.Show(track, row, Moment(), Settings());
}

// Who sings to the end of the song and stops a little late has nothing to say at its beginning: for less than
// a bar, he covers nothing there. In a loop each pass counts, but a moment is none. While he sings on, all of
// it counts: a short song goes round soon, and a new tempo ends a clip at any time.
float SongRecording::MeantLength(const Item& voice) const {
  const bool singsOn = mState == State::kOn && mServices.IsMicArmed();
  const bool isBehindTurn = mSungTo > mRange.end - kHair && voice.start < mRange.start + kHair;
  const double least = mLoops ? kMoment : mModel.Bar();
  if (singsOn || !isBehindTurn || voice.length >= least - kHair) return voice.length;
  float end = EndOf(voice);
  for (const Item& clip : mModel.Song().audioTracks[0].items)
    if (clip.start < end && EndOf(clip) > voice.start) end = std::max(clip.start, voice.start);
  return voice.length > kBeside ? end - voice.start : 0;  // nobody sings anything so short
}

void SongRecording::TakeMicrophone() {
  if (mModel.IsBeingEdited()) return;
  std::vector<Item> voices = mServices.DrainMidiSeqMicRecording();
  if (voices.empty()) return;
  for (Item& voice : voices) {
    if (mHasVoice && voice.start < mSungTo - kHair) CloseStep();
    const float length = MeantLength(voice);
    const bool goesOn = std::fabs(voice.start - std::exchange(mSungTo, EndOf(voice))) < kHair;
    if (length <= kHair) continue;
    Shorten(voice, length);
    voice.identity = NewIdentity();
    if (goesOn) mGoingOn.insert(voice.identity);
    PutVoice(std::move(voice));
  }
  const bool isOfFormerPass = mState == State::kOn && mServices.Now().beat < mSungTo - kHair;
  if (!isOfFormerPass) return;
  mAwaitsVoice = false;
  if (!mTurnedAt) CloseStep();  // nobody waits for it any more
}

void SongRecording::PutVoice(Item voice) {
  mTaken.push_back(voice.identity);
  mHasTaken = mHasVoice = true;
  mIsEditing = true;  // what is being played belongs to the next step
  {
    SongEdit edit(mModel, SongEdit::By::kPlayer);
    std::vector<Item>& clips = edit.song.audioTracks[0].items;
    clips.push_back(std::move(voice));
    EndLateSounds(clips, {mTaken.back()}, mGoingOn);
  }
  mIsEditing = false;
}

// What is still in a hand belongs to a song that is gone.
void SongRecording::Forget() {
  mRecorder = {};
  mTurnedAt.reset();
  steps.Forget();
  if (mState == State::kCountingIn) mServices.CancelMidiSeqMetronomeCountIn();
  mModel.keepsStepOpen = false;
  SetState(State::kOff);
}

void SongRecording::FollowSong() {
  const bool isPlaying = mTransport.IsPlaying(), wasPlaying = std::exchange(mWasPlaying, isPlaying);
  if (mState == State::kCountingIn) Drain();  // the last keys before the song began
  if (mState == State::kCountingIn) {
    if (mServices.IsRecording() && isPlaying)
      Begin(mFrom, true);
    else if (!mServices.IsCountingIn() && !mServices.IsRecording())
      SetState(State::kOff);  // the song was stopped or moved meanwhile
  }
  Drain();
  if (!isPlaying) {
    if (mState == State::kOn) return End();
    if (wasPlaying) mRecorder.LetGoAll(mPlayed);
    return Put(true);
  }
  const double before = std::exchange(mPlayed, mServices.Now()).beat;
  if (mState == State::kOn) {
    mModel.Follow();
    ArmTracks();
    mRange = Settings().range;
    mLoops = mModel.Song().HasLoop() || mTransport.PlayingRegion() != 0;
  }
  if (!wasPlaying) StartArmedRows();
  const bool isTime = mRecorder.Follow(mPlayed, Settings());
  if (isTime || (mState == State::kOff && (mRecorder.IsEmpty() || mRecorder.IsReady(mPlayed)))) Put();
  if (wasPlaying && mPlayed.beat < before && mState == State::kOn) {
    mTurnedAt = mPlayed.clock - (mPlayed.beat - Settings().range.start);
    mAwaitsVoice = mServices.IsMicArmed();
  }
  EndPass();
}

// A pass is a step, with all that was struck and sung in it: that may go into the song a moment later.
void SongRecording::EndPass() {
  if (!mTurnedAt) return;
  if (mRecorder.HasNotesBefore(*mTurnedAt)) Put();
  const bool isWhole = !mRecorder.HasNotesBefore(*mTurnedAt) && !mAwaitsVoice;
  if (!isWhole && mPlayed.clock < *mTurnedAt + kLingers) return;
  mTurnedAt.reset();
  CloseStep();
}

void SongRecording::CloseStep() {
  mHasVoice = false;
  mModel.Services().FlushMidiSequencerHistory();
}

void SongRecording::Follow(bool isOpen) {
  mTakesKeys = takesKeys();
  const double seconds = mServices.Now().seconds;    // all keys until then are there to be read
  if (!isOpen && mState == State::kOff) mHeld = {};  // nobody tells when they are let go
  const uint64_t installs = mServices.Installs();
  if (std::exchange(mInstalls, installs) != installs) Forget();
  TakeMicrophone();
  steps.FollowFocus();
  FollowSong();
  steps.Follow(seconds);
  mModel.awaitsVoice = mServices.IsMidiSeqMicTakeWaiting();
  if (!steps.IsInChord() && mState == State::kOff && mRecorder.IsEmpty() && !mModel.awaitsVoice) {
    steps.CloseUndoStep();
    ChooseTaken();
  }
}

void SongRecording::ToggleSteps() {
  steps.EndChord();
  if (mState != State::kOff) CallOff();
  steps.Switch(!steps.AreOn());
}

SongSteps::Keys SongRecording::KeysDown() const {
  SongSteps::Keys down;
  for (const auto& channel : mHeld)
    for (size_t key = 0; key < channel.size(); ++key) down[key] = down[key] || channel[key].velocity > 0;
  return down;
}

}  // namespace editor
