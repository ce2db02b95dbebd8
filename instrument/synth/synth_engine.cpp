/*
 * Renders blocks that modulate and blend into each other, each to a left and a right row of its
 * own. Process has Route work out who feeds whom, then cuts the buffer at the grid of pieces; each
 * piece runs the arpeggiators, the schedule's levels in order and last the blocks that are off.
 * mRoutings holds what the settings ask for, and mHeardRoutings adds routes that still fade out.
 * Blends need memory that OpenRoutes only requests in bit masks: MakeRoom allocates it and
 * TakeRoom swaps it in, and until then the blend stays closed.
 */
#include "instrument/synth/synth_engine.h"

#include <algorithm>
#include <cmath>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/arpeggiator/arp_ensemble.h"
#include "instrument/synth/block_core.h"
#include "instrument/synth/sends.h"
#include "support/dsp/sinc_table.h"

namespace {
// The time in which a level falls to 1/e, about 37 percent.
constexpr double kLevelFallSeconds = 0.1;
}

// Filters what the voices of some blocks have given, as much as possible at once.
struct SynthEngine::FilterJobs {
  std::array<FilterJob, kBlocks> jobs;
  std::array<FilterChannel, 2 * kVoiceGroup * kBlocks> channels;

  void Run() {
    for (FilterJob& job : jobs) {
      int count = 0;
      // Gathers the channels of all jobs with the same setup and length, the job itself included.
      // Setting their counts to 0 keeps them from being filtered again when the outer loop reaches
      // them.
      for (FilterJob& other : jobs) {
        if (other.count == 0 || other.setup != job.setup || other.frames != job.frames) continue;
        std::copy_n(other.channels.begin(), other.count, &channels[count]);
        count += std::exchange(other.count, 0);
      }
      ProcessFilters(job.setup, channels.data(), count, job.frames);
    }
  }
};

SynthEngine::SynthEngine()
    : mBlocks(std::make_unique<VelmoraDSP<double>[]>(kBlocks)),
      mFilterJobs(std::make_unique<FilterJobs>()),
      mOutputs(2 * kBlocks, std::vector<float>(kMaxFrames + 8)) {  // rows are read in eights
  for (int b = 0; b < kBlocks; ++b) {
    // Each block gets pointers to the outputs of all blocks and to the fades of the blends that
    // come in. Route relies on the latter: it adds blends without a fade.
    BlockState& state = mBlocks[b].mCore->state;
    state.index = b;
    for (int k = 0; k < kBlocks; ++k) {
      state.outputs[k] = &mBlocks[k].mCore->state.output;
      state.inputs.blendFades[k] = &mRoutes[k][b][kSendBlend].fade;
    }
  }
  std::array<BlockCore*, kBlocks> cores;
  for (int b = 0; b < kBlocks; ++b) cores[b] = mBlocks[b].mCore.get();
  mArps = std::make_unique<ArpEnsemble>(cores);
  GetAWTables();  // no note has to wait for them
  GetSampleSinc();
}

SynthEngine::~SynthEngine() = default;

static std::vector<SpectralBlend> MakeSpectra(double sampleRate) {
  std::vector<SpectralBlend> spectra;
  spectra.reserve(VelmoraDSP<double>::kMaxVoices);
  for (int i = 0; i < VelmoraDSP<double>::kMaxVoices; ++i) spectra.emplace_back(sampleRate);
  return spectra;
}

void SynthEngine::FollowArps(const ArpFollowing& following) {
  mArps->Follow(following);
}
// The caller gets the old links back, so it is the one to free them.
void SynthEngine::SwapStepTriggers(StepTriggerLinks& links) {
  std::swap(mArps->triggers, links);
}
void SynthEngine::UpdateArps() {
  mArps->Update();
}
void SynthEngine::RestartArps() {
  for (int b = 0; b < kBlocks; ++b) mBlocks[b].mCore->arp.RestartClock();
}

