// Steel that is struck: the tongues of a stage piano, the plates of a celesta, the fields of a drum that was
// once a barrel.

#include <cmath>

#include "registers.h"
#include "sample_tools.h"

namespace {

double Hz(int key) {
  return 440 * std::pow(2, (key - 69) / 12.0);
}

// A tongue swings before a plate that hears more of it the nearer it comes: that makes its partials, and they
// fall the faster the higher they are. The tongue's own overtones are only heard at the start.
Samples Tongue(int key, double seconds) {
  const double hz = Hz(key), pace = std::pow(2, (key - 60) / 26.0);
  std::vector<Tone> tones;
  for (int k = 1; k <= 24 && k * hz < 12000; ++k) {
    const double level = std::pow(0.7, k - 1) * (k % 3 == 0 ? 0.7 : 1);
    tones.push_back({k * hz, level, pace * (0.75 + 0.62 * (k - 1)), 0.07 * k});
  }
  tones.push_back({6.27 * hz, 0.3, 26 * pace});
  tones.push_back({17.55 * hz, 0.14, 70 * pace});
  tones.push_back({170, 0.35, 60});
  return Finished(Ring(seconds, tones));
}

Samples Plate(int key, double seconds) {
  const double hz = Hz(key), pace = std::pow(2, (key - 72) / 20.0);
  return Finished(Ring(seconds, {{hz, 1, 2.3 * pace},
                                 {1.0012 * hz, 0.25, 1.5 * pace},
                                 {2.76 * hz, 0.2, 5 * pace},
                                 {4.02 * hz, 0.6, 5 * pace},
                                 {5.4 * hz, 0.22, 11 * pace},
                                 {9.1 * hz, 0.2, 22 * pace},
                                 {430, 0.3, 55},
                                 {1120, 0.2, 80}}));
}

// The octave and the twelfth are tuned into the steel, and begin to ring a moment after the field was hit.
Samples Field(int key, double seconds) {
  const double hz = Hz(key), pace = std::pow(2, (key - 66) / 24.0);
  std::vector<Tone> tones = {{hz, 1, 2.6 * pace},          {5.07 * hz, 0.12, 14 * pace},
                             {6.42 * hz, 0.1, 17 * pace},  {8.9 * hz, 0.07, 24 * pace},
                             {2.44 * hz, 0.08, 11 * pace}, {240, 0.16, 40}};
  const struct {
    double ratio, level, fall, rise;
  } late[] = {{2.002, 0.95, 3.1, 70}, {3.004, 0.42, 4.6, 45}, {4.01, 0.26, 6, 60}, {0.998, 0.2, 1.6, 30}};
  for (const auto& tone : late) {
    tones.push_back({tone.ratio * hz, tone.level, tone.fall * pace});
    tones.push_back({tone.ratio * hz, -tone.level, tone.rise * pace});
  }
  // The rim and its neighbours answer the stick.
  for (const double rim : {2480.0, 2910.0, 3370.0, 3960.0, 4720.0, 5640.0}) tones.push_back({rim, 0.075, 12});
  return Finished(Ring(seconds, tones));
}

}  // namespace

std::vector<FactorySample> MakeStruckSamples() {
  std::vector<FactorySample> all;
  const auto add = [&](Samples (*make)(int key, double seconds), std::span<const SampleRegister> registers) {
    for (const SampleRegister& r : registers) all.push_back({r.file, make(r.key, r.seconds)});
  };
  add(Tongue, kTongue);
  add(Plate, kPlate);
  add(Field, kField);
  return all;
}
