/*
 * Holds the fast filters to PlainFilter, a slow second version in doubles, and checks their sound
 * by measured levels. Rows makes moving test signals for many channels and runs them in place,
 * through ProcessFilters or straight through the kernel of one instruction set. Level and
 * Resonance reduce a filtered tone to decibels. A FilterState carries a channel from one block to
 * the next, so tests that compare two runs copy the whole Rows, states included, before the first
 * run. The last test measures ThreeBandEQ in a similar way.
 */
#include "support/dsp/filter.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <complex>
#include <limits>
#include <numbers>

#include "support/dsp/cpu.h"
#include "support/dsp/filter_kernels.h"
#include "support/dsp/ladder_fit.h"
#include "support/dsp/three_band_eq.h"
#include "support/random.h"

namespace {

constexpr double kRate = 48000;

// The same filters one sample at a time and in doubles, as plainly as they can be written.
class PlainFilter {
 public:
  explicit PlainFilter(const FilterSetup& setup) : mSetup(setup) {}

  double Process(double x, double cutoff, double q) {
    // The structure decides what the values in mState mean. An instance keeps one setup for life,
    // so the meanings never mix. The default branch is the elliptic low and high pass.
    switch (FilterState::For(mSetup)) {
      case FilterState::kLadder:
      case FilterState::kLadderHighPass:
        return Ladder(0.4 * x, cutoff, q);
      case FilterState::kStateVariable:
        return StateVariable(x, cutoff, q);
      case FilterState::kEllipticBandPass: {
        // Resonance is the width of the band here. At 1000 Hz, q = 0 gives a factor of 1.09 and a
        // band from 917 to 1091 Hz, while q = 1 gives 16 and a band from 62.5 to 16000 Hz.
        const double width = std::exp2(3.875 * q + 0.125);
        const double lower = Elliptic(Clip(0.5 * x, 2), true, cutoff / width, &mState[0]);
        return 1.5 * Elliptic(Clip(0.75 * lower, 2), false, std::min(cutoff * width, 20000.0), &mState[10]);
      }
      default: {
        // The five elliptic sections use the first ten values of the state, the resonant section
        // the next two.
        double y = Elliptic(Clip(0.5 * x, 2), mSetup.type == FilterType::kHighPass, cutoff, &mState[0]);
        // At the corner the band output is its input divided by the damping, so damping * band
        // equals y there and the peak adds 12 q times y. The section also runs when q is too small
        // for it to be heard, which keeps its state up to date.
        const double damping = 1 / (18 * q + 2);
        const auto [low, band, high] = Section(y, Tangent(cutoff), damping, &mState[10]);
        return 1.5 * (q > 0.001 ? y + 12 * q * damping * band : y);
      }
    }
  }

 private:
  static double Clip(double x, double ceiling) {
    // With this k the curve meets the ceiling exactly at three times the ceiling: 3c * (27 + 9) /
    // (27 + 81) = c. Beyond that point the formula would rise again, so the result is held.
    const double k = 27 * ceiling * ceiling;
    // The start of the same curve's series. For a ceiling of 2 the two formulas differ by about
    // 5e-5 of the value at the switch, x = 0.3.
    if (x * x < (ceiling == 2 ? 0.09 : 0.36)) return x * (1 - 8 * x * x / k);
    if (std::abs(x) > 3 * ceiling) return std::copysign(ceiling, x);
    return x * (k + x * x) / (k + 9 * x * x);
  }
  // The tangent has a pole at half the sample rate. Stopping at 0.49 of the rate, 23520 Hz, keeps
  // it finite, at about 32.
  static double Tangent(double hz) { return std::tan(std::numbers::pi * std::min(hz / kRate, 0.49)); }

