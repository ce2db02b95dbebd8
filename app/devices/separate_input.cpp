#include "app/devices/separate_input.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "support/steady_clock.h"

namespace {

// How the speed follows the clocks, per second: from what is waiting too much, and from how long it does.
constexpr double kSmoothing = 1.0;
constexpr double kFollow = 0.4;
constexpr double kLearn = 0.03;
constexpr double kLargestChange = 0.005;

constexpr double kWindow = 8;   // some 80 dB
constexpr double kEdge = 0.92;  // of the highest frequency, where the fall is half way down

constexpr int kFadeFrames = 64;
constexpr double kRoom = 0.004;         // seconds that any thread may be late
constexpr double kLongestTarget = 0.2;  // seconds
constexpr double kForgetting = 300.0;   // seconds, after which a device that was late once is trusted again

constexpr int64_t Capacity(int rate) {
  return static_cast<int64_t>(std::bit_ceil(static_cast<uint64_t>(std::max(8192, 2 * rate))));
}

}  // namespace

SeparateInput::SeparateInput(int deviceChannels, int inputRate, int outputRate, int channels)
    : mDeviceChannels(deviceChannels),
      mChannels(channels),
      mInputRate(inputRate),
      mOutputRate(outputRate),
      mSinc(kEdge * std::min(mOutputRate / mInputRate, 1.0), kWindow),
      mCapacity(Capacity(inputRate)),
      mRings(channels, std::vector<float>(static_cast<size_t>(mCapacity + Sinc::kTaps))) {
  SetBufferSizes(512, 512);
}

void SeparateInput::SetBufferSizes(int inputFrames, int outputFrames) {
  const double output = outputFrames * mInputRate / mOutputRate;
  // A buffer of each side is always under way; the rest is for threads that come late.
  const double room = std::max({inputFrames / 2.0, output / 2, kRoom * mInputRate});
  mTarget = inputFrames + output + room + Sinc::kReach;
  mLeastTarget = mTarget;
}

void SeparateInput::OnAudio(const float* const* inputs, float* const*, int frames) {
  int64_t written = mWritten.load(std::memory_order_relaxed);
  // A reader that stopped keeps its oldest sound; what comes now is lost, and it will jump ahead.
  const int64_t room = mCapacity - (written - mOldestNeeded.load(std::memory_order_acquire));
  const int count = static_cast<int>(std::clamp<int64_t>(room, 0, frames));
  for (int c = 0; c < mChannels; ++c) {
    const float* in = inputs[c < mDeviceChannels ? c : 0];
    for (int i = 0; i < count; ++i) {
      const int64_t index = (written + i) & (mCapacity - 1);
      mRings[c][index] = in[i];
      if (index < Sinc::kTaps) mRings[c][mCapacity + index] = in[i];
    }
  }
  written += count;
  const int64_t now = SteadyNanoseconds();
  const double sinceFirst =
      mLatency.load(std::memory_order_relaxed) + static_cast<double>(written) / mInputRate;
  mFirstSung.store(now - std::llround(1e9 * sinceFirst), std::memory_order_relaxed);
  mWriteTime.store(now, std::memory_order_relaxed);
  mWritten.store(written, std::memory_order_release);
}

// Frames between the reader and the sound that reaches the microphone now: those in the ring and those that
// the next buffer will bring.
double SeparateInput::Waiting(int64_t written) const {
  const double since = static_cast<double>(SteadyNanoseconds() - mWriteTime.load(std::memory_order_relaxed));
  return static_cast<double>(written - mPosition) - mFraction +
         std::clamp(since * 1e-9, 0.0, 0.1) * mInputRate;
}

// Frames that can be read before the ring is empty.
int SeparateInput::Readable(int64_t written, double step) const {
  const double last = static_cast<double>(written - Sinc::kReach - 1 - mPosition) - mFraction;
  return last < 0 ? 0 : static_cast<int>(std::min(last / step, 1e6)) + 1;
}

void SeparateInput::Advance(double frames) {
  const double place = mFraction + frames;
  const double whole = std::floor(place);
  mPosition += static_cast<int64_t>(whole);
  mFraction = place - whole;
}

// Who hears a frame now sings what is read once its time is reached.
void SeparateInput::MeasureDelay(int frames, double untilHeard) {
  const double sung = (static_cast<double>(mPosition) + mFraction) / mInputRate;
  const double since =
      1e-9 * static_cast<double>(SteadyNanoseconds() - mFirstSung.load(std::memory_order_relaxed));
  const double before = mDelay.load(std::memory_order_relaxed), now = since + untilHeard - sung;
  const double part = std::exchange(mIsNewWay, false) ? 1 : std::min(1.0, frames / mOutputRate / kSmoothing);
  mDelay.store(before + (now - before) * part, std::memory_order_relaxed);
}

