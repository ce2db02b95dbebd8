/*
 * Keeps the latest sound in a ring of atomic samples that one thread at a time fills and others
 * turn into columns for drawing. Write and Follow make mSequence odd, store samples, speed and
 * cycle starts, and make it even again; Read gives up when it finds the number odd or changed.
 * Read chooses between a trace held still on the start of a wave and one that ends at the newest
 * sample. UpdateDisplay is built on Read and scrolls the last trace away when no new sound comes.
 * Positions count on without wrapping; only the slot in the ring is taken modulo kSize.
 */
#include "instrument/media/video_synth_waveform.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr auto kRelaxed = std::memory_order_relaxed;
constexpr auto kAcquire = std::memory_order_acquire;
constexpr auto kRelease = std::memory_order_release;
constexpr int kScale = 32767;

using Column = VideoSynthWaveformBuffer::Column;

bool IsSpeed(float speed) {
  return speed > 0 && std::isfinite(speed);
}
float ClampSpeed(float speed) {
  return std::clamp(speed, VideoSynthWaveformBuffer::kSlowest, VideoSynthWaveformBuffer::kFastest);
}

int16_t Encode(double x) {
  if (!std::isfinite(x)) return 0;
  const float scaled = static_cast<float>(std::clamp(x, -1.0, 1.0)) * kScale;
  return static_cast<int16_t>(scaled + std::copysign(0.5f, scaled));
}

// A smooth curve through the middle two of four samples.
float CatmullRom(const float* p, float f) {
  const float cubic = (p[3] - p[0]) * 0.5f + (p[1] - p[2]) * 1.5f;
  const float square = p[0] - 2.5f * p[1] + 2 * p[2] - 0.5f * p[3];
  return std::clamp(((cubic * f + square) * f + (p[2] - p[0]) * 0.5f) * f + p[1], -1.0f, 1.0f);
}

}  // namespace

namespace VideoWaveformInterpolation {
namespace {

constexpr int kPhases = 256;
using Table = std::array<std::array<float, kTaps>, kPhases + 1>;

Table MakeTable() {
  Table table;
  for (int phase = 0; phase <= kPhases; ++phase) {
    double sum = 0;
    for (int tap = 0; tap < kTaps; ++tap) {
      // Tap 15 is the sample at fraction 0; `d` is its distance from the wanted place, in samples.
      const double d = tap - 15 - static_cast<double>(phase) / kPhases, angle = std::numbers::pi * d;
      const double sinc = std::abs(d) < 1e-12 ? 1 : std::sin(angle) / angle;
      const double window = 0.42 + 0.5 * std::cos(angle / 16) + 0.08 * std::cos(angle / 8);
      sum += table[phase][tap] = static_cast<float>(sinc * window);
    }
    // Makes the weights of a row add up to 1, so that a steady level keeps its height.
    for (float& value : table[phase]) value = static_cast<float>(value / sum);
  }
  return table;
}

}  // namespace

float Interpolate(const float* samples, float fraction) {
  static const Table table = MakeTable();
  // `fraction` must be at least 0 and below 1. 0.3 gives 76.8: rows 76 and 77, 0.8 of the way to
  // the second.
  const float place = fraction * kPhases;
  const int phase = static_cast<int>(place);
  const float part = place - static_cast<float>(phase);
  const float *before = table[phase].data(), *behind = table[phase + 1].data();
  float sum = 0;
  for (int i = 0; i < kTaps; ++i) sum += samples[i] * (before[i] + (behind[i] - before[i]) * part);
  return sum;
}

}  // namespace VideoWaveformInterpolation

template <class T>
void VideoSynthWaveformBuffer::Write(const T* left, const T* right, int count, float speed,
                                     double latestCycleAge, double previousCycleAge) {
  if (count <= 0) return;
  const uint64_t sequence = mSequence.load(kRelaxed);
  mSequence.store(sequence + 1, kRelaxed);
  mSpeed.store(std::isfinite(speed) ? ClampSpeed(speed) : 1, kRelease);
  const uint64_t start = mWritePosition.load(kRelaxed), end = start + count;
  for (int i = 0; i < count; ++i) {
    const double x = !left ? 0 : right ? (static_cast<double>(left[i]) + right[i]) * 0.5 : left[i];
    // Each store releases: a reader that meets a new sample then also sees the changed sequence
    // number and drops its result.
    mEntries[(start + i) % kSize].store(Encode(x), kRelease);
  }
  // Ages count back from the end: at 1000, an age of 200 gives 800. NaN, a negative age or one
  // from before the first sample gives -1, for no known start.
  const auto cycleStart = [end](double age) {
    const auto position = static_cast<double>(end);
    return age >= 0 && age <= position ? position - age : -1;
  };
  mLatestCycleStart.store(cycleStart(latestCycleAge), kRelease);
  mPreviousCycleStart.store(cycleStart(previousCycleAge), kRelease);
  mWritePosition.store(end, kRelease);
  mSequence.store(sequence + 2, kRelease);
}

