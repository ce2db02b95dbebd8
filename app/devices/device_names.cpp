/*
 * Turns the names that a driver gives into ones that can be saved, told apart and shown.
 * ListDevices() shortens them and tells equal ones apart, and FindDevice() leads from a saved name
 * back to an entry of such a list. ShownNames() makes copies for display, which FindDevice() no
 * longer matches once they are shortened. Nothing is kept between calls, and the pointers returned
 * lead into the caller's list, so they end with it.
 */
#include "app/devices/device_names.h"

#include <algorithm>

#include "app/devices/app_state.h"
#include "support/text.h"

namespace {

// Devices of one card differ at the end of their names.
std::string WithoutMiddle(std::string_view name, size_t bytes) {
  constexpr std::string_view kGap = "…";
  // The end gets three fifths, the start the rest less one for the gap. Of 40 plain letters with a
  // limit of 30, the last 18 and the first 11 stay. The name must be longer than the limit.
  size_t end = name.size() - bytes * 3 / 5;
  while ((name[end] & 0xC0) == 0x80) ++end;  // not within a letter
  const std::string_view start = CutUtf8(name, bytes - (name.size() - end) - 1);
  return std::string(Trim(start)).append(kGap).append(Trim(name.substr(end)));
}

}  // namespace

std::string ShortDeviceName(std::string_view name) {
  constexpr std::string_view kAlsa = "hw:";
  if (name.starts_with(kAlsa)) name.remove_prefix(kAlsa.size());
  // Trimmed once more, since the cut may fall right behind a blank.
  return std::string(Trim(CutUtf8(Trim(name), kMaxDeviceNameBytes)));
}

AudioDevices ListDevices(AudioDriver& driver) {
  AudioDevices devices = driver.List();
  for (size_t i = 0; i < devices.list.size(); ++i) {
    AudioDevice& device = devices.list[i];
    // An output and an input of one name belong together.
    const auto isTaken = [&](const std::string& name) {
      // Only the entries before this one count: they have their final names already, so the first
      // of several equal ones is served first. Two outputs called "USB Audio" clash, a microphone
      // and an output don't.
      return std::any_of(
          devices.list.begin(), devices.list.begin() + static_cast<long>(i), [&](const AudioDevice& other) {
            return other.name == name &&
                   ((other.inputs > 0 && device.inputs > 0) || (other.outputs > 0 && device.outputs > 0));
          });
    };
    device.name = FreeName(ShortDeviceName(device.name), isTaken, kMaxDeviceNameBytes);
  }
  return devices;
}

std::vector<std::string> ShownNames(const std::vector<std::string>& names) {
  constexpr size_t kFits = 30;
  const auto isLong = [](const std::string& name) { return name.size() > kFits; };
  std::vector<std::string> shown = names;
  // The first entry takes no part, so it needs two more for a beginning that is shared.
  if (names.size() > 2 && std::any_of(names.begin() + 1, names.end(), isLong)) {
    std::string_view shared = names[1];
    for (size_t i = 2; i < names.size(); ++i) {
      const auto end = std::mismatch(shared.begin(), shared.end(), names[i].begin(), names[i].end()).first;
      shared = shared.substr(0, static_cast<size_t>(end - shared.begin()));
    }
    // Back to the last blank, so that whole words go and each name keeps its last one. "Scarlett
    // 2i2 USB Analog Output 1" and "Scarlett 2i2 USB Digital Output" share 17 bytes and become
    // "Analog Output 1" and "Digital Output".
    const size_t words = shared.rfind(' ') + 1;  // 0 without any
    for (size_t i = 1; i < shown.size(); ++i) shown[i].erase(0, words);
  }
  for (std::string& name : shown) {
    if (isLong(name)) name = WithoutMiddle(name, kFits);
  }
  return shown;
}

const AudioDevice* DefaultDevice(const AudioDevices& devices, Direction direction) {
  const bool input = direction == Direction::kInput;
  for (const AudioDevice& device : devices.list) {
    if (input ? device.isDefaultInput && device.inputs > 0 && !device.isMonitor
              : device.isDefaultOutput && device.outputs > 0) {
      return &device;
    }
  }
  return nullptr;
}

const AudioDevice* FindDevice(const AudioDevices& devices, Direction direction, std::string_view name) {
  const bool input = direction == Direction::kInput;
  name = Trim(name);
  if (name.empty()) return nullptr;
  if (name == (input ? kSystemDefaultInput : kSystemDefaultOutput)) return DefaultDevice(devices, direction);
  for (const AudioDevice& device : devices.list) {
    // The list may hold full or short names, but the name looked for must be short already: it is
    // only trimmed.
    if ((input ? device.inputs : device.outputs) > 0 && ShortDeviceName(device.name) == name) return &device;
  }
  return nullptr;
}

bool DeviceNameLooksBluetooth(std::string_view name) {
  const std::string lower = LowerAscii(name);
  // In small letters, as they are compared with the lowered name. They may stand anywhere in it,
  // so a "USB Headset" counts too.
  constexpr std::string_view kSigns[] = {"airpods", "bluetooth", "beats", "buds", "headset"};
  return std::any_of(std::begin(kSigns), std::end(kSigns),
                     [&](std::string_view sign) { return lower.find(sign) != std::string::npos; });
}
