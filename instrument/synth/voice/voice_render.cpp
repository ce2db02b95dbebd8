/*
 * Renders one pass of a voice, n frames from `first` within a piece of the block, into VoiceRows:
 * the waves, their gain and the controls of the filter. The modulation sources come first, since
 * the steps after them ask Mod() with rows.sources. Controls travel as a ModValue, a single number
 * while nothing moves and a row of numbers otherwise, so that a still voice can take the short
 * ways. What has to last from pass to pass, such as levels, phases, the glide and the counters of
 * the fades, is kept in the voice.
 */
#include <cmath>
#include <utility>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/voice/envelope_row.h"
#include "instrument/synth/voice/voice.h"
#include "support/dsp/eased.h"

using P = BlockParam;

namespace {

// Below this level a released voice is given its last short fade by FadeEnds().
constexpr float kSilent = 1e-4f;
constexpr float kHeard = 0.001f;  // modulation of a switch-like value counts from here on
constexpr double kLegatoGlideMs = 3;
constexpr float kLoudest = 5;  // where the knob of the volume ends

// A ramp that has arrived is handed on as one number, so the sum it goes into may stay a number
// too. A moving one is written to `row` and the result points there, so the row has to outlive the
// result.
ModValue Ramp(const iplug::ControlRamp& ramp, Row& row, int n) {
  if (ramp.remaining == 0) return {static_cast<float>(ramp.target)};
  for (int i = 0; i < n; ++i) row[i] = static_cast<float>(ramp.At(i));
  return {0, row};
}

// Whole steps: a depth of 1 spans `steps` of them.
ModValue Snapped(ModValue c, float steps, Row& row, int n) {
  // With 24 steps a depth of 0.05 makes 1.2, is rounded to 1 and gives 1/24. Increment() takes
  // that times two octaves, which is exactly one semitone.
  if (!c.row) return {std::round(c.value * steps) / steps};
  for (int i = 0; i < n; ++i) row[i] = std::round(c.row[i] * steps) / steps;
  return {0, row};
}

// The waves that the mirror turns upside down; the others have a counterpart that runs backwards.
bool TurnsOver(Wave wave) {
  return wave == Wave::kSine || wave == Wave::kTriangle || wave == Wave::kSquare || wave == Wave::kNoise;
}

// Envelope times are modulated on the scale of their knobs: the cube root of the time.
double ModulatedTime(double ms, double modulation, double least) {
  // With a least of 0, ten milliseconds lie at cbrt(10 / 9999.9), about 0.1 of the way. A
  // modulation of 0.1 moves that to 0.2, and 0.2 cubed gives about 80 ms. The clamp keeps the time
  // between `least` and 9999.9 however deep the modulation is.
  const double span = 9999.9 - least;
  const double place = std::cbrt(std::max(std::min(ms, 9999.9) - least, 0.0) / span) + modulation;
  const double moved = std::clamp(place, 0.0, 1.0);
  return moved * moved * moved * span + least;
}

}  // namespace

// The order is binding. CrossOver() asks whether the pulse width is a row, so PulseWidth() has to
// come before it. It also decides who filters and starts the fades that Gain() and Swell() carry
// out. FilterControls() has to fill the cutoff and resonance before Waves(), which may hand them
// to the generator.
void Voice::Oscillate(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  rows.taken = 0;
  rows.stereo = rows.filtered = false;
  // The drift moves once per piece, in the pass that begins it, however many passes the piece is
  // cut into.
  if (piece.drifts && first == 0) {
    for (int i = 0; i < mBlock->unison.count && mBlock->unison.count > 1; ++i) {
      // A xorshift generator stays at 0 once it is there, so mRandom must not be 0.
      mRandom ^= mRandom << 13;
      mRandom ^= mRandom >> 17;
      mRandom ^= mRandom << 5;
      // A step is at most 0.000002 and a thousandth of the old value leaks away, so a drift that
      // began at 0 stays within 0.000002 / 0.001 = 0.002. ShapeParts() applies it as a share of
      // the pitch.
      mDrift[i] =
          mDrift[i] * 0.999f + static_cast<float>(static_cast<int32_t>(mRandom)) * 0x1p-31f * 0.000002f;
    }
  }
  Sources(piece, first, n, rows);
  rows.pulseWidth = PulseWidth(piece, first, n, rows);
  CrossOver(piece, rows);
  Gain(piece, first, n, rows);
  rows.inputLane = mBlock->fed ? InputLane() : mLane;
  if (mBlock->settings.filterType != 0) FilterControls(piece, first, n, rows);
  Waves(piece, first, n, rows);
  ModulateAmplitude(piece, first, n, rows);
  if (mSwell > 0) Swell(rows, n);
  // A voice that has become stereo stays so: passes that yield one side are widened here, and the
  // right side's filter and drive go on without a gap.
  if (mStereo) rows.MakeStereo(n);
  if (rows.stereo && !mStereo) BecomeStereo();
}

