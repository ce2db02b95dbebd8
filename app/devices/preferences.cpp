/*
 * Shows the audio and MIDI settings as lists, edits a copy of them and applies it through the
 * host. Fill builds the lists from mEdited, the known devices and the ports; Choose alters mEdited
 * and has them filled again. Audio edits wait for TakeOver, while a MIDI port is opened as soon as
 * it is picked, and Cancel puts the earlier one back. mBefore and mPortsBefore hold what was last
 * taken over. The host may answer late, so its callbacks test mAlive first, and mBusy refuses
 * further edits until then.
 */
#include "app/devices/preferences.h"

#include <algorithm>

#include "app/devices/stream_plan.h"
#include "support/text.h"

namespace {

constexpr int kBufferSizeOptions[] = {32, 64, 96, 128, 192, 256, 512, 1024, 2048, 4096, 8192};
constexpr int kMidiChannels = 16;

int IndexOf(const std::vector<std::string>& items, const std::string& item, int otherwise) {
  const auto found = std::find(items.begin(), items.end(), item);
  return found == items.end() ? otherwise : static_cast<int>(found - items.begin());
}

bool Contains(const std::vector<int>& rates, int rate) {
  return std::find(rates.begin(), rates.end(), rate) != rates.end();
}

// A list of "1" to the device's last channel.
Preferences::Choice Channels(int count, int channel) {
  Preferences::Choice choice;
  count = std::max(count, 1);
  for (int i = 1; i <= count; ++i) choice.items.push_back(std::to_string(i));
  // Channel 2 of a device with one channel gives index 0, its only item.
  choice.selected = std::min(count, channel) - 1;
  return choice;
}

bool InputLooksBluetooth(const AudioDevice& input) {
  if (DeviceNameLooksBluetooth(ShortDeviceName(input.name))) return true;
  // A rate of 0 or less says nothing and isn't counted as low.
  const auto isLow = [](int rate) { return rate >= 1 && rate <= 24000; };
  if (isLow(input.currentRate) || isLow(input.preferredRate)) return true;
  const std::vector<int>& rates = input.rates;
  // A list of 16000 alone looks like Bluetooth; 16000 with 48000 doesn't.
  return (Contains(rates, 24000) || Contains(rates, 16000)) && !Contains(rates, 44100) &&
         !Contains(rates, 48000);
}

}  // namespace

std::string BluetoothAudioHint(const AppState& state, const AudioDevices& devices) {
  const AudioDevice* input = FindDevice(devices, Direction::kInput, state.mAudioInputName);
  // The input is looked at first, so its hint wins when both devices are Bluetooth.
  if (input && InputLooksBluetooth(*input)) return "Bluetooth input: try 128 if glitchy.";
  const AudioDevice* output = FindDevice(devices, Direction::kOutput, state.mAudioOutputName);
  if (output && DeviceNameLooksBluetooth(ShortDeviceName(output->name))) {
    return "Bluetooth output: try 256-512 if glitchy.";
  }
  return "";
}

// The output leads. With 44100, 48000 and 96000 there, an input that has only 48000 leaves 48000,
// but one that has only 16000 shares nothing and leaves all three. An output that lists no rates
// is taken to have 44100 and 48000.
std::vector<int> CommonRates(const AudioDevice& output, const AudioDevice* input) {
  std::vector<int> rates, common;
  for (const int rate : output.rates) AddUniqueRate(rates, rate);
  if (rates.empty()) rates = {44100, 48000};
  if (input) {
    std::copy_if(rates.begin(), rates.end(), std::back_inserter(common),
                 [&](int rate) { return Contains(input->rates, rate); });
  }
  if (!common.empty()) rates = common;
  std::sort(rates.begin(), rates.end());
  return rates;
}

Preferences::Preferences(IPlugAPPHost& host) : mHost(host), mEdited(host.State()), mBefore(mEdited) {
  mPortsBefore[0] = host.Midi().Chosen(Direction::kInput);
  mPortsBefore[1] = host.Midi().Chosen(Direction::kOutput);
  host.Midi().Probe();
  // The lists are filled before the devices are known, since the answer to ListAudio may come
  // later and fills them again.
  Fill();
  host.ListAudio([this, alive = std::weak_ptr<bool>(mAlive)](const AudioDevices& devices) {
    if (alive.expired()) return;
    mDevices = devices;
    Changed();
  });
}

Preferences::~Preferences() {
  // Cancel below still restores the MIDI ports, but must not call the owner from the destructor.
  mOnClose = nullptr;
  Cancel();
}

void Preferences::Changed() {
  Fill();
  if (mOnChange) mOnChange();
}

void Preferences::Fill() {
  mLists[kDriver] = {{mDevices.server}, 0};
  Choice& sizes = mLists[kBufferSize];
  sizes.items.clear();
  for (const int size : kBufferSizeOptions) sizes.items.push_back(std::to_string(size));
  // A size that isn't among the options selects nothing, and mEdited keeps it.
  sizes.selected = IndexOf(sizes.items, std::to_string(mEdited.mBufferFrames), -1);
  FillDevices();
  FillChannels();
  FillRates();
  FillMidi();
  mHint = BluetoothAudioHint(mEdited, mDevices);
}

