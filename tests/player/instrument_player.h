/*
 * Drives a whole instrument as a device would, with time that moves only inside Play. Keys and
 * acts wait in two lists with their frames. Play goes buffer by buffer: it runs the acts that are
 * due, hands over the keys of that buffer, fills the input, processes, and gathers the output in a
 * Sound. The clock runs on from one Play to the next, so a test can listen, change something and
 * listen again.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <vector>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/velmora.h"
#include "player/sound.h"

// Plays a whole instrument without a device, buffer by buffer. Times count frames since the player was made.
//
//   InstrumentPlayer player;
//   player.Press(60, 300);
//   player.Release(60, 48000);
//   Sound sound = player.Play(96000);
//
// Keys act on their own frame. Knobs and everything else that is done to the instrument act before the first
// buffer that begins at their time or later.
class InstrumentPlayer {
 public:
  explicit InstrumentPlayer(int bufferFrames = 512, double sampleRate = 48000);
  // So each test with a player also checks this at its end, without asking for it.
  ~InstrumentPlayer() { EXPECT_EQ(velmora->mStateLock.AudioWaits(), 0) << "the audio thread waited"; }

  void Press(int key, int64_t at = 0, int velocity = 100, int channel = 0) {
    Send(iplug::IMidiMsg::NoteOn(key, velocity, 0, channel), at);
  }
  void Release(int key, int64_t at = 0, int channel = 0) {
    Send(iplug::IMidiMsg::NoteOff(key, 0, channel), at);
  }
  void Send(const iplug::IMidiMsg& msg, int64_t at = 0) { mKeys.push_back({at, msg}); }
  // A knob, as the editor turns it. Plain values.
  void Turn(int param, double value, int64_t at = 0);
  void Turn(int block, int param, double value, int64_t at = 0) {
    Turn(BlockParamIndex(block, param), value, at);
  }
  void Do(std::function<void()> act, int64_t at) { mActs.push_back({at, std::move(act)}); }

  Sound Play(int64_t frames);
  void ConnectInput(std::function<double(int64_t frame)> input) { mInput = std::move(input); }
  void Restart(double sampleRate, int bufferFrames);

  const std::unique_ptr<Velmora> velmora = MakePlug({});
  int64_t now = 0;

 private:
  template <class T>
  struct At {
    int64_t at;
    T what;
  };
  template <class T, class F>
  static void TakeBefore(std::vector<At<T>>& waiting, int64_t end, F&& take);

  int mBuffer;
  std::vector<At<iplug::IMidiMsg>> mKeys;
  std::vector<At<std::function<void()>>> mActs;
  std::function<double(int64_t)> mInput;
};

inline InstrumentPlayer::InstrumentPlayer(int bufferFrames, double sampleRate) {
  Restart(sampleRate, bufferFrames);
}

// The clock and whatever still waits stay as they are, so a test can go on with another rate or
// buffer size.
inline void InstrumentPlayer::Restart(double sampleRate, int bufferFrames) {
  mBuffer = bufferFrames;
  velmora->SetBlockSize(bufferFrames);
  velmora->SetSampleRate(sampleRate);
  velmora->OnReset();
}

inline void InstrumentPlayer::Turn(int param, double value, int64_t at) {
  const auto turn = [this, param, value] {
    velmora->SendParameterValueFromUI(param, velmora->GetParam(param)->ToNormalized(value));
  };
  // A time that has come acts at once, even between two calls of Play. With now at 1000 and
  // buffers of 512, a turn for 1200 waits for the buffer that begins at 1512.
  if (at <= now) {
    turn();
  } else {
    Do(turn, at);
  }
}

template <class T, class F>
void InstrumentPlayer::TakeBefore(std::vector<At<T>>& waiting, int64_t end, F&& take) {
  // Stable, so that messages for the same frame keep the order in which they were sent.
  std::stable_sort(waiting.begin(), waiting.end(), [](const auto& a, const auto& b) { return a.at < b.at; });
  while (!waiting.empty() && waiting.front().at < end) {
    // Taken out of the list before it is used, since an act may itself add to the list.
    const At<T> next = std::move(waiting.front());
    waiting.erase(waiting.begin());
    take(next);
  }
}

inline Sound InstrumentPlayer::Play(int64_t frames) {
  Sound sound{velmora->SampleRate()};
  // Sized once per call, so Restart belongs between calls of Play and not into an act.
  std::vector<double> in(mBuffer), left(mBuffer), right(mBuffer);
  for (const int64_t end = now + frames; now < end;) {
    TakeBefore(mActs, now + 1, [](const auto& act) { act.what(); });
    const int n = static_cast<int>(std::min<int64_t>(mBuffer, end - now));
    TakeBefore(mKeys, now + n, [&](const auto& key) {
      iplug::IMidiMsg msg = key.what;
      // A key at 600 in the buffer from 512 gets offset 88; one whose time has passed gets 0.
      msg.mOffset = static_cast<int>(std::max<int64_t>(key.at - now, 0));
      velmora->ProcessMidiMsg(msg);
    });
    for (int i = 0; mInput && i < n; ++i) in[i] = mInput(now + i);
    double* inputs[2] = {mInput ? in.data() : nullptr, nullptr};
    double* outputs[2] = {left.data(), right.data()};
    velmora->AppProcess(inputs, outputs, n);
    sound.left.insert(sound.left.end(), left.begin(), left.begin() + n);
    sound.right.insert(sound.right.end(), right.begin(), right.begin() + n);
    now += n;
  }
  return sound;
}
