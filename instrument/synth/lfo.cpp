/*
 * Computes an LFO piece by piece. Process turns rate, tempo and modulation into a step per frame,
 * fills the row with phases, replaces them in place with wave values, then softens and scales
 * these. Trigger decides where a note enters the wave and sets mBegins, so that the next Process
 * takes offset and gain as they are instead of gliding to them. ApplyEnvelope is a step of its
 * own, because its signal may also come from another LFO.
 */
#include "instrument/synth/lfo.h"

#include <algorithm>
#include <cmath>

#include "instrument/synth/waves/wave_generator.h"
#include "support/dsp/sync_steps.h"

namespace {

constexpr double kEnd = 0.999999;  // where a held cycle stays: a float still knows it from the beginning

double Fraction(double x) {
  return x - std::floor(x);
}

// A random value from -1 to 1 for each cycle.
double RandomOf(int64_t cycle) {
  const auto n = static_cast<double>(cycle & 0x3FFFFFFF);
  return 2 * Fraction(43758.5453 * std::sin(n * 12.9898 + 78.233)) - 1;
}

uint32_t Mix(uint32_t x) {
  x = (x ^ x >> 16) * 0x7feb352du;
  x = (x ^ x >> 15) * 0x846ca68bu;
  return x ^ x >> 16;
}

bool IsRandom(int wave) {
  return wave == LfoSettings::kNoise || wave == LfoSettings::kRandomSquare;
}
// Waves with jumps, which are softened a little.
bool IsSteep(int wave) {
  return (wave >= LfoSettings::kSawUp && wave <= LfoSettings::kExpRampDown) ||
         wave == LfoSettings::kRandomSquare;
}
// Those that look the same from behind and from below would gain nothing from "mirror".
bool CanMirror(int wave) {
  return wave == LfoSettings::kSine || wave == LfoSettings::kTriangle || wave == LfoSettings::kSquare ||
         IsRandom(wave);
}

// Cycles since the song began. With swing, the first of two cycles takes up to 1.6 of their time.
double ClockCycles(const LfoSettings& settings, double seconds, double frequency) {
  const double cycles = seconds * frequency;
  if (!settings.sync || settings.swing <= 0.001) return cycles;
  // With swing 0.5, turn is 1.3: a place of 0.65 gives 0.65 / 1.3 = 0.5, and 1.65 gives 1 + 0.35 /
  // 0.7 = 1.5. The pair as a whole still ends on time.
  const double turn = 1 + 0.6 * std::min(settings.swing, 1.0), pair = 2 * std::floor(cycles / 2);
  const double place = cycles - pair;
  return pair + (place < turn ? place / turn : 1 + (place - turn) / (2 - turn));
}

}  // namespace

void SynthLFO::Trigger(const LfoSettings& settings, double phase, int64_t cycle, uint32_t seed) {
  const uint32_t random = Mix(seed);
  const bool starts =
      settings.hold || settings.retrigger == LfoSettings::kRestart ||
      (settings.retrigger == LfoSettings::kPerVoice && (settings.randomStart || IsRandom(settings.wave)));
  if (!starts) {
    mPhase = Fraction(phase);
    mCycle = cycle;
  } else if (IsRandom(settings.wave)) {
    // kFree gets here by way of hold. With the other two and no random start the cycle is 0, so
    // the same random values come back note after note.
    const bool anyCycle = settings.retrigger == LfoSettings::kFree || settings.randomStart;
    mPhase = 0;
    mCycle = anyCycle ? random & 0x3FFFFFFF : 0;
  } else {
    mPhase = settings.randomStart ? random * 0x1p-32 : 0;
    mCycle = 0;
  }
  mTravelled = 0;
  mBegins = true;
  mLocked = false;
  mEnvelope.Start();
}

double SynthLFO::Frequency(const LfoSettings& settings, double change, double beatsPerSecond) {
  if (settings.rate != mRate) {
    mRate = settings.rate;
    // Places the rate on a logarithmic knob, from 0.1 Hz at 0 to 100 Hz at 1. 2 Hz lies at about
    // 0.434, and a change of 0.1 from there gives about 4 Hz.
    mPosition = std::log(std::max(mRate, 0.1) / 0.1) / std::log(1000.0);
  }
  const double position = std::clamp(mPosition + change, 0.0, 1.0);
  if (settings.sync) return beatsPerSecond / SyncStepAt(position).beats;
  return position == mPosition ? std::max(mRate, 0.1) : 0.1 * std::pow(1000, position);
}

