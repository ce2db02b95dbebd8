#pragma once

#include <string>
#include <string_view>

#include "app/devices/audio_driver.h"

// Devices are remembered by their short names, since everything else changes between two starts.

// What follows the first colon, without blanks around it: "hw:Scarlett 2i2 USB,0" is "Scarlett 2i2 USB,0".
std::string ShortDeviceName(std::string_view name);

enum class Direction { kInput, kOutput };

// The device with this name, or the system's default if the name says so. Null when it isn't there.
const AudioDevice* FindDevice(const AudioDevices& devices, Direction direction, std::string_view name);
// Never a monitor: it would feed the instrument with its own sound.
const AudioDevice* DefaultDevice(const AudioDevices& devices, Direction direction);

bool DeviceNameLooksBluetooth(std::string_view name);
