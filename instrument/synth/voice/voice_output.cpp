/*
 * Takes a voice's filtered sound through drive and vocoder, sends it to other blocks, and adds it
 * to the block's outputs with its DC removed and with gain and panning applied. Until late in
 * Finish the rows hold the sound without its gain, and Send relies on this, since it puts gain and
 * panning on copies of its own. The pan angle is worked out once and serves both ways. Sounds that
 * are out of range are dropped before they are added anywhere.
 */
#include <cmath>
#include <utility>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/sends.h"
#include "instrument/synth/voice/voice.h"

using P = BlockParam;

namespace {

void Scale(float* row, const ModValue& by, int n) {
  if (by.row) {
    Rows().Multiply(row, by.row, n);
  } else if (by.value != 1) {
    Rows().Scale(row, by.value, n);
  }
}

}  // namespace

void Voice::Finish(const BlockPiece& piece, int first, int n, VoiceRows& rows, float* left, float* right) {
  const BlockSettings& s = mBlock->settings;
  if (s.fxOn) Drive(rows, first, n);
  if (piece.vocoder) {
    // Follows the key around note 60: with full tracking note 72 gives 2, with half tracking
    // 1.414.
    const double tune = s.vocTrack > 0.001 ? std::exp2(s.vocTrack * (mNote - 60) / 12) : 1;
    mCarrier.Process(mBlock->vocoderBands, tune, *piece.vocoder, first, rows.left,
                     rows.stereo ? rows.right.v : nullptr, n);
  }
  Row cosine, sine;
  const bool turned = Pan(rows, first, n, cosine, sine);
  // Must come before the gain is applied below, or the sends would get it twice. A null cosine
  // says that nothing is turned; the sine then holds no values.
  Send(rows, first, n, turned ? cosine.v : nullptr, sine);

  BlockDC(piece, rows, first, n);
  float* channels[2] = {rows.left, rows.Right()};
  for (int c = 0; c <= rows.stereo; ++c) Scale(channels[c], rows.gain, n);
  if (turned) {
    // The left side has its gain by now, so the copy has it too. `channels[1]` may still point to
    // the left row and has to be set again.
    rows.MakeStereo(n);
    Rows().Rotate(rows.left, rows.right, cosine, sine, n);
    channels[1] = rows.right;
  }
  float peak = Rows().Peak(channels[0], n);
  if (rows.stereo) peak = std::max(peak, Rows().Peak(channels[1], n));
  // Written this way round because a comparison with NaN is false, so NaN ends here as well as
  // numbers that are too large.
  if (!(peak < 1e6f)) return Reset();  // a number that is none must not leave the voice

  Rows().Add(left, channels[0], n);
  Rows().Add(right, channels[1], n);
  if (mBlock->outputWanted) {
    Row mono;
    Rows().Copy(mono, channels[0], n);
    Rows().Add(mono, channels[1], n);
    Rows().Scale(mono, 0.5f, n);
    mBlock->output.Add(mLane, mono, mono, first, n);
  }
  mEnd[kOutput].Follow(channels[0], channels[1], n, peak);
  mRendered = true;
  // Comes last, since the final stretch must still be heard.
  if (mEnds) Reset();
}

// When the setting changes, the old and the new filter run side by side while the sound fades from
// one to the other.
void Voice::BlockDC(const BlockPiece& piece, VoiceRows& rows, int first, int n) {
  const DCBlocking& dc = mBlock->dc;
  const bool begins = std::exchange(mDCVersion, dc.version) != dc.version;
  for (int c = 0; c <= rows.stereo; ++c) {
    float* const row = c ? rows.right : rows.left;
    // The old filter goes on from the memory that has been in use so far, so the change itself
    // makes no jump.
    if (begins) std::copy_n(mDC[c], 2, mOldDC[c]);
    Row old;
    const bool changes = dc.part.from < 1;
    if (changes) {
      Rows().Copy(old, row, n);
      Rows().BlockDC(old, mOldDC[c], dc.before.keep, n);
    }
    Rows().BlockDC(row, mDC[c], dc.now.keep, n);
    if (!changes) continue;
    const float step = (dc.part.to - dc.part.from) / static_cast<float>(piece.frames);
    // The fade is given for the whole piece, and this takes the part for the stretch: from 0 to
    // 0.5 in 64 frames, the 16 frames from frame 16 on go from 0.125 to 0.25.
    Rows().Mix(old, row,
               {dc.part.from + static_cast<float>(first) * step,
                dc.part.from + static_cast<float>(first + n) * step},
               n);
    Rows().Copy(row, old, n);
  }
}

