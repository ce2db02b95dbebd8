#pragma once

#include <atomic>
#include <cstdint>

#include "instrument/core/song/transport_mirror.h"

// What the running sequencer shows to everybody else.
struct SequencerState {
  TransportMirror transport;
  std::atomic<bool> mSeqRecording{false};
  std::atomic<bool> mMicArmed{false};
  std::atomic<bool> mHasInput{false};  // the device brings sound in
  std::atomic<bool> mCountInActive{false};
  std::atomic<double> mCountInBeat{0.0};  // where the song starts after it
  std::atomic<int> mCountInShown{-1};     // the beat of the bar that is counted in, -1 none
  // Numbers that only grow: with every change of the song, every song that came from elsewhere than the
  // editor, and every end or beginning of a take.
  std::atomic<uint64_t> mEditGeneration{1}, mForcedInstalls{0}, mRecordRevision{0};
  std::atomic<uint8_t> mSolos{0};  // of the blocks, as the last edit saw them
  bool mHasContent = false;        // the song holds clips or automation

  std::atomic<int> mParamRecord{0};  // tracks that record the moves of knobs, bit by bit
  std::atomic<bool> mMetronome{true}, mPreCount{true};
};
