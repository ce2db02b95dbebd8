/*
 * Renders sound slice by slice: it takes in the live input, runs the synth, sums its blocks into
 * one stereo pair and leads that through the effects, the output stage and a last guard before
 * copying it out. Effects and sequencer are optional and skipped where they are null. SetParam
 * passes on only real changes, to one block or to what all share, while BeginPiece moves the
 * master values and tells the blocks. Each Render also keeps the end of its sound in mEnd, from
 * which BeginAnew can let it fade under whatever starts next, and leaves levels and waves in the
 * view.
 */
#include "instrument/core/audio/audio_engine.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "instrument/synth/row_math.h"
#include "support/dsp/finite.h"

namespace {

// A time constant: after 0.2 s without a new peak a meter stands at about 37 percent of where it
// was.
constexpr double kMeterFallSeconds = 0.2;
constexpr double kEndSeconds = 0.02;  // in which a sound's end has to know how loud it is
constexpr double kAudible = 1e-6;

// The end of an old sound doesn't lift the attack of a new one above full scale. Only where it was louder
// itself it begins there.
void AddEnd(double* row, const float* end, int frames, double loudest) {
  // With loudest at 1, a row at 0.9 and an end of 0.5 give 1 and not 1.4. A row that is at 1.3 by
  // itself may stay there, but the end can't lift it further.
  for (int i = 0; i < frames; ++i) {
    const double most = std::max(loudest, std::fabs(row[i]));
    row[i] = std::clamp(row[i] + end[i], -most, most);
  }
}

// Most of the time nothing sounds. To see that costs less than to work on zeros.
bool IsSilent(const Slice& slice) {
  return IsZero(slice.left, slice.frames) && IsZero(slice.right, slice.frames);
}

void AddScaled(double* sum, const float* row, double gain, int frames) {
  if (gain == 0) return;
  // Whole groups of four first, then the rest one by one: 10 frames make two groups and two single
  // ones.
  int i = 0;
  for (; i + 4 <= frames; i += 4)
    for (int k = 0; k < 4; ++k) sum[i + k] += gain * row[i + k];
  for (; i < frames; ++i) sum[i] += gain * row[i];
}

}  // namespace

AudioEngine::AudioEngine(EngineView& view) : mView(view) {
  synth.control = this;
  // NaN marks a value that isn't set yet. It equals nothing, so the first value that comes always
  // counts as a change.
  mParams.fill(std::numeric_limits<double>::quiet_NaN());
  mToldMasters.fill(std::numeric_limits<double>::quiet_NaN());
  for (int c = 0; c < 2; ++c) {
    mInput[c].resize(kMaxFrames + 8);  // blocks read rows in eights
    mSidechain[c].resize(kMaxFrames + 8);
    mOutput[c].resize(kMaxFrames);
  }
}

void AudioEngine::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  synth.Reset(sampleRate);
  preview.Stop();
  master.Arrive();
  mStage.Reset(mSampleRate);
  if (effects) effects->Reset(mSampleRate);
  mSounded = 0;
}

void AudioEngine::BeginAnew() {
  mTails.SetSampleRate(mSampleRate);
  mTails.Clear();  // the end of the last slice has them
  mTails.Add(mEnd, 0);
  const float* const last = mEnd[kOutput].last;
  // Full scale at least, or the louder side of the last frame if that was beyond it: 0.4 and -1.3
  // give 1.3. AddEnd uses it as its limit.
  mLoudestEnd = std::max({1.f, std::fabs(last[0]), std::fabs(last[1])});
  master.Arrive();
  mStage.Reset(mSampleRate);
  mSounded = 0;
}

void AudioEngine::MixTails(const Slice& slice) {
  double* const rows[2] = {slice.left, slice.right};
  for (int start = 0; start < slice.frames && !mTails.Empty(); start += kPieceFrames) {
    mTails.Render(std::min(kPieceFrames, slice.frames - start),
                  [&](VoiceSignal, int, const float* left, const float* right, int n) {
                    AddEnd(rows[0] + start, left, n, mLoudestEnd);
                    AddEnd(rows[1] + start, right, n, mLoudestEnd);
                  });
  }
  // This comes after the tails, so that another BeginAnew goes on from the sum of both, and before
  // Render adds the preview and the metronome, which don't belong to the end.
  mEnd[kOutput].Follow(slice.left, slice.right, slice.frames, 0);
}

