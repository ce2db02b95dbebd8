#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "effect/engine/effect_rows.h"
#include "effect/engine/layer_lfos.h"
#include "effect/engine/layers.h"
#include "effect/engine/ring_out.h"
#include "instrument/effects/output_stage.h"
#include "instrument/links/master_values.h"

namespace velmora_fx {

// What links follow, as it is heard now. [written by the audio thread, read by any]
struct LiveSources {
  std::array<std::atomic<float>, 8> macros{};                        // with what moves them
  std::array<std::array<std::atomic<float>, 4>, kNumBlocks> lfos{};  // of each layer
};

// The road of the sound, from the host's input to its output. [audio thread], or whoever stands in for it
// while no sound runs. Others only read the levels and the tail.
class EffectEngine {
 public:
  EffectEngine();

  // Silent, with every knob where it was turned to.
  void Reset(double sampleRate);
  // The next values belong to another sound: macros don't glide there.
  void BeginAnew() {
    mBeginsAnew = true;
    if (mLayers) mLayers->BeginAnew();
  }
  void SetParam(int number, double value);  // plain, by its number in the plug-in's list

  // What moves macros and effects. All finished, to be swapped.
  struct Links {
    std::vector<Link> masters;
    FXLinks effects;
    std::array<uint32_t, kNumBlocks> lfos{};  // those that lead there, bit by bit
  };
  void SwapLinks(Links& links);
  void SetOrder(const EffectRows::Order& order);
  void TakeRoom(FXRoom& room) { mRows.TakeRoom(room); }
  void SwapWaves(LayerLfos::Waves& waves) { mLfos.SwapWaves(waves); }

  // What notes play, once there is a need for it; see Layers. It gets all values anew.
  void TakeLayers(std::unique_ptr<Layers>& layers) { mLayers.swap(layers); }
  Layers* Notes() const { return mLayers.get(); }
  void ProcessMidiMsg(const iplug::IMidiMsg& msg);

  // In place.
  void Render(double* left, double* right, int frames, SongClock clock);

  int TailFrames() const { return mTailFrames.load(std::memory_order_relaxed); }         // [any thread]
  const LiveSources& Live() const { return mLive; }                                      // likewise
  float Level(int side) const { return mLevels[side].load(std::memory_order_relaxed); }  // likewise

 private:
  // Knobs that move are heard in steps of this length, wherever the host's buffers begin.
  static constexpr int kStep = 32;

  void Settle();
  void WakeUp();
  void RenderPieces(double* left, double* right, int frames, SongClock clock);
  void RenderEffects(double* left, double* right, int frames, SongClock& clock);
  FXSources Move(const SongClock& clock, int frames);
  void ShowSources(const FXSources& now);
  void UpdateTail();
  void ShowLevels(const double* left, const double* right, int frames);

  double mSampleRate = 44100, mTempo = 120;
  MasterValues mMaster;
  LayerLfos mLfos;
  std::array<double, 7> mPlayed{};  // wheels, and what else comes with notes
  std::unique_ptr<Layers> mLayers;
  EffectRows mRows;
  EffectRows::Order mOrder{kDefaultFXStages};
  FXValues mValues;
  Links mLinks;
  FXTail mTail;
  RingOut mRingOut;
  OutputStage mOutput;
  bool mIsFresh = true;  // the effects are silent: what is turned now is there at once
  bool mHasNews = true;  // some value hasn't reached its effect yet
  int mStepLeft = 0;     // frames
  bool mTailChanged = true, mBeginsAnew = false;
  std::atomic<int> mTailFrames{0};
  std::array<std::atomic<float>, 2> mLevels{};
  LiveSources mLive;
};

}  // namespace velmora_fx