  static std::array<double, 3> Section(double x, double g, double damping, double* s) {
    // Solves the loop for this very sample, so that high + damping * band + low = x holds without
    // a delay. s holds the two integrators, and a damping of 2 means no resonance at all.
    const double high = (x - (damping + g) * s[0] - s[1]) / (1 + damping * g + g * g);
    const double band = s[0] + g * high, low = s[1] + g * band;
    s[0] = band + g * high;
    s[1] = low + g * band;
    return {low, band, high};
  }
  static double Elliptic(double x, bool isHigh, double cutoff, double* s) {
    constexpr double kRows[5][3] = {{2.388578081194138, 1.6601117992426955, 0.005712749404605177},
                                    {1.4973140477924223, 0.7516406793573192, 0.10783601816116252},
                                    {1.1588682695160817, 0.33019258686964686, 0.3619864675719521},
                                    {1.033128596993067, 0.1378566341357951, 0.6106254179007483},
                                    {0.9892828130597549, 0.037645005895416195, 0.7428886854132133}};
    const double g0 = Tangent(std::max(cutoff, 1.0));
    // Each section adds a little of the opposite output, which cancels one frequency completely.
    // For the low pass the last row puts that notch nearest, at about 1.15 times a low cutoff. The
    // high pass mirrors this by multiplying where the low pass divides.
    for (const auto& [m, damping, notch] : kRows) {
      const double g = isHigh ? g0 * 1.0158395502028825 * m : g0 / 1.0158395502028825 / m;
      const auto [low, band, high] = Section(x, g, damping, s);
      x = isHigh ? high + notch * low : low + notch * high;
      // Two integrators per section, so a caller has to provide ten values.
      s += 2;
    }
    return x;
  }
  double StateVariable(double x, double cutoff, double q) {
    // The filter runs at half the oversampling: 1 and 2 give one step, 8 gives four. Each step
    // sees the same input, and the cutoff is divided by the steps because they share one sample's
    // time.
    const int steps = mSetup.oversampling > 2 ? mSetup.oversampling / 2 : 1;
    // Falls from 2 at q = 0 to 0.02 at q = 0.99 and stays there.
    const double g = Tangent(cutoff / steps), damping = std::max(0.02, 2 * (1 - std::min(0.998, q)));
    const auto restraint = [&](double s, double threshold) {
      if (mSetup.style != FilterStyle::kStateVariable) return 0.0;
      // Extra damping that grows with the square of the section's stored band value, so a loud
      // resonance holds itself back and a quiet one is untouched. Another style that arrives here
      // keeps its damping fixed.
      return std::min(0.3, 0.05 / g) * std::max(s * s - threshold, 0.0);
    };
    // Picks from the low, band and high that Section returns, so the enumeration has to number
    // these types 1, 2 and 3 in that order.
    const size_t output = static_cast<size_t>(mSetup.type) - 1;
    double y = 0;
    for (int i = 0; i < steps; ++i) {
      // Both dampings are read from the state before either section runs. The second section has
      // the higher threshold: at a damping of 0.02 it is 2.48 against 0.15.
      const double first = damping + restraint(mState[0], 7.5 * damping);
      const double second = damping + restraint(mState[2], 24 * damping + 2);
      y = Section(Clip(0.5 * x, 2), g, first, &mState[0])[output];
      y = Section(y, g, second, &mState[2])[output];
    }
    return 1.5 * (0.5 * std::min(1.0, cutoff / 24000) + 1) * y;
  }
  static double Compensation(double cutoff) {
    constexpr double kPoints[][2] = {
        {0, 1.5}, {3.30103, 1}, {3.9542425, 0.705}, {4.1903317, 0.7165}, {4.30103, 0.84}};
    // A float's bits read as an integer are roughly its base-two logarithm, here scaled to
    // decades. 1000 Hz gives 3.013 instead of 3, and interpolating between the first two points
    // then yields about 1.04.
    const double position =
        0.3010299956639812 * (std::bit_cast<uint32_t>(static_cast<float>(cutoff)) * 0x1p-23 - 126.942696);
    for (int i = 1; i < 5; ++i) {
      const auto [x0, y0] = kPoints[i - 1];
      const auto [x1, y1] = kPoints[i];
      if (position < x1) return y0 + (y1 - y0) * (position - x0) / (x1 - x0);
    }
    return 0.84;
  }
  static double Polynomial(const float (&terms)[LadderFit::kTerms], double x) {
    double sum = 0;
    // Horner's scheme from the highest power down, so terms[0] is the constant.
    for (int i = LadderFit::kTerms - 1; i >= 0; --i) sum = sum * x + terms[i];
    return sum;
  }
  double Ladder(double x, double cutoff, double q) {
    // The formulas below are written for 96 kHz. more is the running rate relative to that: 0.5
    // without oversampling, 1 at twice and 4 at eight times.
    const double more = kRate * mSetup.oversampling / 96000, place = std::min(cutoff / 21600, 1.0);
    const LadderFit fit = FitLadder(static_cast<float>(kRate * mSetup.oversampling));
    double t = std::min(0.8, 1.776 * cutoff / 96000), r = std::min(1.0, cutoff / 24000);
    // Stays below 4, the feedback at which an ideal ladder of four stages sings by itself. At 1000
    // Hz and q = 0.5, t is 0.0185 and k comes to about 2.07.
    double k = std::min(3.996, 4 / (2 * t * t + 0.5 * t + 1) * std::min(0.999, Compensation(cutoff) * q));
    // Feedback lowers the level below the cutoff. The factor with q squared gives some of it back,
    // up to three times at low cutoffs and full resonance.
    const double gain = (0.5 * r + 1) * ((1 - r) * 2 * q * q + 1) / (0.5 * r * r + 1) * 3.9;
    // Has to leave before the fit changes t and k, which belongs to the oversampled loop only.
    if (FilterState::For(mSetup) == FilterState::kLadderHighPass)
      return gain * LadderHighPass(x, cutoff, k, q);
    // The correction of the step grows with q squared and vanishes at q = 0, where only the rate
    // counts.
    t = std::min(0.8, t / more * (1 + q * q * (Polynomial(fit.step, place) - 1)));
    k *= Polynomial(fit.feedback, place);
    const double b = 1.8 * t - 0.8 * t * t, smooth = std::min(0.4, t + 0.05);
    double* y = &mState[0];     // and the next three
    double* last = &mState[4];  // likewise
    double& fed = mState[8];
    for (int i = 0; i < mSetup.oversampling; ++i) {
      // The feedback uses the last stage as the previous step left it, smoothed. fed therefore has
      // to survive from sample to sample like the stages.
      fed = (1 - smooth) * y[3] + smooth * fed;
      double in = x - k * fed;
      for (int stage = 0; stage < 4; ++stage) {
        // The loss in the soft clip goes with the square of level over ceiling and occurs at every
        // step. Raising the ceiling by the root of the rate keeps the loss per second about equal:
        // at eight times oversampling it is 5 instead of 2.5.
        const double scale = std::sqrt(more);
        // A steady input passes a stage with a gain of one, since the weights (1 - 2b) + 2b add up
        // to 1.
        y[stage] = Clip(((1 - 2 * b) * y[stage] + b * (in + last[stage])) / scale, 2.5) * scale;
        last[stage] = in;
        in = y[stage];
      }
    }
    // Third and fourth stage agree on steady input, so their difference has no lows and makes the
    // band pass.
    return gain * (mSetup.type == FilterType::kBandPass   ? 4 * (y[2] - y[3])
                   : mSetup.type == FilterType::kHighPass ? x - y[3]
                                                          : y[3]);
  }
  double LadderHighPass(double x, double cutoff, double k, double q) {
    // through is the share of the input that crosses all four stages within the same sample.
    const double g = Tangent(cutoff), m = 1 / (1 + g), through = m * m * m * m;
    // Scales up before the clip and down after it, so quiet feedback is unchanged but its limit
    // sinks as resonance grows. At q = 0.5 the size is 6.9 and the limit 0.36 k. Below q = 0.26
    // the size stays 1.
    const double size = std::max(1.0, 55 * q * q * q);
    const auto loop = [&](double y) { return k * Clip(size * y, 2.5) / size; };
    double* s = &mState[0];
    // What the four stages would put out now without feedback: the direct share plus what each
    // stage remembers, weakened by the stages after it.
    const double open = through * Clip(x, 2.5) + (((-s[0] * m - s[1]) * m - s[2]) * m - s[3]) * m;
    double below = -10, above = 10;  // the clipped loop has one solution: halve the way to it
    for (int i = 0; i < 100; ++i) {
      // y plus its own feedback only grows with y, so a sum under open means that the solution
      // lies higher.
      const double y = (below + above) / 2;
      (y + through * loop(y) < open ? below : above) = y;
    }
    // With the feedback known, the stages run once in order and store their new state. Doing this
    // inside the search would spoil the state.
    const double fed = loop(below);
    double p = Clip(x, 2.5) - fed;
    for (int stage = 0; stage < 4; ++stage) {
      p = (p - s[stage]) * m;
      s[stage] += 2 * g * p;
    }
    return p + fed;
  }

