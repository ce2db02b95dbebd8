#pragma once

#include <algorithm>
#include <vector>

#include "instrument/synth/spectrum.h"

// What is heard above 3 kHz when something changes under a low note, in dB against the note: -200 when the
// sound before or after the change has as much. `play(frames)` gives the next frames at 48 kHz.
template <class Play, class Change>
double ClickOf(Play&& play, Change&& change) {
  constexpr int kWindow = 4096, kOdd = 100;  // it shall not come at the same place of each piece
  const auto high = [](const std::vector<float>& sound) {
    return Spectrum(sound, 48000).Loudest(3000, 20000);
  };
  const double before = high(play(kWindow));
  std::vector<float> sound = play(kWindow / 2 + kOdd);
  change();
  const std::vector<float> rest = play(kWindow / 2 - kOdd);
  sound.insert(sound.end(), rest.begin(), rest.end());
  play(12000);
  const double click = high(sound), after = high(play(kWindow));
  return click < std::max(before, after) + 6 ? -200 : click - Spectrum(sound, 48000).Loudest(20, 3000);
}