// The right side goes on from where both were.
void Voice::BecomeStereo() {
  mStereo = true;
  mFilters[1] = mFilters[0];
  mDrive.BecomeStereo();
  mCarrier.BecomeStereo();
  std::copy_n(mDC[0], 2, mDC[1]);
  std::copy_n(mOldDC[0], 2, mOldDC[1]);
}

// Looks for changes that can't be made smoothly under a held note: other vocoder bands, another
// kind, a change between the real filter and the generator's, another sample. The old sound is
// then left to the block's tails and the new one fades in over it.
void Voice::CrossOver(const BlockPiece& piece, const VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  const int bands = piece.vocoder ? mBlock->vocoderBands.count : 0;
  // Each exchange stores the new state while comparing, also before the first rendering, so a new
  // note takes on the present kind without a crossover. With || instead of |= a later exchange
  // could be skipped, and the change it missed would set off a second crossover in the next pass.
  bool otherKind = std::exchange(mBands, bands) != bands;
  otherKind |= std::exchange(mKindVersion, mBlock->kindVersion) != mBlock->kindVersion;
  const bool realFilter = TakesRealFilter(piece, rows, !mRendered || otherKind);
  otherKind |= std::exchange(mRealFilter, realFilter) != realFilter;
  const bool rings = bands != 0 || (s.filterType != 0 && realFilter);
  // mSampleVersion isn't brought up to date here. StartSample() does that later in the same pass,
  // when Waves() gets to PlaySample().
  const bool otherSample =
      static_cast<Wave>(s.waveform) == Wave::kSample && mSampleVersion != mBlock->sampleVersion;
  if (!mRendered || (!otherKind && !otherSample)) return;
  mBlock->tails.Add(mEnd, mLane);
  FollowWave();
  FadeIn(otherSample ? kSoftStart : kCrossover);
  // What comes behind the waves begins anew. They must not hit it and make it ring; a sample may, like a
  // note.
  mSwell = !otherSample && rings ? mFadeIn : 0;
  for (FilterState& filter : mFilters) filter.Reset();
  mCarrier.Reset();
  if (otherSample || !s.fxOn) mDrive.Rest();
  // A count of 0 leaves the memory as it is, so it is cleared for another sample but not for
  // another kind.
  for (auto& memory : mDC) std::fill_n(memory, otherSample ? 2 : 0, 0.f);
}

// This fades the waves themselves, ahead of what comes behind them, while FadeEnds() fades the
// gain. mSwell counts down across passes: from 4, with a length of 4, the shares are Eased() of
// 1/4, 2/4, 3/4 and 1.
void Voice::Swell(VoiceRows& rows, int n) {
  for (int i = 0; i < n && mSwell > 0; ++i) {
    const float part =
        Eased(static_cast<float>(mFadeInLength - --mSwell) / static_cast<float>(mFadeInLength));
    rows.left[i] *= part;
    if (rows.stereo) rows.right[i] *= part;
  }
}

// The generator itself leaves out what the steep filter would take away, as long as nothing else shapes the
// wave in between. A held note that has once needed the real filter stays there: going to and fro would buzz.
bool Voice::TakesRealFilter(const BlockPiece& piece, const VoiceRows& rows, bool begins) {
  // False means that Waves() lets the generator filter. As that takes a filter that is switched
  // on, rows.cutoff and rows.resonance have been filled by then. `begins` is the way back from the
  // real filter: CrossOver() sets it for a new note or another kind.
  const BlockSettings& s = mBlock->settings;
  if (s.filterType == 0 || static_cast<FilterStyle>(s.filterStyle) != FilterStyle::kElliptic) return true;
  if (!begins && mRealFilter) return true;
  const bool alone = !mBlock->fed && !(piece.sidechain[0] && (s.sidechainFM || s.sidechainAM));
  return !alone || !WaveFilter::Serves(static_cast<Wave>(s.waveform), rows.pulseWidth.row != nullptr);
}

