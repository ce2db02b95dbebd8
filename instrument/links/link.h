#pragma once

// How many sources there are of each kind.
inline constexpr int kLinkLfos = 4;
inline constexpr int kLinkMacros = 8;
inline constexpr int kLinkArpLanes = 4;  // length, note, velocity, step trigger

// What moves a parameter. An LFO or arpeggiator belongs to a block, and reaches that block's parameters and
// those of the whole instrument, but no other block's.
struct LinkSource {
  enum Kind { kMacro, kLfo, kPerformance, kArp };
  // What a player moves; then come the outputs of the blocks. `kPlayedSources` has names and colours.
  enum Played { kPitchBend, kModWheel, kVelocity, kAftertouch, kKeytrack, kFlipFlop, kBreath, kFirstOutput };
  Kind kind = kMacro;
  int index = 0;   // the macro, LFO, performance source or arpeggiator lane
  int block = -1;  // whose LFO or arpeggiator it is, -1 for the others

  static constexpr LinkSource Macro(int macro) { return {kMacro, macro}; }
  static constexpr LinkSource Lfo(int block, int lfo) { return {kLfo, lfo, block}; }
  static constexpr LinkSource Performance(int source) { return {kPerformance, source}; }
  static constexpr LinkSource Arp(int block, int lane) { return {kArp, lane, block}; }
  bool operator==(const LinkSource&) const = default;
};

inline constexpr int kFirstOutputSource = LinkSource::kFirstOutput;
inline constexpr int kLinkPerfSources = kFirstOutputSource + 8;

struct Link {
  LinkSource source;
  int param = 0;      // by its number in the product's list
  double amount = 0;  // -1 to 1
  bool operator==(const Link&) const = default;
};
