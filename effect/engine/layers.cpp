/*
 * Plays the layers from MIDI and adds them to the track, which is also their sidechain. Render
 * cuts the buffer into slices that the synth can take. RenderSlice copies the track, lets the
 * synth run, which reaches BeginPiece through its control pointer, and has Mix add the layers that
 * may be heard. The master values are moved once for all layers and told to the blocks when they
 * change. Levels and steps are atomics, for readers on other threads.
 */
#include "effect/engine/layers.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "framework/plugin/midi_msg.h"
#include "instrument/numbers/effect_ids.h"
#include "instrument/synth/waves/custom_waveform.h"

using iplug::IMidiMsg;

namespace velmora_fx {
namespace {

constexpr double kMeterFallSeconds = 0.2;
constexpr float kLevel = 0.70710678f;  // of a layer beside the track

}  // namespace

std::unique_ptr<Modulation> ModulationOf(const LinkModel& links, int layer) {
  std::vector<ModLink> list;
  for (const Link& link : links.ToBlock(layer)) {
    // Links name a parameter by its number in the plug-in's list, a block by its own number.
    const int param = kVelmoraFXParams.PlaceOf(link.param).param;
    if (param == BlockParam::kCrushMix || param == BlockParam::kBlend) continue;  // mean something else here
    list.push_back({ModSourceOf(link.source), param, static_cast<float>(link.amount)});
  }
  return std::make_unique<Modulation>(list);
}

Layers::Layers() {
  for (int l = 0; l < kNumBlocks; ++l) mLayers.emplace_back(mSynth.Block(l));
  for (std::vector<float>& row : mInput)
    row.resize(SynthEngine::kMaxFrames + 8);  // blocks read rows in eights
  // NaN equals nothing, not even itself, so the first piece tells the blocks all master values.
  mTold.fill(std::numeric_limits<double>::quiet_NaN());
  mSynth.control = this;
}

void Layers::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  mSynth.Reset(sampleRate);
  mMaster.Arrive();
}

void Layers::SetParam(int number, double value) {
  const ParamPlace place = kVelmoraFXParams.PlaceOf(number);
  if (place.block >= 0) {
    mLayers[static_cast<size_t>(place.block)].SetParam(place.param, value);
  } else if (number >= MasterValues::kFirst && number < MasterValues::kFirst + MasterValues::kCount) {
    // Only the knob is stored here. The blocks get the value from BeginPiece, with what the links
    // add to it.
    mMaster.SetKnob(number, value);
  } else if (number >= GlobalParam::kPitchBendRange && number <= GlobalParam::kPolyphony) {
    // Relies on these parameters being numbered in one run, from the first name to the last.
    for (int l = 0; l < kNumBlocks; ++l) mSynth.Block(l).SetParam(number, value);
  }
}

void Layers::SwapLinks(Links& links) {
  // What was in use goes back through `links`, so the caller can free it away from the audio
  // thread.
  std::swap(mMaster.links, links.masters);
  for (int l = 0; l < kNumBlocks; ++l) {
    auto& modulation = links.layers[static_cast<size_t>(l)];
    // An empty entry leaves the layer's modulation as it is.
    if (modulation) modulation = mSynth.Block(l).SwapModulation(std::move(modulation));
    mSynth.Block(l).FollowLfos(links.lfos[static_cast<size_t>(l)]);
  }
}

Layers::Wave Layers::KeepWave(int layer, int wave, const std::vector<double>& table) {
  ::CustomWaveform shape;
  shape.table = table;
  return mSynth.Block(layer).KeepDrawnWave(wave, shape);
}

// Wheels belong to all layers. Each of them decides for itself about notes.
void Layers::ProcessMidiMsg(const IMidiMsg& msg) {
  for (int l = 0; l < kNumBlocks; ++l) {
    VelmoraDSP<double>& block = mSynth.Block(l);
    // Set in the block before it sees the message itself. The mod wheel's 0 to 127 becomes 0 to 1,
    // so 64 is about 0.504.
    if (msg.StatusMsg() == IMidiMsg::kPitchWheel) block.mPitchBendValue = msg.PitchWheelValue();
    if (msg.StatusMsg() == IMidiMsg::kControlChange && msg.mData1 == IMidiMsg::kModWheel)
      block.mModWheelValue = msg.mData2 / 127.0;
    block.ProcessMidiMsg(msg);
  }
}

bool Layers::IsAtRest() const {
  for (int l = 0; l < kNumBlocks; ++l) {
    if (!mSynth.Block(l).IsAtRest()) return false;
  }
  return true;
}

void Layers::FreeUnused() {
  for (int l = 0; l < kNumBlocks; ++l) mSynth.Block(l).FreeUnused();
}

