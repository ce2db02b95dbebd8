#include "app/devices/device_names.h"

#include <algorithm>

#include "app/devices/app_state.h"
#include "support/text.h"

std::string ShortDeviceName(std::string_view name) {
  const size_t colon = name.find(':');
  if (colon != std::string_view::npos) name.remove_prefix(colon + 1);
  return std::string(Trim(CutUtf8(Trim(name), kMaxDeviceNameBytes)));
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
    if ((input ? device.inputs : device.outputs) > 0 && ShortDeviceName(device.name) == name) return &device;
  }
  return nullptr;
}

bool DeviceNameLooksBluetooth(std::string_view name) {
  const std::string lower = LowerAscii(name);
  constexpr std::string_view kSigns[] = {"airpods", "bluetooth", "beats", "buds", "headset"};
  return std::any_of(std::begin(kSigns), std::end(kSigns),
                     [&](std::string_view sign) { return lower.find(sign) != std::string::npos; });
}
