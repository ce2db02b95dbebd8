/*
 * Writes a sine to both outputs, or a constant when no frequency is given, and keeps a record of
 * the calls it gets. The atomics can be read or set while another thread processes; the vectors
 * and plain fields need processing to be at rest.
 */
#pragma once

#include <atomic>
#include <cmath>
#include <numbers>
#include <vector>

#include "framework/plugin/plugin.h"

// An instrument that always plays the same tone and notes what it is given.
struct TonePlug final : iplug::Plugin {
  explicit TonePlug(const iplug::InstanceInfo& info, double hertz = 0) : Plugin(info, {}), mHertz(hertz) {}

  void OnReset() override { ++mResets; }
  void ProcessBlock(double** inputs, double** outputs, int frames) override {
    mLargestBuffer = std::max<int>(mLargestBuffer, frames);
    mHasInput = inputs[0];
    for (int i = 0; i < frames; ++i, ++mFrame) {
      // mFrame runs on from buffer to buffer, so the sine has no jump where they meet. With mHertz
      // at 0 each sample is mLevel itself, 0.5 unless it is changed.
      const double value =
          mHertz > 0 ? std::sin(2 * std::numbers::pi * mHertz * static_cast<double>(mFrame) / SampleRate())
                     : 1;
      outputs[0][i] = outputs[1][i] = mLevel * value;
      if (mKeepsInput && inputs[0]) {
        mLeft.push_back(inputs[0][i]);
        mRight.push_back(inputs[1][i]);
      }
    }
  }
  void ProcessMidiMsg(const iplug::IMidiMsg& msg) override { mMidi.push_back(msg); }
  void ProcessSysEx(int, const uint8_t*, int size) override { mSysEx.push_back(size); }
  bool IsRenderingOffline() const override { return mRenders; }

  const double mHertz;
  std::atomic<int64_t> mFrame{0};
  std::atomic<int> mLargestBuffer{0};
  int mResets = 0;
  std::atomic<double> mLevel{0.5};
  std::atomic<bool> mHasInput{false};
  bool mKeepsInput = false, mRenders = false;
  std::vector<double> mLeft, mRight;
  std::vector<iplug::IMidiMsg> mMidi;
  std::vector<int> mSysEx;
};
