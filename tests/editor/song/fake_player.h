/*
 * Plays the part of the keyboard, the wheels and the recorder for tests of recording and lanes.
 * Press, Release and Modulate put stamped messages into a queue, and ReadMidiSequencerInput hands
 * them out one by one, oldest first. Beat, seconds and the playing state come from the FakeSong,
 * the clock from here, and a test moves each of them by hand.
 */
#pragma once

#include <deque>
#include <map>

#include "editor/song/fake_song.h"
#include "editor/song/lane_services.h"
#include "editor/song/record_services.h"

namespace editor {

// Somebody who plays into the song of a FakeSong, and its clocks.
class FakePlayer : public RecordServices, public LaneServices {
 public:
  explicit FakePlayer(FakeSong& song) : mSong(song) {}

  velmora_seq::SongTime Now() const override { return {mSong.now.beat, clock, mSong.seconds}; }
  uint64_t Installs() const override { return installs; }
  // On an empty queue the caller's input stays as it was.
  bool ReadMidiSequencerInput(PlayedInput& input) override {
    if (played.empty()) return false;
    input = played.front();
    played.pop_front();
    return true;
  }
  // A target nobody has set reads as 0, because the lookup adds it to the map; that is why wheels
  // is mutable.
  double WheelInHand(int32_t target, int) const override { return wheels[target]; }
  bool IsRecording() const override { return records; }
  void SetMidiSeqRecording(bool on) override { records = on; }
  bool IsCountingIn() const override { return counts; }
  int CountedBeat() const override { return counts ? 2 : -1; }
  void StartMidiSeqMetronomeCountIn(double) override { counts = true; }
  void CancelMidiSeqMetronomeCountIn() override { counts = false; }
  bool HasMetronome() const override { return false; }
  void SetMetronome(bool) override {}
  bool CountsIn() const override { return countsIn; }
  void SetCountIn(bool on) override { countsIn = on; }
  int ArmedRows() const override { return armed; }
  // One bit per row: with 0b001 armed, row 2 on gives 0b101, and off gives 0b001 again.
  void ArmRow(int row, bool on) override { armed = on ? armed | 1 << row : armed & ~(1 << row); }
  bool IsMicArmed() const override { return micArmed; }
  void SetMidiSeqMicArmed(bool) override {}
  // The takes are moved out, so a second call returns none until a test fills them again.
  std::vector<velmora_seq::Item> DrainMidiSeqMicRecording() override { return std::move(takes); }
  bool IsMidiSeqMicTakeWaiting() const override { return sings; }

  std::string NameOfTarget(int32_t target) const override { return "Knob " + std::to_string(target); }
  std::string TextOf(int32_t, float value) const override { return std::to_string(value); }
  float ValueOf(int32_t) const override { return value; }
  std::optional<float> ZeroOf(int32_t) const override { return 0.5f; }
  // Two targets per row that cannot collide with another row's: row 3 has 31 and 32.
  std::vector<int32_t> TargetsOf(int row) const override { return {10 * row + 1, 10 * row + 2}; }

  void Press(int key, int tracks = 1) { Send(iplug::IMidiMsg::NoteOn(key, 90, 0), tracks); }
  void Release(int key) { Send(iplug::IMidiMsg::NoteOff(key, 0), 1); }

  // Takes 0 to 1 and cuts off the fraction, so 0.5 is sent as 63.
  void Modulate(double to) {
    Send(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, static_cast<int>(127 * to)), 1);
  }

  float value = 0.5f;  // of all knobs
  mutable std::map<int32_t, double> wheels;
  double clock = 0;
  uint64_t installs = 0;
  bool records = false, counts = false, countsIn = false;
  int armed = 0;
  std::deque<PlayedInput> played;
  std::vector<velmora_seq::Item> takes;
  bool sings = false, micArmed = false;

 private:
  // The time is stamped here and not when the message is read, so a test has to move the clocks
  // before it presses a key.
  void Send(const iplug::IMidiMsg& msg, int tracks) {
    played.push_back({msg, Now(), tracks, mSong.now.playing});
  }

  // Held by reference: the song has to outlive its player.
  FakeSong& mSong;
};

}  // namespace editor