// The phase is that of the song. When the rate or the tempo changes it goes on from where it is; once they
// hold still, it approaches the song's phase at a slightly different speed.
double SynthLFO::ClockStep(const LfoSettings& settings, const SongClock& transport, double frequency, int n) {
  const double perSecond = transport.BeatsPerSecond(), length = n / mSampleRate;
  const double now = transport.RunningBeat() / perSecond, jump = now - mBeat / perSecond;
  const double from = ClockCycles(settings, now, frequency),
               to = ClockCycles(settings, now + length, frequency);
  double correction = 0;
  // A song 0.3 s ahead of where it was expected has leapt, so the phase jumps along. 0.1 s ahead
  // is left to the correction, once rate and tempo hold still.
  if (!mLocked || jump < -0.005 || jump > 0.25) {
    mPhase = Fraction(from);
    mCycle = static_cast<int64_t>(std::floor(from));
    mLocked = true;
  } else if (frequency == mFrequency && perSecond == mBeatsPerSecond) {
    // Whole cycles drop out of the error, so the shorter way is taken: 0.9 becomes -0.1, and at 2
    // Hz that asks for -0.286 cycles a second, within the limit of 0.3.
    const double error = from - mPhase, most = std::max(0.15 * frequency, 0.05);
    correction = std::clamp((error - std::round(error)) / 0.35, -most, most);
  }
  mFrequency = frequency;
  mBeatsPerSecond = perSecond;
  mBeat = transport.RunningBeat() + length * perSecond;
  return ((to - from) + correction * length) / n;
}

// Phases in cycles, not yet without the whole ones.
void SynthLFO::WritePhases(const LfoSettings& settings, const LfoModulation& modulation, double step,
                           Row& row, int n) {
  const double offset = settings.startPhase + modulation.startPhase;
  if (mBegins) mOffset = offset;
  if (settings.hold) {
    const double left = std::max(kEnd - mTravelled, 0.0);
    Rows().Line(row, mPhase - step, step, n);
    // The offset is added after the clamp, which limits the travel alone. With 0.1 left, 64 frames
    // and a step of 0.01, the row stops after about 10 frames, and the step shrinks to 0.1 / 64 so
    // that mPhase ends up there too.
    Rows().Clamp(row, 0, static_cast<float>(mPhase + left), n);
    Rows().AddConstant(row, static_cast<float>(offset), n);
    step = std::min(step, left / n);
    mTravelled += n * step;
  } else {
    // A moved start phase is spread over the piece; taken at once it would make the wave jump.
    const double glide = step + (offset - mOffset) / n;
    Rows().Line(row, mPhase + mOffset - glide, glide, n);
  }
  mOffset = offset;
  if (modulation.phase) Rows().Add(row, modulation.phase, n);
  mPhase += n * step;
  const double whole = std::floor(mPhase);
  mPhase -= whole;
  mCycle += static_cast<int64_t>(whole);
}

void SynthLFO::Shape(const LfoSettings& settings, int64_t cycle, Row& row, int n) {
  if (settings.wave < LfoSettings::kCustom || (settings.wave == LfoSettings::kCustom && !settings.custom)) {
    return ShapePhases(settings.wave == LfoSettings::kCustom ? Wave::kSine : static_cast<Wave>(settings.wave),
                       row, n);
  }
  int64_t last = -1;
  double here = 0, next = 0;
  for (int i = 0; i < n; ++i) {
    const float x = row[i], whole = std::floor(x), part = x - whole;
    if (settings.wave == LfoSettings::kCustom) {
      const float place = part * kDrawnLength;
      // For x just below 0, part can round up to 1. The limit then keeps to the last pair of
      // values, which the extra one at the end completes.
      const int entry = place > 0 ? std::min(static_cast<int>(place), kDrawnLength - 1) : 0;  // or no number
      const double from = settings.custom[entry];
      row[i] = static_cast<float>(from + (settings.custom[entry + 1] - from) * (place - entry));
      continue;
    }
    // A held LFO keeps its random value even if the offset carries the phase past a whole cycle.
    const int64_t current = settings.hold ? cycle : cycle + static_cast<int64_t>(whole);
    if (i == 0 || current != last) {
      here = RandomOf(current);
      next = RandomOf(current + 1);
      last = current;
    }
    // The slope is 0 at both ends, so one cycle runs into the next without a kink.
    const double ease = part * part * (3 - 2 * part);
    row[i] = static_cast<float>(settings.wave == LfoSettings::kNoise ? here + (next - here) * ease : here);
  }
}

