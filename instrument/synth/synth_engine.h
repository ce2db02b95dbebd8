#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <memory>
#include <span>
#include <vector>

#include "instrument/synth/arpeggiator/arp_links.h"
#include "instrument/synth/block_schedule.h"
#include "instrument/synth/mod_value.h"
#include "instrument/synth/route_fade.h"
#include "instrument/synth/tails.h"
#include "instrument/synth/velmora_dsp.h"

class ArpEnsemble;

// Effects that a block's signal passes before it reaches the blocks that it feeds. What they add to it is
// shared by all notes over there. [audio thread]
class IModulatorEffects {
 public:
  virtual ~IModulatorEffects() = default;
  virtual bool TakesModulator(int block) const = 0;
  // Up to kPieceFrames frames, in place; also while the block rests, for effects that still ring.
  virtual void ProcessModulator(int block, const SongClock& transport, float* left, float* right,
                                int frames) = 0;
};

// Moves what all blocks follow, piece by piece, so that the length of a buffer can't be heard.
class IPieceControl {
 public:
  virtual ~IPieceControl() = default;
  virtual void BeginPiece(int frames) = 0;
};

// The eight oscillator blocks with the routes between them. Knows nothing of the rest of the instrument: the
// audio callback and the tests drive it alike.
class SynthEngine {
 public:
  static constexpr int kBlocks = kNumSynthBlocks;
  static constexpr int kMaxFrames = 1024;

  SynthEngine();
  ~SynthEngine();

  VelmoraDSP<double>& Block(int block) { return mBlocks[block]; }
  const VelmoraDSP<double>& Block(int block) const { return mBlocks[block]; }

  void Reset(double sampleRate);

  // Some routes need memory, which the audio thread can't make. Until it is there they stay silent. Ask now
  // and then from another thread, and hand over what comes while the audio thread can't run. Null: nothing is
  // missing.
  struct RouteRoom;
  std::shared_ptr<RouteRoom> MakeRoom() const;
  // What these routes will need: a new sound brings it along. `spectral` has a bit for each block whose
  // "Blend" can reach its last step.
  std::shared_ptr<RouteRoom> MakeRoom(const BlockRoutings& routings, uint32_t spectral) const;
  void TakeRoom(RouteRoom& room);
  // Both at once, for a thread that may take its time.
  void MakeAllRoom();

  // Signals from outside for the next call of Process: of the vocoder and of "SC-FM" and "SC-AM". Null for
  // none.
  void SetSidechain(int block, const float* left, const float* right) { mSidechains[block] = {left, right}; }

  // Arpeggiators. The links are swapped in.
  void FollowArps(const ArpFollowing& following);
  void SwapStepTriggers(StepTriggerLinks& links);
  // Lets those that follow know what their leaders' knobs say. Before the notes of a buffer, since it may end
  // what sounds.
  void UpdateArps();
  void RestartArps();  // the song starts

  IPieceControl* control = nullptr;

  // [audio thread] Renders all blocks; at most kMaxFrames. The transport is that of the first frame.
  void Process(const SongClock& transport, int frames);

  IModulatorEffects* modulatorEffects = nullptr;

  // The rest is as the last call of Process left it. Channel 0 is left.
  const float* Output(int block, int channel) const { return mOutputs[2 * block + channel].data(); }
  float* Output(int block, int channel) { return mOutputs[2 * block + channel].data(); }
  // Whether a block gave anything but silence.
  bool Sounded(int block) const { return mSounded >> block & 1; }
  bool AnySounded() const { return mSounded != 0; }
  // The peak of a block's output, falling slowly: what other blocks' parameters follow.
  double OutputLevel(int block) const { return mLevels[block].Value(); }
  // Whether a block is heard only through others.
  bool IsModulator(int block) const { return ::IsBlockModulator(mRoutings[block], block); }
  // How much of a block is heard by itself. One that does nothing but blend goes over into the others while
  // "Blend" rises to 1.
  double HeardShare(int block) const;
  const BlockSchedule& Schedule() const { return mSchedule; }

  // What notes need at once when they start.
  std::vector<std::span<const std::byte>> Memory() const;

 private:
  std::shared_ptr<RouteRoom> MakeRoom(uint64_t lanes, uint64_t spectra) const;
  void Route();
  void OpenRoutes();
  void FadeRoutes(int n);
  void RenderPiece(const SongClock& transport, int first, int n);
  void RenderLevel(const BlockLevel& level, const SongClock& transport, int first, int n);
  void FollowLevel(int block, int first, int n);
  void SendThroughEffects(int block, const SongClock& transport, int first, int n);

  std::unique_ptr<VelmoraDSP<double>[]> mBlocks;
  std::unique_ptr<ArpEnsemble> mArps;
  struct FilterJobs;
  std::unique_ptr<FilterJobs> mFilterJobs;
  std::vector<std::vector<float>> mOutputs;
  uint32_t mSounded = 0;
  uint32_t mInEffects = 0;  // modulators, bit by bit
  int mFrames = 0;          // of the last call of Process
  std::array<std::array<const float*, 2>, kBlocks> mSidechains{};
  BlockRoutings mRoutings;                                     // what the knobs ask for
  BlockRoutings mHeardRoutings;                                // the same with what fades out
  std::atomic<uint64_t> mMissingLanes{0}, mMissingSpectra{0};  // bit 8 * from + to
  std::atomic<uint64_t> mMadeLanes{0}, mMadeSpectra{0};        // likewise
  BlockSchedule mSchedule;
  struct FadingRoute {
    bool open = false;  // what the knobs ask for
    RouteFade fade;
    bool Heard() const { return open || !fade.Is(false); }
  };
  // For each block, each one that it may feed, and each way to do so.
  std::array<std::array<std::array<FadingRoute, kNumVoiceSignals>, kBlocks>, kBlocks> mRoutes{};
  uint32_t mFeeds = 0;  // blocks with a route that is open or fades out, bit by bit
  bool mRoutesMove = false;
  std::array<ParamRamp, kBlocks> mLevels;
  std::array<Row, kBlocks> mLevelRows;
  std::array<ModValue, kBlocks> mLevelControls;
  std::array<std::array<Follower, kNumVoiceSignals>, kBlocks> mSendGains;
  double mSampleRate = 44100;
  int64_t mPosition = 0;  // frames rendered since the last reset
};