// Sources that may cost a row are worked out if something uses them. Velocity is the exception,
// because Gain() and Cutoff() read it directly, without going through the modulation.
void Voice::Sources(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  const LiveModulation& modulation = mBlock->modulation;
  ModSources& own = rows.sources;
  own[ModSource::kVelocity] = mVelocityNow.Next({mVelocity}, mBlock->smoothing.velocity, *rows.Take(), n);
  if (modulation.Uses(ModSource::kPitchBend)) {
    ControlSum bend(*rows.Take(), n);
    bend.Add(piece.sources[ModSource::kPitchBend].From(first));
    Row row;
    // mPitchBend is in octaves, the source in whole bends. With six bends to the octave, a sixth
    // of an octave counts as 1.
    bend.Add(Ramp(mPitchBend, row, n), static_cast<float>(mBlock->bendsPerOctave));
    own[ModSource::kPitchBend] = bend.Result();
  }
  if (modulation.Uses(ModSource::kAftertouch)) own[ModSource::kAftertouch] = Ramp(mPressure, *rows.Take(), n);
  for (int b = 0; b < kNumSynthBlocks; ++b) {
    const int source = ModSource::kBlockOutput + b;
    if (!modulation.Uses(source)) continue;
    ControlSum output(*rows.Take(), n);
    output.Add(piece.sources[source].From(first));
    const LaneBus& lanes = *mBlock->outputs[b];
    if (lanes.Has(mLane)) output.Add({0, lanes.Read(mLane, 0) + first});
    own[source] = output.Result();
  }
  own[ModSource::kKeyTrack] = {static_cast<float>(mSoundingKey) / 127};
  own[ModSource::kFlipFlop] = {static_cast<float>(mFlipFlop)};
  // These come last, since the LFOs may themselves be moved by the sources filled in above.
  Lfos(piece, first, n, rows);
}

// LFOs that start with each note, and those that have an envelope for each. Like those of the block, each may
// be moved by the ones before it, and by what the later ones did last.
void Voice::Lfos(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  for (int i = 0; i < 4; ++i) rows.sources[ModSource::kLfo + i] = {mLfoValues[i]};
  for (int i = 0; i < 4; ++i) {
    const int source = ModSource::kLfo + i;
    if (!mBlock->modulation.Uses(source) || !mBlock->VoiceShapes(i)) continue;
    const LfoSettings& settings = mBlock->lfos[i];
    Row phase;
    const LfoModulation modulation = ModulationOfLfo(
        i, phase, [&](int destination, Row& row) { return Mod(destination, rows.sources, row, first, n); });
    ModValue& own = rows.sources[source];
    Row& row = *rows.Take();
    // An LFO that runs for the whole block can still get this voice's envelope in the next step.
    own = mBlock->VoiceRuns(i) ? mLfos[i].Process(settings, modulation, mBlock->transport, row, n)
                               : piece.sources[source].From(first);
    if (mBlock->HasEnvelope(i)) own = mLfos[i].ApplyEnvelope(settings, modulation, own, row, n);
    mLfoValues[i] = own.At(n - 1);
  }
}

// The modulation is read at the first frame and holds for the whole pass. If none of the three
// times moves by more than kHeard, the rates made beforehand are returned. Otherwise all three are
// made anew, where the attack may reach 0 but decay and release not less than 0.1 ms.
EnvelopeRates Voice::MovedRates(const EnvelopeRates& still, const EnvelopeTime (&times)[3],
                                const ModSources& sources, int first, int n) const {
  Row row;
  float moves[3];
  for (int i = 0; i < 3; ++i) moves[i] = Mod(times[i].param, sources, row, first, n).At(0);
  if (std::max({std::fabs(moves[0]), std::fabs(moves[1]), std::fabs(moves[2])}) <= kHeard) return still;
  return {ModulatedTime(times[0].ms, moves[0], 0), ModulatedTime(times[1].ms, moves[1], 0.1),
          ModulatedTime(times[2].ms, moves[2], 0.1), mBlock->sampleRate};
}

