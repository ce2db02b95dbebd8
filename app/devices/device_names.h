#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/devices/audio_driver.h"

// Devices are remembered by their short names, since everything else changes between two starts.

// Without blanks around it, nor the sign of ALSA: "hw:Scarlett 2i2 USB,0" is "Scarlett 2i2 USB,0".
std::string ShortDeviceName(std::string_view name);

// All devices as they are now, under their short names. Equal ones get numbers.
AudioDevices ListDevices(AudioDriver& driver);

// Names for a narrow field. Where some are too long for it, all of them leave out the words that they begin
// with alike; the first one, which stands for the system's default, stays. What is still too long loses its
// middle.
std::vector<std::string> ShownNames(const std::vector<std::string>& names);

enum class Direction { kInput, kOutput };

// The device with this name, or the system's default if the name says so. Null when it isn't there.
const AudioDevice* FindDevice(const AudioDevices& devices, Direction direction, std::string_view name);
// Never a monitor: it would feed the instrument with its own sound.
const AudioDevice* DefaultDevice(const AudioDevices& devices, Direction direction);

bool DeviceNameLooksBluetooth(std::string_view name);
