/*
 * Feeds timed MIDI events to a SynthEngine and collects the sound of one block. On, Off and Send
 * only queue events; Play sorts them, gives each to its block in the buffer where it falls and
 * renders buffer after buffer, moving `now` along. Set and Link act at once, so a change in
 * mid-sound goes between two calls of Play. Resetting the engine leaves `now` and the queue as
 * they are.
 */
#pragma once

#include <algorithm>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "instrument/synth/modulation.h"
#include "instrument/synth/synth_engine.h"
#include "support/dsp/denormals.h"

// Plays the eight blocks without the rest of the instrument. Times are frames since the start.
class Player {
 public:
  static constexpr double kRate = 48000;

  explicit Player(int bufferFrames = 128) : mBuffer(bufferFrames) { engine.Reset(kRate); }

  void Set(int block, int param, double value) { engine.Block(block).SetParam(param, value); }
  void On(int key, int64_t at, int block = 0, int lane = -1, int velocity = 127) {
    mEvents.push_back({at, block, lane, iplug::IMidiMsg::NoteOn(key, velocity)});
  }
  void Off(int key, int64_t at, int block = 0) {
    mEvents.push_back({at, block, -1, iplug::IMidiMsg::NoteOff(key)});
  }
  void Send(const iplug::IMidiMsg& msg, int64_t at, int block = 0) {
    mEvents.push_back({at, block, -1, msg});
  }

  // What the rest of the instrument does between buffers.
  void MakeRoom() {
    if (const auto room = engine.MakeRoom()) engine.TakeRoom(*room);
  }
  void Link(int block, std::vector<ModLink> links) {
    engine.Block(block).SwapModulation(std::make_unique<Modulation>(links));
  }

  // The next frames of one block's left side; the right one is kept beside it.
  std::vector<float> Play(int64_t frames, int block = 0) {
    NoDenormals quick;
    // Stable, so that events of the same frame keep the order in which they were queued.
    std::stable_sort(mEvents.begin(), mEvents.end(),
                     [](const Event& a, const Event& b) { return a.at < b.at; });
    std::vector<float> left;
    right.clear();
    for (const int64_t end = now + frames; now < end;) {
      // The last buffer may be shorter: 300 frames become 128, 128 and 44.
      const int n = static_cast<int>(std::min<int64_t>(mBuffer, end - now));
      while (!mEvents.empty() && mEvents.front().at < now + n) {
        Event event = mEvents.front();
        mEvents.erase(mEvents.begin());
        // Offsets count from the start of the buffer: an event at 300 gets 44 when `now` is 256.
        // One whose time has passed gets 0.
        event.msg.mOffset = static_cast<int>(std::max<int64_t>(event.at - now, 0));
        engine.Block(event.block).ProcessMidiMsg(event.msg, event.lane);
      }
      SongClock transport = this->transport;
      // Moves a copy on, so that the member stays the clock of frame 0 and nothing is added twice.
      transport.beat += now / kRate * transport.BeatsPerSecond();
      engine.Process(transport, n);
      left.insert(left.end(), engine.Output(block, 0), engine.Output(block, 0) + n);
      right.insert(right.end(), engine.Output(block, 1), engine.Output(block, 1) + n);
      now += n;
    }
    return left;
  }

  SynthEngine engine;
  SongClock transport;  // of frame 0
  int64_t now = 0;
  std::vector<float> right;

 private:
  struct Event {
    int64_t at;
    int block, lane;
    iplug::IMidiMsg msg;
  };
  int mBuffer;
  std::vector<Event> mEvents;
};