// The gain is the product of envelope, velocity and volume, each smoothed on its own before it is
// multiplied in. mLevel follows the envelope alone, so a volume of 0 doesn't make a released voice
// look finished.
void Voice::Gain(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  const SmoothingRates& smoothing = mBlock->smoothing;
  Row& row = *rows.Take();
  Row scratch, other;

  const EnvelopeRates rates =
      MovedRates(mBlock->ampRates, {{P::kAttack, s.attack}, {P::kDecay, s.decay}, {P::kRelease, s.release}},
                 rows.sources, first, n);
  ControlSum sustain(other, n);
  sustain.Add(piece.sustain.From(first));
  sustain.Add(Mod(P::kSustain, rows.sources, scratch, first, n), 0.5f);

  const ModValue env = NextEnvelope(mAmpEnv, rates, sustain.Limited(0, 1), row, n);
  ControlProduct gain(row, n);
  // An envelope that rests at the level already reached goes in as a number. Otherwise it is
  // brought into `row` and smoothed there. That has to happen before the velocity is worked out,
  // which reuses `other`, the row of the sustain that the envelope may point to.
  if (env.row || std::fabs(env.value - mLevel) > 1e-6f) {
    if (const float* levels = AsRow(env, row, n); levels != row.v) Rows().Copy(row, levels, n);
    // Without an attack the share is 1, so the level rises at once. Falls are smoothed all the
    // same.
    const float rise = s.attack <= 0.001 ? 1 : 1 - smoothing.levelRise;
    mLevel = Rows().Follow(row, mLevel, rise, 1 - smoothing.levelFall, n);
    gain.Times({0, row});
  } else {
    gain.Times(env);
  }

  ControlSum sensitivity(scratch, n);
  sensitivity.Add({static_cast<float>(s.velSens)});
  sensitivity.Add(Mod(P::kVelSens, rows.sources, other, first, n), 0.5f);
  Row smoothed;
  const ModValue sens = mVelSens.Next(sensitivity.Limited(0, 1), smoothing.volume, smoothed, n);
  // At a sensitivity of 0.5 and a velocity of 0.4 this gives 1 - 0.5 * 0.6 = 0.7.
  if (sens.row || sens.value > kHeard) {  // 1 - sens * (1 - velocity)
    ControlSum velocity(other, n);
    velocity.Add({1});
    velocity.Add(sens, -1);
    velocity.AddProduct(sens, rows.sources[ModSource::kVelocity]);
    gain.Times(velocity.Result());
  }

  ControlSum volume(scratch, n);
  volume.Add({static_cast<float>(s.volume)});
  volume.Add(Mod(P::kVolume, rows.sources, other, first, n));
  gain.Times(mVolume.Next(volume.Limited(0, kLoudest), smoothing.volume, other, n));

  rows.gain = gain.Result();
  // The fades work frame by frame, so a gain that is one number is spread over the row first. The
  // test needs the mLevel that Follow() has just moved.
  if (mFadeIn > 0 || mFadeOut > 0 || (mReleased && mLevel < kSilent)) {
    if (!rows.gain.row) rows.gain = {0, AsRow(rows.gain, row, n)};
    FadeEnds(row, n);
  }
}

void Voice::FadeEnds(Row& gain, int n) {
  if (mFadeIn > 0) {
    for (int i = 0; i < n && mFadeIn > 0; ++i) {
      gain[i] *= Eased(static_cast<float>(mFadeInLength - --mFadeIn) / static_cast<float>(mFadeInLength));
    }
  }
  // A fade-out runs if mFadeOut was set already, or begins here once a released voice is silent.
  // From then on it goes through to 0 whatever the level does. Frames after that are multiplied by
  // 0, and mEnds tells that the voice is over.
  if (mFadeOut == 0 && (!mReleased || mLevel >= kSilent)) return;
  if (mFadeOut == 0) mFadeOut = kFadeFrames;
  for (int i = 0; i < n; ++i) {
    mFadeOut = std::max(mFadeOut - 1, 0);
    gain[i] *= static_cast<float>(mFadeOut) / kFadeFrames;
  }
  mEnds = mFadeOut == 0;
}