void SynthEngine::Reset(double sampleRate) {
  // A rate of 0 or below keeps the last one. Spectra are made for a certain rate and must be made
  // anew, but only on routes that already have them.
  if (sampleRate > 0 && sampleRate != mSampleRate) {
    mSampleRate = sampleRate;
    for (int b = 0; b < kBlocks; ++b) {
      for (auto& spectra : mBlocks[b].mCore->state.inputs.spectral)
        if (!spectra.empty()) spectra = MakeSpectra(sampleRate);
    }
  }
  for (int b = 0; b < kBlocks; ++b) mBlocks[b].Reset(mSampleRate);
  for (ParamRamp& level : mLevels) level.Jump(0);
  mLevelControls.fill({});
  mPosition = 0;
}

// Call it with no more than kMaxFrames frames, the length of the output rows.
void SynthEngine::Process(const SongClock& transport, int frames) {
  Route();
  for (int b = 0; b < kBlocks; ++b) {
    const VelmoraDSP<double>& block = mBlocks[b];
    block.mCore->wheels = {block.mPitchBendValue, block.mModWheelValue, block.mBreathValue};
  }
  // Clears what the last call left, so it has to come before mSounded and mFrames are set for this
  // one.
  for (int b = 0; b < kBlocks; ++b) {
    for (int c = 0; Sounded(b) && c < 2; ++c) std::fill_n(mOutputs[2 * b + c].begin(), mFrames, 0.f);
  }
  mSounded = 0;
  mFrames = frames;
  for (int first = 0; first < frames;) {
    // At position 100, a buffer of 200 frames becomes pieces of 28, 128 and 44 frames.
    const int toGrid = kPieceFrames - static_cast<int>(mPosition % kPieceFrames);
    const int n = std::min(toGrid, frames - first);
    SongClock now = transport;
    // The transport tells the beat of the buffer's first frame; each piece needs its own. At tempo
    // 120 and 48000 Hz, a piece that begins at frame 480 is 0.02 beats later.
    now.beat += first / mSampleRate * transport.BeatsPerSecond();
    RenderPiece(now, first, n);
    first += n;
    mPosition += n;
  }
}

// Runs once per buffer, so settings and routes hold for all of its pieces. It reads the settings,
// opens the routes, builds the schedule and then connects senders with receivers.
void SynthEngine::Route() {
  uint32_t outputsUsed = 0;
  for (int b = 0; b < kBlocks; ++b) {
    const BlockState& state = mBlocks[b].mCore->state;
    const BlockSettings& s = state.settings;
    BlockRouting& routing = mRoutings[b];
    routing = {s.on, static_cast<uint32_t>(s.sendTo), s.dfm, s.afm, s.am};
    // A blend of 0 still needs its route when something modulates it.
    routing.blend = s.blend > 0 || state.modulation.Links(BlockParam::kBlend);
    routing.outputsUsed = state.modulation.Used() >> ModSource::kBlockOutput & 0xFF;
    if (s.on) outputsUsed |= routing.outputsUsed;
  }
  // Fills mHeardRoutings, from which the schedule is made: a route that fades out must keep its
  // place in the order until it is silent.
  OpenRoutes();
  mSchedule = BuildOSCDAGSchedule(mHeardRoutings);
  mArps->Pair(mRoutings);

  mInEffects = 0;
  // All blocks are reset before the next loop connects any, since a block can feed one with a
  // lower number, whose inputs would otherwise be wiped again.
  for (int b = 0; b < kBlocks; ++b) {
    BlockState& state = mBlocks[b].mCore->state;
    state.outputWanted = outputsUsed >> b & 1;
    state.fed = false;
    state.inputs.sources.fill(nullptr);
    for (SendTargets& targets : state.sends) targets.count = 0;
    if (modulatorEffects && mRoutings[b].on && IsModulator(b) && modulatorEffects->TakesModulator(b))
      mInEffects |= 1u << b;
  }
  for (int b = 0; b < kBlocks; ++b) {
    BlockState& from = mBlocks[b].mCore->state;
    for (int k = 0; k < kBlocks && (mFeeds >> b & 1); ++k) {
      BlockState& to = mBlocks[k].mCore->state;
      const bool shared = from.pattern >= 0 && to.pattern != from.pattern;
      const auto add = [&](VoiceSignal kind, LaneBus& bus) {
        const FadingRoute& route = mRoutes[b][k][kind];
        if (!route.Heard()) return;
        to.fed = true;
        to.inputs.sources[b] = &from;
        // A blend goes without its fade because the receiver has a pointer to it, set in the
        // constructor.
        from.sends[kind].Add(bus, shared, kind == kSendBlend ? nullptr : &route.fade);
      };
      add(kSendDFM, to.inputs.dfm);
      add(kSendAFM, to.inputs.afm);
      add(kSendAM, to.inputs.am);
      add(kSendBlend, to.inputs.blend[b]);
    }
  }
}

