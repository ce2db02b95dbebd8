/*
 * Compares, copies, loads and saves the settings for audio and MIDI. The two halves share one
 * struct but are compared and copied apart. Two tables tie the keys of the ini file to members,
 * and both reading and writing walk them, so a new setting needs a row there and a place in the
 * comparison of its half.
 */
#include "app/devices/app_state.h"

#include <tuple>

#include "support/text.h"

namespace {

struct NumberRow {
  const char* section;
  const char* key;
  int AppState::*field;
  int lowest, highest;
};
constexpr NumberRow kNumbers[] = {
    {"audio", "driver", &AppState::mDriverType, 0, 0},
    {"audio", "in1", &AppState::mInputChannelL, 1, 1024},
    {"audio", "in2", &AppState::mInputChannelR, 1, 1024},
    {"audio", "out1", &AppState::mOutputChannelL, 1, 1024},
    {"audio", "out2", &AppState::mOutputChannelR, 1, 1024},
    {"audio", "buffer", &AppState::mBufferFrames, 1, 65536},
    {"audio", "sr", &AppState::mSampleRate, 1000, 1000000},
    {"midi", "inchan", &AppState::mMidiInChannel, 0, 16},
    {"midi", "outchan", &AppState::mMidiOutChannel, 0, 16},
};

struct NameRow {
  const char* section;
  const char* key;
  std::string AppState::*field;
};
constexpr NameRow kNames[] = {
    {"audio", "indev", &AppState::mAudioInputName},
    {"audio", "outdev", &AppState::mAudioOutputName},
    {"midi", "indev", &AppState::mMidiInputName},
    {"midi", "outdev", &AppState::mMidiOutputName},
};

// A tuple of references: nothing is copied, and it must not outlive `s`.
auto AudioFields(const AppState& s) {
  return std::tie(s.mDriverType, s.mAudioInputName, s.mAudioOutputName, s.mSampleRate, s.mBufferFrames,
                  s.mInputChannelL, s.mInputChannelR, s.mOutputChannelL, s.mOutputChannelR);
}

auto MidiFields(const AppState& s) {
  return std::tie(s.mMidiInputName, s.mMidiOutputName, s.mMidiInChannel, s.mMidiOutChannel);
}

}  // namespace

bool AudioSettingsInStateAreEqual(const AppState& a, const AppState& b) {
  return AudioFields(a) == AudioFields(b);
}

bool MIDISettingsInStateAreEqual(const AppState& a, const AppState& b) {
  return MidiFields(a) == MidiFields(b);
}

// Copies everything and then puts back the MIDI half of `to`, so a new audio member comes along by
// itself, while a new MIDI member must be added to CopyMidiSettings.
void CopyAudioSettings(const AppState& from, AppState& to) {
  AppState copy = from;
  CopyMidiSettings(to, copy);
  to = copy;
}

void CopyMidiSettings(const AppState& from, AppState& to) {
  to.mMidiInputName = from.mMidiInputName;
  to.mMidiOutputName = from.mMidiOutputName;
  to.mMidiInChannel = from.mMidiInChannel;
  to.mMidiOutChannel = from.mMidiOutChannel;
}

AppState ReadAppState(const IniFile& file) {
  AppState state;
  for (const NameRow& row : kNames) {
    const std::string name = file.GetText(row.section, row.key).value_or("");
    if (!name.empty()) state.*row.field = CutUtf8(name, kMaxDeviceNameBytes);
  }
  for (const NumberRow& row : kNumbers) {
    // A missing key becomes one below the range and fails the test like a bad number: no "buffer"
    // gives 0, and the default 256 stays. A saved rate of 0 is refused too, which leaves the
    // default 0.
    const int value = file.GetInteger(row.section, row.key).value_or(row.lowest - 1);
    if (value >= row.lowest && value <= row.highest) state.*row.field = value;
  }
  return state;
}

void WriteAppState(const AppState& state, IniFile& file) {
  for (const NameRow& row : kNames) file.SetText(row.section, row.key, state.*row.field);
  for (const NumberRow& row : kNumbers) file.SetInteger(row.section, row.key, state.*row.field);
}