  FilterSetup mSetup;
  // Twenty because the elliptic band pass needs two chains of ten. The other structures use fewer.
  double mState[20] = {};
};

const std::vector<FilterSetup> kSetups = [] {
  std::vector<FilterSetup> setups;
  for (const int oversampling : {1, 2, 8}) {
    for (const FilterStyle style :
         {FilterStyle::kLadder, FilterStyle::kStateVariable, FilterStyle::kElliptic}) {
      for (const FilterType type : {FilterType::kLowPass, FilterType::kBandPass, FilterType::kHighPass}) {
        setups.push_back({type, style, kRate, oversampling, false});
      }
    }
  }
  // The loops above leave the plain ladder high pass off, so it needs this entry of its own.
  setups.push_back({FilterType::kHighPass, FilterStyle::kLadder, kRate, 2, true});
  return setups;
}();

std::string Name(const FilterSetup& s) {
  return "type " + std::to_string(int(s.type)) + " style " + std::to_string(int(s.style)) + " oversampling " +
         std::to_string(s.oversampling) + (s.plainLadderHighPass ? " plain" : "");
}

// Rows for some channels, each with a signal, cutoff and resonance of its own.
struct Rows {
  Rows(int channels, int frames) : frames(frames), signal(channels), cutoff(channels), resonance(channels) {
    Random random(channels);
    states.resize(channels);
    for (int c = 0; c < channels; ++c) {
      // Cutoffs move in octaves, from 2^4 = 16 Hz to 2^14 = 16384 Hz. Every 400 frames a new
      // target is drawn and approached in a straight line.
      double cutoffNow = random.Uniform(4, 14), drift = 0;
      const double loudness = std::exp2(random.Uniform(-8, 2)), q = random.Uniform(0, 0.99);
      for (int i = 0; i < frames; ++i) {
        if (i % 400 == 0) drift = (random.Uniform(4.5, 14) - cutoffNow) / 400;
        cutoffNow += drift;
        signal[c].push_back(static_cast<float>(loudness * random.Bipolar()));
        cutoff[c].push_back(static_cast<float>(std::exp2(cutoffNow)));
        // Channel 0 is always among these, so a run with a single channel also meets high
        // resonance.
        resonance[c].push_back(static_cast<float>(c % 4 == 0 ? 0.99 : q));
      }
    }
  }
  void Process(const FilterSetup& setup, int first, int count, decltype(&RunFiltersBaseline) run = nullptr) {
    std::vector<FilterChannel> channels;
    for (size_t c = 0; c < signal.size(); ++c) {
      channels.push_back({&signal[c][first], &cutoff[c][first], &resonance[c][first], &states[c]});
      // A kernel called directly skips ProcessFilters, so the state has to be given its structure
      // here.
      if (run) states[c].structure = FilterState::For(setup);
    }
    if (run) return run(FilterState::For(setup), setup, channels.data(), int(channels.size()), count);
    ProcessFilters(setup, channels.data(), int(channels.size()), count);
  }

