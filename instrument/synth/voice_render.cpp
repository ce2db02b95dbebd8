/*
 * Renders a sine voice piece by piece. Oscillate works out gain and pitch, fills the left row and,
 * if a filter is set, its controls; Finish then applies the gain, checks the peak and adds the
 * result to the output. The gain may be a pointer into rows.gainRow, so that row has to stay
 * untouched between the two. A released voice fades out once its level is silent, and Finish
 * resets it after its last piece.
 */
#include <cmath>

#include "instrument/synth/envelope_row.h"
#include "instrument/synth/voice.h"

namespace {

// 80 dB below full level, measured on the envelope before velocity and volume.
constexpr float kSilent = 1e-4f;

// Controls multiplied into one: a number as long as none of them moves.
class Product {
 public:
  explicit Product(Row& row) : mRow(row) {}

  // Constants collect in mFactor, and the first moving control is copied into the row that later
  // ones multiply. The row itself may be passed only as that first one, or it would be squared.
  // 0.5 and 0.8 give 0.4 without touching the row.
  void Times(const Control& c, int n) {
    if (!c.row) {
      mFactor *= c.value;
    } else if (mMoves) {
      Rows().Multiply(mRow, c.row, n);
    } else {
      if (c.row != mRow.v) Rows().Copy(mRow, c.row, n);
      mMoves = true;
    }
  }
  // Scales the row in place, so a second call would apply the factor twice.
  Control Result(int n) {
    if (!mMoves) return {mFactor};
    if (mFactor != 1) Rows().Scale(mRow, mFactor, n);
    return {0, mRow};
  }

 private:
  Row& mRow;
  float mFactor = 1;
  bool mMoves = false;
};

}  // namespace

// Increment may leave its row in rows.envelope, which FilterControls overwrites, so the sine loop
// has to be done with it first.
void Voice::Oscillate(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  Gain(piece, first, n, rows);
  const Control increment = Increment(piece, first, n, rows.envelope);
  for (int i = 0; i < n; ++i) {
    rows.left[i] = std::sin(static_cast<float>(mPhase) * 0x1p-31f * 3.14159265f);
    // A cycle is 2^32 steps: 440 Hz at a rate of 48000 adds about 39.4 million for each frame.
    // Going through int64_t lets a negative increment, or one above a cycle, wrap instead of being
    // undefined.
    mPhase += static_cast<uint32_t>(static_cast<int64_t>(increment.At(i) * 0x1p32));
  }
  rows.stereo = false;
  if (mBlock->settings.filterType != 0) FilterControls(piece, first, n, rows);
}

void Voice::Gain(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  const SmoothingRates& smoothing = mBlock->smoothing;
  const Control env = NextEnvelope(mAmpEnv, mBlock->ampRates, piece.sustain.From(first), rows.gainRow, n);
  Product gain(rows.gainRow);
  // While the envelope moves or mLevel still lags behind it, the level follows frame by frame;
  // once both rest together, a plain number is enough.
  if (env.row || std::fabs(env.value - mLevel) > 1e-6f) {
    if (env.row != rows.gainRow.v) {
      env.row ? Rows().Copy(rows.gainRow, env.row, n) : Rows().Fill(rows.gainRow, env.value, n);
    }
    // With an attack of a millisecond or less the level rises at once.
    const float rise = s.attack <= 0.001 ? 1 : 1 - smoothing.levelRise;
    mLevel = Rows().Follow(rows.gainRow, mLevel, rise, 1 - smoothing.levelFall, n);
    gain.Times({0, rows.gainRow}, n);
  } else {
    gain.Times(env, n);
  }

  Row scratch;
  if (s.velSens > 0.001) {
    const float sens = static_cast<float>(std::min(s.velSens, 1.0));
    Control velocity = mVelocityNow.Next({mVelocity}, smoothing.velocity, scratch, n);
    // Sensitivity blends between full level and the velocity: 0.5 with a velocity of 0.6 gives
    // 0.8. The row below gets the same sum in two steps.
    velocity.value = 1 - sens * (1 - velocity.value);
    if (velocity.row) {
      Rows().Scale(scratch, sens, n);
      Rows().AddConstant(scratch, 1 - sens, n);
    }
    gain.Times(velocity, n);
  }
  // scratch is free again, since Times has already taken the velocity into the gain row.
  gain.Times(mVolume.Next({static_cast<float>(s.volume)}, smoothing.volume, scratch, n), n);
  rows.gain = gain.Result(n);
  if (mFadeIn > 0 || (mReleased && mLevel < kSilent)) FadeEnds(rows, n);
}

