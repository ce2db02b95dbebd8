#pragma once

#include <array>
#include <atomic>
#include <cstdint>

// What the running sequencer shows to everybody else. The audio thread writes the transport's values.
struct SequencerState {
  std::atomic<bool> mSeqPlaying{false};
  std::atomic<double> mSeqPosition{0.0};  // beats
  std::atomic<bool> mSeqRecording{false};
  std::atomic<bool> mCountInActive{false};
  std::atomic<double> mCountInBeat{0.0};
  std::atomic<uint64_t> mEditGeneration{1};  // grows with every project that is installed

  std::array<bool, 8> mOscParamRecord{};  // knob moves of these blocks are recorded
  bool mGlobalParamRecord = false;
  bool mMetronome = true, mPreCount = true;
};