// How much of a block is heard directly. One that doesn't modulate is heard in full, one with an
// FM or AM route not at all. One that only blends keeps the rest: a blendMode of 0.25 leaves 0.75,
// and 1 or more leaves nothing.
double SynthEngine::HeardShare(int block) const {
  if (!IsModulator(block)) return 1;
  const BlockRouting& routing = mRoutings[block];
  if (routing.dfm || routing.afm || routing.am) return 0;
  return std::clamp(1.0 - mBlocks[block].mCore->state.blendMode.At(0), 0.0, 1.0);
}

// Sets the goal of each route's fade and notes which routes are still heard. It starts from the
// wanted routings and only adds to them, so a block that was just turned off counts as on while
// its routes fade. What blends lack in memory is written to the masks, as nothing may be allocated
// here.
void SynthEngine::OpenRoutes() {
  uint64_t missingLanes = 0, missingSpectra = 0;
  mHeardRoutings = mRoutings;
  mRoutesMove = false;
  const uint32_t fedBefore = std::exchange(mFeeds, 0);
  for (int b = 0; b < kBlocks; ++b) {
    // Who feeds nobody has no routes to open. Those of before are followed until they are silent.
    const bool feeds = IsModulator(b) || (fedBefore >> b & 1);
    for (int k = 0; feeds && k < kBlocks; ++k) {
      if (k == b) continue;
      const BlockRouting& routing = mRoutings[b];
      BlockRouting& heard = mHeardRoutings[b];
      const BlockCore &from = *mBlocks[b].mCore, &to = *mBlocks[k].mCore;
      const bool joined = routing.on && mRoutings[k].on && routing.sendTo >> k & 1;
      const auto open = [&](VoiceSignal kind, bool wanted, bool& isHeard) {
        FadingRoute& route = mRoutes[b][k][kind];
        route.open = wanted;
        // What is silent needs no fade. A blend with silence is heard all the same.
        if (!from.HasVoices() && (kind != kSendBlend || !to.HasVoices())) route.fade.Jump(wanted);
        // Is also asks that the last piece stood still. A fade that has just arrived is thus moved
        // once more, or the next piece would repeat its last slide.
        mRoutesMove |= !route.fade.Is(wanted);
        if (!route.Heard()) return;
        mFeeds |= 1u << b;
        heard.on = isHeard = true;
        heard.sendTo |= 1u << k;
      };
      open(kSendDFM, joined && routing.dfm, heard.dfm);
      open(kSendAFM, joined && routing.afm, heard.afm);
      open(kSendAM, joined && routing.am, heard.am);

      // Without lanes the blend stays closed; missing spectra are only requested and don't hold it
      // back.
      const bool blends = joined && routing.blend, hasRoom = to.state.inputs.blend[b].HasRoom();
      const bool spectral = from.state.settings.blend > int{BlendMode::kFold} ||
                            from.state.modulation.Links(BlockParam::kBlend);
      // A bit for each pair, the sender counting in steps of kBlocks: with 8 blocks, 2 to 5 is bit
      // 21. MakeRoom and TakeRoom use the same numbering.
      const uint64_t route = uint64_t{1} << (kBlocks * b + k);
      if (blends && !hasRoom) missingLanes |= route;
      if (blends && spectral && to.state.inputs.spectral[b].empty()) missingSpectra |= route;
      open(kSendBlend, blends && hasRoom, heard.blend);
    }
  }
  // Relaxed order is enough: the masks are mere requests, and no other data is handed over through
  // them.
  mMissingLanes.store(missingLanes, std::memory_order_relaxed);
  mMissingSpectra.store(missingSpectra, std::memory_order_relaxed);
}