template void VideoSynthWaveformBuffer::Write(const float*, const float*, int, float, double, double);
template void VideoSynthWaveformBuffer::Write(const double*, const double*, int, float, double, double);

// The sequence of `other` isn't looked at, so no Write may run on it meanwhile.
void VideoSynthWaveformBuffer::Follow(const VideoSynthWaveformBuffer& other) {
  const uint64_t sequence = mSequence.load(kRelaxed), end = other.mWritePosition.load(kAcquire);
  // More news than the ring holds is cut to its size. A sample has the same slot in both rings, so
  // positions mean the same in both.
  const uint64_t news = std::min(end - mWritePosition.load(kRelaxed), kSize);
  mSequence.store(sequence + 1, kRelaxed);
  for (uint64_t i = end - news; i != end; ++i)
    mEntries[i % kSize].store(other.mEntries[i % kSize].load(kRelaxed), kRelease);
  mSpeed.store(other.mSpeed.load(kRelaxed), kRelease);
  mLatestCycleStart.store(other.mLatestCycleStart.load(kRelaxed), kRelease);
  mPreviousCycleStart.store(other.mPreviousCycleStart.load(kRelaxed), kRelease);
  mWritePosition.store(end, kRelease);
  mSequence.store(sequence + 2, kRelease);
}

// The readable samples; places before the first and behind the last one repeat these.
struct VideoSynthWaveformBuffer::View {
  const VideoSynthWaveformBuffer& buffer;
  int64_t start, end;

  float operator[](int64_t position) const {
    const uint64_t place = std::clamp(position, start, end - 1);
    return static_cast<float>(buffer.mEntries[place % kSize].load(kAcquire)) / kScale;
  }

  // Each wave at its own place. `smoothness` from 0 to 1 tells how much the band-limited curve counts.
  void ReadSynced(double anchor, double step, float smoothness, Snapshot& snapshot) const {
    constexpr int kBefore = 15, kBehind = 16;
    // Only speeds from 0.5 on are synced.
    std::array<float, 2 * kColumns + kBefore + kBehind + 3> samples;
    const int64_t first = static_cast<int64_t>(std::floor(anchor - (kColumns - 1) * step)) - kBefore;
    const int64_t last = static_cast<int64_t>(std::floor(anchor)) + kBehind;
    for (int64_t i = first; i <= last; ++i) samples[i - first] = (*this)[i];
    for (int i = 0; i < kColumns; ++i) {
      const double position = anchor - (kColumns - 1 - i) * step;
      if (position < static_cast<double>(start)) continue;
      const double whole = std::floor(position);
      const auto part = static_cast<float>(position - whole);
      const float* at = &samples[static_cast<int64_t>(whole) - first];
      float value = at[0];
      // A place within rounding of a sample takes the sample itself. This also keeps the fraction
      // below 1 for Interpolate.
      if (part > 0.99999f) {
        value = at[1];
      } else if (part >= 0.00001f) {
        value = CatmullRom(at - 1, part);
        if (smoothness > 0)
          value += (VideoWaveformInterpolation::Interpolate(at - kBefore, part) - value) * smoothness;
        value = std::clamp(value, -1.0f, 1.0f);
      }
      snapshot.columns[i] = {value, value};
    }
  }

  void ReadNewest(double step, Snapshot& snapshot) const {
    for (int i = 0; i < kColumns; ++i) {
      // The last column is the newest sample. At speed 2 the step is 0.5, so every second column
      // falls between two samples.
      const double position = static_cast<double>(end - 1) - (kColumns - 1 - i) * step;
      if (position < static_cast<double>(start)) continue;
      const auto whole = static_cast<int64_t>(position);
      const auto part = static_cast<float>(position - static_cast<double>(whole));
      float value = (*this)[whole];
      if (part >= 0.00001f) {
        const float around[] = {(*this)[whole - 1], value, (*this)[whole + 1], (*this)[whole + 2]};
        value = CatmullRom(around, part);
      }
      snapshot.columns[i] = step > 1 ? Envelope(position, step, value) : Column{value, value};
    }
  }

  // A column that stands for several samples: all that they span where they swing, else their peak.
  Column Envelope(double position, double step, float value) const {
    const auto first = static_cast<int64_t>(std::floor(position - step / 2));
    const auto last = static_cast<int64_t>(std::ceil(position + step / 2));
    const float atFirst = (*this)[first], atLast = (*this)[last];
    float low = atFirst, high = atFirst;
    for (int64_t i = first + 1; i <= last; ++i) {
      const float x = (*this)[i];
      low = std::min(low, x), high = std::max(high, x);
    }
    const float span = high - low;
    // The samples 0, 0.3, 0.1 span 0.3, more than 0.1 + 0.05, and give the whole range. 0.2, 0.24,
    // 0.21 span too little for that and give their peak, 0.24. A ramp from 0.2 to 0.3 has no peak
    // inside and gives `value`, so it stays a thin line.
    if (span > std::abs(atLast - atFirst) + 0.05f || (low < 0 && high > 0 && span > 0.15f))
      return {low, high};
    if (high > atFirst && high > atLast) return {high, high};
    if (low < atFirst && low < atLast) return {low, low};
    return {value, value};
  }
};

