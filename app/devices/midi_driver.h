#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "app/devices/device_names.h"

// What the program needs of the system's MIDI. [UI thread] but for what it receives.
class MidiDriver {
 public:
  virtual ~MidiDriver() = default;
  // Called on a thread of the driver, between Open and Close.
  std::function<void(const uint8_t* bytes, size_t size)> mReceive;

  // What happened since the last call. A port can be lost and back between two looks; it has to be opened
  // anew.
  struct News {
    bool came = false;  // there are new ports
    bool lost[2] = {};  // the open input, the open output
  };
  virtual News TakeNews() = 0;

  virtual std::vector<std::string> Ports(Direction direction) = 0;  // without those of this program
  // One port for each direction; without a name one of our own, for other programs to connect to.
  virtual bool Open(Direction direction, const std::string& port) = 0;
  virtual void Close(Direction direction) = 0;
  virtual void Send(const uint8_t* bytes, size_t size) = 0;
};
