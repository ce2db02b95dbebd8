#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "app/devices/midi_driver.h"
#include "framework/plugin/plugin.h"

inline constexpr char kVirtualInput[] = "virtual input";
inline constexpr char kVirtualOutput[] = "virtual output";

// The MIDI keyboard that plays the instrument, and the port that it sends to. Ports are known by name:
// "off", the virtual one, then those of the system.
class MidiPorts {
 public:
  // The driver may be null: a computer without MIDI. Both live longer than this object.
  MidiPorts(MidiDriver* driver, iplug::Plugin& plug);
  ~MidiPorts();

  bool HasMidi() const { return mDriver != nullptr; }
  void Probe();
  const std::vector<std::string>& Names(Direction direction) const { return Of(direction).names; }
  bool Has(Direction direction, const std::string& name) const;

  // False when there is no such port, or it refuses; nothing is open then.
  bool Select(Direction direction, const std::string& name);
  const std::string& Selected(Direction direction) const { return Of(direction).selected; }

  // The first keyboard, or else the virtual port. The system's "Midi Through" is no keyboard.
  std::string AutomaticInput() const;

  void Send(const iplug::IMidiMsg& msg);

 private:
  struct Side {
    std::vector<std::string> names;
    std::string selected;
  };
  const Side& Of(Direction direction) const { return mSides[direction == Direction::kOutput]; }
  void Receive(const uint8_t* bytes, size_t size);

  MidiDriver* const mDriver;
  iplug::Plugin& mPlug;
  Side mSides[2];
};

// Names as the system lists them, without the address at the end that changes with each start, and with
// numbers where two are equal.
std::vector<std::string> PlainPortNames(const std::vector<std::string>& names);
