/*
 * Takes a voice's rendered rows through their last steps: drive in place, DC blocking, gain,
 * panning, and adding to the caller's left and right. Gain arrives ready in rows.gain. rows.stereo
 * decides how many channels are worked on, and Pan can turn it on midway.
 */
#include <cmath>

#include "instrument/synth/block_params.h"
#include "instrument/synth/voice.h"

using P = BlockParam;

void Voice::Finish(const BlockPiece& piece, int first, int n, VoiceRows& rows, float* left, float* right) {
  const BlockSettings& s = mBlock->settings;
  if (s.fxOn) Drive(rows, rows.left, rows.stereo ? rows.right.v : nullptr, first, n);

  float* channels[2] = {rows.left, rows.Right()};
  for (int c = 0; c <= rows.stereo; ++c) {
    if (mBlock->dcBlocker) Rows().BlockDC(channels[c], mDC[c], mBlock->smoothing.dc, n);
    if (rows.gain.row) {
      Rows().Multiply(channels[c], rows.gain.row, n);
    } else {
      Rows().Scale(channels[c], rows.gain.value, n);
    }
  }
  Pan(rows, first, n);
  // Pan may just have made a mono voice stereo, so the right channel is looked up again.
  channels[1] = rows.Right();
  float peak = Rows().Peak(channels[0], n);
  if (rows.stereo) peak = std::max(peak, Rows().Peak(channels[1], n));
  // A NaN peak fails the comparison, so the negated test catches it too; nothing has been added to
  // the output yet.
  if (!(peak < 1e6f)) return Reset();  // a number that is none must not leave the voice

  Rows().Add(left, channels[0], n);
  Rows().Add(right, channels[1], n);
  mEnd[kOutput].Follow(channels[0], channels[1], n, peak);
  mRendered = true;
  if (mEnds) Reset();
}

void Voice::Drive(const VoiceRows& rows, float* left, float* right, int first, int n) {
  const BlockSettings& s = mBlock->settings;
  Row row;
  // Only the modulation at the piece's first frame counts, so one scratch row serves all the calls
  // in turn.
  const auto mod = [&](int destination) { return Mod(destination, rows, row, first, n).At(0); };
  const auto sum = [&](double value, int destination, float factor, float low, float high) {
    return std::clamp(static_cast<float>(value) + factor * mod(destination), low, high);
  };
  DriveSetup setup;
  setup.on = true;
  setup.type = s.fxType;
  setup.drive = sum(s.fxDrive, P::kFXDrive, 1, 0, 1);
  setup.bias = sum(s.fxBias, P::kFXBias, 1, -1, 1);
  setup.tone = sum(s.fxTone, P::kFXTone, 1, 0, 1);
  setup.mix = sum(s.fxMix, P::kFXMix, 1, 0, 1);
  setup.crushMix = sum(s.crushMix, P::kCrushMix, 100, 0, 100) / 100;
  // Modulation moves the corner by octaves, five at 1, which is a factor of 32.
  const float corner = static_cast<float>(s.aaFilter) * std::exp2(5 * mod(P::kAAFilter));
  if (corner < 19000) {
    // One-pole coefficient: 1000 Hz at a rate of 48000 gives a step of 0.131 and a result of
    // 0.116.
    const float step = static_cast<float>(6.2831853 * std::max(corner, 20.f) / mBlock->sampleRate);
    setup.antiAlias = step / (1 + step);
  }
  setup.hold = std::max(static_cast<float>(s.rateRedux) + 50 * mod(P::kRateRedux), 1.f);
  setup.jitter = sum(s.jitter, P::kJitter, 0.5f, 0, 1);
  const float bits = sum(s.bitDepth, P::kBitDepth, 16, 1, 32);
  setup.steps = bits < 31.9f ? std::exp2(bits - 1) : 0;
  mDrive.Process(setup, left, right, n);
}

// Turns the stereo picture: all the way it lies on one side.
void Voice::Pan(VoiceRows& rows, int first, int n) {
  Row modulated, sum, smoothed;
  ControlSum pan(sum, n);
  pan.Add({static_cast<float>(mBlock->settings.pan)});
  pan.Add(Mod(P::kPan, rows, modulated, first, n));
  // Comes before the early return, so the smoother also advances while the voice stays in the
  // centre.
  const Control place = mPan.Next(pan.Result(), mBlock->smoothing.volume, smoothed, n);
  if (!place.row && std::fabs(place.value) < 1e-5f) return;
  if (!rows.stereo) {
    // The rotation mixes two channels, so a mono voice first gets a right one equal to its left.
    Rows().Copy(rows.right, rows.left, n);
    rows.stereo = true;
  }
  Row cosine, sine;
  if (place.row) {
    Rows().Angle(place.row, cosine, sine, n);
  } else {
    // At most an eighth of a turn: at 1 sine and cosine are both 0.707, so equal channels cancel
    // on one side and add up on the other.
    const float angle = std::clamp(place.value, -1.f, 1.f) * 0.78539816f;
    Rows().Fill(cosine, std::cos(angle), n);
    Rows().Fill(sine, std::sin(angle), n);
  }
  Rows().Rotate(rows.left, rows.right, cosine, sine, n);
}
