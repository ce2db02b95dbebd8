#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "app/devices/held_midi.h"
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

  // The user's choice from now on. False when it refuses, and nothing is open then, or when there is no such
  // port: another input stands in for it.
  bool Select(Direction direction, const std::string& name);
  const std::string& Chosen(Direction direction) const { return Of(direction).chosen; }
  // What is open: the choice, or the input that stands in for it.
  const std::string& Selected(Direction direction) const { return Of(direction).selected; }

  // At the start: the input that was chosen before, else the first keyboard, else the virtual port. "off"
  // counts as no choice.
  void Begin(const std::string& input, const std::string& output);
  // Call it often. Ports that come back, or come anew, are opened by the same rule; those that are gone let
  // go of what they held. True when another input is open.
  bool Follow();

  void Send(const iplug::IMidiMsg& msg);

 private:
  struct Side {
    std::vector<std::string> names;
    std::string chosen, selected;
  };
  const Side& Of(Direction direction) const { return mSides[direction == Direction::kOutput]; }
  void Receive(const uint8_t* bytes, size_t size);
  bool Open(Direction direction, const std::string& name);
  void Close(Direction direction);
  void LetGo();
  // The system's "Midi Through" is no keyboard.
  std::string BestInput() const;
  bool FollowInput();

  MidiDriver* const mDriver;
  iplug::Plugin& mPlug;
  Side mSides[2];
  bool mSeeks = false;  // another input is wanted than the one that is open

  // Of the open input, whose thread receives while this one looks on.
  std::mutex mMutex;
  HeldMidi mHeld;
  // Many keyboards send a sign of life every 300 ms. It ends when the plug slips between them and an
  // interface that stays.
  int mSigns = 0;
  double mLastSign = 0;  // seconds
};

// Names as the system lists them, without the address at the end that changes with each start, and with
// numbers where two are equal.
std::vector<std::string> PlainPortNames(const std::vector<std::string>& names);