  int frames;
  std::vector<std::vector<float>> signal, cutoff, resonance;
  std::vector<FilterState> states;
};

// What is left of a steady tone, in dB.
double Level(const FilterSetup& setup, double frequency, double cutoff, double resonance, double amplitude) {
  const int frames = 48000;
  std::vector<float> signal(frames), other(frames), c(frames, float(cutoff)), q(frames, float(resonance));
  for (int i = 0; i < frames; ++i) {
    signal[i] = float(amplitude * std::sin(2 * std::numbers::pi * frequency * i / kRate));
  }
  StereoFilter filter;
  // The right channel is silent and only the left is measured.
  filter.Process(setup, signal.data(), other.data(), c.data(), q.data(), frames);
  std::complex<double> sum = 0;
  for (int i = frames / 2; i < frames; ++i) {
    sum += double(signal[i]) * std::polar(1.0, 2 * std::numbers::pi * frequency * i / kRate);
  }
  // Over N frames a sine of amplitude A correlates to A * N / 2. N is half the frames here, hence
  // frames / 4. Harmonics from the clipping don't count, as only this frequency is summed.
  return 20 * std::log10(std::abs(sum) / (frames / 4) / amplitude);
}

// A note's level in dB, filtered as a knob at `percent` asks for, against the plain note. A saw or a sine.
double Resonance(FilterStyle style, FilterType type, double cutoff, int percent, bool saw) {
  const int frames = 9600;
  std::vector<float> signal(frames);
  for (int i = 0; i < frames; ++i) {
    for (int h = 1; h <= (saw ? 20 : 1); ++h) {
      // The note's fundamental lies on the cutoff itself, where the resonance is strongest.
      signal[i] += float((saw ? 2 / std::numbers::pi : 1) / h *
                         std::sin(2 * std::numbers::pi * std::fmod(cutoff * h * i / kRate, 1)));
    }
  }
  // Reads the signal by reference, so the same call measures the note before filtering and again
  // after it was filtered in place.
  const auto power = [&] {
    double sum = 0;
    for (int i = frames / 2; i < frames; ++i) sum += signal[i] * signal[i];
    return sum;
  };
  const double before = power();
  float hertz = float(cutoff), resonance = float(percent) / 100;
  // The rows are filled only after this call, because it may change both values.
  ConditionFilter(style, kRate, hertz, resonance);
  const std::vector<float> cutoffs(frames, hertz), resonances(frames, resonance);
  FilterState state;
  const FilterChannel channel{signal.data(), cutoffs.data(), resonances.data(), &state};
  ProcessFilters({type, style, kRate, 2}, &channel, 1, frames);
  return 10 * std::log10(power() / before);
}

}  // namespace

