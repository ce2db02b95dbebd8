#pragma once

#include <memory>
#include <string>

#include "app/devices/midi_driver.h"

// Listens to what the system says about MIDI ports that come and go, also those that were away only for a
// moment. It stays one client, which no patchbay shows.
class PortWatch {
 public:
  static std::unique_ptr<PortWatch> Make();  // null on a computer without MIDI
  ~PortWatch();
  PortWatch(const PortWatch&) = delete;
  PortWatch& operator=(const PortWatch&) = delete;

  // The port that is open from now on, by the name that the library gives it; empty for none.
  void Follow(Direction direction, const std::string& name);
  MidiDriver::News TakeNews();

 private:
  struct Address {
    int client = -1, port = -1;
  };
  explicit PortWatch(void* sequencer) : mSequencer(sequencer) {}
  bool IsOurs(int client) const;

  void* const mSequencer;
  Address mOpen[2];
};