void SynthEngine::FadeRoutes(int n) {
  if (!mRoutesMove) return;
  const float way = 2 * mBlocks[0].mCore->state.smoothing.Way(n);
  for (auto& targets : mRoutes) {
    for (auto& kinds : targets) {
      for (FadingRoute& route : kinds) route.fade.Move(route.open, way, n);
    }
  }
}

// Memory for blends, made apart from the engine and then exchanged with what it has.
struct SynthEngine::RouteRoom {
  struct Route {
    int from, to;
    LaneBus lanes;
    std::vector<SpectralBlend> spectra;
  };
  std::vector<Route> routes;
};

// For the routes that the last Route found without room.
std::shared_ptr<SynthEngine::RouteRoom> SynthEngine::MakeRoom() const {
  return MakeRoom(mMissingLanes, mMissingSpectra);
}

// The same ahead of time, for routings that aren't in use yet. `spectral` has a bit for each
// sender whose blends need spectra. What TakeRoom has already taken is left out.
std::shared_ptr<SynthEngine::RouteRoom> SynthEngine::MakeRoom(const BlockRoutings& routings,
                                                              uint32_t spectral) const {
  uint64_t lanes = 0, spectra = 0;
  for (int i = 0; i < kBlocks * kBlocks; ++i) {
    const int b = i / kBlocks, k = i % kBlocks;
    const BlockRouting& from = routings[b];
    // The conditions under which OpenRoutes would want this blend.
    if (b == k || !from.on || !from.blend || !routings[k].on || !(from.sendTo >> k & 1)) continue;
    lanes |= uint64_t{1} << i;
    if (spectral >> b & 1) spectra |= uint64_t{1} << i;
  }
  return MakeRoom(lanes & ~mMadeLanes, spectra & ~mMadeSpectra);
}

std::shared_ptr<SynthEngine::RouteRoom> SynthEngine::MakeRoom(uint64_t lanes, uint64_t spectra) const {
  // Null tells the caller that there is nothing to take.
  if (!lanes && !spectra) return nullptr;
  auto room = std::make_shared<RouteRoom>();
  for (int i = 0; i < kBlocks * kBlocks; ++i) {
    if (!((lanes | spectra) >> i & 1)) continue;
    RouteRoom::Route& route = room->routes.emplace_back(RouteRoom::Route{i / kBlocks, i % kBlocks});
    if (lanes >> i & 1) route.lanes.MakeRoom();
    if (spectra >> i & 1) route.spectra = MakeSpectra(mSampleRate);
  }
  return room;
}

// Swaps instead of assigning, so that the old memory leaves with `room` and is freed by its owner,
// not here. It changes inputs that rendering uses, so the two must not run at the same time.
void SynthEngine::TakeRoom(RouteRoom& room) {
  for (RouteRoom::Route& route : room.routes) {
    BlockInputs& inputs = mBlocks[route.to].mCore->state.inputs;
    const uint64_t bit = uint64_t{1} << (route.from * kBlocks + route.to);
    if (route.lanes.HasRoom()) {
      std::swap(inputs.blend[route.from], route.lanes);
      mMadeLanes |= bit;
    }
    if (!route.spectra.empty()) {
      std::swap(inputs.spectral[route.from], route.spectra);
      mMadeSpectra |= bit;
    }
  }
}

void SynthEngine::MakeAllRoom() {
  // Fills the masks that MakeRoom reads. This function allocates, and the blends open with the
  // next Route.
  Route();
  if (const auto room = MakeRoom()) TakeRoom(*room);
}

