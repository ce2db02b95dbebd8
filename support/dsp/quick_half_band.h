#pragma once

// Twice the sample rate and back with hardly any delay: two chains of all-pass sections, one for every second
// sample. What would fold back below 21 kHz, at 48 kHz, is 80 dB down. Phases turn near that limit.
class QuickHalfBand {
 public:
  static constexpr double kDelay = 0.93094210086175333;  // of Join, in frames of the lower rate

  // As if x had come for ever.
  void Fill(double x) {
    for (Section& section : mSections) section.x = section.y = Pair{x, x};
  }
  // As if all that came had been higher by so much.
  void Shift(double way) {
    for (Section& section : mSections) section.x += way, section.y += way;
  }
  // Gives the two samples that a frame becomes.
  void Split(double x, double& first, double& second) {
    const Pair both = Run(Pair{x, x});
    first = both[0];
    second = both[1];
  }
  // Makes one frame of two.
  double Join(double first, double second) {
    const Pair both = Run(Pair{second, first});
    return 0.5 * (both[0] + both[1]);
  }

 private:
  typedef double Pair __attribute__((vector_size(16)));  // one of each chain
  struct Section {
    Pair x{}, y{};
  };

  Pair Run(Pair x) {
    // An elliptic half-band filter, 80 dB deep from 0.275 of the higher rate on.
    constexpr Pair kCoefficients[] = {Pair{0.060297390957124372, 0.21597144456092948},
                                      Pair{0.41259072036105632, 0.60435862646583582},
                                      Pair{0.77271565374292428, 0.92388613865329061}};
    for (int i = 0; i < 3; ++i) {
      Section& s = mSections[i];
      const Pair y = (x - s.y) * kCoefficients[i] + s.x;
      s.x = x;
      s.y = y;
      x = y;
    }
    return x;
  }

  Section mSections[3];
};
