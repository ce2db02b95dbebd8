#pragma once

// Where the knobs of the pedals lie in the products' lists: in sets of one pedal of each kind, in the order
// of the kinds. These numbers are part of every saved sound.
inline constexpr int kFXKinds = 10;
inline constexpr int kFXCopies = 7;             // of each kind, after the first
inline constexpr int kFXParamsPerCopy = 56;     // in a set
inline constexpr int kFirstFXParam = 2214;      // of the first pedals
inline constexpr int kFirstFXCopyParam = 2473;  // of their copies, one set after the other

// Knobs that somebody needs by name, by their place in the set.
struct PedalParam {
  enum Id : int { kChorusVoices = 32, kDelayTime = 39, kDelayTime2 = 40, kDelaySync = 43, kReverbPage = 55 };
};