TEST(Filter, ManyChannelsSoundLikeOnePlainFilterEach) {
  for (const FilterSetup& setup : kSetups) {
    SCOPED_TRACE(Name(setup));
    // 7 and 37 aren't multiples of 4, 8 or 16, so the last group of channels is incomplete at any
    // usual vector width.
    for (const int channels : {1, 7, 37}) {
      Rows rows(channels, 2000);
      const Rows input = rows;
      // Pieces of 1, 3, 7 and so on up to 511 frames, then the remaining 987. Joined together they
      // must sound like one run, which only works if the states carry over.
      for (int first = 0, piece = 1; first < rows.frames; first += piece, piece = piece * 2 + 1) {
        piece = std::min(piece, rows.frames - first);
        rows.Process(setup, first, piece);
      }
      for (int c = 0; c < channels; ++c) {
        PlainFilter plain(setup);
        double error = 0, sum = 0;
        for (int i = 0; i < rows.frames; ++i) {
          const double y = plain.Process(input.signal[c][i], input.cutoff[c][i], input.resonance[c][i]);
          error += (y - rows.signal[c][i]) * (y - rows.signal[c][i]);
          sum += y * y;
        }
        // Where the soft clip changes its formula it has a tiny step: the more often it runs, the more often
        // float and double fall on different sides of it.
        ASSERT_LT(10 * std::log10(error / sum), setup.oversampling > 2 ? -80 : -95)
            << "channel " << c << " of " << channels;
      }
    }
  }
}