bool AudioEngine::RingsOut() const {
  return synth.AnySounded() || (effects && effects->Rings());
}

void AudioEngine::SetOversampling(int oscillators, int filters) {
  for (int b = 0; b < kNumBlocks; ++b) synth.Block(b).SetOversampling(oscillators, filters);
  if (effects) effects->SetFilterOversampling(filters);
}

void AudioEngine::SetDCBlocker(bool on, double hz) {
  constexpr double kLeast = 8;  // leaves the whole bass, and nothing that a reverb would add up to an offset
  // Off still blocks, but at 8 Hz or lower: 20 becomes 8, and 5 stays 5.
  if (!on) hz = std::min(hz, kLeast);
  mStage.SetDCBlocker(true, hz);
  for (int b = 0; b < kNumBlocks; ++b) synth.Block(b).SetDCBlocker(hz);
}

void AudioEngine::SetReferencePitch(double hz) {
  mReferencePitch = hz;
  Tune();
}

void AudioEngine::Tune() {
  const double tune = Param(GlobalParam::kTune);
  if (!std::isfinite(tune)) return;  // not set yet
  // The knob is a pitch too, and its distance from 440 shifts the reference: 442 with a reference
  // of 432 gives 434 Hz.
  const double hz = std::clamp(tune - 440 + mReferencePitch, 200.0, 700.0);
  for (int b = 0; b < kNumBlocks; ++b) synth.Block(b).SetTuning(hz);
}

bool AudioEngine::SetParam(int param, double value) {
  if (!std::isfinite(value) || value == mParams[param]) return false;
  // Stored before it is passed on, since Tune reads it from here. param has to be an index of
  // mParams.
  mParams[param] = value;
  if (const ParamPlace place = kVelmoraParams.PlaceOf(param); place.block >= 0) {
    synth.Block(place.block).SetParam(place.param, value);
  } else {
    SetGlobalParam(param, value);
  }
  return true;
}

void AudioEngine::SetGlobalParam(int param, double value) {
  if (effects) effects->SetParam(param, value);
  if (param >= MasterValues::kFirst && param < MasterValues::kFirst + MasterValues::kCount) {
    // The blocks don't get the knob's value from here: BeginPiece tells them the moved one.
    return master.SetKnob(param, value);
  }
  switch (param) {
    case GlobalParam::kMasterVolume:
      mStage.SetVolume(value);
      break;
    case GlobalParam::kTune:
      Tune();
      break;
    case GlobalParam::kPitchBendRange:
    case GlobalParam::kModWheelRatio:
    case GlobalParam::kPolyphony:
    case GlobalParam::kMasterSwing:
      for (int b = 0; b < kNumBlocks; ++b) synth.Block(b).SetParam(param, value);
      break;
    default:
      break;
  }
}