// Cycles per frame: key, glide, wheel and modulation.
ModValue Voice::Increment(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  // A new tuning under a held note is taken over at once, and mRetuned holds the way back in
  // octaves. From 440 to 880 Hz it gets log2(440 / 880) = -1, so the note still sounds at 440 and
  // then eases up as the shift goes to 0. A glide needs none of this, as it heads for the new
  // target anyway.
  if (mPitchVersion != mBlock->pitchVersion) {
    UpdatePitch();
    if (!mGlides) {
      mRetuned.Shift(std::log2(mPitch / mTargetPitch));
      mPitch = mTargetPitch;
    }
  }
  Row modulated, snapped;
  ControlSum octaves(*rows.Take(), n);
  octaves.Add(mRetuned.Next({0}, mBlock->smoothing.pitch, modulated, n));
  octaves.Add(piece.bend.From(first));
  octaves.Add(Ramp(mPitchBend, modulated, n));
  ModValue tune = Mod(P::kTune, rows.sources, modulated, first, n);
  // A depth of 1 means two octaves for the tune, a semitone for the fine tune and twelve octaves
  // for the octave. Hence 24 steps snap to semitones and 12 to whole octaves.
  octaves.Add(s.snapTune ? Snapped(tune, 24, snapped, n) : tune, 2);
  octaves.Add(Mod(P::kFine, rows.sources, modulated, first, n), 1 / 12.f);
  ModValue octave = Mod(P::kOctave, rows.sources, modulated, first, n);
  octaves.Add(s.snapOctave ? Snapped(octave, 12, snapped, n) : octave, 12);

  const double perHz = 1 / mBlock->sampleRate;
  const ModValue bent = octaves.Result();
  if (!mGlides && !bent.row) return {static_cast<float>(mPitch * perHz * std::exp2(bent.value))};

  Row base;
  int i = 0;
  if (mGlides) {
    // The modulation adds up to a second to the time. Times of 0 or below become a short glide for
    // legato, or else a single frame by way of the max below, which also keeps the division from
    // meeting 0.
    double ms = s.glissando + 1000.0 * Mod(P::kGlissando, rows.sources, modulated, first, n).At(0);
    if (ms <= 0.001) ms = mLegato ? kLegatoGlideMs : 0;
    // Glides are straight in hertz: from 220 to 440 Hz in 100 ms at 48000 Hz is 4800 frames of
    // about 0.046 Hz each. The step comes from the whole way and `left` from where the pitch is
    // now, so the time may change during the glide.
    const double step = (mTargetPitch - mGlideFrom) / std::max(1.0, ms / 1000 * mBlock->sampleRate);
    const double left = step != 0 ? (mTargetPitch - mPitch) / step : 0;
    i = left < n ? std::max(0, static_cast<int>(left)) : n;
    Rows().Line(base, mPitch * perHz, step * perHz, i);
    mPitch += i * step;
    // If the glide ends within this pass, the pitch is set to the target exactly, which drops the
    // rounding, and the loop below fills the remaining frames with it.
    if (left <= n) {
      mGlides = false;
      mPitch = mTargetPitch;
    }
  }
  for (; i < n; ++i) base[i] = static_cast<float>(mPitch * perHz);
  float* const row = octaves.AsRow();
  // The limit of 0.5 cycles per frame is half the sample rate.
  Rows().Exponential(row, base, 0, 0.5f, n);
  return {0, row};
}

// An even wave is worth knowing: it needs no bending.
ModValue Voice::PulseWidth(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  Row modulated, followed;
  ControlSum width(*rows.Take(), n);
  // The knob's 0 to 1 becomes 0.01 to 0.99, with 0.5 staying 0.5.
  width.Add(piece.pulseWidth.From(first), 0.98f);
  width.Add({0.01f + mPulseWidthOffset});
  width.Add(mPulseWidth.Next(Mod(P::kPulseWidth, rows.sources, modulated, first, n), mBlock->smoothing.knob,
                             followed, n),
            0.49f);
  const ModValue result = width.Result();
  if (!result.row && std::fabs(result.value - 0.5f) < 1e-5f) return {0.5f};
  // An uneven width is returned as a row even if it is constant. TakesRealFilter() and Waves()
  // rely on that: to them, no row means an even wave.
  float* const row = width.AsRow();
  Rows().Clamp(row, 0.01f, 0.99f, n);
  return {0, row};
}

