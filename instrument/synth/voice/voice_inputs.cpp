/*
 * Brings the signals of other blocks and the sidechain into a voice: as movement of its phases and
 * pitches, as blends with its sound and as changes of its loudness. InputLane picks the lane to
 * listen to, and ReadInput adds that lane to the shared one and smooths the sum. The smoothed
 * values stay in mInputs from stretch to stretch, so a source that stops fades out instead of
 * breaking off. Signals come in mono or stereo, and the voice's rows become stereo only when one
 * of them needs it.
 */
#include <cmath>

#include "instrument/synth/voice/voice.h"

namespace {
// Below this a smoothed signal counts as having arrived at silence.
constexpr float kStill = 1e-6f;
}

// The lane of this voice's partner in the blocks that feed this one. Partners have the same key press, or the
// same step of one pattern. A block in Legato plays one note for several presses, and an arpeggio goes
// through keys that are held elsewhere: there the key counts, or the only note there is.
int Voice::InputLane() const {
  // The lane can be taken as it is when all sources share this block's pattern and either nobody
  // plays legato or something sounds in that very lane.
  const BlockInputs& inputs = mBlock->inputs;
  bool samePattern = true, legato = mBlock->settings.legato;
  for (const BlockState* source : inputs.sources) {
    samePattern &= !source || source->pattern == mBlock->pattern;
    legato |= source && source->settings.legato;
  }
  if (samePattern && (!legato || inputs.Has(mLane))) return mLane;

  int lane = mLane;
  bool sameKey = false;
  for (const BlockState* source : inputs.sources) {
    if (!source) continue;
    int sounding = 0, last = 0;
    for (int i = 0; i < source->activeVoices; ++i) {
      const Voice& voice = source->voices[i];
      if (!voice.mBusy) continue;
      ++sounding;
      last = voice.mLane;
      if (voice.mSoundingKey == mSoundingKey) {
        lane = voice.mLane;
        sameKey = true;
      }
    }
    // Without a matching key a single sounding voice will do. The search goes on, as a later
    // source may still have the key; if none helps, the voice's own lane stays.
    if (!sameKey && sounding == 1) lane = last;
    if (sameKey) break;
  }
  return lane;
}

int Voice::ReadInput(const LaneBus& bus, Input& input, int lane, int first, int n, Row* out) const {
  const int lanes[] = {lane, LaneBus::kShared};
  const bool present = bus.Has(lane) || bus.Has(LaneBus::kShared);
  // The last values are still on their way to zero, so the signal is read on as silence until they
  // get there.
  const bool moving = std::fabs(input.value[0]) > kStill || std::fabs(input.value[1]) > kStill;
  if (!present && !moving) {
    // This also clears `known`, so the next signal starts at its own first value and doesn't glide
    // up from zero.
    input = {};
    return 0;
  }
  // Sides that still differ from an earlier stereo signal must run out separately.
  const bool stereo = input.value[0] != input.value[1] || bus.Stereo(lane) || bus.Stereo(LaneBus::kShared);
  for (int c = 0; c <= stereo; ++c) {
    Rows().Fill(out[c], 0, n);
    for (const int l : lanes) {
      if (bus.Has(l)) Rows().Add(out[c], bus.Read(l, c) + first, n);
    }
    if (!input.known) input.value[c] = out[c][0];
    input.value[c] = Rows().Smooth(out[c], input.value[c], mBlock->smoothing.input, n);
  }
  // Keeps the sides equal, so that the next stretch isn't taken for stereo and a right side that
  // joins later goes on from here.
  if (!stereo) input.value[1] = input.value[0];
  input.known = true;
  return stereo ? 2 : 1;
}

void Voice::ReadMotion(const BlockPiece& piece, int lane, int first, int n, Motion& motion) {
  const BlockInputs& inputs = mBlock->inputs;
  motion.phases = ReadInput(inputs.dfm, mInputs[0], lane, first, n, motion.dfm);
  motion.pitches = ReadInput(inputs.afm, mInputs[1], lane, first, n, motion.afm);
  if (!mBlock->settings.sidechainFM || !piece.sidechain[0]) return;
  // The order matters: an absent signal first becomes silence on the left, and then whatever is on
  // the left is copied to a missing right side. After that the sidechain can be added to both.
  if (motion.phases < 1) Rows().Fill(motion.dfm[0], 0, n);
  if (motion.phases < 2) Rows().Copy(motion.dfm[1], motion.dfm[0], n);
  for (int c = 0; c < 2; ++c) Rows().Add(motion.dfm[c], piece.sidechain[c] + first, n);
  motion.phases = 2;
}

