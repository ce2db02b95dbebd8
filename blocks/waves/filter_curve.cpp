/*
 * Works out a filter's response in decibels over a logarithmic frequency axis and draws it. Levels
 * picks the frequencies, then measures them with FilterInWave or with FilterSmallSignalResponse;
 * Measure needs no more of either than a Magnitude for a frequency. The result is kept along with
 * its knobs. Draw has to call Levels before it reads mKnobs, since the range of the axis comes
 * from there.
 */
#include "blocks/waves/filter_curve.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "support/dsp/filter_response.h"

namespace blocks {
namespace {

constexpr int kPlaces = 240;  // along the axis; there are more around the cutoff
constexpr double kAroundCutoff[] = {0.9, 0.95, 0.98, 0.99, 0.995, 1, 1.005, 1.01, 1.02, 1.05, 1.1};
constexpr float kLeastPlot = 10;

double Highest(const FilterKnobs& knobs) {
  // Stays below half the sample rate: 44100 Hz gives the full 20000, but 22050 Hz ends at 10804.5.
  return std::min(0.49 * knobs.sampleRate, 20000.0);
}

// The steep filter as the oscillator plays it (see Steep in the wave kernel).
class FilterInWave {
 public:
  FilterInWave(const FilterKnobs& knobs, double cutoff, double resonance)
      : mKnobs(knobs), mCutoff(cutoff), mResonance(resonance) {}

  double Magnitude(double hertz) const {
    if (mKnobs.type == FilterType::kBandPass) {
      // Resonance widens the band here instead of adding a peak. At a cutoff of 1000 Hz, 0 gives
      // about 917 to 1091 Hz and 1 gives 62.5 to 16000. Levels repeats this formula to find the
      // edges, so both have to change together.
      const double width = std::exp2(3.875 * mResonance + 0.125);
      const double low = std::max(mCutoff / width, 1.0), high = std::min(mCutoff * width, 20000.0);
      return 0.5625 * FallOff(Warp(low) / Warp(hertz)) * FallOff(Warp(hertz) / Warp(high));
    }
    // The peak is a bell whose width is 1% of the cutoff, but at least 2 Hz. With full resonance
    // at 1000 Hz the factor is 13 at the cutoff and about 8.3 at 1010 Hz.
    const double distance = (hertz - mCutoff) / std::max(0.01 * mCutoff, 2.0);
    const double peak = 1 + 12 * mResonance * std::exp(-0.5 * distance * distance);
    const double ratio = Warp(hertz) / Warp(mCutoff);
    return 0.75 * peak * FallOff(mKnobs.type == FilterType::kHighPass ? 1 / ratio : ratio);
  }

 private:
  double Warp(double hertz) const {
    // The tangent goes to infinity at half the sample rate, so the clamp stops short of it. The
    // lower limit keeps the ratios from dividing by 0.
    return std::tan(std::numbers::pi * std::clamp(hertz / mKnobs.sampleRate, 1e-9, 0.49));
  }
  // About -3 dB at a ratio of 1 and -53 dB at 1.1. A huge ratio overflows to infinity and gives 0,
  // which Measure raises to its floor.
  static double FallOff(double ratio) { return 1 / std::sqrt(1 + std::pow(ratio, 128)); }