// Brings the block's unison up to date with this voice's modulation, then moves the voice's parts
// towards it. Waves() reads the width of that unison, so it must do so after this call.
void Voice::ShapeParts(const VoiceRows& rows, int first, int n) {
  const BlockSettings& s = mBlock->settings;
  UnisonShape& unison = mBlock->unison;
  Row row;
  // A depth of 1 adds 63 parts. With a knob at 1 and a depth of 0.1 that is 7.3, cut to 7.
  const int count = static_cast<int>(Mod(P::kUnison, rows.sources, row, first, n).At(0) * 63 + s.unison);
  const float width = static_cast<float>(s.width) + Mod(P::kWidth, rows.sources, row, first, n).At(0);
  const float detune = static_cast<float>(s.detune) + Mod(P::kDetune, rows.sources, row, first, n).At(0);
  unison.Update(std::clamp(count, 1, UnisonShape::kMost), std::clamp(width, 0.f, 1.f),
                std::clamp(detune, 0.f, 3.f));

  // Under a held note they move to their new places. Those that are too many fade out.
  const bool begins = mPartCount == 0, gathers = Gathers(begins, n);
  const float way = mBlock->smoothing.Way(n);
  const int before = begins ? unison.count : mPartCount;
  // Surplus parts stay in the count while they fade, aiming at a level of 0 and keeping their
  // pitch.
  mPartCount = std::max(mPartCount, unison.count);
  float leaving = 0;
  for (int i = 0; i < mPartCount; ++i) {
    WavePart& part = mParts[i];
    const bool stays = i < unison.count;
    const float left = stays ? unison.left[i] : 0, right = stays ? unison.right[i] : 0;
    float ratio = !stays ? part.ratio : unison.count > 1 ? unison.ratio[i] * (1 + mDrift[i]) : 1;
    // Part 0 is what the others gather around, and parts that are new in this pass are put in
    // their place below. Neither needs a way back.
    if (gathers && stays && i > 0 && i < before) ratio += WayBack(i);
    // A new note has nothing to move from, so its parts take their places at once. Their phases
    // are set by StartPhases() afterwards.
    if (begins) part = {part.phase, ratio, left, right};
    // Parts that join a held note begin silent, beside the present phase of the first one, and are
    // then faded in.
    if (i >= before) {
      part = {mParts[0].phase + PhaseBeside(i), ratio, 0, 0};
      mRightParts[i].phase = mRightParts[0].phase + PhaseBeside(i);
    }
    part.ratio += way * (ratio - part.ratio);
    part.leftStep = SoftStep(part.left, part.leftStep, left, way, n);
    part.rightStep = SoftStep(part.right, part.rightStep, right, way, n);
    if (!stays) leaving = std::max({leaving, part.left, part.right});
  }
  // The surplus parts are dropped together, once the loudest of them can't be heard.
  if (leaving < 1e-5f) mPartCount = unison.count;
}

void Voice::Waves(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  // Has to be read before ShapeParts(), which sets mPartCount.
  const bool begins = mPartCount == 0;
  ShapeParts(rows, first, n);
  const int count = mPartCount;
  rows.stereo = mStereo || (count > 1 && mBlock->unison.width > 0);
  Motion motion;
  ReadMotion(piece, rows.inputLane, first, n, motion);
  const float* const step = AsRow(Increment(piece, first, n, rows), *rows.Take(), n);
  const ModValue width = rows.pulseWidth;
  mLastStep = step[n - 1];
  // The phases wait until now because those of free-running waves follow from the pitch of the
  // first frame.
  if (begins) StartPhases(step[0]);
  Row stepRow, offsetRow;
  if (static_cast<Wave>(mBlock->settings.waveform) == Wave::kSample) {
    return PlaySample(width, motion.Step(0, step, stepRow, n), motion.Offset(0, {}, offsetRow, n), first, n,
                      rows);
  }

  Row start, modulated, smoothed;
  ControlSum phase(start, n);
  phase.Add(piece.phase.From(first));
  phase.Add(
      mPhase.Next(Mod(P::kPhase, rows.sources, modulated, first, n), mBlock->smoothing.phase, smoothed, n));
  WaveRequest request;
  request.wave = static_cast<Wave>(mBlock->settings.waveform);
  request.pulseWidth = width.row;
  const bool moved = (motion.phases || motion.pitches) && request.wave != Wave::kNoise;
  const int stages = moved ? FineWave::StagesFor(mBlock->oscOversampling) : 0;
  request.drawn = mBlock->drawnWaves[BlockState::kOscillatorWave].Get()->bank.get();
  request.noise = &mRandom;
  rows.filtered = !mRealFilter;
  if (rows.filtered) {
    request.filter = {static_cast<FilterType>(mBlock->settings.filterType),
                      static_cast<float>(mBlock->sampleRate), *rows.cutoff, *rows.resonance};
  }

  // Once the sides are modulated apart they keep phases of their own.
  if (!mSplit && (motion.phases == 2 || motion.pitches == 2)) {
    mSplit = true;
    mRightParts = mParts;
    mFine[1] = mFine[0].RightSide();
  }
  rows.stereo |= mSplit;
  for (int i = 0; i < count && mSplit; ++i) {
    // The right side keeps its own phase but follows pitch and loudness of the left set. Its
    // loudness stands in both places, as a split side is rendered as one channel.
    const WavePart& part = mParts[i];
    mRightParts[i] = {mRightParts[i].phase, part.ratio,     part.right,
                      part.right,           part.rightStep, part.rightStep};
  }
  for (int side = 0; side <= mSplit; ++side) {
    request.step = motion.Step(side, step, stepRow, n);
    request.offset = motion.Offset(side, phase.Result(), offsetRow, n);
    WavePart* const parts = side ? mRightParts.data() : mParts.data();
    Generate(piece, request, parts, mFine[side], stages, side ? rows.right : rows.left,
             rows.stereo && !mSplit ? rows.right.v : nullptr, first, n);
  }
  if (request.wave == Wave::kNoise) {  // as loud in each octave at every sample rate
    const auto level = static_cast<float>(std::sqrt(mBlock->sampleRate / 48000));
    Rows().Scale(rows.left, level, n);
    if (rows.stereo) Rows().Scale(rows.right, level, n);
  }
  if (!mBlock->mirrored || !TurnsOver(request.wave)) return;
  Rows().Scale(rows.left, -1, n);
  if (rows.stereo) Rows().Scale(rows.right, -1, n);
}