void SeparateInput::Read(double* const* outputs, int frames, double untilHeard) {
  for (int c = 0; c < mChannels; ++c) std::fill_n(outputs[c], frames, 0.0);
  const int64_t written = FramesWritten();
  double waiting = Waiting(written);
  double step = mInputRate / mOutputRate;
  if (!mPlaying && HasLost(written)) mTarget = std::min(mTarget, mHole.target);
  if (!mPlaying && written > 0 && waiting >= mTarget) {
    Advance(waiting - mTarget);
    waiting = mTarget;
    mFadeIn = kFadeFrames;
    mError = 0;
    mIsNewWay = true;
    mPlaying = Readable(written, step) >= frames;
  }
  if (std::exchange(mSettles, false) && mPlaying) waiting -= Jump(outputs, frames, waiting, step);
  if (mPlaying) {
    MeasureDelay(frames, untilHeard);
    step *= 1 + Follow(waiting, frames);
    const bool isLate = waiting > mTarget + 3 * mLeastTarget;
    Play(outputs, frames, Readable(written, step), isLate, step);
  }
  mOldestNeeded.store(mPosition - Sinc::kReach, std::memory_order_release);
}

// From one place to the other, without a click. Gives the frames between them.
double SeparateInput::Jump(double* const* outputs, int frames, double waiting, double step) {
  // Threads may just have come late: only what lasts counts.
  const double lasting = 1.5 * mError * mInputRate;
  const double way = std::clamp(waiting - mTarget, std::min(lasting, 0.0), std::max(lasting, 0.0));
  if (std::fabs(way) < kRoom * mInputRate) return 0;
  const int64_t position = mPosition;
  const double fraction = mFraction;
  const int count = std::min({frames, kFadeFrames, Readable(FramesWritten(), step)});
  for (int i = 0; i < count; ++i) {
    Interpolate(outputs, i, 1 - static_cast<double>(i) / count);
    Advance(step);
  }
  mPosition = position;
  mFraction = fraction;
  Advance(way);
  mFadeIn = kFadeFrames;
  mError = 0;
  mIsNewWay = true;
  return way;
}

// Whether the device has lost sound in the last hole: it needs no more room for that, and a voice that is
// recorded keeps its way. A thread that comes late only seems to lose some until it comes in time again.
bool SeparateInput::HasLost(int64_t written) {
  if (mHoles == 0 || std::exchange(mHole.written, written) == written) return false;
  ++mHole.buffers;
  mHole.lost = std::min(mHole.lost, mFirstSung.load(std::memory_order_relaxed) - mHole.firstSung);
  return mHole.buffers > 1 && 1e-9 * static_cast<double>(mHole.lost) > kRoom;
}

void SeparateInput::Renew() {
  mPlaying = false;
  mDelay = 0;
}

// Gives the change of speed.
double SeparateInput::Follow(double waiting, int frames) {
  const double seconds = frames / mOutputRate;
  mError += ((waiting - mTarget) / mInputRate - mError) * std::min(1.0, seconds / kSmoothing);
  mTarget -= (mTarget - mLeastTarget) * seconds / kForgetting;
  const double change = mDrift + mError * kFollow;
  // After a break it catches up as fast as it may. That says nothing of the clocks.
  if (std::fabs(change) >= kLargestChange) return std::copysign(kLargestChange, change);
  mDrift += mError * kLearn * seconds;
  return change;
}

// `late`: so much has piled up that the next buffer has to jump ahead.
void SeparateInput::Play(double* const* outputs, int frames, int readable, bool late, double step) {
  const bool ends = late || readable < frames;
  const int count = late ? std::min({frames, readable, kFadeFrames}) : std::min(frames, readable);
  const int fadeOut = ends ? std::min(count, kFadeFrames) : 0;
  for (int i = 0; i < count; ++i) {
    double gain = 1;
    if (mFadeIn > 0) gain -= static_cast<double>(mFadeIn--) / kFadeFrames;
    if (i >= count - fadeOut) gain *= static_cast<double>(count - 1 - i) / fadeOut;
    Interpolate(outputs, i, gain);
    Advance(step);
  }
  if (!ends) return;
  mPlaying = false;
  mHoles.fetch_add(1, std::memory_order_relaxed);
  mHole = {.target = mTarget, .written = FramesWritten(), .firstSung = mFirstSung};
  // The device needs more room than it said. What is added here goes away again while no hole comes.
  if (!late) mTarget = std::min(mTarget * 1.25, std::max(2 * mLeastTarget, kLongestTarget * mInputRate));
}

void SeparateInput::Interpolate(double* const* outputs, int frame, double gain) const {
  float weights[Sinc::kTaps];
  mSinc.Weights(mFraction, weights);
  const int64_t first = (mPosition - Sinc::kReach + 1) & (mCapacity - 1);
  for (int c = 0; c < mChannels; ++c) outputs[c][frame] += Sinc::Sum(&mRings[c][first], weights) * gain;
}