bool VideoSynthWaveformBuffer::Read(Snapshot& snapshot, uint64_t fromPosition, bool sync, float speed) const {
  const uint64_t sequence = mSequence.load(kAcquire);
  if (sequence & 1) return false;
  const uint64_t written = mWritePosition.load(kAcquire);
  const uint64_t start = std::clamp(fromPosition, written - std::min(written, kSize), written);
  const double latest = mLatestCycleStart.load(kAcquire), previous = mPreviousCycleStart.load(kAcquire);
  if (const float stored = mSpeed.load(kAcquire); !IsSpeed(speed)) speed = stored;
  speed = ClampSpeed(speed);

  Snapshot result;
  result.writePosition = written;
  if (start == written) {
    result.columnPosition = written;
  } else {
    const View view{*this, static_cast<int64_t>(start), static_cast<int64_t>(written)};
    const double step = 1.0 / speed, span = (kColumns - 1) * step;
    // Short waves have corners in a cubic curve, long ones don't need more.
    const double period = latest - previous;
    // A period of 48 samples gives (64 - 48) / 32 = 0.5; 32 and less give 1, 64 and more give 0.
    const auto smoothness =
        static_cast<float>(previous >= 0 && period > 0 ? std::clamp((64 - period) / 32, 0.0, 1.0) : 0);
    const double before = smoothness > 0 ? 15 : 0, behind = smoothness > 0 ? 16 : 2;
    // All columns must lie in readable sound, with the neighbours that the curve needs. A missing
    // start, -1, never fits.
    const auto fits = [&](double place) {
      return place >= static_cast<double>(start) + span + before &&
             place <= static_cast<double>(written) - 1 - behind;
    };
    double anchor = static_cast<double>(written) - 1;
    if (sync && speed >= 0.5f && (fits(latest) || fits(previous))) {
      // The start of a wave goes to the last column, so a steady tone stands still. When the
      // latest start has too few samples behind it yet, the one before serves.
      anchor = fits(latest) ? latest : previous;
      result.synced = true;
      view.ReadSynced(anchor, step, smoothness, result);
    } else {
      view.ReadNewest(step, result);
    }
    result.columnPosition = static_cast<uint64_t>(std::llround((1 + anchor) * speed));
  }
  // Relaxed is enough, as the acquiring loads above make the changed number visible if they met
  // new data. On a mismatch `snapshot` keeps its old contents.
  if (mSequence.load(kRelaxed) != sequence) return false;
  snapshot = result;
  return true;
}

void VideoSynthWaveformBuffer::UpdateDisplay(DisplayState& state, double now, double sampleRate,
                                             int blockFrames, float speed) const {
  if (!std::isfinite(now)) return;
  if (state.lastTime < 0) state.lastTime = state.lastReadTime = now;
  if (mWritePosition.load(kAcquire) != state.lastWritePosition &&
      Read(state.snapshot, state.readFrom, true, speed)) {
    state.lastWritePosition = state.snapshot.writePosition;
    state.lastTime = state.lastReadTime = now;
    state.carry = 0;
    state.scrolling = false;
    return;
  }
  // The next sound may just be late.
  const double rate = sampleRate > 0 && std::isfinite(sampleRate) ? sampleRate : 44100;
  // Blocks of 4096 frames at 44100 give 8192 / 44100 = 0.186 s; small blocks get 0.05 s.
  const double patience = std::max(2 * std::max(blockFrames, 0) / rate, 0.05);
  // Only time that hasn't been scrolled yet: with patience ending at 1.05 and the last call at
  // 1.04, a call at 1.07 scrolls by 0.02 s.
  const double elapsed = now - std::max(state.lastReadTime + patience, state.lastTime);
  state.lastTime = now;
  if (elapsed <= 0) return;
  if (!state.scrolling) {
    state.scrolling = true;
    state.snapshot.synced = false;
    state.readFrom = state.lastWritePosition;  // what was shown once doesn't come back
  }
  // 10.6 columns move the trace by 10 and leave 0.6 for the next call, so slow scrolling isn't
  // lost to rounding. After a long pause the limit keeps the move within the array, and the whole
  // trace becomes silence.
  const double columns = std::min<double>(
      rate * elapsed * (std::isfinite(speed) ? ClampSpeed(speed) : 1) + state.carry, kColumns);
  const int moved = static_cast<int>(columns);
  state.carry = columns - moved;
  auto& all = state.snapshot.columns;
  std::fill(std::copy(all.begin() + moved, all.end(), all.begin()), all.end(), Column{0, 0});
  state.snapshot.columnPosition += moved;
}
