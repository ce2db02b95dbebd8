// Where the waves of a note begin, so that those of equal pitch add up instead of silencing each other.

#include <algorithm>
#include <cmath>

#include "instrument/synth/voice/voice.h"
#include "support/random.h"

namespace {
constexpr float kApart = 0.1f;  // the detune from which on waves may lie anywhere
constexpr double kGatherSeconds = 0.3;
}  // namespace

void Voice::StartPhases(float step) {
  const bool free = !mBlock->settings.retrigger;
  mWaveDelay = free ? WaveDelay() : 0;
  // Links may have led anywhere, also to no number.
  double hertz = mBlock->sampleRate * std::min(std::max(0.f, step), 0.5f);
  if (std::fabs(hertz / mPitch - 1) < 1e-6) hertz = mPitch;  // which is finer
  const uint32_t first = free ? ToWavePhase(mRunFor * hertz) + mWaveDelay : 0;
  for (int i = 0; i < UnisonShape::kMost; ++i) mParts[i].phase = first + PhaseBeside(i);
}

// Parts that hardly differ in pitch stay for seconds where they begin: they have to lie close together.
uint32_t Voice::PhaseBeside(int part) const {
  if (part == 0) return 0;
  if (mBlock->settings.retrigger) {
    const double spread = std::fmod(part * 0.61803398875, 1.0);
    const double way = 0.92 * spread + std::fmod(part * 0.41421356237, 1.0);
    return ToWavePhase(way * mBlock->settings.phase + 0.08 * spread);
  }
  const double share = std::min(mBlock->unison.detune / kApart, 1.f);
  const auto anywhere = static_cast<int32_t>(Random(mSeed + static_cast<uint64_t>(part)).Next() >> 32);
  return static_cast<uint32_t>(static_cast<int32_t>(share * anywhere));
}

// Under a held note, waves that were detuned lie anywhere. When they come near to one pitch they draw
// together, or they would silence each other until the next key.
bool Voice::Gathers(bool begins, int n) {
  const float detune = mBlock->unison.detune;
  if (begins || detune >= std::min(mSpread, kApart)) {
    mSpread = detune;
    return false;
  }
  mSpread += (detune - mSpread) * static_cast<float>(-std::expm1(-n / (kGatherSeconds * mBlock->sampleRate)));
  return mSpread - detune > 0.002f;  // so much it may be off, see UnisonShape
}

// What a part's pitch takes for that, as a share of the note's.
float Voice::WayBack(int part) const {
  const auto wave = static_cast<Wave>(mBlock->settings.waveform);
  if (mLastStep <= 0 || wave == Wave::kNoise) return 0;
  double cycles = static_cast<int32_t>(mParts[0].phase + PhaseBeside(part) - mParts[part].phase) * 0x1p-32;
  if (wave == Wave::kSample) {
    const SampleBuffer* sample = mBlock->sample.Get();
    if (!sample) return 0;
    const double length = sample->left.size() * mBlock->SamplePitch() / sample->sampleRate;
    const double behind = length * mBlock->samplePlayers[mSlot].WayBehindFirst(part);
    cycles = behind - std::round(behind);  // whole ones add up as well
  }
  return static_cast<float>(cycles / (kGatherSeconds * mBlock->sampleRate * mLastStep));
}

// Waves that are upside down would silence the others. They come later, by a quarter of a cycle.
uint32_t Voice::WaveDelay() const {
  constexpr uint32_t kQuarter = 1u << 30;
  switch (static_cast<Wave>(mBlock->settings.waveform)) {
    case Wave::kSawUp:
    case Wave::kExpRampUp:
      return kQuarter;
    case Wave::kSine:
    case Wave::kSquare:
      return mBlock->mirrored ? kQuarter : 0;
    case Wave::kTriangle:  // which begins a quarter before these
      return mBlock->mirrored ? 3 * kQuarter : 0;
    default:
      return 0;
  }
}

// When a held note has got another wave.
void Voice::FollowWave() {
  const uint32_t delay = mBlock->settings.retrigger ? 0 : WaveDelay();
  for (auto* parts : {&mParts, &mRightParts}) {
    for (WavePart& part : *parts) part.phase += delay - mWaveDelay;
  }
  mWaveDelay = delay;
}
