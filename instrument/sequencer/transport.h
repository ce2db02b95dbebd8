#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

#include "framework/plugin/midi_msg.h"
#include "instrument/sequencer/plan.h"

namespace velmora_seq {

// Where the song comes to a note: at its beginning, or in its middle after a jump or a change. There the
// block may join one that sounds already on the block it follows.
enum class NoteEntry { kBeginning, kMiddle, kJoined };

// Refers to whatever takes the notes; doesn't own it. It gets the block (0 to 7), a note-on or note-off with
// its frame in the buffer, the voice's modulation lane, and where a note-on lies in its note.
class NoteCallback {
 public:
  template <class F>
  requires(!std::is_same_v<std::remove_cvref_t<F>, NoteCallback>) NoteCallback(F&& take)
      : mTaker(const_cast<void*>(static_cast<const void*>(std::addressof(take)))),
        mCall([](void* taker, int block, const iplug::IMidiMsg& msg, int tag, NoteEntry entry) {
          (*static_cast<std::remove_reference_t<F>*>(taker))(block, msg, tag, entry);
        }) {}
  void operator()(int block, const iplug::IMidiMsg& msg, int tag, NoteEntry entry) const {
    mCall(mTaker, block, msg, tag, entry);
  }

 private:
  void* mTaker;
  void (*mCall)(void*, int, const iplug::IMidiMsg&, int, NoteEntry);
};

// The sequencer's clock. It walks through the plan buffer by buffer, turns the notes into messages at their
// exact frames, and brings the sounding keys in line whenever the position jumps. All calls are made under
// the state lock; commands take effect at the start of the next buffer. Beats that are no finite numbers are
// ignored.
class Transport {
 public:
  // [audio thread] Moves on by one buffer. The beat of every frame that plays goes into beats, which may be
  // null; the other frames keep what is there.
  void Process(int frames, double tempo, double sampleRate, NoteCallback onNote, double* beats);
  // How many frames pass until the position jumps. Who stops there sees the beats run on evenly, but for a
  // jump on the first frame.
  int FramesToJump(double tempo, double sampleRate) const;

  void Start(double beat);
  void Stop(double beat);
  // Swaps the new plan in and leaves the old one in its place, to be freed after unlocking. Notes that go on
  // in the new plan are neither cut nor struck again. A loop that a command set stays, cut to the new song.
  void Install(Plan& plan);

  // Loops a range, or the whole song when it is empty. While the position lies behind the range, the jump
  // into it waits for the next bar.
  void SetLoop(BeatRange loop, double beatsPerBar);
  // Plays from the position to the end once, then loops the other range.
  void SetPlayOnce(double end, BeatRange then);
  void CancelPlayOnce() { mPlayOnce = false; }
  // Jumps at the next multiple of the quantum, into a new loop if there is one. Without one, the beat is
  // rounded to a whole one inside the loop that plays.
  void Schedule(double beat, double quantum, BeatRange loop = {});
  // Jumps likewise, plays up to the end once, then loops the other range.
  void SchedulePlayOnce(double beat, double quantum, double end, BeatRange then);
  void CancelScheduled() { mScheduled = {}; }

  bool IsPlaying() const { return mPlaying; }
  double Position() const { return mPosition; }
  // Counts on from the position of the last start and never wraps: the clock of LFOs.
  double Elapsed() const { return mElapsed; }
  // All beats that were played, whatever jumps: the clock of recordings.
  double Played() const { return mPlayed; }
  BeatRange Loop() const { return mLoop; }
  const Plan& InstalledPlan() const { return mPlan; }
  bool IsPlayOnceActive() const { return mPlayOnce || mScheduled.playOnce; }
  bool HasScheduled() const { return mScheduled.active; }
  double ScheduledBeat() const { return mPlaying && mScheduled.active ? mScheduled.beat : -1; }
  // True once after a scheduled jump: the arpeggiators start over then, and Elapsed counts from there.
  bool TakeJumped() {
    if (mJumped) mElapsed = mPosition;
    return std::exchange(mJumped, false);
  }

  // Where the loop takes a beat that lies behind its end. A beat before the loop stays.
  double Wrap(double beat) const;
  // The beat of live input that comes so many beats after the start of the buffer: on the clock of Elapsed
  // while playing, else the fallback, or the position when that is negative.
  double InputBeat(double offset, double fallback) const;
  // The same moment as a place in the song: what recordings need.
  double SongBeat(double offset) const { return mPlaying ? Wrap(mPosition + offset) : mPosition; }

  // Muted and soloed tracks act at once.
  void SetAudible(int mask);
  // A block that follows another one's arpeggiator plays that one's track.
  int TrackOfBlock(int block) const { return mTrackOfBlock[block]; }
  void SetTrackOfBlock(int block, int track) {
    mRelocate |= std::exchange(mTrackOfBlock[block], track) != track;
  }

 private:
  struct Buffer;
  struct Scheduled {
    bool active = false;
    double beat = 0;
    double boundary = 0;  // where it happens, unless the loop ends before
    BeatRange loop;       // empty: the loop stays
    bool playOnce = false;
    BeatRange then;
  };
  template <class T>
  using PerKey = std::array<std::array<T, 128>, kOscTracks>;

  BeatRange Playable(BeatRange range) const;
  bool Plays(int block, int track) const {
    return mTrackOfBlock[block] == track && (mPlan.audibleMask >> block & 1);
  }
  // Where the position jumps if it runs on.
  double NextStop() const {
    return std::max(mPosition, mScheduled.active ? std::min(mScheduled.boundary, mLoop.end) : mLoop.end);
  }
  void JumpTo(double beat);
  void Relocate(const Buffer& buffer);
  void PlaySegment(const Buffer& buffer, double consumed, double length, double playedTo);
  void Deliver(const Buffer& buffer, const Event& event, int frame);
  void ReleaseAll(const Buffer& buffer, int frame);
  void Chase(const Buffer& buffer, int frame);
  void ReachLoopEnd(const Buffer& buffer, int frame);
  void FireScheduled(const Buffer& buffer, int frame);

  Plan mPlan;
  BeatRange mLoop{0, 16};  // what plays now: the plan's own loop unless a command changed it
  bool mPlaying = false;
  bool mRelocate = true;   // position or plan changed outside of Process
  bool mRestrike = false;  // at the next step everything that sounds starts anew
  bool mJumped = false;
  bool mPlayOnce = false;  // mThen replaces the loop at its end
  BeatRange mThen;
  double mPosition = 0;
  double mPlayedTo = 0;  // events before this beat were played; a hair behind the position
  double mStop = 0;      // where the position was going to jump when the keys were chosen last
  double mElapsed = 0;
  double mPlayed = 0;
  Scheduled mScheduled;
  std::array<int32_t, kOscTracks> mTrackOfBlock{0, 1, 2, 3, 4, 5, 6, 7};
  PerKey<SongKey> mKeys{};
};

}  // namespace velmora_seq
