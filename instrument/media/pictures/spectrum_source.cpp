/*
 * Makes sound by inverse transforms that overlap. The constructor gives each bin its place in the
 * picture, a start phase and a phase step. Each call of Work then reads the picture at one moment,
 * fills a spectrum, and adds the windowed wave to the samples. The weights of the windows are
 * summed alongside, and the last call divides by them and returns false. Phases and sums carry
 * over between calls, so all calls need the same samples, with room for the frames of the plan.
 */
#include "instrument/media/pictures/spectrum_source.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "instrument/media/pictures/energy_rows.h"
#include "support/dsp/fft.h"
#include "support/dsp/lanes.h"

namespace {

constexpr int kSize = 4096;
constexpr int kHop = 256;
constexpr float kLevelExponent = 0.65f;

const RealFft<float>& Transform() {
  static const RealFft<float> transform(kSize);
  return transform;
}

// The same "random" number from 0 to 1 for each bin, always.
double Scatter(uint32_t x) {
  // The products wrap at 32 bits. The upper 24 bits that remain fit a float's precision and give a
  // value below 1.
  x ^= x >> 16;
  x *= 0x7FEB352Du;
  x ^= x >> 15;
  x *= 0x846CA68Bu;
  x ^= x >> 16;
  return (x >> 8) * 0x1p-24;
}

// Keeps only the fraction of a turn: -0.25 becomes 0.75. If it rounds up to 2^32, the cast wraps
// to 0, which is the same angle.
uint32_t Phase(double turns) {
  return static_cast<uint32_t>(static_cast<int64_t>(std::llround((turns - std::floor(turns)) * 0x1p32)));
}

// Frames that are louder than the mean lose a part of what they have more.
float EvenOut(float loudness, float reference) {
  // Twice the reference gives 0.5^0.65 = 0.64, so 1.27 times the reference remains. From about 2.9
  // times on, the limit of 0.5 holds.
  if (loudness <= 1e-8f || reference <= 1e-8f || reference >= loudness) return 1;
  return std::clamp(std::pow(reference / loudness, 0.65f), 0.5f, 1.0f);
}

// The root of the mean square. It loads whole groups, so levels behind `count` must exist and be
// 0, as FillLevels leaves them.
float Loudness(const std::vector<float>& levels, int count) {
  Floats sum = All(0);
  for (int i = 0; i < count; i += kLanes) sum += Load(&levels[i]) * Load(&levels[i]);
  float total = 0;
  for (int k = 0; k < kLanes; ++k) total += sum[k];
  return std::sqrt(total / static_cast<float>(std::max(count, 1)));
}

}  // namespace

SpectrumSource::SpectrumSource(const SoundPlan& plan) : mPlan(plan) {
  const ImageSampleParameters& settings = plan.settings;
  const double semitone = std::exp2(1 / 12.0), lowest = 20;
  // Stays a semitone below the top, so that the band up to `high` is never empty and the
  // logarithms below don't divide by 0.
  const double low =
      std::max<double>(std::min<double>(settings.lowCutoffHz, plan.topFrequency / semitone), lowest);
  const double high = std::max(std::min<double>(settings.highCutoffHz, plan.topFrequency), low * semitone);
  const double axisLow = settings.imprint ? low : lowest;
  const double axisHigh = std::max(settings.imprint ? high : plan.topFrequency, axisLow * semitone);
  const auto positionOf = [=](double hertz) {
    return std::log(std::clamp(hertz, axisLow, axisHigh) / axisLow) / std::log(axisHigh / axisLow);
  };
  // An imprint fits the whole picture between the cutoffs. Otherwise the axis spans the full
  // range, and the cutoffs only select a band of it.
  const Placement placement =
      settings.imprint ? Placement() : Placement(settings, positionOf(low), positionOf(high));

  const int rows = plan.energy.Height(), columns = plan.energy.Width();
  const double hertzPerBin = static_cast<double>(plan.rate) / kSize;
  // Bin 0 and the one at half the sample rate are left out. At 48000 Hz a bin is 11.72 Hz wide, so
  // 20 to 20000 Hz takes bins 2 to 1706.
  mFirstBin = std::max(static_cast<int>(std::ceil(low / hertzPerBin)), 1);
  mBins = std::max(std::min(static_cast<int>(high / hertzPerBin), kSize / 2 - 1) - mFirstBin + 1, 0);
  const size_t padded = (mBins + 7) / 8 * 8;
  mPhases.resize(padded);
  mAdvance.resize(padded);
  mLevels.resize(padded);
  for (int i = 0; i < mBins; ++i) {
    const auto bin = static_cast<uint32_t>(mFirstBin + i);
    mRows.emplace_back(placement.RowOf(positionOf(bin * hertzPerBin), rows), rows);
    const double turns = 0.15 * EdgeAngle(plan.base, mRows[i], 0) / (2 * std::numbers::pi);
    mPhases[i] = Phase(Scatter(bin ^ 0xA511E9B3u) + turns);
    // Each a little beside its place, or all would meet again and again.
    mAdvance[i] = Phase(kHop * (bin + (Scatter(bin ^ 0x63D83595u) - 0.5) * 0.5) / kSize);
  }

  // Lying on its side, for a transform needs whole columns. Sixteen rows at a time fill whole cache lines.
  mEnergy.resize(static_cast<size_t>(rows) * columns);
  for (int top = 0; top < rows; top += 16) {
    for (int c = 0; c < columns; ++c)
      for (int r = top; r < std::min(top + 16, rows); ++r)
        mEnergy[static_cast<size_t>(c) * rows + r] = plan.energy.Row(r)[c];
  }
  mColumn.resize(rows);
  // The mean of each row over time gives the levels from which the reference loudness comes, so
  // this has to precede FillLevels.
  for (int r = 0; r < rows; ++r) {
    const float* row = plan.energy.Row(r);
    mColumn[r] = static_cast<float>(std::accumulate(row, row + columns, 0.0) / columns);
  }
  FillLevels();
  mReferenceLoudness = Loudness(mLevels, mBins);

  // The extra eight take what a group writes beyond the last bin.
  mRe.resize(kSize / 2 + 1 + 8);
  mIm.resize(mRe.size());
  mWave.resize(kSize);
  for (int i = 0; i < kSize; ++i)
    mWindow.push_back(static_cast<float>(0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / (kSize - 1))));
  mWindowSums.resize(plan.frames);
}

