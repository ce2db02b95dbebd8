#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <filesystem>
#include <mutex>
#include <string>
#include <vector>

#include "framework/plugin/ring.h"
#include "instrument/core/song/sequencer_state.h"
#include "instrument/sequencer/project.h"
#include "support/growing_wav.h"
#include "support/worker_queue.h"

// The microphone beside the running song. The sound leaves its frames here, and a worker brings them to the
// disk while they come. They become clips that lie where they were sung: one for each stretch in which the
// beats run on. A word begins before its beat, so their files do, too: that is there for whoever pulls the
// clip's beginning.
class MicTake {
 public:
  MicTake(SequencerState& state, const std::filesystem::path& folder) : mState(state), mFolder(folder) {}
  ~MicTake() { mEnds = true; }

  struct Buffer {
    const float *left = nullptr, *right = nullptr;  // null without an input
    const double* beats = nullptr;  // of each frame, negative where nothing plays; null while the song rests
    int frames = 0;
    double beatsPerFrame = 0, sampleRate = 0;
    // Frames until what is played comes back with a voice that sings to it; negative until that is known.
    int delay = 0;
  };
  // [audio thread] Every buffer.
  void Capture(const Buffer& buffer);
  void Restart() {
    mIsOn = false, mHeardSince = mEnd = mBegin = mNow;
  }  // after a break, maybe on another device

  // [UI thread] To be called whenever the microphone was armed. The worker stays until it isn't any more.
  void Follow();
  // [UI thread] The clips that are on disk since the last call, for a song that has this tempo by now.
  // `message` says what went wrong.
  std::vector<velmora_seq::Item> Drain(double tempo, std::string& message);
  bool IsWaiting() const { return mFrames.Size() > 0 || mIsBusy || mHasNews; }
  // Somebody sings, or has just sung, and the song doesn't have it yet.
  bool IsForSong() const { return IsWaiting() && mInstalls == mState.mForcedInstalls; }
  // Waits until takes that were ended are on the disk.
  void Finish() const;

 private:
  // A stretch in which the beats run on.
  struct Stretch {
    uint32_t number = 0;
    double beat = 0, beatsPerFrame = 0, sampleRate = 0;
    int before = 0;                       // frames that come ahead of that beat
    uint64_t revision = 0, installs = 0;  // as in the state
    double Tempo() const { return 60 * beatsPerFrame * sampleRate; }
  };
  struct Frame {
    float left = 0, right = 0;
    uint32_t stretch = 0;  // that of its first beat, for what was heard before
  };
  struct Played {
    double beat = -1, beatsPerFrame = 0;
  };
  struct Sung {
    velmora_seq::Item clip;
    double tempo;
  };
  bool IsNext(const Stretch& next) const;
  bool GoesOn(const Stretch& next) const;
  Played Answered(int64_t frame) const;
  bool Begin(Stretch next, int64_t frame);
  void Lose();
  void Disarm();
  bool IsRunning() const { return mState.mMicArmed && mState.mSeqRecording && mState.transport.IsPlaying(); }

  void Work();
  void TakeFrames();
  void Write();
  bool Open();
  void Close();
  void Fail(const char* message);

  SequencerState& mState;
  const std::filesystem::path mFolder;
  iplug::Ring<Frame, 262144> mFrames;  // 5 s that the disk may take a break
  iplug::Ring<Stretch, 1024> mStretches;
  std::atomic<bool> mOverflow{false}, mEnds{false};

  // [audio thread]
  Stretch mCaptured;  // the last one
  Stretch mRecorded;  // how the song was recorded last
  double mNextBeat = 0;
  // Which beats were played lately, and what was heard, by the number of the frame. Beats from mBegin to mEnd
  // are recorded.
  static constexpr int kRemembered = 65536;
  std::array<Played, kRemembered> mBeats{};
  std::array<Frame, kRemembered> mHeard{};
  int64_t mNow = 0, mBegin = 0, mEnd = 0, mHeardSince = 0;
  int mDelay = 0;
  bool mIsOn = false;

  // The take that is being written. [worker]
  Stretch mStretch;
  double mBeat = 0;               // of the next sample
  double mFirstBeat = 0;          // of the file
  uint64_t mFailed = UINT64_MAX;  // the revision that ended with an error
  GrowingWav mFile;
  bool mIsOpen = false;
  std::vector<float> mSamples;
  std::atomic<bool> mIsBusy{false};
  std::atomic<uint64_t> mInstalls{UINT64_MAX};  // as the state had them when the last file began

  // What the worker hands over.
  std::mutex mMutex;
  std::vector<Sung> mSung;
  std::string mMessage;
  std::atomic<bool> mHasNews{false};

  WorkerQueue mWorker{"microphone"};
};
