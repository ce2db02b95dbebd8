/*
 * Gives the effect tests a stereo buffer with signal makers and measurements, and a wrapper that
 * runs one registered effect over it. A Pedal is made from its registry entry, set by parameter
 * name or through Unit(), and then processes a Sound in slices. State in the unit lasts from one
 * Play() to the next until Settle() resets it.
 */
#pragma once

#include <cmath>
#include <cstring>
#include <memory>
#include <vector>

#include "instrument/effects/registry.h"
#include "support/random.h"

// A stereo sound for tests.
struct Sound {
  std::vector<double> left, right;

  explicit Sound(int frames = 0) : left(frames), right(frames) {}
  int Frames() const { return static_cast<int>(left.size()); }

  // The same seed gives the same noise. Left and right take turns drawing, so the channels differ.
  static Sound Noise(int frames, double level = 1, uint64_t seed = 1) {
    Sound sound(frames);
    Random random(seed);
    for (int i = 0; i < frames; ++i) {
      sound.left[i] = level * random.Bipolar();
      sound.right[i] = level * random.Bipolar();
    }
    return sound;
  }
  // Needs at least one frame.
  static Sound Click(int frames, double left = 1, double right = 1) {
    Sound sound(frames);
    sound.left[0] = left;
    sound.right[0] = right;
    return sound;
  }
  // The pitch is frequency over sample rate, such as 110.0 / 48000.
  static Sound Tone(double turnsPerFrame, int frames, double level = 1) {
    Sound sound(frames);
    for (int i = 0; i < frames; ++i)
      sound.left[i] = sound.right[i] = level * std::sin(2 * M_PI * turnsPerFrame * i);
    return sound;
  }

  // Exact, sample by sample: no tolerance, and a NaN makes a sound unequal even to its copy.
  bool operator==(const Sound& other) const = default;

  // An empty range gives 0. NaN samples are passed over, as they compare false, so Finite() has to
  // look for them.
  double Peak(int from = 0, int to = 1 << 30) const {
    double peak = 0;
    for (int i = from; i < std::min(to, Frames()); ++i)
      peak = std::max({peak, std::abs(left[i]), std::abs(right[i])});
    return peak;
  }
  bool Finite() const {
    for (int i = 0; i < Frames(); ++i)
      if (!std::isfinite(left[i]) || !std::isfinite(right[i])) return false;
    return true;
  }
};

// An effect as a player meets it: its parameters have names and start at their defaults.
class Pedal {
 public:
  explicit Pedal(int kind, double sampleRate = 48000) : mRows(FXRegistry()[kind].params) {
    mUnit = FXRegistry()[kind].make();
    mUnit->Reset(sampleRate);
    for (size_t i = 0; i < mRows.size(); ++i) mUnit->SetParam(static_cast<int>(i), mRows[i].defaultValue);
    // The second reset lets the defaults hold from the first frame instead of being glided to.
    mUnit->Reset(sampleRate);
  }
  // An unknown caption ends in the exception from at().
  static Pedal Named(const char* caption, double sampleRate = 48000) {
    int kind = 0;
    while (std::strcmp(FXRegistry().at(kind).caption, caption)) ++kind;
    return Pedal(kind, sampleRate);
  }

  // The whole name must match; an unknown one throws, so a misspelt test can't pass unnoticed.
  Pedal& Set(const char* name, double value) {
    for (size_t i = 0; i < mRows.size(); ++i)
      if (!std::strcmp(mRows[i].name, name)) {
        mUnit->SetParam(static_cast<int>(i), value);
        return *this;
      }
    throw std::invalid_argument(name);
  }
  // Before anything sounds, values needn't glide.
  Pedal& Settle() {
    mUnit->Reset(0);
    return *this;
  }
  Pedal& FullyWet() {
    for (size_t i = 0; i < mRows.size(); ++i)
      if (std::strstr(mRows[i].name, " Mix")) mUnit->SetParam(static_cast<int>(i), 100);
    return Settle();
  }

  // Works in place, and the last slice may be shorter: 300 frames go as 128, 128 and 44.
  void Play(Sound& sound, int slice = 128) {
    for (int i = 0; i < sound.Frames(); i += slice)
      mUnit->Process(&sound.left[i], &sound.right[i], std::min(slice, sound.Frames() - i));
  }
  // Takes a copy, so the caller's sound stays dry and can be played again.
  Sound Played(Sound sound, int slice = 128) {
    Play(sound, slice);
    return sound;
  }

  FXBase& Unit() { return *mUnit; }
  std::span<const FXParamRow> Rows() const { return mRows; }

 private:
  // A view of the registry's rows; a row's index is also its number for SetParam().
  std::span<const FXParamRow> mRows;
  std::unique_ptr<FXBase> mUnit;
};