// The fades need a gain for each frame, so a constant one is first written out as a row.
void Voice::FadeEnds(VoiceRows& rows, int n) {
  if (!rows.gain.row) {
    Rows().Fill(rows.gainRow, rows.gain.value, n);
    rows.gain = {0, rows.gainRow};
  }
  if (mFadeIn > 0) {
    const int length = std::max(1, static_cast<int>(mBlock->sampleRate * kFadeInSeconds));
    for (int i = 0; i < n && mFadeIn > 0; ++i) {
      // Counts down before use, so t reaches exactly 1 on the last frame of the fade; halfway the
      // smooth step gives 0.5.
      const float t = static_cast<float>(length - --mFadeIn) / length;
      rows.gainRow[i] *= t * t * (3 - 2 * t);
    }
  }
  if (mReleased && mLevel < kSilent) {
    // 0 stands for a fade that hasn't begun. One that has run out sets mEnds, and the Reset in
    // Finish keeps it from starting over.
    if (mFadeOut == 0) mFadeOut = kFadeFrames;
    for (int i = 0; i < n; ++i) {
      mFadeOut = std::max(mFadeOut - 1, 0);
      rows.gainRow[i] *= static_cast<float>(mFadeOut) / kFadeFrames;
    }
    mEnds = mFadeOut == 0;
  }
}

// Gives cycles per frame. A changed tuning moves the target only; a gliding voice keeps its
// present pitch and heads for the new one.
Control Voice::Increment(const BlockPiece& piece, int first, int n, Row& row) {
  if (mPitchVersion != mBlock->pitchVersion) {
    mTargetPitch = mBlock->PitchOf(mSoundingKey, mTranspose);
    mPitchVersion = mBlock->pitchVersion;
    if (!mGlides) mPitch = mTargetPitch;
  }
  const double perHz = 1 / mBlock->sampleRate;
  const Control bend = piece.bend.From(first);
  if (!mGlides && !bend.row) {
    return {static_cast<float>(mPitch * perHz * std::exp2(bend.value + mPitchBend.value))};
  }
  int i = 0;
  if (mGlides) {
    const double frames = std::max(1.0, mGlideMs / 1000 * mBlock->sampleRate);
    // The glide is straight in Hz, not in notes: 220 to 440 in 100 ms at a rate of 48000 takes
    // 4800 frames of 0.0458 Hz.
    const double step = (mTargetPitch - mGlideFrom) / frames;
    const double left = step != 0 ? (mTargetPitch - mPitch) / step : 0;
    // Whole steps only: with 10.4 left, ten frames glide and the rest sit on the target. A target
    // already passed gives 0 and ends the glide.
    i = left < n ? std::max(0, static_cast<int>(left)) : n;
    Rows().Line(row, mPitch * perHz, step * perHz, i);
    mPitch += i * step;
    if (left <= n) {
      mGlides = false;
      mPitch = mTargetPitch;
    }
  }
  for (; i < n; ++i) row[i] = static_cast<float>(mPitch * perHz);
  // Bends are in octaves, so 1/12 raises the pitch by a semitone.
  for (i = 0; i < n; ++i) row[i] *= std::exp2(bend.At(i) + mPitchBend.At(i));
  return {0, row};
}

// Adds up octaves around the base cutoff. Key 60 is neutral, and key 72 with full tracking adds
// one; the envelope adds up to ten times its amount.
void Voice::FilterControls(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  const Control none{static_cast<float>(s.filterSustain)};
  const Control env = NextEnvelope(mFilterEnv, mBlock->filterRates, none, rows.envelope, n);
  const float amount = static_cast<float>(10 * s.filterEnvAmount);
  const float keys = static_cast<float>((mSoundingKey - 60) * s.filterKeyTrack / 12);
  Rows().Fill(rows.cutoff, keys + amount * env.value, n);
  if (env.row && amount != 0) Rows().AddScaled(rows.cutoff, env.row, amount, n);
  Row base;
  const Control cutoff = piece.cutoff.From(first);
  if (!cutoff.row) Rows().Fill(base, cutoff.value, n);
  const auto style = static_cast<FilterStyle>(s.filterStyle);
  const float rate = static_cast<float>(mBlock->sampleRate);
  Rows().Exponential(rows.cutoff, cutoff.row ? cutoff.row : base.v, 10, 0.45f * rate, n);

  // ConditionFilter adjusts a frequency along with the resonance; only the resonance is kept, and
  // it holds for the whole piece.
  float unused = 1000, resonance = piece.resonance.From(first).At(0);
  ConditionFilter(style, rate, unused, resonance);
  Rows().Fill(rows.resonance, resonance, n);
}

void Voice::Finish(int n, VoiceRows& rows, float* left, float* right) {
  float* channels[2] = {rows.left, rows.Right()};
  float peak = 0;
  for (int c = 0; c <= rows.stereo; ++c) {
    if (mBlock->dcBlocker) Rows().BlockDC(channels[c], mDC[c], mBlock->smoothing.dc, n);
    if (rows.gain.row) {
      Rows().Multiply(channels[c], rows.gain.row, n);
    } else {
      Rows().Scale(channels[c], rows.gain.value, n);
    }
    peak = std::max(peak, Rows().Peak(channels[c], n));
  }
  if (!(peak < 1e6f)) return Reset();  // a number that is none must not leave the voice
  Rows().Add(left, channels[0], n);
  Rows().Add(right, channels[1], n);
  mEnd[kOutput].Follow(channels[0], channels[1], n, peak);
  mRendered = true;
  if (mEnds) Reset();
}
