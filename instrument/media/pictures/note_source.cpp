/*
 * Sounds a picture as a bank of sine waves, one for each enabled note. The constructor assigns
 * each note a frequency and a row. Work then reads the levels of one note per call, evens out the
 * columns once all are there, and afterwards renders up to 256 frames per call. The waves in
 * mWaves carry their phase from piece to piece, so pieces must be rendered in order, and at least
 * one note is needed.
 */
#include "instrument/media/pictures/note_source.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "instrument/media/pictures/energy_rows.h"
#include "support/dsp/cpu.h"

namespace {

constexpr int kLowestNote = 16;
constexpr int kPiece = 256;  // frames

}  // namespace

NoteSource::NoteSource(const SoundPlan& plan) : mPlan(plan) {
  const ImageSampleParameters& settings = plan.settings;
  const int low = std::max(std::min(settings.lowNote, plan.topNote - 1), kLowestNote);
  // With `imprint`, the axis runs from `low` to `high` and its length is a divisor, so `high` lies
  // at least one note above: 60 to 60 becomes 60 to 61.
  const int high = std::max(std::min(settings.highNote, plan.topNote), low + 1);
  const int axisLow = settings.imprint ? low : kLowestNote, axisHigh = settings.imprint ? high : plan.topNote;
  const auto positionOf = [=](int note) {
    return (note - axisLow) / static_cast<double>(axisHigh - axisLow);
  };
  const Placement placement =
      settings.imprint ? Placement() : Placement(settings, positionOf(low), positionOf(high));
  for (int note = low; note <= high; ++note) {
    if (settings.pitchClassMask >> note % 12 & 1)
      mNotes.push_back(
          {440 * std::exp2((note - 69) / 12.0), placement.RowOf(positionOf(note), plan.energy.Height())});
  }
  // Rounded up to whole groups of four: 10 notes take 3 states and a stride of 12. The spare lanes
  // stay zero and add nothing.
  mWaves.resize((mNotes.size() + kWaveLanes - 1) / kWaveLanes);
  mStride = mWaves.size() * kWaveLanes;
  mLevels.resize(mStride * plan.energy.Width());
  mRow.resize(plan.energy.Width() + 8);
}

bool NoteSource::Work(std::vector<float>& samples) {
  if (mReady < static_cast<int>(mNotes.size())) {
    ReadLevels(mReady++);
    if (mReady == static_cast<int>(mNotes.size())) EvenOutColumns();
    return true;
  }
  const int end = std::min(mPosition + kPiece, mPlan.frames);
  Render(samples.data(), mPosition, end);
  mPosition = end;
  return end < mPlan.frames;
}

void NoteSource::ReadLevels(int note) {
  const int columns = mPlan.energy.Width();
  const RowPair rows(mNotes[note].row, mPlan.energy.Height());
  const float *first = mPlan.energy.Row(rows.first), *second = mPlan.energy.Row(rows.second);
  double sine = 0, cosine = 0;
  for (int c = 0; c < columns; ++c) {
    const float energy = mRow[c] = first[c] + (second[c] - first[c]) * rows.part;
    if (energy == 0) continue;
    const float angle = EdgeAngle(mPlan.base, rows, c);
    // Angles are averaged as arrows weighted by energy, since 170 and -170 degrees should give
    // 180, not 0.
    sine += energy * std::sin(angle);
    cosine += energy * std::cos(angle);
  }
  ApplyLevelCurve(LevelCurve::For(mPlan.settings.contrast, 0.78f), mRow.data(), mPlan.maximum, 1, mRow.data(),
                  columns);

  // Tones swell in 3 ms and fade in 24 ms, so that columns don't click.
  const double seconds = static_cast<double>(mPlan.frames) / mPlan.rate / (columns - 1);
  // Shares of the remaining way for one column: with columns 3 ms apart, a level rises by 63% of
  // it or falls by 12%.
  const auto rise = static_cast<float>(1 - std::exp(-seconds / 0.003));
  const auto fall = static_cast<float>(1 - std::exp(-seconds / 0.024));
  float level = mRow[0];
  for (int c = 0; c < columns; ++c) {
    level += (mRow[c] - level) * (level < mRow[c] ? rise : fall);
    mLevels[c * mStride + note] = level;
  }

  const double phase = std::atan2(sine, cosine),
               step = 2 * std::numbers::pi * mNotes[note].frequency / mPlan.rate;
  WaveState& waves = mWaves[note / kWaveLanes];
  const int lane = note % kWaveLanes;
  waves.wave[lane] = std::sin(phase);
  // The recurrence needs the value one step earlier: sin(p + s) = 2 cos(s) sin(p) - sin(p - s).
  waves.before[lane] = std::sin(phase - step);
  waves.factor[lane] = 2 * std::cos(step);
}

// Columns that are louder than the mean lose a part of what they have more.
void NoteSource::EvenOutColumns() {
  const int columns = mPlan.energy.Width();
  std::vector<double> loudness(columns);
  double mean = 0;
  for (int c = 0; c < columns; ++c) {
    double sum = 0;
    for (size_t i = 0; i < mNotes.size(); ++i) sum += mLevels[c * mStride + i] * mLevels[c * mStride + i];
    mean += loudness[c] = std::sqrt(sum / static_cast<double>(mNotes.size()));
  }
  mean /= columns;
  for (int c = 0; c < columns; ++c) {
    if (mean <= 1e-8 || loudness[c] <= mean) continue;
    // Twice the mean gives 0.5^0.65 = 0.64; from about 2.9 times on, the limit of 0.5 holds.
    const auto factor = static_cast<float>(std::clamp(std::pow(mean / loudness[c], 0.65), 0.5, 1.0));
    for (size_t i = 0; i < mNotes.size(); ++i) mLevels[c * mStride + i] *= factor;
  }
}

void NoteSource::Render(float* samples, int start, int end) {
#if defined(__x86_64__)
  static const auto addWaves = HasAvx2() ? AddWavesAvx2 : AddWavesBaseline;
#else
  constexpr auto addWaves = AddWavesBaseline;
#endif
  const int columns = mPlan.energy.Width();
  const double columnsPerFrame = (columns - 1.0) / std::max(mPlan.frames - 1, 1);
  double sums[kPiece][kWaveLanes] = {};
  for (int from = start; from < end;) {
    const double place = from * columnsPerFrame;
    const int column = std::min(static_cast<int>(place), columns - 1),
              next = std::min(column + 1, columns - 1);
    // One stretch stays between two columns, where levels are a straight line. At 0.3 columns per
    // frame, frames 0 to 3 belong to column 0, and frame 4 starts column 1 at 0.2.
    int to = from + 1;
    while (to < end && static_cast<int>(to * columnsPerFrame) == column) ++to;
    addWaves({mWaves.data(), static_cast<int>(mWaves.size()), &mLevels[column * mStride],
              &mLevels[next * mStride], place - column, columnsPerFrame, sums + (from - start), to - from});
    from = to;
  }
  const double gain = 1 / std::sqrt(static_cast<double>(mNotes.size()));
  for (int i = start; i < end; ++i) {
    const double* sum = sums[i - start];
    samples[i] = static_cast<float>(((sum[0] + sum[1]) + (sum[2] + sum[3])) * gain);
  }
}