void AudioEngine::Render(const double* const* inputs, double* const* outputs, int frames) {
  // The share that a level keeps over this slice: 480 frames at 48000 Hz give exp(-0.05), about
  // 0.95. TakeInput already shows a level, so this has to come first.
  mFall = std::exp(-frames / (kMeterFallSeconds * mSampleRate));
  TakeInput(inputs, frames);
  Slice slice{frames, mSampleRate, {beat, tempo, false, wrapped}};
  for (int c = 0; c < 2; ++c) {
    slice.input[c] = mInput[c].data();
    std::fill_n(mOutput[c].begin(), frames, 0.0);
  }
  slice.hasInput = inputs[0] != nullptr;
  slice.left = mOutput[0].data();
  slice.right = mOutput[1].data();

  if (sequencer) sequencer->Begin(slice, slice.transport);
  // Uses the output rows as scratch space and clears them again, so it has to come before anything
  // is mixed.
  SendSidechains(slice);
  mWarmer.Pass(frames);
  master.BeginSlice();
  synth.Process(slice.transport, frames);
  beat = slice.transport.beat + frames / mSampleRate * slice.transport.BeatsPerSecond();
  wrapped = slice.transport.wrapped;

  for (int b = 0; b < kNumBlocks; ++b) {
    // A block that didn't sound gets a peak of 0 and its rows aren't read. MixBlocks and ShowWave
    // go by that.
    const auto peaks = synth.Sounded(b) ? CleanBlock(b, frames) : std::array<double, 2>{};
    mPeaks[b] = std::max(peaks[0], peaks[1]);
    ShowBlock(b, peaks);
    ShowWave(b, frames);
    mView.motion[b].Show(synth.Block(b).GetMotion());
  }
  const uint32_t heard = HeardBlocks();
  MixBlocks(slice, heard);
  if (effects) effects->Render(slice, heard);
  if (sequencer) sequencer->MixTracks(slice);
  if (!mStage.Rests() || !IsSilent(slice)) {
    // CleanBlock has seen only the blocks' own rows; effects and tracks have been added since. A
    // single NaN would live on in the state of a filter.
    for (double* row : {slice.left, slice.right}) ZeroNonFinite(row, frames);
    mStage.Process(slice.left, slice.right, frames);
  }
  MixTails(slice);
  preview.Mix(slice.left, slice.right, frames, mSampleRate);
  Capture(slice);
  if (sequencer) sequencer->MixMetronome(slice);
  const double peak = IsSilent(slice) ? 0 : OutputStage::Guard(slice.left, slice.right, frames);
  float& loudest = mEnd[kOutput].peak;  // or an end near zero would turn in a corner
  // Rises at once and falls with the time constant: 480 quiet frames at 48000 Hz leave about 0.61
  // of it.
  loudest = static_cast<float>(std::max(loudest * std::exp(-frames / (kEndSeconds * mSampleRate)), peak));
  for (int c = 0; c < 2; ++c) {
    if (outputs[c]) std::copy_n(mOutput[c].begin(), frames, outputs[c]);
  }
  ShowLevel(EngineView::kMaster, peak);
  for (int b = 0; b < kNumBlocks; ++b) {
    mView.mArpSteps[b].store(synth.Block(b).PlayingStep() + 1, std::memory_order_relaxed);
    mView.mPitchClasses[b].store(synth.Block(b).SoundingPitchClasses(), std::memory_order_relaxed);
  }
  for (int m = 0; m < 8; ++m) mView.mMacros[m].store(master.Now().Macro(m), std::memory_order_relaxed);
  const MasterValues::Sources& sources = master.Now().sources;
  const auto show = [](auto& shown, const auto& values) {
    for (size_t i = 0; i < values.size(); ++i)
      shown[i].store(static_cast<float>(values[i]), std::memory_order_relaxed);
  };
  show(mView.performance, sources.performance);
  show(mView.outputs, sources.outputs);
  double* rows[2] = {slice.left, slice.right};
  mView.spectrum.Write(rows, 2, frames);
  mView.mSounds.store(peak > kAudible || (effects && effects->Rings()), std::memory_order_relaxed);
  if (sequencer) sequencer->Record(slice);
}

void AudioEngine::BeginPiece(int frames) {
  MasterValues::Sources sources;
  // One block has to stand for all in the performance values: the first that sounds and isn't a
  // modulator, or block 0 when there is none.
  int lead = -1;
  for (int b = 0; b < kNumBlocks; ++b) {
    sources.outputs[b] = synth.OutputLevel(b);
    if (lead < 0 && sources.outputs[b] > 0 && !synth.IsModulator(b)) lead = b;
    sources.lfos[b] = synth.Block(b).GetLfoOutputs();
    sources.arps[b] = synth.Block(b).GetArpOutputs();
  }
  sources.performance = synth.Block(std::max(lead, 0)).GetPerformance();

  master.Move(sources, frames, mSampleRate);
  for (int i = 0; i < MasterValues::kCount; ++i) {
    const int param = MasterValues::kFirst + i;
    const double value = master.Now().Value(param);
    // The NaNs from the constructor make the first round tell every value. After that only changes
    // go out, each to all blocks.
    if (std::exchange(mToldMasters[i], value) == value) continue;
    for (int b = 0; b < kNumBlocks; ++b) synth.Block(b).SetParam(param, value);
  }
}