// Plays the parts once, or twice while a drawn wave is being replaced: first the old drawing, then
// the new one, mixed along the slide of the block.
void Voice::Generate(const BlockPiece& piece, const WaveRequest& request, WavePart* parts, FineWave& fine,
                     int stages, float* left, float* right, int first, int n) {
  const auto play = [&](const WaveRequest& request, WavePart* parts, FineWave& fine, float* left,
                        float* right) {
    fine.Process(request, stages, parts, mPartCount, left, right, n, !mRendered);
  };
  if (request.wave != Wave::kCustom || !mBlock->drawnBefore) return play(request, parts, fine, left, right);
  // The old drawing runs on copies of the parts and the generator, so their real state moves on
  // once per pass and both drawings are in step.
  std::array<WavePart, UnisonShape::kMost> same;
  std::copy_n(parts, mPartCount, same.begin());
  WaveRequest old = request;
  old.drawn = mBlock->drawnBefore->bank.get();
  FineWave sameFine = fine;
  Row before[2];
  play(old, same.data(), sameFine, before[0], right ? before[1].v : nullptr);
  play(request, parts, fine, left, right);

  const Slide& all = mBlock->redrawn;
  const float step = (all.to - all.from) / static_cast<float>(piece.frames);
  // Cuts this pass's share out of the slide. In a piece of 128 frames that goes from 0 to 1, the
  // 32 frames from 64 on fade from 0.5 to 0.75.
  const Slide fade{all.from + static_cast<float>(first) * step,
                   all.from + static_cast<float>(first + n) * step};
  for (int c = 0; c <= (right != nullptr); ++c) {
    Rows().Mix(before[c], c ? right : left, fade, n);
    Rows().Copy(c ? right : left, before[c], n);
  }
}

// The envelope's row ends with this method, so Cutoff() has to use it up here. The rows for cutoff
// and resonance are taken from `rows` because Waves() needs them later.
void Voice::FilterControls(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  Row envelope;
  rows.cutoff = rows.Take();
  rows.resonance = rows.Take();
  Cutoff(piece, FilterEnvelope(piece, rows, envelope, first, n), first, n, rows);
  Resonance(piece, first, n, rows);
}

ModValue Voice::FilterEnvelope(const BlockPiece& piece, const VoiceRows& rows, Row& row, int first, int n) {
  const BlockSettings& s = mBlock->settings;
  Row scratch, level;
  const EnvelopeRates rates = MovedRates(mBlock->filterRates,
                                         {{P::kFilterAttack, s.filterAttack},
                                          {P::kFilterDecay, s.filterDecay},
                                          {P::kFilterRelease, s.filterRelease}},
                                         rows.sources, first, n);
  ControlSum sustain(level, n);
  sustain.Add(piece.filterSustain.From(first));
  sustain.Add(Mod(P::kFilterSustain, rows.sources, scratch, first, n), 0.5f);
  const ModValue envelope = NextEnvelope(mFilterEnv, rates, sustain.Limited(0, 1), row, n);
  if (!envelope.row || envelope.row == row.v) return envelope;
  Rows().Copy(row, envelope.row, n);  // it is the sustain's, which ends here
  return {envelope.value, row};
}

