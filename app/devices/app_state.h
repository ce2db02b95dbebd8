#pragma once

#include <string>

#include "support/ini_file.h"

// Names that stand for whatever device the system uses, and for no MIDI port.
inline constexpr char kSystemDefaultInput[] = "System Default Input";
inline constexpr char kSystemDefaultOutput[] = "System Default Output";
inline constexpr char kMidiOff[] = "off";

// Names of devices and ports are kept up to this length, in the settings and in the lists to choose from.
inline constexpr size_t kMaxDeviceNameBytes = 99;

// The devices that the user chose, or those that run: the host keeps one of each. Channels are remembered
// and shown; they route nothing.
struct AppState {
  std::string mAudioInputName = kSystemDefaultInput;
  std::string mAudioOutputName = kSystemDefaultOutput;
  std::string mMidiInputName = kMidiOff;
  std::string mMidiOutputName = kMidiOff;
  int mDriverType = 0;  // the first sound server that has a device; there is no other
  int mSampleRate = 0;  // the device's own
  int mBufferFrames = 256;
  int mMidiInChannel = 0;  // 0 all, 1 to 16
  int mMidiOutChannel = 0;
  int mInputChannelL = 1;  // from 1
  int mInputChannelR = 2;
  int mOutputChannelL = 1;
  int mOutputChannelR = 2;

  bool operator==(const AppState&) const = default;
};

bool AudioSettingsInStateAreEqual(const AppState& a, const AppState& b);
bool MIDISettingsInStateAreEqual(const AppState& a, const AppState& b);
void CopyAudioSettings(const AppState& from, AppState& to);
void CopyMidiSettings(const AppState& from, AppState& to);

// The sections "audio" and "midi" of settings.ini. A value that is missing or makes no sense becomes the
// default.
AppState ReadAppState(const IniFile& file);
void WriteAppState(const AppState& state, IniFile& file);