// Processors without fused multiplication round more often: that is 90 dB below the sound.
TEST(Filter, AllSetsOfInstructionsGiveTheSameSound) {
  if (!HasAvx2()) GTEST_SKIP();
#if defined(__x86_64__)
  for (const FilterSetup& setup : kSetups) {
    // Copies rather than three new sets, so all start from the same signals and states.
    Rows a(37, 500), b = a, c = a;
    a.Process(setup, 0, 500, RunFiltersBaseline);
    b.Process(setup, 0, 500, RunFiltersAvx2);
    double error = 0, sum = 0;
    for (size_t k = 0; k < a.signal.size(); ++k) {
      for (size_t i = 0; i < a.signal[k].size(); ++i) {
        error += std::pow(a.signal[k][i] - b.signal[k][i], 2);
        sum += std::pow(a.signal[k][i], 2);
      }
    }
    EXPECT_LT(10 * std::log10(error / sum), -90) << Name(setup);
    if (!HasAvx512()) continue;
    c.Process(setup, 0, 500, RunFiltersAvx512);
    // These two have to agree bit for bit, unlike the baseline.
    EXPECT_EQ(b.signal, c.signal) << Name(setup);
  }
#endif
}

// At full resonance a harmonic under the cutoff sings beside the rest of the note, and doesn't drown it.
TEST(Filter, ResonanceSingsAndNeverBlares) {
  for (const double cutoff : {110.0, 880.0, 5000.0}) {
    SCOPED_TRACE(cutoff);
    for (const bool saw : {false, true}) {
      for (const FilterType type : {FilterType::kLowPass, FilterType::kBandPass, FilterType::kHighPass}) {
        for (const int percent : {80, 90, 100}) {
          EXPECT_LT(Resonance(FilterStyle::kStateVariable, type, cutoff, percent, saw),
                    cutoff > 4000 ? 17 : 15.5);
        }
      }
      for (const int percent : {60, 70, 80, 90, 100}) {
        EXPECT_LT(Resonance(FilterStyle::kLadder, FilterType::kHighPass, cutoff, percent, saw), 15.5);
      }
    }
    for (const int percent : {50, 75, 100}) {
      // No band pass here, as resonance only widens it in this style.
      for (const FilterType type : {FilterType::kLowPass, FilterType::kHighPass}) {
        EXPECT_LT(Resonance(FilterStyle::kElliptic, type, cutoff, percent, true), 15.5) << percent;
      }
    }
    // The lower bound keeps the limits above from being met by a filter without any resonance.
    EXPECT_GT(Resonance(FilterStyle::kStateVariable, FilterType::kLowPass, cutoff, 100, false), 10);
    EXPECT_GT(Resonance(FilterStyle::kLadder, FilterType::kHighPass, cutoff, 100, false), 10);
  }
  // Up to 60 % it is the plain filter, and nearly so at 70 %.
  EXPECT_NEAR(Resonance(FilterStyle::kStateVariable, FilterType::kLowPass, 880, 60, false), 7.6, 0.1);
  EXPECT_NEAR(Resonance(FilterStyle::kStateVariable, FilterType::kLowPass, 880, 70, false), 17.3, 3.3);
}

