#pragma once

#include <array>
#include <functional>
#include <string>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/record_clip.h"
#include "instrument/sequencer/recorded_keys.h"
#include "instrument/sequencer/recorded_moves.h"

namespace velmora_seq {

// All that is played into a running song. It waits beside the song until its time is over, then goes into
// whatever the song has become by then. So neither edits nor recordings undo each other.
class SongRecorder {
 public:
  struct Settings {
    RecordGrid grid;
    BeatRange range;
    float bar = 4;
    double beatsPerSecond = 2;
  };

  // Before the first one is played.
  void Begin(const SongTime& now);
  void Press(int channel, const RecordedNote& note, const SongTime& at, const Settings& settings,
             const StepsBefore& steps = {}) {
    mMoves.Strike(note.tracks, mKeys.Press(channel, note, at, settings.grid, settings.range, steps), at);
  }
  void Release(int channel, int pitch, const SongTime& at, const StepsBefore& steps = {}) {
    mKeys.Release(channel, pitch, at.clock, steps);
  }
  void Forget(int channel, int pitch) { mKeys.Forget(channel, pitch); }  // a key that is held
  // As in RecordedMoves.
  void Move(int track, int32_t target, float value, const SongTime& at, const Settings& settings, bool held) {
    mMoves.Move(track, target, value, at, settings.range, held);
  }
  void WaitForKeys() { mMoves.WaitForKeys(); }
  void LetGo(int32_t target, const SongTime& at) { mMoves.LetGo(target, at); }
  // All hands, at the end.
  void LetGoAll(const SongTime& at);

  // To be called again and again while the song runs. True when what was played should go into it now, to be
  // heard when the range begins anew.
  bool Follow(const SongTime& now, const Settings& settings);
  // Puts in what is over, or everything that was let go. Names new lanes.
  using NameOf = std::function<std::string(int32_t target)>;
  void PutInto(Project& song, const SongTime& now, const Settings& settings, const NameOf& nameOf,
               bool everything = false);
  // The next notes look for clips anew. Those on several rows that got the same ones are linked.
  void CloseClips(Project& song);
  bool IsEmpty() const { return mKeys.IsEmpty() && mMoves.IsEmpty(); }
  bool HasOpenClips() const;
  bool HasNotesBefore(double clock) const { return mKeys.HasBefore(clock); }
  // Something is over, and no hand is in it any more.
  bool IsReady(const SongTime& now) const;
  // PutInto would change the song now.
  bool HasNews(const SongTime& now) const { return IsReady(now) || !mMoves.IsEmpty(); }

  // A track as it will be with what still waits, and what is held at this moment. False when it is the same.
  bool Show(Track& track, int number, const SongTime& now, const Settings& settings) const;

 private:
  void PutCurves(Project& song, const std::vector<RecordedCurve>& curves, const NameOf& nameOf) const;

  RecordedKeys mKeys;
  RecordedMoves mMoves;
  std::array<RecordClip, kOscTracks> mClips;
  ClipSet mMade;            // clips of this pass. They are linked in the end, when they have their length
  SongTime mLast;           // of Follow
  bool mHasJumped = false;  // since the last PutInto
  double mJumpedFrom = 0;
  bool mIsPrepared = false;  // for the beginning of the range
};

}  // namespace velmora_seq