// The order counts: fades move before anything reads them, and the arpeggiators run before the
// blocks, so the levels they get are those of the piece before.
void SynthEngine::RenderPiece(const SongClock& transport, int first, int n) {
  if (control) control->BeginPiece(n);
  FadeRoutes(n);
  mArps->Run(transport, mPosition, n, mLevelControls);
  for (int l = 0; l < mSchedule.levelCount; ++l) RenderLevel(mSchedule.levels[l], transport, first, n);
  // Blocks that are off may still have a sound to end.
  BlockLevel off;
  for (int b = 0; b < kBlocks; ++b) {
    if (!mHeardRoutings[b].on) off.blocks[off.count++] = b;
  }
  RenderLevel(off, transport, first, n);
  // What blocks tell each other holds for one piece.
  for (int b = 0; b < kBlocks; ++b) {
    BlockState& state = mBlocks[b].mCore->state;
    if (state.fed) state.inputs.Clear();
    if (state.outputWanted) state.output.Clear();
  }
}

// Renders the blocks of one level side by side. Oscillate, the filters and Finish take turns until
// no block has anything left, so that each round can filter the channels of several blocks
// together.
void SynthEngine::RenderLevel(const BlockLevel& level, const SongClock& transport, int first, int n) {
  uint32_t playing = 0;
  for (int i = 0; i < level.count; ++i) {
    const int b = level.blocks[i];
    BlockCore& core = *mBlocks[b].mCore;
    for (int c = 0; c < 2; ++c) core.sidechain[c] = mSidechains[b][c] ? mSidechains[b][c] + first : nullptr;
    // Blocks with nothing to play leave their bit at 0 and skip the rounds below.
    playing |= uint32_t{core.Begin(transport, n, mLevelControls)} << b;
  }
  for (uint32_t left = playing; left;) {
    for (int b = 0; b < kBlocks; ++b) {
      // A block whose Oscillate says false is done: it gets no Finish, and the loop ends once all
      // bits are gone.
      if (left >> b & 1 && !mBlocks[b].mCore->Oscillate(mFilterJobs->jobs[b])) left &= ~(1u << b);
    }
    mFilterJobs->Run();
    for (int b = 0; b < kBlocks; ++b) {
      if (left >> b & 1) mBlocks[b].mCore->Finish(&mOutputs[2 * b][first], &mOutputs[2 * b + 1][first]);
    }
  }
  for (int i = 0; i < level.count; ++i) {
    const int b = level.blocks[i];
    const bool played = playing >> b & 1;
    // Comes before the effects, so the arpeggiators hear the block without them.
    mArps->Listen(b, mPosition, played ? &mOutputs[2 * b][first] : nullptr, &mOutputs[2 * b + 1][first], n);
    const bool rings = mInEffects >> b & 1;
    // Also when the block itself didn't play, as an effect may still have an echo or a tail to
    // give.
    if (rings) SendThroughEffects(b, transport, first, n);
    mSounded |= uint32_t{played || rings} << b;
    // A block that fell silent is followed until its level has reached 0, so that what it controls
    // doesn't jump.
    if (played || mLevels[b].Value() > 0) {
      FollowLevel(b, first, n);
    } else {
      mLevelControls[b] = {};
    }
  }
}

// Follows the peak of the mean of both channels: up within one piece, down by a curve.
void SynthEngine::FollowLevel(int block, int first, int n) {
  const float *left = &mOutputs[2 * block][first], *right = &mOutputs[2 * block + 1][first];
  Row mono;
  Rows().Copy(mono, left, n);
  Rows().Add(mono, right, n);
  const float peak = 0.5f * Rows().Peak(mono, n);
  ParamRamp& level = mLevels[block];
  // With 128 frames at 48000 Hz a piece keeps about 97 percent. Such a curve wouldn't reach 0 by
  // itself, so anything up to 1e-6 is cut; from 1 that takes about 1.4 seconds.
  const double fallen = level.Value() * std::exp(-n / (kLevelFallSeconds * mSampleRate));
  level.Glide(std::max<double>(peak, fallen > 1e-6 ? fallen : 0), n);
  // A member and not a local row, since mLevelControls may point to it long after this call.
  Row& row = mLevelRows[block];
  mLevelControls[block] = level.Next(row, n);
  // Some follow it a piece late, and that piece may be longer.
  if (mLevelControls[block].row) std::fill(row.v + n, row.v + kPieceFrames, row[n - 1]);
}