// A device with one input feeds both sides.
void AudioEngine::TakeInput(const double* const* inputs, int frames) {
  const bool hears = inputs[0] || inputs[1];
  // With no input before and none now, the rows are silent already and only the meter has to fall.
  // They must be silent and not just unused, because SendSidechains adds them to the clips without
  // asking for a live input.
  if (!std::exchange(mHears, hears) && !hears) return ShowLevel(EngineView::kInput, 0);
  if (!hears) frames = kMaxFrames;  // silence for all that comes until something is plugged in again
  float peak = 0;
  for (int c = 0; c < 2; ++c) {
    const double* from = inputs[c] ? inputs[c] : inputs[0];
    for (int i = 0; i < frames; ++i) {
      const auto x = from ? static_cast<float>(from[i]) : 0.f;
      mInput[c][i] = std::isfinite(x) ? x : 0;
    }
    peak = std::max(peak, Rows().Peak(mInput[c].data(), frames));
  }
  ShowLevel(EngineView::kInput, peak);
}

// The blocks that listen hear the live input and the song's clips for them.
void AudioEngine::SendSidechains(const Slice& slice) {
  const std::vector<float>* heard = slice.hasInput ? mInput : nullptr;
  // The clips arrive in slice.left and slice.right, which are the rows of mOutput. Their sum with
  // the live input goes to mSidechain, and mOutput is emptied for the mix.
  if (sequencer && sequencer->MixSidechain(slice, slice.left, slice.right)) {
    for (int c = 0; c < 2; ++c) {
      for (int i = 0; i < slice.frames; ++i) {
        const auto sum = static_cast<float>(mOutput[c][i] + mInput[c][i]);
        mSidechain[c][i] = std::isfinite(sum) ? sum : 0;
      }
      std::fill_n(mOutput[c].begin(), slice.frames, 0.0);
    }
    heard = mSidechain;
  }
  for (int b = 0; b < kNumBlocks; ++b) {
    const bool listens =
        heard && (sidechainGate || BlockSwitch(b, BlockParam::kVocoder) ||
                  BlockSwitch(b, BlockParam::kSidechainFM) || BlockSwitch(b, BlockParam::kSidechainAM));
    synth.SetSidechain(b, listens ? heard[0].data() : nullptr, listens ? heard[1].data() : nullptr);
  }
}

uint32_t AudioEngine::HeardBlocks() const {
  uint32_t soloed = 0;
  for (int b = 0; b < kNumBlocks; ++b) soloed |= BlockSwitch(b, BlockParam::kSolo) ? 1u << b : 0;
  // Blocks 0 and 2 soloed give 5, and no solo anywhere gives all eight bits. A soloed track
  // without a soloed block gives 0: then no block is heard.
  return soloed || (sequencer && sequencer->IsAnyTrackSoloed()) ? soloed : 0xFF;
}

// Gives the loudest frame of each channel. What isn't finite stays out of the mix.
std::array<double, 2> AudioEngine::CleanBlock(int block, int frames) {
  std::array<double, 2> peaks{};
  for (int c = 0; c < 2; ++c) {
    float* row = synth.Output(block, c);
    float side = Rows().Peak(row, frames);
    // The peak doubles as the test, so a row is searched for bad samples only when its peak isn't
    // finite, and is then measured again.
    if (!std::isfinite(side)) {
      std::replace_if(
          row, row + frames, [](float x) { return !std::isfinite(x); }, 0.f);
      side = Rows().Peak(row, frames);
    }
    peaks[static_cast<size_t>(c)] = side;
  }
  return peaks;
}