const float* Voice::Motion::Offset(int side, const ModValue& phase, Row& row, int n) const {
  ControlSum offset(row, n);
  offset.Add(phase);
  // A mono signal serves both sides: with one channel, side 1 reads row 0.
  if (phases) offset.Add({0, dfm[std::min(side, phases - 1)]}, 2);
  const ModValue result = offset.Result();
  return result.row || result.value != 0 ? offset.AsRow() : nullptr;
}

const float* Voice::Motion::Step(int side, const float* step, Row& row, int n) const {
  if (!pitches) return step;
  // Works on a copy, because with a mono signal the other side reads the same row again and would
  // find it scaled twice.
  Rows().Copy(row, afm[std::min(side, pitches - 1)], n);
  Rows().Scale(row, 2, n);
  Rows().Exponential(row, step, 0, 0.5f, n);
  return row;
}

// Sources are taken in turn, each blending with the result of those before it. The blend is made
// in a copy, so that the voice's own sound is still there to fade from.
void Voice::BlendIn(int first, int n, VoiceRows& rows) {
  BlockInputs& inputs = mBlock->inputs;
  for (int b = 0; b < kNumSynthBlocks; ++b) {
    const BlockState* source = inputs.sources[b];
    const LaneBus& bus = inputs.blend[b];
    if (!source || !bus.HasRoom() || inputs.blendFades[b]->Is(false)) continue;
    const ModValue mode = source->blendMode.From(first);
    if (!mode.row && mode.value <= 0) continue;

    const int lane = bus.Has(LaneBus::kShared) ? LaneBus::kShared : rows.inputLane;
    Row with[2];
    const bool stereo = bus.Has(lane) && bus.Stereo(lane);
    for (int c = 0; c <= stereo; ++c) {
      if (bus.Has(lane)) {
        Rows().Copy(with[c], bus.Read(lane, c) + first, n);
      } else {
        // A source without sound in this lane still takes part, as silence.
        Rows().Fill(with[c], 0, n);
      }
    }
    if (stereo) rows.MakeStereo(n);
    const float* const withRight = with[stereo];
    Row blended[2];
    float* const sides[2] = {rows.left, rows.stereo ? rows.right.v : nullptr};
    for (int c = 0; c <= rows.stereo; ++c) Rows().Copy(blended[c], sides[c], n);
    float* const right = rows.stereo ? blended[1].v : nullptr;
    if (inputs.spectral[b].empty()) {
      BlendRows(blended[0], with[0], mode, n);
      if (right) BlendRows(right, withRight, mode, n);
    } else {
      // The fade opens from nothing here, so what the spectral blend remembers belongs to an
      // earlier sound.
      if (inputs.blendFades[b]->Part(first, n).from == 0) inputs.spectral[b][mSlot].Reset();
      inputs.spectral[b][mSlot].Process(blended[0], right, with[0], right ? withRight : nullptr, mode,
                                        source->spectralMode, n);
    }
    const RouteFade &route = *inputs.blendFades[b], &turn = source->blendTurn;
    const Slide part = route.Part(first, n), open = turn.Part(first, n);
    for (int c = 0; c <= rows.stereo; ++c) {
      if (route.Is(true) && turn.Is(true)) {
        Rows().Copy(sides[c], blended[c], n);
      } else {
        // Both fades multiply: when one goes from 0.5 to 1 and the other does too, the blend goes
        // from 0.25 to 1.
        Rows().Mix(sides[c], blended[c], {part.from * open.from, part.to * open.to}, n);
      }
    }
  }
}

void Voice::ModulateAmplitude(const BlockPiece& piece, int first, int n, VoiceRows& rows) {
  Row gain[2];
  const auto apply = [&](int channels) {
    // Must come before the left side is multiplied, or the right one would be copied with the gain
    // already in it and get it twice.
    if (channels == 2) rows.MakeStereo(n);
    Rows().Multiply(rows.left, gain[0], n);
    if (rows.stereo) Rows().Multiply(rows.right, gain[channels - 1], n);
  };
  if (mBlock->settings.sidechainAM && piece.sidechain[0]) {
    for (int c = 0; c < 2; ++c) {
      Rows().Fill(gain[c], 1, n);
      Rows().Add(gain[c], piece.sidechain[c] + first, n);
    }
    apply(2);
  }
  // Blends come between the two modulations, so the sidechain changes only the voice's own sound,
  // while AM also changes what was blended in.
  if (mBlock->fed) BlendIn(first, n, rows);
  const int channels = ReadInput(mBlock->inputs.am, mInputs[2], rows.inputLane, first, n, gain);
  if (channels == 0) return;
  for (int c = 0; c < channels; ++c) {
    Rows().AddConstant(gain[c], 1, n);
    // A signal of -1 silences the voice, 0 leaves it alone, and 1 or more doubles it.
    Rows().Clamp(gain[c], 0, 2, n);
  }
  apply(channels);
}