// Each note sends its own signal. Effects hear all notes of a block at once, so what they add to it, or take
// away, belongs to all notes of the blocks it feeds. Blends are between two notes and have no room for it.
void SynthEngine::SendThroughEffects(int block, const SongClock& transport, int first, int n) {
  float *left = &mOutputs[2 * block][first], *right = &mOutputs[2 * block + 1][first];
  Row added[2];
  // The effects work in place, so the dry signal is kept first, with its sign turned. Adding the
  // result gives the difference: 0.5 that becomes 0.7 leaves 0.2 to send, and the 0.5 that the
  // notes have already sent isn't sent twice.
  for (int c = 0; c < 2; ++c) {
    Rows().Copy(added[c], c ? right : left, n);
    Rows().Scale(added[c], -1, n);
  }
  modulatorEffects->ProcessModulator(block, transport, left, right, n);
  Rows().Add(added[0], left, n);
  Rows().Add(added[1], right, n);
  // The effects changed nothing, so there is nothing to send on.
  if (!(std::max(Rows().Peak(added[0], n), Rows().Peak(added[1], n)) > 0)) return;

  const BlockState& state = mBlocks[block].mCore->state;
  for (const SendKind& kind : kSendKinds) {
    const SendTargets& targets = state.sends[kind.signal];
    if (targets.count == 0 || kind.signal == kSendBlend) continue;
    Row signals[2], followed;
    // The setting is a percentage: 50 gives 0.5, to which the modulation of the piece's first
    // frame is added. The sum is kept from going below 0, then smoothed over the piece.
    const float wanted = static_cast<float>(state.settings.*kind.setting / 100) +
                         state.modulation.Shared(kind.gain, followed).At(0);
    ModValue gain =
        mSendGains[block][kind.signal].Next({std::max(wanted, 0.f)}, state.smoothing.volume, followed, n);
    for (int c = 0; c < 2; ++c) {
      Rows().Copy(signals[c], added[c], n);
      // A moving gain comes as a row and a steady one as a number, so just one of these two steps
      // applies it; the kind's own factor goes in with the second.
      if (gain.row) Rows().Multiply(signals[c], gain.row, n);
      Rows().Scale(signals[c], (gain.row ? 1 : gain.value) * kind.factor, n);
    }
    // The shared lane, as the difference belongs to no single note.
    targets.Write(LaneBus::kShared, signals[0], signals[1], 0, n);
  }
}

// Lists the large memory that rendering reads: the wave tables, and the voices and sample players
// of all blocks. The spans own nothing and hold only while the engine lives and its vectors stay
// where they are.
std::vector<std::span<const std::byte>> SynthEngine::Memory() const {
  std::vector<std::span<const std::byte>> memory;
  const auto add = [&](const auto* first, size_t count) {
    memory.push_back(std::as_bytes(std::span(first, count)));
  };
  const FastAWTables& tables = GetAWTables();
  for (const WaveBank* bank : {&tables.Saw(), &tables.Parabola()}) {
    add(bank->Entries(), static_cast<size_t>(bank->Rows()) * WaveBank::kRow);
  }
  // The rows of harmonics are taken as one stretch, from row 0 to kMostHarmonics inclusive, hence
  // the 1.
  add(tables.Harmonics(0), size_t{FastAWTables::kMostHarmonics + 1} * FastAWTables::kHarmonicRow);
  for (int b = 0; b < kBlocks; ++b) {
    const BlockCore& core = *mBlocks[b].mCore;
    add(core.voices.data(), core.voices.size());
    add(core.samplePlayers.data(), core.samplePlayers.size());
  }
  return memory;
}