ModValue SynthLFO::Process(const LfoSettings& settings, const LfoModulation& modulation,
                           const SongClock& transport, Row& row, int n) {
  const double frequency = Frequency(settings, modulation.rate, transport.BeatsPerSecond());
  double step = frequency / mSampleRate;
  if (settings.FollowsClock()) {
    step = ClockStep(settings, transport, frequency, n);
  } else {
    mLocked = false;
  }
  // Taken before WritePhases moves mCycle on, since the phases in the row count from this cycle.
  const int64_t cycle = mCycle;
  WritePhases(settings, modulation, step, row, n);
  Shape(settings, cycle, row, n);

  const RowMath& math = Rows();
  // A tenth of the distance remains after each frame: a fall from 1 to -1 reaches -0.8, then
  // -0.98.
  if (IsSteep(settings.wave)) mShape = math.Smooth(row, mBegins ? row[0] : mShape, 0.1f, n);
  float gain = static_cast<float>(std::clamp(settings.gain + modulation.gain, 0.0, 1.0));
  // Mirroring is a negative gain, so switching it under a running note glides through 0.
  if (settings.mirror && CanMirror(settings.wave)) gain = -gain;
  if (mBegins || gain == mGain) {
    math.Scale(row, gain, n);
  } else {
    Row glide;
    math.Line(glide, mGain, (gain - mGain) / n, n);
    math.Multiply(row, glide, n);
  }
  mGain = gain;
  mBegins = false;
  return {row[n - 1], row};
}

ModValue SynthLFO::ApplyEnvelope(const LfoSettings& settings, const LfoModulation& modulation,
                                 const ModValue& signal, Row& row, int n) {
  const auto time = [](double ms, double change) {
    // A change of 0.1 adds 500 ms. One of 0.001 or less leaves the knob's time as it is, without
    // the limits.
    return std::abs(change) > 0.001 ? std::clamp(ms + 5000 * change, 0.1, 5000.0) : ms;
  };
  const double times[] = {time(settings.attack, modulation.attack), time(settings.decay, modulation.decay),
                          time(settings.release, modulation.release)};
  if (!std::equal(times, times + 3, mEnvelopeTimes)) {
    std::copy(times, times + 3, mEnvelopeTimes);
    mEnvelopeRates = EnvelopeRates(times[0], times[1], times[2], mSampleRate);
  }
  const auto sustain = static_cast<float>(std::clamp(settings.sustain + modulation.sustain, 0.0, 1.0));
  const auto amount = static_cast<float>(std::clamp(settings.envAmount + modulation.envAmount, 0.0, 1.0));
  Row level;
  const ModValue envelope = NextEnvelope(mEnvelope, mEnvelopeRates, {sustain}, level, n);
  // Comes after NextEnvelope, so that the envelope moves on even while it has no effect.
  if (amount == 0) return signal;
  const RowMath& math = Rows();
  if (signal.row != row.v) {
    if (signal.row) {
      math.Copy(row, signal.row, n);
    } else {
      math.Fill(row, signal.value, n);
    }
  }
  // The envelope decides about `amount` of the depth and the rest stays: amount 0.4 and level 0.5
  // give 0.4 * 0.5 + 0.6 = 0.8.
  if (!envelope.row) {
    math.Scale(row, amount * envelope.value + 1 - amount, n);
  } else {
    math.Scale(level, amount, n);
    math.AddConstant(level, 1 - amount, n);
    math.Multiply(row, level, n);
  }
  return {row[n - 1], row};
}