// What other blocks hear of this voice: its sound with all gains, each kind with its own on top.
void Voice::Send(const VoiceRows& rows, int first, int n, const float* cosine, const float* sine) {
  for (const SendKind& kind : kSendKinds) {
    const SendTargets& targets = mBlock->sends[kind.signal];
    if (targets.count == 0) {
      // Nobody listens, so the gain that was being followed is forgotten.
      mSendGains[kind.signal].Reset();
      continue;
    }
    Row modulated, target, followed;
    ControlSum sum(target, n);
    // The setting is in percent: 50 gives 0.5, to which the links add.
    sum.Add({static_cast<float>(mBlock->settings.*kind.setting / 100)});
    sum.Add(Mod(kind.gain, rows.sources, modulated, first, n));
    const ModValue gain =
        mSendGains[kind.signal].Next(sum.Limited(0, 1000), mBlock->smoothing.volume, followed, n);

    Row signal[2];
    const bool turned = cosine && kind.turns, stereo = rows.stereo || turned;
    // A mono sound gives its left row to both sides, so that turning has two signals to work on.
    const float* const from[2] = {rows.left, rows.stereo ? rows.right : rows.left};
    for (int c = 0; c <= stereo; ++c) {
      Rows().Copy(signal[c], from[c], n);
      Scale(signal[c], rows.gain, n);
      Scale(signal[c], gain, n);
      if (kind.factor != 1) Rows().Scale(signal[c], kind.factor, n);
    }
    if (turned) Rows().Rotate(signal[0], signal[1], cosine, sine, n);
    const float* const right = stereo ? signal[1] : signal[0];
    const float peak = std::max(Rows().Peak(signal[0], n), Rows().Peak(right, n));
    // Checked before writing, so that a broken number doesn't spread to other blocks. The kinds
    // that are left are skipped too.
    if (!(peak < 1e6f)) return;
    targets.Write(mLane, signal[0], right, first, n);
    mEnd[kind.signal].Follow(signal[0].v, right, n, peak);
  }
}

void Voice::Drive(VoiceRows& rows, int first, int n) {
  const BlockSettings& s = mBlock->settings;
  Row row;
  // Links are read once for each stretch, and VoiceDrive smooths the steps between. One row is
  // enough for all of them, because each result is a plain number before the next one is written.
  const auto mod = [&](int destination) { return Mod(destination, rows.sources, row, first, n).At(0); };
  const auto sum = [&](double value, int destination, float factor, float low, float high) {
    return std::clamp(static_cast<float>(value) + factor * mod(destination), low, high);
  };
  DriveSetup setup;
  setup.type = s.fxType;
  setup.pace = static_cast<float>(mBlock->sampleRate / 48000);
  setup.drive = sum(s.fxDrive, P::kFXDrive, 1, 0, 1);
  setup.bias = sum(s.fxBias, P::kFXBias, 1, -1, 1);
  setup.tone = sum(s.fxTone, P::kFXTone, 1, 0, 1);
  setup.mix = sum(s.fxMix, P::kFXMix, 1, 0, 1);
  setup.crushMix = sum(s.crushMix, P::kCrushMix, 100, 0, 100) / 100;
  // A link moves the corner by up to five octaves for a value of 1: 0.2 turns 1000 Hz into 2000
  // Hz.
  const float corner = static_cast<float>(s.aaFilter) * std::exp2(5 * mod(P::kAAFilter));
  if (corner < 19000) {
    // Turns the corner into a part of the way for each frame: 1000 Hz at 48 kHz gives 0.131 /
    // 1.131 = 0.116. From 19 kHz up the filter stays off.
    const float step = static_cast<float>(6.2831853 * std::max(corner, 20.f) / mBlock->sampleRate);
    setup.antiAlias = step / (1 + step);
  }
  setup.hold = std::max(static_cast<float>(s.rateRedux) + 50 * mod(P::kRateRedux), 1.f);
  setup.jitter = sum(s.jitter, P::kJitter, 0.5f, 0, 1);
  const float bits = sum(s.bitDepth, P::kBitDepth, 16, 1, 32);
  // One bit goes to the sign, so 16 bits leave 32768 steps on either side of zero. Near 32 bits
  // nothing is rounded.
  setup.steps = bits < 31.9f ? std::exp2(bits - 1) : 0;
  mDrive.Process(setup, mBlock->smoothing.Way(n), rows.left, rows.stereo ? rows.right.v : nullptr, n);
}

// Panning turns the stereo picture; at the end all of it lies on one side. False when it stays as it is.
bool Voice::Pan(const VoiceRows& rows, int first, int n, Row& cosine, Row& sine) {
  Row modulated, sum, smoothed;
  ControlSum pan(sum, n);
  pan.Add({static_cast<float>(mBlock->settings.pan)});
  pan.Add(Mod(P::kPan, rows.sources, modulated, first, n));
  const ModValue place = mPan.Next(pan.Result(), mBlock->smoothing.volume, smoothed, n);
  if (place.row) {
    Rows().Angle(place.row, cosine, sine, n);
    return true;
  }
  // In the middle the rows for cosine and sine stay unwritten, and callers must not read them.
  if (std::fabs(place.value) < 1e-5f) return false;
  // The end is an eighth of a turn, where both factors are 0.707: two equal sides of 1 become 0
  // and 1.414, which keeps their power.
  const float angle = std::clamp(place.value, -1.f, 1.f) * 0.78539816f;
  Rows().Fill(cosine, std::cos(angle), n);
  Rows().Fill(sine, std::sin(angle), n);
  return true;
}