TEST(Filter, TheLadderSoundsAlikeAtEveryRate) {
  const auto level = [](float rate, int steps, double frequency, float cutoff, float resonance) {
    // Half a second at each rate, so the measured second half lasts equally long. A sine of
    // amplitude 1 comes out as 0 dB.
    const int frames = static_cast<int>(rate / 2);
    std::vector<float> signal(frames), cutoffs(frames, cutoff), resonances(frames, resonance);
    for (int i = 0; i < frames; ++i) {
      signal[i] = float(std::sin(2 * std::numbers::pi * std::fmod(frequency * i / rate, 1)));
    }
    FilterState state;
    const FilterChannel channel{signal.data(), cutoffs.data(), resonances.data(), &state};
    ProcessFilters({FilterType::kLowPass, FilterStyle::kLadder, rate, steps}, &channel, 1, frames);
    double sum = 0;
    for (int i = frames / 2; i < frames; ++i) sum += signal[i] * signal[i];
    return 10 * std::log10(sum / (frames / 4));
  };
  for (const float cutoff : {250.f, 1000.f, 4000.f}) {
    for (const float resonance : {0.f, 0.5f, 0.95f}) {
      for (const double frequency : {0.5, 1.0, 1.5}) {
        const double usual = level(48000, 2, cutoff * frequency, cutoff, resonance);
        for (const auto& [rate, steps] : {std::pair{44100.f, 2}, {96000.f, 1}, {48000.f, 1}, {48000.f, 16}}) {
          // Only 48000 x 1 falls under this. Next is 44100 x 2 = 88200.
          const bool plain = rate * steps < 50000;
          EXPECT_NEAR(level(rate, steps, cutoff * frequency, cutoff, resonance), usual,
                      cutoff < 2000 ? 1.2
                      : plain       ? 4
                                    : 3)
              << rate << " x " << steps << ", cutoff " << cutoff << " resonance " << resonance << " at "
              << frequency;
        }
      }
    }
  }
}

TEST(Filter, TheSteepStyleCutsWithinAFifth) {
  for (const double cutoff : {200.0, 2000.0}) {
    const FilterSetup low{FilterType::kLowPass, FilterStyle::kElliptic, kRate};
    const FilterSetup high{FilterType::kHighPass, FilterStyle::kElliptic, kRate};
    // A fifth is a frequency ratio of 1.5.
    EXPECT_LT(Level(low, cutoff * 1.5, cutoff, 0, 0.01), -80);
    EXPECT_LT(Level(high, cutoff / 1.5, cutoff, 0, 0.01), -80);
    // The plain level in the passband: 0.5 going into the clip times 1.5 at the end is 0.75, or
    // -2.5 dB.
    EXPECT_NEAR(Level(low, cutoff / 2, cutoff, 0, 0.01), -2.4, 0.2);
    EXPECT_NEAR(Level(high, cutoff * 2, cutoff, 0, 0.01), -2.4, 0.2);
  }
}

TEST(Filter, ImpossibleCornersAndInputsStayHarmless) {
  const float inf = std::numeric_limits<float>::infinity(), nan = std::numeric_limits<float>::quiet_NaN();
  for (const FilterSetup& setup : kSetups) {
    SCOPED_TRACE(Name(setup));
    Rows rows(12, 600);
    // Channels 0 to 5 take one of these cutoffs each and a single huge or invalid sample. 6 to 8
    // get one NaN each, in signal, cutoff or resonance, and 9 to 11 stay ordinary.
    const float cutoffs[] = {0, -5, 24000, 1e9f, inf, 1000}, peaks[] = {1e9f, 1e30f, inf, nan};
    for (int c = 0; c < 6; ++c) {
      std::fill(rows.cutoff[c].begin(), rows.cutoff[c].end(), cutoffs[c]);
      rows.signal[c][20] = peaks[c % 4];
    }
    rows.signal[6][30] = rows.cutoff[7][30] = rows.resonance[8][30] = nan;
    Rows calm = rows;
    rows.Process(setup, 0, 600);
    for (int c = 0; c < 12; ++c) {
      // A NaN fails this too, since it compares false with everything.
      for (const float x : rows.signal[c]) ASSERT_LT(std::abs(x), 1e6) << c;
    }
    // One that failed sounds again, and its neighbours never noticed.
    for (int c = 6; c < 9; ++c) EXPECT_NE(rows.signal[c][599], 0) << c;
    // Mends only channels 6 to 8 in the copy. Channels 9 to 11 had the same input in both runs, so
    // any difference would come from their neighbours.
    calm.signal[6][30] = 0, calm.cutoff[7][30] = 500, calm.resonance[8][30] = 0;
    calm.Process(setup, 0, 600);
    for (int c = 9; c < 12; ++c) EXPECT_EQ(rows.signal[c], calm.signal[c]);
  }
}

