/*
 * Packs a MIDI channel message into three bytes and a frame offset, and answers questions about
 * it. The static makers join a kind in the high four bits of the status with a channel in the low
 * four, and StatusMsg takes the kind out again for the tests below it. Of all arguments only the
 * bend is clamped, so callers keep channels within 0 to 15 and data bytes within 0 to 127.
 */
#pragma once

#include <cstdint>

namespace iplug {

// One MIDI channel message with its place in the current buffer. Channels count from 0.
struct IMidiMsg {
  enum EStatusMsg {
    kNone = 0,
    kNoteOff = 8,
    kNoteOn = 9,
    kPolyAftertouch = 10,
    kControlChange = 11,
    kProgramChange = 12,
    kChannelAftertouch = 13,
    kPitchWheel = 14
  };
  enum EControlChange {
    kModWheel = 1,
    kBreath = 2,
    kSustain = 64,
    kTimbre = 74,
    kAllSoundOff = 120,
    kAllNotesOff = 123
  };

  int mOffset = 0;  // in frames from the start of the buffer
  uint8_t mStatus = 0, mData1 = 0, mData2 = 0;

  constexpr IMidiMsg() = default;
  constexpr IMidiMsg(int offset, int status, int data1, int data2)
      : mOffset(offset),
        mStatus(static_cast<uint8_t>(status)),
        mData1(static_cast<uint8_t>(data1)),
        mData2(static_cast<uint8_t>(data2)) {}

  static constexpr IMidiMsg NoteOn(int note, int velocity, int offset = 0, int channel = 0) {
    return {offset, kNoteOn << 4 | channel, note, velocity};
  }
  static constexpr IMidiMsg NoteOff(int note, int offset = 0, int channel = 0) {
    return {offset, kNoteOff << 4 | channel, note, 0};
  }
  static constexpr IMidiMsg ControlChange(int controller, int value, int offset = 0, int channel = 0) {
    return {offset, kControlChange << 4 | channel, controller, value};
  }
  // bend: -1 to 1
  static constexpr IMidiMsg PitchWheel(double bend, int offset = 0, int channel = 0) {
    // The halves scale differently because 8192 steps lie below the middle and 8191 above it: -1
    // gives 0, 0 gives 8192 and 1 gives 16383.
    int value = static_cast<int>(8192.0 + bend * (bend < 0 ? 8192.0 : 8191.0));
    value = value < 0 ? 0 : value > 16383 ? 16383 : value;
    // The low seven bits come first: 8192 becomes the data bytes 0 and 64.
    return {offset, kPitchWheel << 4 | channel, value & 127, value >> 7};
  }
  static constexpr IMidiMsg ChannelAftertouch(int pressure, int offset = 0, int channel = 0) {
    return {offset, kChannelAftertouch << 4 | channel, pressure, 0};
  }

  constexpr EStatusMsg StatusMsg() const {
    // Data bytes and system messages carry no channel and count as kNone, as does a
    // default-constructed message. 0x93 gives 9, kNoteOn.
    return mStatus < 0x80 || mStatus >= 0xF0 ? kNone : static_cast<EStatusMsg>(mStatus >> 4);
  }
  constexpr int Channel() const { return mStatus & 15; }
  constexpr int NoteNumber() const { return mData1; }
  constexpr int Velocity() const { return mData2; }
  // -1 to 1, exactly 0 in the middle
  constexpr double PitchWheelValue() const {
    const int value = (mData2 << 7 | mData1) - 8192;
    return value < 0 ? value / 8192.0 : value / 8191.0;
  }

  // In MIDI a note-on with velocity 0 is a note-off, hence the look at the velocity.
  constexpr bool IsNoteOn() const { return StatusMsg() == kNoteOn && mData2 > 0; }
  constexpr bool IsNoteOff() const {
    return StatusMsg() == kNoteOff || (StatusMsg() == kNoteOn && mData2 == 0);
  }
  constexpr bool IsAllNotesOff() const {
    return StatusMsg() == kControlChange && (mData1 == kAllSoundOff || mData1 == kAllNotesOff);
  }
  // True for whatever may end a sounding note: a queue that runs full keeps room for these.
  constexpr bool EndsNotes() const {
    if (IsNoteOff()) return true;
    if (StatusMsg() != kControlChange) return false;
    // Controllers 124 to 127 are channel mode messages that end notes too. A sustain value below
    // 64 lifts the pedal, which may release notes it held.
    return mData1 == kAllSoundOff || mData1 >= kAllNotesOff || (mData1 == kSustain && mData2 < 64);
  }
  // Bytes that the message has on a wire.
  constexpr int Length() const {
    const EStatusMsg kind = StatusMsg();
    return kind == kNone ? 0 : kind == kProgramChange || kind == kChannelAftertouch ? 2 : 3;
  }

  constexpr bool operator==(const IMidiMsg&) const = default;
};

}  // namespace iplug