void Preferences::FillDevices() {
  Choice& inputs = mLists[kInputDevice];
  Choice& outputs = mLists[kOutputDevice];
  inputs.items = {kSystemDefaultInput};
  outputs.items = {kSystemDefaultOutput};
  for (const AudioDevice& device : mDevices.list) {
    if (device.inputs > 0) inputs.items.push_back(ShortDeviceName(device.name));
    if (device.outputs > 0) outputs.items.push_back(ShortDeviceName(device.name));
  }
  // A device that is missing shows as the system default at index 0. Its name stays in mEdited, so
  // it is shown again once it is listed.
  inputs.selected = IndexOf(inputs.items, mEdited.mAudioInputName, 0);
  outputs.selected = IndexOf(outputs.items, mEdited.mAudioOutputName, 0);
}

// The device that a list shows: the chosen one, or what stands in for it.
const AudioDevice* Preferences::Shown(Direction direction) const {
  const bool input = direction == Direction::kInput;
  const AudioDevice* device =
      FindDevice(mDevices, direction, input ? mEdited.mAudioInputName : mEdited.mAudioOutputName);
  return device ? device : DefaultDevice(mDevices, direction);
}

void Preferences::FillChannels() {
  const AudioDevice* input = Shown(Direction::kInput);
  const AudioDevice* output = Shown(Direction::kOutput);
  const int inputs = input ? input->inputs : 1, outputs = output ? output->outputs : 1;
  mLists[kInputL] = Channels(inputs, mEdited.mInputChannelL);
  mLists[kInputR] = Channels(inputs, mEdited.mInputChannelR);
  mLists[kOutputL] = Channels(outputs, mEdited.mOutputChannelL);
  mLists[kOutputR] = Channels(outputs, mEdited.mOutputChannelR);
}

void Preferences::FillRates() {
  Choice& choice = mLists[kSampleRate];
  choice = {};
  const AudioDevice* output = Shown(Direction::kOutput);
  if (!output) return;
  for (const int rate : CommonRates(*output, Shown(Direction::kInput))) {
    choice.items.push_back(std::to_string(rate));
  }
  // The first of these that the devices offer is selected, else the first item: a wanted 96000
  // with only 44100 and 48000 on offer shows 48000. mEdited keeps the wanted rate.
  for (const int rate : {mEdited.mSampleRate, 48000, 44100}) {
    if (choice.selected < 0) choice.selected = IndexOf(choice.items, std::to_string(rate), -1);
  }
  choice.selected = std::max(choice.selected, 0);
}

void Preferences::FillMidi() {
  if (!mHost.Midi().HasMidi()) return;
  const auto ports = [&](Direction direction, const std::string& name) {
    const std::vector<std::string>& names = mHost.Midi().Names(direction);
    // A port that isn't there shows what plays in its place.
    return Choice{names, IndexOf(names, name, IndexOf(names, mHost.Midi().Selected(direction), 0))};
  };
  mLists[kMidiInput] = ports(Direction::kInput, mEdited.mMidiInputName);
  mLists[kMidiOutput] = ports(Direction::kOutput, mEdited.mMidiOutputName);
  // "all" comes first, so that an index is also the stored value: 0 for all, 1 to 16 for one
  // channel.
  std::vector<std::string> channels = {"all"};
  for (int i = 1; i <= kMidiChannels; ++i) channels.push_back(std::to_string(i));
  mLists[kMidiInChannel] = {channels, mEdited.mMidiInChannel};
  mLists[kMidiOutChannel] = {channels, mEdited.mMidiOutChannel};
}

void Preferences::Choose(List list, int item) {
  const std::vector<std::string>& items = mLists[list].items;
  if (mBusy || item < 0 || item >= static_cast<int>(items.size())) return;
  // The right channel follows the left one, as far as the device has channels.
  const int next = std::min(item + 2, static_cast<int>(items.size()));
  switch (list) {
    case kInputDevice:
      mEdited.mAudioInputName = items[item];
      // Channels of the former device may not exist on this one, so the pair starts anew.
      // Channels() shows a 2 as 1 where there is only one.
      mEdited.mInputChannelL = 1;
      mEdited.mInputChannelR = 2;
      break;
    case kOutputDevice:
      mEdited.mAudioOutputName = items[item];
      mEdited.mOutputChannelL = 1;
      mEdited.mOutputChannelR = 2;
      break;
    case kBufferSize:
      // The items were made from this array in the same order, so the index fits both.
      mEdited.mBufferFrames = kBufferSizeOptions[item];
      break;
    case kSampleRate:
      mEdited.mSampleRate = std::stoi(items[item]);
      break;
    case kInputL:
      // Of 8 channels, item 0 gives 1 and 2; the last, item 7, gives 8 on both sides.
      mEdited.mInputChannelL = item + 1;
      mEdited.mInputChannelR = next;
      break;
    case kOutputL:
      mEdited.mOutputChannelL = item + 1;
      mEdited.mOutputChannelR = next;
      break;
    case kInputR:
      mEdited.mInputChannelR = item + 1;
      break;
    case kOutputR:
      mEdited.mOutputChannelR = item + 1;
      break;
    case kMidiInput:
      ChooseMidi(Direction::kInput, mEdited.mMidiInputName, items[item]);
      break;
    case kMidiOutput:
      ChooseMidi(Direction::kOutput, mEdited.mMidiOutputName, items[item]);
      break;
    case kMidiInChannel:
      mEdited.mMidiInChannel = item;
      break;
    case kMidiOutChannel:
      mEdited.mMidiOutChannel = item;
      break;
    case kDriver:
    case kLists:
      return;
  }
  Changed();
}

