#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/devices/device_host.h"

// The choice of devices, without a picture: what the lists hold, what choosing does, and what OK, Apply and
// Cancel mean. MIDI ports are tried at once; audio changes wait for Apply or OK. Only what the user touches
// is taken over, so a device that is unplugged just now keeps its place.
class Preferences {
 public:
  enum List {
    kDriver,
    kInputDevice,
    kOutputDevice,
    kBufferSize,
    kSampleRate,
    kInputL,
    kInputR,
    kOutputL,
    kOutputR,
    kMidiInput,
    kMidiOutput,
    kMidiInChannel,
    kMidiOutChannel,
    kLists
  };
  struct Choice {
    std::vector<std::string> items;
    int selected = -1;  // none
  };

  explicit Preferences(IPlugAPPHost& host);
  ~Preferences();  // like Cancel, unless OK closed it

  // Something to draw anew; a message to show; the end of it all.
  std::function<void()> mOnChange;
  std::function<void(const std::string& title, const std::string& text)> mOnMessage;
  std::function<void()> mOnClose;

  const Choice& Get(List list) const { return mLists[list]; }
  void Choose(List list, int item);
  const std::string& Hint() const { return mHint; }  // about wireless devices; may be empty

  bool IsBusy() const { return mBusy; }  // devices are being changed: the buttons rest
  void Apply() { TakeOver(false); }
  void Ok() { TakeOver(true); }
  void Cancel();

 private:
  void Fill();
  void FillDevices();
  void FillChannels();
  void FillRates();
  void FillMidi();
  const AudioDevice* Shown(Direction direction) const;
  void ChooseMidi(Direction direction, std::string& chosen, const std::string& name);
  void Say(const std::string& text);
  void TakeOver(bool close);
  void Change(bool close);
  void Finish(bool close);
  void Close();
  void Changed();

  IPlugAPPHost& mHost;
  AppState mEdited, mBefore;
  std::string mPortsBefore[2];
  AudioDevices mDevices;
  std::array<Choice, kLists> mLists;
  std::string mHint;
  bool mBusy = false, mClosed = false;
  std::shared_ptr<bool> mAlive = std::make_shared<bool>(true);  // for answers that come later
};

// What to try when a wireless device crackles, or nothing.
std::string BluetoothAudioHint(const AppState& state, const AudioDevices& devices);

// The rates that both devices offer; those of the output if they share none.
std::vector<int> CommonRates(const AudioDevice& output, const AudioDevice* input);