  // Only a reference, so the knobs must outlive this object.
  const FilterKnobs& mKnobs;
  double mCutoff, mResonance;
};

std::vector<double> Places(double highest, double cutoff, double width) {
  std::vector<double> places;
  // Equal ratios from 1 Hz to `highest`. Up to 20000 Hz they lie about 4% apart, too coarse for a
  // peak 1% wide, so the loop below adds places as close as 0.5% around each edge.
  for (int i = 0; i < kPlaces; ++i) places.push_back(std::pow(highest, i / (kPlaces - 1.0)));
  for (const double edge : {cutoff / width, cutoff, cutoff * width}) {
    for (const double factor : kAroundCutoff) places.push_back(std::clamp(edge * factor, 1.0, highest));
  }
  std::sort(places.begin(), places.end());
  // A width of 1 makes all three edges the same, and the clamp can pile places up at the ends of
  // the axis.
  places.erase(std::unique(places.begin(), places.end()), places.end());
  return places;
}

template <class Response>
void Measure(const Response& response, std::vector<FilterCurve::Level>& levels) {
  for (FilterCurve::Level& level : levels) {
    // The floor of 1e-6 is -120 dB and keeps the logarithm away from 0.
    const double magnitude = std::max(response.Magnitude(level.hertz), 1e-6);
    level.decibels = static_cast<float>(20 * std::log10(magnitude));
  }
}

}  // namespace

const std::vector<FilterCurve::Level>& FilterCurve::Levels(const FilterKnobs& knobs) {
  if (!mLevels.empty() && knobs == mKnobs) return mLevels;
  mKnobs = knobs;
  // Written as a negation so that a rate that is NaN is replaced too.
  if (!(knobs.sampleRate >= 100)) mKnobs.sampleRate = 44100;  // nothing plays yet
  const auto rate = static_cast<float>(mKnobs.sampleRate);
  // Local copies, so that mKnobs, which the next call is compared with, keeps the knobs' own
  // values.
  auto cutoff = static_cast<float>(knobs.cutoff), resonance = static_cast<float>(knobs.resonance);
  ConditionFilter(knobs.style, rate, cutoff, resonance);
  const bool steepBand = knobs.style == FilterStyle::kElliptic && knobs.type == FilterType::kBandPass;

  mLevels.clear();
  for (const double hertz :
       Places(Highest(mKnobs), cutoff, steepBand ? std::exp2(3.875 * resonance + 0.125) : 1))
    mLevels.push_back({hertz, 0});
  // All levels are still 0 dB, which draws a filter that is off as a flat line.
  if (knobs.type == FilterType::kOff) return mLevels;
  if (knobs.inWave && knobs.style == FilterStyle::kElliptic) {
    Measure(FilterInWave(mKnobs, cutoff, resonance), mLevels);
  } else {
    const FilterSetup setup{knobs.type, knobs.style, rate, knobs.oversampling};
    Measure(FilterSmallSignalResponse(setup, cutoff, resonance), mLevels);
  }
  return mLevels;
}

void FilterCurve::Draw(Painter& g, const IRECT& box, const FilterKnobs& knobs, std::string_view title,
                       IColor color) {
  const IColor light = look::Lighter(color, 0.3f);
  g.DrawText({11, light, kBoldFont, EAlign::Near}, title, {box.L + 7, box.T + 2, box.R - 7, box.T + 17});
  const IRECT plot{box.L + 7, box.T + 20, box.R - 7, box.B - 7};
  if (plot.W() <= kLeastPlot || plot.H() <= kLeastPlot) return;

  const std::vector<Level>& levels = Levels(knobs);
  const double highest = Highest(mKnobs);
  float top = 12;
  // Grows in steps of 12 dB with at least 3 dB of room above the highest level: 9 dB still fits
  // under 12, while 10 dB raises the top to 24.
  for (const Level& level : levels) top = std::max(top, std::ceil((level.decibels + 3) / 12) * 12);
  const auto x = [&](double hertz) {
    // The axis begins at 1 Hz, whose logarithm is 0, so one division is enough: with 20000 Hz at
    // the right edge, 1000 Hz lies at about 70%.
    return plot.L +
           plot.W() * static_cast<float>(std::log(std::clamp(hertz, 1.0, highest)) / std::log(highest));
  };
  const auto y = [&](double decibels) {
    const double shown = std::clamp<double>(decibels, kLowest, top);
    return plot.T + plot.H() * static_cast<float>((top - shown) / (top - kLowest));
  };
  for (const double decibels : {0, -24, -48, -72})
    g.DrawLine(COLOR_WHITE.WithAlpha(decibels == 0 ? 65 : 25), plot.L, y(decibels), plot.R, y(decibels));
  for (const double hertz : {20, 1000, 20000}) {
    // Without this check the clamp in `x` would draw the line at the right edge, as if it belonged
    // there.
    if (hertz <= highest) g.DrawLine(COLOR_WHITE.WithAlpha(25), x(hertz), plot.T, x(hertz), plot.B);
  }
  // Marks the knob's cutoff, not the one that went through ConditionFilter.
  g.DrawLine(light.WithAlpha(100), x(knobs.cutoff), plot.T, x(knobs.cutoff), plot.B);
  Curve curve;
  for (const Level& level : levels) curve.push_back({x(level.hertz), y(level.decibels)});
  DrawCurve(g, curve, plot, plot.B, color);
}

}  // namespace blocks