TEST(Filter, OffLeavesTheSignalAlone) {
  Rows rows(3, 50);
  const auto signal = rows.signal;
  rows.Process({FilterType::kOff, FilterStyle::kElliptic, kRate}, 0, 50);
  EXPECT_EQ(rows.signal, signal);
}

// The response curve of the editor moves one value at a time and watches what comes out.
TEST(Filter, LoadedStatesAreHeard) {
  for (const FilterSetup& setup : kSetups) {
    const FilterState::Structure structure = FilterState::For(setup);
    int heard = 0;
    for (int i = 0; i < FilterState::ValueCount(structure); ++i) {
      FilterState state;
      // Without the matching structure the filter would start from silence and drop the loaded
      // value.
      state.structure = structure;
      state.values[i] = 1e-3f;
      float signal[20] = {}, cutoff[20], resonance[20];
      std::fill_n(cutoff, 20, 3000.f), std::fill_n(resonance, 20, 0.5f);
      const FilterChannel channel{signal, cutoff, resonance, &state};
      ProcessFilters(setup, &channel, 1, 20);
      heard += std::any_of(signal, signal + 20, [](float x) { return std::abs(x) > 1e-6f; });
    }
    EXPECT_EQ(heard, FilterState::ValueCount(structure)) << Name(setup);
  }
}

TEST(Filter, AnotherStructureBeginsWithSilence) {
  Rows rows(2, 100);
  rows.Process({FilterType::kLowPass, FilterStyle::kElliptic, kRate}, 0, 100);
  for (auto& signal : rows.signal) std::fill(signal.begin(), signal.end(), 0.f);
  // The input is silent, so a single sample other than zero would be the low pass still ringing in
  // the high pass.
  rows.Process({FilterType::kHighPass, FilterStyle::kElliptic, kRate}, 0, 100);
  EXPECT_EQ(rows.signal, std::vector(2, std::vector<float>(100)));
}

TEST(ThreeBandEQ, EachGainMovesItsBand) {
  const auto level = [](double low, double mid, double high, double frequency) {
    ThreeBandEQ eq;
    eq.SetGains(low, mid, high, kRate);
    std::vector<float> signal(48000);
    for (int i = 0; i < 48000; ++i) signal[i] = float(std::sin(2 * std::numbers::pi * frequency * i / kRate));
    eq.Process(signal.data(), 20000);
    // An empty block between two others must leave the state as it is.
    eq.Process(signal.data() + 20000, 0);
    eq.Process(signal.data() + 20000, 28000);
    double sum = 0;
    for (int i = 24000; i < 48000; ++i) sum += signal[i] * signal[i];
    return 10 * std::log10(sum / 12000);
  };
  EXPECT_NEAR(level(0, 0, 0, 700), 0, 0.01);
  EXPECT_NEAR(level(9, 0, 0, 20), 9, 0.1);
  // 200 Hz is the middle of the low shelf's slope, where half of its 9 dB arrives. 4000 Hz is the
  // same for the high one.
  EXPECT_NEAR(level(9, 0, 0, 200), 4.5, 0.1);
  EXPECT_NEAR(level(0, -12, 0, 1000), -12, 0.1);
  EXPECT_NEAR(level(0, 0, 6, 18000), 6, 0.1);
  EXPECT_NEAR(level(0, 0, 6, 4000), 3, 0.1);
  EXPECT_NEAR(level(9, 0, 6, 1000), 0, 0.7);
}