void Voice::Cutoff(const BlockPiece& piece, const ModValue& envelope, int first, int n, VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  const auto style = static_cast<FilterStyle>(s.filterStyle);
  const float rate = static_cast<float>(mBlock->sampleRate);
  // ConditionFilter() changes the values it is given, so these three show what the style makes of
  // the lowest, a middle and the highest cutoff. The outer two become the limits, and the shift of
  // the middle one is added below in octaves.
  float low = 0, middle = 1000, high = 1e9f, unused = 0;
  for (float* hz : {&low, &middle, &high}) ConditionFilter(style, rate, *hz, unused);

  // Everything that moves the cutoff adds up in octaves.
  Row scratch, other;
  Row& cutoff = *rows.cutoff;
  ControlSum octaves(cutoff, n);
  octaves.Add({std::log2(middle / 1000)});
  octaves.Add(Mod(P::kCutoff, rows.sources, scratch, first, n), 4);
  octaves.Add(piece.masterCutoff.From(first), 4);
  octaves.Add(Ramp(mTimbre, scratch, n), 2);
  ControlSum keyTrack(other, n);
  keyTrack.Add(piece.filterKeyTrack.From(first));
  keyTrack.Add(Mod(P::kFilterKeyTrack, rows.sources, scratch, first, n));
  // With full key tracking, note 72 opens the filter by (72 - 60) / 12 = 1 octave, and note 60
  // leaves it alone.
  octaves.Add(keyTrack.Limited(0, 1), static_cast<float>(mNote - 60) / 12);
  octaves.AddProduct(envelope, piece.filterEnvAmount.From(first), 10);
  octaves.AddProduct(envelope, Mod(P::kFilterEnvAmount, rows.sources, scratch, first, n), 10);

  Row velocity;
  ControlSum velocitySum(velocity, n);
  velocitySum.Add(piece.filterVelocity.From(first));
  velocitySum.Add(Mod(P::kFilterVelocity, rows.sources, scratch, first, n));
  const ModValue byVelocity = velocitySum.Limited(0, 1);
  const bool followsVelocity = byVelocity.row || byVelocity.value > kHeard;
  const ModValue base = piece.cutoff.From(first);
  const ModValue sum = octaves.Result();
  // If nothing moves, one target is enough. This way and the last one below share mCutoff, so
  // going from one to the other carries on from the same smoothed value. The elliptic style is
  // left out as it has a smoother of its own, which works on rows.
  if (!sum.row && !base.row && !followsVelocity && style != FilterStyle::kElliptic) {
    const float hz = std::clamp(base.value * std::exp2(sum.value), low, high);
    AsRow(mCutoff.Next({hz}, mBlock->smoothing.cutoff, cutoff, n), cutoff, n);
    return;
  }
  Rows().Exponential(octaves.AsRow(), AsRow(base, scratch, n), low, high, n);
  if (followsVelocity) {  // 1 - part * (1 - velocity)
    ControlSum factor(scratch, n);
    factor.Add({1});
    factor.Add(byVelocity, -1);
    factor.AddProduct(byVelocity, rows.sources[ModSource::kVelocity]);
    Rows().Multiply(cutoff, factor.AsRow(), n);
    // The velocity can take the cutoff below the lowest one again, so the limits are applied a
    // second time.
    Rows().Clamp(cutoff, low, high, n);
  }
  if (style == FilterStyle::kElliptic) {
    // The steep filter's cutoff is smoothed in octaves rather than hertz. Raising 2 to the result,
    // with a base of 1, leads back to hertz and within the limits.
    Rows().Log2(cutoff, n);
    mSteepCutoff.Process(cutoff, mBlock->sampleRate, n);
    Rows().Fill(scratch, 1, n);
    Rows().Exponential(cutoff, scratch, low, high, n);
  } else {
    mCutoff.Follow(cutoff, mBlock->smoothing.cutoff, n);
  }
}

void Voice::Resonance(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  Row sum, scratch;
  ControlSum resonance(sum, n);
  resonance.Add(piece.resonance.From(first));
  resonance.Add(piece.masterResonance.From(first), 0.5f);
  resonance.Add(Mod(P::kResonance, rows.sources, scratch, first, n), 0.5f);
  ModValue target = resonance.Limited(0, 1);
  // Conditions the resonance at a fixed frequency and rate, so it doesn't depend on where the
  // cutoff is. The changed hz is thrown away. A moving target points into `sum`, so the loop
  // changes the target itself.
  const auto condition = [&](float& q) {
    float hz = 1000;
    ConditionFilter(static_cast<FilterStyle>(mBlock->settings.filterStyle), 48000, hz, q);
  };
  condition(target.value);
  for (int i = 0; target.row && i < n; ++i) condition(sum[i]);
  AsRow(mResonance.Next(target, mBlock->smoothing.resonance, *rows.resonance, n), *rows.resonance, n);
}
