/*
 * Works out what the sound sources share: the limits of pitch for a sample rate, and where a pitch
 * lies in the picture. Placement turns a position on the pitch axis into a fractional row, RowPair
 * splits that into two rows and a weight, and EdgeAngle blends the angles of both.
 */
#include "instrument/media/pictures/sound_source.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kSemitone = 1.0594630943592953;
constexpr double kLowestFrequency = 20;

// Reads one value to the left and right of the column, so the rows of the base must be closed as
// by Plane::CloseRow.
float EdgeAngleAt(const Plane& base, int row, int column) {
  const float* above = base.Row(std::max(row - 1, 0)) + column;
  const float* at = base.Row(row) + column;
  const float* below = base.Row(std::min(row + 1, base.Height() - 1)) + column;
  const auto across = [](const float* r) { return r[1] - r[-1]; };
  const auto sum = [](const float* r) { return r[-1] + 2 * r[0] + r[1]; };
  // Where nothing slopes, rounding errors would choose between one half turn and the other.
  const auto slope = [](float x) { return std::abs(x) < 1e-4f ? 0 : x; };
  return std::atan2(-slope(sum(below) - sum(above)), -slope(across(above) + 2 * across(at) + across(below)));
}

}  // namespace

double TopFrequency(int sampleRate) {
  return std::clamp(0.49 * sampleRate, kLowestFrequency * kSemitone, 20000.0);
}
// Rounds down, so the note doesn't lie above the top frequency: 20000 Hz gives 135.08 and thus
// 135.
int TopNote(int sampleRate) {
  return std::clamp(static_cast<int>(std::floor(12 * std::log2(TopFrequency(sampleRate) / 440) + 69)), 17,
                    135);
}

SoundPlan::SoundPlan(const ImageSampleParameters& settings, const Plane& base, const Plane& energy,
                     float maximum)
    : settings(settings),
      base(base),
      energy(energy),
      maximum(maximum),
      rate(settings.sampleRate),
      frames(std::max(static_cast<int>(rate * settings.durationSeconds), 1)),
      topFrequency(TopFrequency(rate)),
      topNote(TopNote(rate)) {}

Placement::Placement(const ImageSampleParameters& settings, double low, double high) {
  low = std::clamp(low, 0.0, 1.0);
  high = std::clamp(high, 0.0, 1.0);
  mZoom = std::max<double>(std::min(settings.imageZoom, 8.0f), std::max(high - low, 1e-4));
  // At the lower limit `high` falls on the first row, at the upper one `low` falls on the last. As
  // the zoom is at least high - low, the limits can't cross.
  mOffset = std::clamp<double>(settings.cropOffset, -0.5 - (0.5 - high) / mZoom, 0.5 - (0.5 - low) / mZoom);
}

double Placement::RowOf(double position, int rows) const {
  return std::clamp(((0.5 - position) / mZoom + 0.5 + mOffset) * (rows - 1), 0.0, rows - 1.0);
}

// The row must not be negative. On the last row both indices are the same and the part is 0.
RowPair::RowPair(double row, int rows)
    : first(static_cast<int>(row)),
      second(std::min(first + 1, rows - 1)),
      part(static_cast<float>(row - first)) {}

float EdgeAngle(const Plane& base, const RowPair& rows, int column) {
  const float first = EdgeAngleAt(base, rows.first, column), second = EdgeAngleAt(base, rows.second, column);
  return first + (second - first) * rows.part;
}