// From the energy of the moment in mColumn.
void SpectrumSource::FillLevels() {
  for (int i = 0; i < mBins; ++i) {
    const RowPair& row = mRows[i];
    mLevels[i] = mColumn[row.first] + (mColumn[row.second] - mColumn[row.first]) * row.part;
  }
  const LevelCurve curve = LevelCurve::For(mPlan.settings.contrast, kLevelExponent);
  ApplyLevelCurve(curve, mLevels.data(), mPlan.maximum, 1, mLevels.data(), mBins);
  std::fill(mLevels.begin() + mBins, mLevels.end(), 0.0f);
}

bool SpectrumSource::Work(std::vector<float>& samples) {
  const int centre = mFrame * kHop;
  // Centres go on until one has reached the last frame: with 1000 frames the last is 1024, and the
  // call at 1280 finishes.
  if (centre >= mPlan.frames + kHop - 1) {
    // Fewer windows overlap near the ends, and the division evens that out. Where hardly any
    // weight lies, it would only blow up rounding errors.
    for (int i = 0; i < mPlan.frames; ++i)
      samples[i] = mWindowSums[i] > 1e-5f ? samples[i] / mWindowSums[i] : 0;
    return false;
  }
  const int columns = mPlan.energy.Width(), rows = mPlan.energy.Height();
  const RowPair at((columns - 1) * std::min(centre / std::max(mPlan.frames - 1.0, 1.0), 1.0), columns);
  const float* first = &mEnergy[static_cast<size_t>(at.first) * rows];
  const float* second = &mEnergy[static_cast<size_t>(at.second) * rows];
  for (int r = 0; r < rows; ++r) mColumn[r] = first[r] + (second[r] - first[r]) * at.part;
  FillLevels();

  const float gain = 0.5f * EvenOut(Loudness(mLevels, mBins), mReferenceLoudness);
  std::fill(mRe.begin(), mRe.end(), 0.0f);
  std::fill(mIm.begin(), mIm.end(), 0.0f);
  typedef uint32_t Phases __attribute__((vector_size(sizeof(Ints))));
  // Read as signed, a phase lies between minus and plus half a turn, which has the same sine.
  const auto sine = [](Phases phase) {
    return SineOfTurns(ToFloats(reinterpret_cast<Ints>(phase)) * 0x1p-32f);
  };
  for (int i = 0; i < mBins; i += kLanes) {
    Phases phase, advance;
    __builtin_memcpy(&phase, &mPhases[i], sizeof phase);
    __builtin_memcpy(&advance, &mAdvance[i], sizeof advance);
    const Floats level = Load(&mLevels[i]) * gain;
    // 2^30 is a quarter turn, so the real part gets the cosine. The sum may wrap, as a full turn
    // changes nothing.
    Store(&mRe[mFirstBin + i], level * sine(phase + (1u << 30)));
    Store(&mIm[mFirstBin + i], level * sine(phase));
    phase += advance;
    __builtin_memcpy(&mPhases[i], &phase, sizeof phase);
  }
  Transform().Inverse(mRe.data(), mIm.data(), mWave.data());

  // The window lies around the centre, so the first wave starts at -2048 and only its second half
  // is used.
  const int start = centre - kSize / 2;
  const int from = std::max(start, 0), to = std::min(start + kSize, mPlan.frames);
  for (int i = from; i < to; ++i) {
    samples[i] += mWave[i - start] * mWindow[i - start];
    mWindowSums[i] += mWindow[i - start];
  }
  ++mFrame;
  return true;
}
