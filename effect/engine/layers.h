#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include "effect/engine/velmora_fx_dsp.h"
#include "instrument/links/master_values.h"
#include "instrument/synth/modulation.h"
#include "instrument/synth/synth_engine.h"

namespace iplug {
struct IMidiMsg;
}

namespace velmora_fx {

// What moves in a layer, as a finished list. Made outside the audio thread.
std::unique_ptr<Modulation> ModulationOf(const LinkModel& links, int layer);

// The eight layers: what notes play into the effects. They take 24 MB, so they are made when the first note
// comes, and not on the audio thread. [audio thread] otherwise, or while no sound runs
class Layers final : private IPieceControl {
 public:
  Layers();

  void Reset(double sampleRate);
  void SetParam(int number, double value);  // by its number in the plug-in's list
  void BeginAnew() { mMaster.Arrive(); }    // the next values belong to another sound
  // All finished, to be swapped.
  struct Links {
    std::array<std::unique_ptr<Modulation>, kNumBlocks> layers;
    std::vector<Link> masters;
    std::array<uint32_t, kNumBlocks> lfos{};  // those that lead there, bit by bit
  };
  void SwapLinks(Links& links);
  // 0 to 3 of the LFOs, 4 of the oscillator.
  using Wave = std::shared_ptr<const DrawnWave>;
  Wave KeepWave(int layer, int wave, const std::vector<double>& table);  // [not the audio thread]
  void PutWave(int layer, int wave, Wave drawn) { mSynth.Block(layer).PutDrawnWave(wave, std::move(drawn)); }

  void ProcessMidiMsg(const iplug::IMidiMsg& msg);
  // Adds them to the rows, which hold what the vocoder listens to.
  void Render(double* left, double* right, int frames, SongClock clock);
  bool IsAtRest() const;
  std::array<double, 7> Performance() const {
    return mSynth.Block(0).GetPerformance();
  }  // what effects follow

  // [any thread] Peaks that fall slowly.
  float Level(int layer, int side) const { return mLevels[2 * layer + side].load(std::memory_order_relaxed); }
  int PlayingStep(int layer) const {  // of the arpeggiator, -1 while it is off
    return mSteps[static_cast<size_t>(layer)].load(std::memory_order_relaxed) - 1;
  }
  void FreeUnused();  // [idle tick]

 private:
  void BeginPiece(int frames) override;
  void RenderSlice(double* left, double* right, int frames, const SongClock& clock);
  void Mix(int layer, bool isHeard, double* const* rows, int frames);

  SynthEngine mSynth;
  std::vector<VelmoraFXDSP<double>> mLayers;
  MasterValues mMaster;
  std::array<double, MasterValues::kCount> mTold;  // what the blocks know of it
  std::array<std::vector<float>, 2> mInput;
  std::array<std::atomic<float>, 2 * kNumBlocks> mLevels{};
  std::array<std::atomic<int>, kNumBlocks> mSteps{};  // from 1 on
  double mSampleRate = 44100;
};

}  // namespace velmora_fx