// --- Sound

void Layers::BeginPiece(int frames) {
  MasterValues::Sources sources;
  int lead = -1;
  for (int l = 0; l < kNumBlocks; ++l) {
    // The first layer that sounds leads: its wheels and note values move the masters for all. When
    // none sounds, the first block stands in.
    if (lead < 0 && mSynth.OutputLevel(l) > 0) lead = l;
    sources.lfos[static_cast<size_t>(l)] = mSynth.Block(l).GetLfoOutputs();
  }
  sources.performance = mSynth.Block(std::max(lead, 0)).GetPerformance();
  mMaster.Move(sources, frames, mSampleRate);
  for (int i = 0; i < MasterValues::kCount; ++i) {
    const int param = MasterValues::kFirst + i;
    const double value = mMaster.Now().Value(param);
    // Stores the new value and compares the old one in one go, so knobs at rest cost the blocks
    // nothing.
    if (std::exchange(mTold[static_cast<size_t>(i)], value) == value) continue;
    for (int l = 0; l < kNumBlocks; ++l) mSynth.Block(l).SetParam(param, value);
  }
}

void Layers::Render(double* left, double* right, int frames, SongClock clock) {
  for (int done = 0; done < frames;) {
    // The rows of mInput are sized for this length, so a longer slice would write past their end.
    const int count = std::min(SynthEngine::kMaxFrames, frames - done);
    RenderSlice(left + done, right + done, count, clock);
    clock.beat += count / mSampleRate * clock.BeatsPerSecond();
    done += count;
  }
}

void Layers::RenderSlice(double* left, double* right, int frames, const SongClock& clock) {
  double* const rows[] = {left, right};
  // Turns the track into the floats that the sidechain takes, and does so before Mix adds the
  // layers to the same rows.
  for (size_t side = 0; side < 2; ++side) std::copy_n(rows[side], frames, mInput[side].begin());
  for (int l = 0; l < kNumBlocks; ++l) mSynth.SetSidechain(l, mInput[0].data(), mInput[1].data());
  // Before Process, because the masters move piece by piece while it runs.
  mMaster.BeginSlice();
  mSynth.Process(clock, frames);
  // Solo counts only in a layer that is on; a solo layer that is switched off doesn't mute the
  // others.
  const bool anySolo = std::any_of(mLayers.begin(), mLayers.end(), [](const VelmoraFXDSP<double>& layer) {
    return layer.IsOn() && layer.IsSolo();
  });
  for (int l = 0; l < kNumBlocks; ++l) {
    Mix(l, !anySolo || mLayers[static_cast<size_t>(l)].IsSolo(), rows, frames);
    // One higher than the step, so that the initial zero already reads as -1 in PlayingStep.
    mSteps[static_cast<size_t>(l)].store(mSynth.Block(l).PlayingStep() + 1, std::memory_order_relaxed);
  }
}

void Layers::Mix(int layer, bool isHeard, double* const* rows, int frames) {
  const float gate = mLayers[static_cast<size_t>(layer)].Gate();
  const float* const sound[] = {mSynth.Output(layer, 0), mSynth.Output(layer, 1)};
  std::array<float, 2> peaks{};
  // For a layer that is muted or silent the loop doesn't run, but its meters still fall below.
  for (int i = 0; mSynth.Sounded(layer) && isHeard && i < frames; ++i) {
    const std::array<float, 2> now{kLevel * sound[0][i], kLevel * sound[1][i]};
    const float loudest = std::max(std::fabs(now[0]), std::fabs(now[1]));
    // The louder side decides for both, which keeps the stereo image: with a gate of 0.1, sides of
    // 0.05 and 0.2 are both added. A frame that isn't finite is dropped, as it would stay in the
    // effects' memory.
    if (loudest < gate || !std::isfinite(now[0] + now[1])) continue;
    for (size_t side = 0; side < 2; ++side) {
      rows[side][i] += now[side];
      peaks[side] = std::max(peaks[side], std::fabs(now[side]));
    }
  }
  // Makes the fall independent of the slice length: 480 frames at 48000 Hz leave exp(-0.05), about
  // 95 percent.
  const auto fall = static_cast<float>(std::exp(-frames / (kMeterFallSeconds * mSampleRate)));
  for (size_t side = 0; side < 2; ++side) {
    std::atomic<float>& level = mLevels[2 * static_cast<size_t>(layer) + side];
    const float fallen = level.load(std::memory_order_relaxed) * fall;
    level.store(std::max(peaks[side], fallen > 1e-6f ? fallen : 0), std::memory_order_relaxed);
  }
}

}  // namespace velmora_fx