// A block that begins does so at its gain: only what is heard already has to glide there.
void AudioEngine::MixBlocks(const Slice& slice, uint32_t heard) {
  uint32_t sounds = 0;
  for (int b = 0; b < kNumBlocks; ++b) sounds |= mPeaks[b] != 0 ? 1u << b : 0;
  // What the effects take is left out of the direct mix: its gain becomes 0, and a block that
  // sounded in the last slice glides there.
  if (effects) heard &= ~effects->Takes(sounds);
  for (int b = 0; b < kNumBlocks; ++b) {
    if (!(sounds >> b & 1)) continue;
    const double gain = heard >> b & 1 ? synth.HeardShare(b) : 0;
    Glide& glide = mBlockGains[b];
    if (glide.Target() != gain) glide.To(gain);
    if (!(mSounded >> b & 1)) glide.Arrive();
    const float *left = synth.Output(b, 0), *right = synth.Output(b, 1);
    int i = 0;
    // Sample by sample only while the gain moves; the rest of the slice has one gain and goes
    // through AddScaled.
    for (; i < slice.frames && glide.Moving(); ++i) {
      const double now = glide.Next();
      slice.left[i] += now * left[i];
      slice.right[i] += now * right[i];
    }
    AddScaled(slice.left + i, left + i, glide.Value(), slice.frames - i);
    AddScaled(slice.right + i, right + i, glide.Value(), slice.frames - i);
  }
  mSounded = sounds;
}

void AudioEngine::Capture(const Slice& slice) {
  const int block = mView.capturedBlock;
  if (block < 0) return;
  constexpr double kFarthest = 0.25;  // that a sample moves within a slice without having jumped
  const auto now = synth.Block(block).GetSamplePlace();
  // From 0.9 to 0.1 is a move of 0.8 and so a jump, even within the same note.
  const bool goesOn = now.note == mCaptured.note && std::fabs(now.place - mCaptured.place) <= kFarthest;
  mView.capture.TryPush(slice.left, slice.right, slice.frames, static_cast<float>(mCaptured.place),
                        static_cast<float>(now.place), goesOn);
  mCaptured = now;
}

void AudioEngine::ShowBlock(int block, const std::array<double, 2>& peaks) {
  std::atomic<float>* const levels[] = {&mView.mSeqMeters[EngineView::kBlock + block],
                                        &mView.mBlockLevels[block][0], &mView.mBlockLevels[block][1]};
  const double now[] = {mPeaks[block], peaks[0], peaks[1]};
  const bool on = BlockSwitch(block, BlockParam::kOscOn);
  for (int i = 0; i < 3; ++i) {
    // A block that is switched off shows 0 at once instead of falling.
    if (on) {
      ShowLevel(*levels[i], now[i]);
    } else {
      levels[i]->store(0, std::memory_order_relaxed);
    }
  }
}

void AudioEngine::ShowWave(int block, int frames) {
  if (!(mView.shownBlocks.load(std::memory_order_relaxed) >> block & 1)) return;
  const auto [latest, before] = synth.Block(block).GetVideoScopeCycleAges();
  const bool isSilent = mPeaks[block] == 0;  // then the rows may hold anything
  const float *left = isSilent ? nullptr : synth.Output(block, 0), *right = synth.Output(block, 1);
  mView.waves.blocks[block].Write(left, right, frames, 1, latest, before);
}

// Peaks fall slowly enough to be seen.
void AudioEngine::ShowLevel(std::atomic<float>& level, double peak) {
  const double before = level.load(std::memory_order_relaxed), fallen = before * mFall;
  if (peak == 0 && before == 0) return;
  // With mFall at 0.95, a level of 0.5 falls to 0.475, while a louder peak is shown at once. Below
  // 1e-6 it becomes 0, so that the fall ends and the return above takes over.
  level.store(static_cast<float>(std::max(peak, fallen > 1e-6 ? fallen : 0)), std::memory_order_relaxed);
}
