#pragma once

#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "app/devices/app_state.h"
#include "app/devices/audio_driver.h"
#include "app/devices/audio_streams.h"
#include "app/devices/device_thread.h"
#include "app/devices/midi_driver.h"
#include "app/devices/midi_ports.h"
#include "app/devices/stream_watch.h"
#include "framework/plugin/plugin.h"

// The standalone program around an instrument: its audio and MIDI devices, and what the user chose of them.
//
// Sound devices come and go. The host opens the chosen ones, or a stand-in, and when they are lost it looks
// for others by itself. What the user chose stays as it is; only Preferences change it. Once it is back, it
// takes over again as soon as nothing sounds. All calls belong to the UI thread, and none of them waits for a
// device but the destructor.
class IPlugAPPHost final : public iplug::IPluginHost {
 public:
  struct Parts {
    std::function<std::unique_ptr<iplug::Plugin>(const iplug::InstanceInfo&)> makePlug;
    std::shared_ptr<AudioDriver> audio;
    std::unique_ptr<MidiDriver> midi;             // null: none
    std::filesystem::path settings;               // settings.ini
    std::function<void(const std::string&)> say;  // one line for the terminal
    DeviceThread::Mode thread = DeviceThread::Mode::kThread;
  };
  explicit IPlugAPPHost(Parts parts);
  ~IPlugAPPHost() override;  // fades out and closes everything; waits a few seconds at most

  // Reads the settings, opens the MIDI ports and wakes the instrument. Audio starts with TryToChangeAudio.
  void Init();
  // Every 20 ms: what the device thread has done, lost devices, and the instrument's own idle work.
  void OnIdle();

  iplug::Plugin& Plug() { return *mPlug; }
  MidiPorts& Midi() { return *mMidi; }

  // What the user chose.
  const AppState& State() const { return mState; }
  void UpdateINI();
  // What runs; null while nothing does, or while devices are being changed.
  const OpenAudio* Running() const { return mAudio.get(); }
  bool IsChangingAudio() const { return mThread.IsBusy() || !mRequests.empty(); }
  // Another output than the chosen one plays.
  bool StandsIn() const;
  // It does, though the chosen one is among these.
  bool CouldReturn(const AudioDevices& devices) const;

  // Opens what the state says, or what can stand in for it.
  void TryToChangeAudio();
  // Opens these devices and makes them the user's choice. If they refuse, those that worked are back and
  // nothing has changed; `done` tells which.
  void ChangeAudio(const AppState& wanted, std::function<void(bool changed)> done);
  // Makes these the user's choice; the ports are open already.
  void TakeMidiSettings(const AppState& chosen) { CopyMidiSettings(chosen, mState); }

  // The devices as they are now, looked up aside.
  void ListAudio(std::function<void(const AudioDevices&)> done);

  // IPluginHost
  bool RestartAudio() override;
  void SendMidiMsg(const iplug::IMidiMsg& msg) override { mMidi->Send(msg); }

 private:
  void InitMidi();
  void Request(std::function<void()> start);
  void StartNext();
  AudioRequest MakeRequest(const AppState& wanted) const;
  void Open(const AudioRequest& request, std::function<void(AudioResult&)> done);
  void CloseAudio();
  void Connect(std::unique_ptr<OpenAudio> audio);
  void TakeGranted(const AudioResult& result);
  void SayResult(const AudioResult& result) const;
  void ServiceAudioRecovery();
  void RecoverOutput();
  void FollowMove();
  void FollowInputMove();
  void FollowLatency();  // what is sung lies where it was sung
  bool IsQuiet() const;
  void LookForDevices();
  void RecoverInput();
  void ReopenInput(OpenInput old, bool looks);
  void ConnectInput(OpenInput input);
  void Say(const std::string& line) const;

  Parts mParts;
  const std::shared_ptr<AudioDriver> mDriver;
  std::unique_ptr<iplug::Plugin> mPlug;
  std::unique_ptr<MidiPorts> mMidi;
  AppState mState, mActiveState;  // chosen, and running

  std::unique_ptr<OpenAudio> mAudio;
  std::shared_ptr<PlayedStream> mPlayed;  // the last that was connected
  StreamWatch mOutputWatch, mInputWatch;
  bool mWantsAudio = false;  // once it was asked for, it is looked for again and again
  bool mHasPlayed = false, mLost = false, mEnds = false;
  double mNextAttempt = 0;
  std::string mServer;   // that the user's choice was opened with
  bool mAwaits = false;  // that choice, while another device plays
  double mNextLook = 0;
  std::string mTriedInput;              // the id of the last one that came while there was none
  std::string mMovedTo, mInputMovedTo;  // as the streams have told

  std::deque<std::function<void()>> mRequests;
  DeviceThread mThread;
};
