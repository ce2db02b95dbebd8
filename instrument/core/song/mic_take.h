#pragma once

#include <atomic>
#include <filesystem>
#include <string>
#include <vector>

#include "framework/plugin/ring.h"
#include "instrument/core/song/sequencer_state.h"
#include "instrument/sequencer/project.h"
#include "support/wav_writer.h"

// The microphone beside the running song. The sound leaves its frames here; whoever drains them gets clips
// that lie where they were sung. One for each stretch in which the beats run on.
class MicTake {
 public:
  MicTake(SequencerState& state, const std::filesystem::path& folder) : mState(state), mFolder(folder) {}

  struct Buffer {
    const float *left = nullptr, *right = nullptr;
    const double* beats = nullptr;  // of each frame, negative where nothing plays
    int frames = 0;
    double beatsPerFrame = 0, sampleRate = 0;
  };
  // [audio thread] While the song plays.
  void Capture(const Buffer& buffer);

  // [UI thread] The clips that are on disk since the last call. `message` says what went wrong.
  std::vector<velmora_seq::Item> Drain(bool playing, std::string& message);
  bool IsWaiting() const { return mRing.Size() > 0 || mIsOpen; }

 private:
  struct Frame {
    float left = 0, right = 0;
    double beat = 0, beatsPerFrame = 0, sampleRate = 0;
    uint64_t revision = 0, installs = 0;  // as in the state
  };
  bool GoesOn(const Frame& frame) const;
  void Open(const Frame& first);
  void Close(std::vector<velmora_seq::Item>& clips, std::string& message);
  void Write(std::vector<velmora_seq::Item>& clips, std::string& message);
  void Disarm();

  SequencerState& mState;
  const std::filesystem::path mFolder;
  iplug::Ring<Frame, 65536> mRing;
  std::atomic<bool> mOverflow{false};

  // The take that is being written. [UI thread]
  std::atomic<bool> mIsOpen{false};
  Frame mFirst, mLast;
  uint64_t mFailed = 0;  // the revision that ended with an error
  std::filesystem::path mPath;
  WavWriter mFile;
  std::vector<float> mSamples;
};
