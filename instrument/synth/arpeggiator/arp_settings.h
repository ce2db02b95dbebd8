#pragma once

#include <array>

// What the knobs of an arpeggiator say. A new one has the values of a new sound.
struct ArpSettings {
  enum Type : int {
    kUp,
    kDown,
    kUpDown,
    kDownUp,
    kFlip,
    kRandom,
    kPlayed,
    kPoly,      // all notes on every step
    kStepTrig,  // steps when its trigger input rises
    kUnlocked   // the trigger input says which step plays
  };
  enum Retrigger : int { kTransport, kNextStep, kKey };  // what the steps follow, and what a key restarts
  static constexpr int kSteps = 16;

  bool on = false;
  double rate = 2.1;  // steps per second, 0.1 to 100
  bool sync = true;   // the rate chooses a note value
  int retrigger = kTransport;
  int steps = kSteps;
  double swing = 0;
  int type = kUp;
  bool keyStep = false;  // one step for each key
  bool legato = false;   // the block's

  std::array<double, kSteps> gate = All(1), velocity = All(1);
  std::array<int, kSteps> pitch{};   // semitones
  std::array<bool, kSteps> joint{};  // tied to the next step

  double randomSpeed = 0, randomNote = 0, randomLength = 0, randomVelocity = 0;

  // Takes the plain value of a block's parameter (block_params.h). False when it isn't one of these.
  bool Set(int param, double value);

 private:
  static constexpr std::array<double, kSteps> All(double value) {
    std::array<double, kSteps> result{};
    for (double& x : result) x = value;
    return result;
  }
};

// What is added to them, as amounts of -1 to 1.
struct ArpModulation {
  double rate = 0, steps = 0, swing = 0, type = 0;
  double randomSpeed = 0, randomNote = 0, randomLength = 0, randomVelocity = 0;
  double masterSwing = 0;  // 0 to 1
};
