#include "app/devices/midi_ports.h"

#include <algorithm>

#include "app/devices/app_state.h"
#include "support/text.h"

using iplug::IMidiMsg;

namespace {

constexpr std::string_view kThrough = "Midi Through";

// "MPK mini 24:0" ends with an address.
std::string_view WithoutAddress(std::string_view name) {
  const size_t blank = name.rfind(' ');
  if (blank == std::string_view::npos) return name;
  const std::string_view address = name.substr(blank + 1);
  const size_t colon = address.find(':');
  const auto isNumber = [](std::string_view text) {
    return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
  };
  const bool isAddress = colon != std::string_view::npos && isNumber(address.substr(0, colon)) &&
                         isNumber(address.substr(colon + 1));
  return isAddress ? name.substr(0, blank) : name;
}

}  // namespace

std::vector<std::string> PlainPortNames(const std::vector<std::string>& names) {
  std::vector<std::string> plain;
  for (const std::string& name : names) {
    const std::string_view shorter = Trim(CutUtf8(Trim(WithoutAddress(Trim(name))), kMaxDeviceNameBytes));
    plain.push_back(FreeName(
        shorter,
        [&](const std::string& taken) { return std::find(plain.begin(), plain.end(), taken) != plain.end(); },
        kMaxDeviceNameBytes));
  }
  return plain;
}

MidiPorts::MidiPorts(MidiDriver* driver, iplug::Plugin& plug) : mDriver(driver), mPlug(plug) {
  for (Side& side : mSides) side.selected = kMidiOff;
  if (mDriver) mDriver->mReceive = [this](const uint8_t* bytes, size_t size) { Receive(bytes, size); };
}

MidiPorts::~MidiPorts() {
  if (!mDriver) return;
  mDriver->Close(Direction::kInput);
  mDriver->Close(Direction::kOutput);
  mDriver->mReceive = nullptr;
}

void MidiPorts::Probe() {
  if (!mDriver) return;
  for (const Direction direction : {Direction::kInput, Direction::kOutput}) {
    const bool output = direction == Direction::kOutput;
    std::vector<std::string>& names = mSides[output].names;
    names = {kMidiOff, output ? kVirtualOutput : kVirtualInput};
    for (std::string& name : mDriver->Ports(direction)) names.push_back(std::move(name));
  }
}

bool MidiPorts::Has(Direction direction, const std::string& name) const {
  const auto& names = Names(direction);
  return std::find(names.begin(), names.end(), name) != names.end();
}

bool MidiPorts::Select(Direction direction, const std::string& name) {
  if (!mDriver) return false;
  const bool output = direction == Direction::kOutput;
  std::string& selected = mSides[output].selected;
  mDriver->Close(direction);
  selected = kMidiOff;
  if (name == kMidiOff) return true;
  const bool isVirtual = name == (output ? kVirtualOutput : kVirtualInput);
  if (!Has(direction, name) || !mDriver->Open(direction, isVirtual ? "" : name)) return false;
  selected = name;
  return true;
}

std::string MidiPorts::AutomaticInput() const {
  const auto& names = Names(Direction::kInput);
  for (size_t i = 2; i < names.size(); ++i) {
    if (names[i].rfind(kThrough, 0) != 0) return names[i];
  }
  return names.size() > 1 ? kVirtualInput : kMidiOff;
}

// Times aren't used: every message acts at the start of the next buffer.
void MidiPorts::Receive(const uint8_t* bytes, size_t size) {
  if (size == 0 || size > iplug::SysExMsg::kMaxBytes) return;
  if (size <= 3) {
    mPlug.DeviceMidi().Push({0, bytes[0], size > 1 ? bytes[1] : 0, size > 2 ? bytes[2] : 0});
    return;
  }
  iplug::SysExMsg msg;
  msg.mSize = static_cast<int>(size);
  std::copy_n(bytes, size, msg.mData);
  mPlug.DeviceSysEx().Push(msg);
}

void MidiPorts::Send(const IMidiMsg& msg) {
  const uint8_t bytes[] = {msg.mStatus, msg.mData1, msg.mData2};
  const int length = msg.Length();
  if (length > 0 && Selected(Direction::kOutput) != kMidiOff) mDriver->Send(bytes, length);
}
