#include "instrument/sequencer/time_stretch.h"

#include <algorithm>
#include <cmath>

#include "support/dsp/wave_matcher.h"
#include "support/sample_view.h"

namespace velmora_seq {
namespace {

constexpr double kGrainSeconds = 0.02;
constexpr int kShortestGrain = 16;
constexpr int kLongestGrain = 8192;
constexpr int kLeadIn = 32;  // frames before an attack in which its grain comes in: too few to hear, no click

// How many frames will sound until the grain of an attack comes in. The clip comes to it by its rate; the
// lead-in lasts as long at any rate.
double FramesUntil(double attack, double position, double rate) {
  return (attack - position) / rate - kLeadIn;
}

int GrainLength(double sampleRate) {
  return std::max(static_cast<int>(std::min(kGrainSeconds * sampleRate, double{kLongestGrain})),
                  kShortestGrain);
}

// How a hit stands out: what comes after its first frame against what was before. Times are in frames, levels
// parts of the loudest.
struct Rise {
  int before, after, stride;
  float level, height;
  int grains;  // as long it was quieter
};
// Over a longer time noise and waves even out, so that quieter ones count, too.
constexpr Rise kSudden{24, 16, 4, 0.08f, 0.1f, 1}, kSlow{192, 128, 32, 0.02f, 0.03f, 2};

// Adds the frames at which the level rises so. Nothing is copied: samples may last for hours.
template <class Level>
void AddAttacks(int frames, int grain, const Rise& rise, Level level, std::vector<int32_t>& attacks) {
  const auto peakOf = [&](int from, int to) {
    float peak = 0;
    for (int i = from; i < to; ++i) peak = std::max(peak, level(i));
    return peak;
  };
  const auto meanOf = [&](int from, int to) {
    float sum = 0;
    for (int i = from; i < to; ++i) sum += level(i);
    return sum / static_cast<float>(to - from);
  };
  const float loudest = peakOf(0, frames);  // a hit is one in a quiet recording too
  for (int i = rise.before; i + rise.after < frames; i += rise.stride) {
    if (!(level(i) >= rise.level * loudest)) continue;
    const float before = meanOf(i - rise.before, i);
    if (meanOf(i, i + rise.after) <= 2 * before + 0.02f * loudest) continue;
    const float peak = peakOf(i, i + rise.after);
    if (peak - before <= rise.height * loudest) continue;
    // Waves rise all the time; a hit stands out from the whole time before it.
    if (peakOf(std::max(i - rise.before - rise.grains * grain, 0), i - rise.before + 1) < peak / 2)
      attacks.push_back(i);
  }
}

std::vector<int32_t> FindAttacks(const ClipSource& source, const Rise& rise) {
  std::vector<int32_t> attacks;
  const int grain = GrainLength(source.sampleRate);
  const float* left = source.left;
  const float* right = source.right ? source.right : left;
  AddAttacks(
      source.frames, grain, rise, [=](int i) { return std::max(std::fabs(left[i]), std::fabs(right[i])); },
      attacks);
  // Hits of cymbals hide in the level of a bass, but not in the steps from frame to frame.
  const auto step = [](const float* channel, int i) {
    return std::fabs(channel[i] - channel[std::max(i - 1, 0)]);
  };
  AddAttacks(
      source.frames, grain, rise, [=](int i) { return std::max(step(left, i), step(right, i)); }, attacks);
  std::sort(attacks.begin(), attacks.end());
  size_t kept = 0;
  for (const int32_t attack : attacks)  // closer ones are one
    if (kept == 0 || attack - attacks[kept - 1] >= grain / 2) attacks[kept++] = attack;
  attacks.resize(kept);
  return attacks;
}

constexpr int kPoints = 64;  // of the wave that are compared
using Matcher = WaveMatcher<kPoints, ClipSource>;

}  // namespace

float ClipSource::Frame(const float* channel, int64_t frame) const {
  if (reverse) frame = frames - 1 - frame;
  return frame >= 0 && frame < frames ? channel[frame] : 0;
}

bool ClipSource::IsPlain(int64_t first, int64_t end) const {
  return !reverse && first >= 0 && end <= frames;
}

void ClipSource::Read(double position, float& leftOut, float& rightOut, double speed) const {
  leftOut = rightOut = 0;
  if (reverse) position = frames - 1 - position;
  if (!left || !(position >= 0) || !(position < frames)) return;
  // A clip at the device's rate stays on whole frames, and needs nothing from between them.
  if (const auto frame = static_cast<int32_t>(position); speed == 1 && frame == position) {
    leftOut = left[frame];
    rightOut = right ? right[frame] : leftOut;
    return;
  }
  SampleView(left, right, frames, octaves, speed).Read(position, leftOut, rightOut);
}

std::vector<int32_t> FindAttacks(const ClipSource& source) {
  if (!source.left || source.frames <= 0) return {};
  std::vector<int32_t> attacks = FindAttacks(source, kSudden);
  const int apart = GrainLength(source.sampleRate) / 2;
  std::vector<int32_t> slow = FindAttacks(source, kSlow);  // where they begin is less exact
  std::erase_if(slow, [&, sudden = attacks](int32_t attack) {
    const auto near = std::lower_bound(sudden.begin(), sudden.end(), attack - apart + 1);
    return near != sudden.end() && *near < attack + apart;
  });
  attacks.insert(attacks.end(), slow.begin(), slow.end());
  std::sort(attacks.begin(), attacks.end());
  return attacks;
}

void AudioTimeStretch::Read(const ClipSource& source, double elapsed, double step, double start, double rate,
                            float& left, float& right) {
  left = right = 0;
  const auto isPositive = [](double value) { return value > 0 && std::isfinite(value); };
  const double position = elapsed * rate + start;
  if (!source.left || !isPositive(source.sampleRate) || !isPositive(step) || !isPositive(rate) ||
      !(elapsed >= 0) || !(position >= 0 && position < source.frames)) {
    Reset();
    return;
  }

  const bool sameSample = source.left == mSource.left && source.right == mSource.right &&
                          source.frames == mSource.frames && source.reverse == mSource.reverse;
  if (!sameSample) Reset();
  if (mCount == 0 || std::fabs(position - mExpected) > 2 + rate) Begin(source, position, rate);
  mExpected = position + step * rate;

  const Grain& last = mGrains[mCount - 1];
  const double nextAttack = Hit(mNextAttack);
  if (std::fabs(rate - 1) < 1e-7) {  // read on without grains
    if (std::fabs(last.Position() - position) > 0.01) Add(position, mGrainLength);
    if (position >= nextAttack) ++mNextAttack;
  } else if (mSource.reverse && nextAttack - position <= 1.5 * mGrainLength * rate &&
             position >= Hit(mNextAttack - 1)) {
    // The sound that ends there gets there in time, and goes on until then.
    ++mNextAttack;
    const double due = (nextAttack - position) / rate, start = nextAttack - due;
    if (due > kShortestGrain) {
      AddAt(std::llround(start), 0, due / 2);
      mLife = due + kLeadIn;
    }
  } else if (!mSource.reverse && position >= nextAttack - kLeadIn * rate) {
    ++mNextAttack;
    Add(nextAttack - kLeadIn, kLeadIn);
    SetLife(position, rate);
  } else if (last.age >= mLife) {
    AddNext(position, start, rate);
    SetLife(position, rate);
  }
  Mix(left, right);
  for (int i = 0; i < mCount; ++i) mGrains[i].age += step;
}

void AudioTimeStretch::Begin(const ClipSource& source, double position, double rate) {
  mSource = source;
  mGrainLength = GrainLength(source.sampleRate);
  Add(position, mCount > 0 ? kLeadIn : 0);
  // What follows at once sounds with this grain.
  const double next = position + mGrainLength / 4;
  const auto& attacks = mSource.attacks;
  mNextAttack = static_cast<int32_t>(
      source.reverse ? attacks.end() - std::upper_bound(attacks.begin(), attacks.end(), source.frames - next)
                     : std::lower_bound(attacks.begin(), attacks.end(), next) - attacks.begin());
  SetLife(position, rate);
  mLife = std::max(mLife * mFirstGrain, double{kShortestGrain});
}

// Where the clip comes to a hit, in the order in which it plays them.
double AudioTimeStretch::Hit(int index) const {
  const int count = static_cast<int>(mSource.attacks.size());
  if (index < 0 || index >= count) return index < 0 ? -HUGE_VAL : HUGE_VAL;
  return mSource.reverse ? mSource.frames - mSource.attacks[count - 1 - index] : mSource.attacks[index];
}

void AudioTimeStretch::Add(double start, double fadeIn, float likeness) {
  // Whatever lies under a grain that has come in isn't heard any more.
  int heard = std::max(mCount - 1, 0);
  while (heard > 0 && mGrains[heard].age < mGrains[heard].fadeIn) --heard;
  if (heard == 0 && mCount == kMostGrains) heard = 1;
  std::copy(mGrains.begin() + heard, mGrains.begin() + mCount, mGrains.begin());
  mCount -= heard;
  mGrains[mCount++] = {start, 0, fadeIn, likeness};
}

// How far the last grain may run before it sounds the next attack too early.
void AudioTimeStretch::SetLife(double position, double rate) {
  mLife = mGrainLength;
  if (mSource.reverse || mNextAttack >= std::ssize(mSource.attacks)) return;
  const double attack = Hit(mNextAttack), due = FramesUntil(attack, position, rate);
  const double room = attack - kLeadIn - mGrains[mCount - 1].start;
  if (room < 2 * mLife && room < due) mLife = std::max(room / 2, double{kShortestGrain});
}

void AudioTimeStretch::AddNext(double position, double start, double rate) {
  Range allowed{start, std::max(start, mSource.frames - 2.0 * mGrainLength)};
  if (mNextAttack > 0)
    allowed.low = std::max(allowed.low, Hit(mNextAttack - 1) + (mSource.reverse ? 0 : mGrainLength / 4.0));
  if (mNextAttack < std::ssize(mSource.attacks)) {
    const double attack = Hit(mNextAttack), due = FramesUntil(attack, position, rate);
    allowed.high = std::min(allowed.high, attack - kLeadIn - std::min(due, 2.0 * mGrainLength));
  }
  allowed.high = std::max(allowed.high, allowed.low);
  AddMatching(position, allowed);
}

// Starts a grain near the target, where the wave goes on most like the one that sounds.
void AudioTimeStretch::AddMatching(double target, Range allowed) {
  target = std::clamp(target, allowed.low, allowed.high);
  const double radius = mGrainLength / 2;
  // Only whole frames are compared: all places share their fraction with the wave that sounds.
  const double now = mGrains[mCount - 1].Position();
  const auto reference = static_cast<int64_t>(std::floor(now));
  const double fraction = now - static_cast<double>(reference);
  const auto low = static_cast<int64_t>(std::ceil(std::max(allowed.low, target - radius) - fraction));
  const auto high = static_cast<int64_t>(std::floor(std::min(allowed.high, target + radius) - fraction));
  if (low > high) return Add(target, mLife);

  const auto bias = [&](int64_t place) {  // of equal places the nearest
    return 0.002 * std::fabs(static_cast<double>(place) + fraction - target) / radius;
  };
  const int stride = std::max(mGrainLength / kPoints, 1);
  const int64_t near = Matcher(mSource, reference, stride, 0).Best(low, high, bias).frame;
  const int64_t best = Matcher(mSource, reference, stride, 7)
                           .Best(std::max(near - stride, low), std::min(near + stride, high), bias)
                           .frame;
  AddAt(best, fraction, mLife);
}

// The best of many places looks more alike than it is, so other points tell how much.
void AudioTimeStretch::AddAt(int64_t place, double fraction, double fadeIn) {
  const auto reference = static_cast<int64_t>(std::floor(mGrains[mCount - 1].Position()));
  const double likeness = Matcher(mSource, reference, std::max(mGrainLength / kPoints, 1), 11)
                              .Best(place, place, [](int64_t) { return 0.0; })
                              .likeness;
  Add(static_cast<double>(place) + fraction, fadeIn, static_cast<float>(std::clamp(likeness, 0.0, 1.0)));
}

void AudioTimeStretch::Mix(float& left, float& right) const {
  int first = mCount - 1;
  while (first > 0 && mGrains[first].age < mGrains[first].fadeIn) --first;
  for (int i = std::max(first, 0); i < mCount; ++i) {
    const Grain& grain = mGrains[i];
    float l, r;
    mSource.Read(grain.Position(), l, r);
    if (grain.age >= grain.fadeIn) {
      left = l;
      right = r;
      continue;
    }
    const auto u = static_cast<float>(grain.age / grain.fadeIn);
    const float in = (3 - 2 * u) * u * u, out = 1 - in;
    // Waves that have little in common, like noise, would get softer in the middle.
    const float level = 1 / std::sqrt(in * in + out * out + 2 * grain.likeness * in * out);
    left = (left * out + l * in) * level;
    right = (right * out + r * in) * level;
  }
}

}  // namespace velmora_seq