void Preferences::ChooseMidi(Direction direction, std::string& chosen, const std::string& name) {
  // Has to be a copy: Chosen returns a reference to the very string that Select overwrites.
  const std::string before = mHost.Midi().Chosen(direction);
  if (mHost.Midi().Select(direction, name)) {
    chosen = name;
    return;
  }
  // The failed Select has already stored the new name and closed the old port, so the earlier
  // choice is selected again.
  mHost.Midi().Select(direction, before);
  Say("\"" + name + "\" can't be opened.");
}

void Preferences::Say(const std::string& text) {
  if (mOnMessage) mOnMessage("Error", text);
}

void Preferences::TakeOver(bool close) {
  if (mBusy || mClosed) return;
  // "Apply" leads to what the lists show, also when that server has come up while another one plays.
  const OpenAudio* const running = mHost.Running();
  const bool leads = !running || (!mDevices.server.empty() && running->server != mDevices.server);
  // When closing, another server alone is no reason to change anything; equal settings are enough.
  const bool isSame = AudioSettingsInStateAreEqual(mEdited, mBefore) && (close || !leads);
  if (!isSame) return Change(close);
  if (!mHost.StandsIn()) return Finish(close);
  // Another output plays. If the chosen one is there by now, it takes over; else the sound goes on.
  mBusy = true;
  mHost.ListAudio([this, close, alive = std::weak_ptr<bool>(mAlive)](const AudioDevices& devices) {
    if (alive.expired() || mClosed) return;
    mBusy = false;
    mDevices = devices;
    if (mHost.CouldReturn(devices)) {
      Change(close);
    } else {
      Finish(close);
    }
  });
  // Still busy means that the answer is yet to come; the lists are shown in that state meanwhile.
  if (mBusy) Changed();
}

void Preferences::Change(bool close) {
  // Tested before mBusy is set, so the edits stay as they are and can be applied later.
  if (mHost.Plug().IsRenderingOffline()) {
    Say("A song is being rendered. Audio settings can be changed when it is finished.");
    return;
  }
  mBusy = true;
  // The host and the earlier settings are captured by themselves, because this object may be gone
  // when the answer comes.
  const auto done = [this, host = &mHost, before = mBefore, close,
                     alive = std::weak_ptr(mAlive)](bool changed) {
    if (alive.expired() || mClosed) {  // cancelled while the devices took their time
      // Only a change that went through has to be taken back.
      if (changed) host->ChangeAudio(before, [](bool) {});
      return;
    }
    mBusy = false;
    CopyAudioSettings(mHost.State(), mEdited);  // what was granted, or what worked before
    if (changed) {
      Finish(close);
      return;
    }
    // mEdited has just been copied from the host's state, so the lists are filled again before the
    // message appears.
    Changed();
    Say("Audio settings could not be applied. Restored previous audio settings.");
  };
  mHost.ChangeAudio(mEdited, done);
  if (mBusy) Changed();
}

void Preferences::Finish(bool close) {
  mHost.TakeMidiSettings(mEdited);
  mHost.UpdateINI();
  // From here on TakeOver compares with these settings, and Cancel returns to these ports rather
  // than to those from the start.
  mBefore = mEdited;
  mPortsBefore[0] = mHost.Midi().Chosen(Direction::kInput);
  mPortsBefore[1] = mHost.Midi().Chosen(Direction::kOutput);
  if (close) {
    Close();
  } else {
    Changed();
  }
}

void Preferences::Cancel() {
  if (mClosed) return;
  for (const Direction direction : {Direction::kInput, Direction::kOutput}) {
    const std::string& port = mPortsBefore[direction == Direction::kOutput];
    // Selecting closes a port and opens it again, so one that is still the choice is left alone.
    // Audio needs nothing here: its edits are only in mEdited, and a change under way is taken
    // back by its own callback.
    if (mHost.Midi().Chosen(direction) != port) mHost.Midi().Select(direction, port);
  }
  Close();
}

void Preferences::Close() {
  // Set before the call, so that a Cancel from within it returns at once.
  mClosed = true;
  if (mOnClose) mOnClose();
}
