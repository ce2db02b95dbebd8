/*
 * Serves the films and the video synth: it chooses which waves are written, tells where a block's
 * film stands and keeps what was captured across a change of sample rate. FilmPlace follows the
 * playing note and otherwise works out the start from the block's parameters.
 */
#include "instrument/core/films.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"
#include "instrument/synth/waves/sample_loop.h"

void ShowWaves(Velmora& velmora, uint32_t blocks, uint32_t tracks) {
  EngineView& view = velmora.Engine().View();
  view.shownBlocks = blocks;
  view.shownTracks = tracks;
}

double FilmPlace(const Velmora& velmora, int block) {
  if (block < 0 || block >= kNumBlocks) return 0;
  const double playing = velmora.Block(block).GetSamplePosition();
  if (playing >= 0) return playing;
  using P = BlockParam;
  constexpr int kFromLoop = 2;
  const bool fromLoop = velmora.BlockValue(block, P::kSampleLoop) == kFromLoop;
  const bool backwards = velmora.BlockSwitch(block, P::kSampleReverse);
  // The phase is in degrees: 90 gives 0.25, and played backwards the film begins at 1 - 0.25 =
  // 0.75.
  const double start = velmora.BlockValue(block, P::kPhase) / 360;
  // The markers may lie crossed, so they are sorted first; backwards, the loop is entered at its
  // later end.
  const auto [first, last] = std::minmax(
      {velmora.BlockValue(block, P::kSampleLoopStart), velmora.BlockValue(block, P::kSampleLoopEnd)});
  const double loop = (backwards ? last : first) + velmora.BlockValue(block, P::kSampleLoopShift);
  const double time = fromLoop ? loop : backwards ? 1 - start : start;
  return BendSampleTime(time, velmora.BlockValue(block, P::kPulseWidth) / 100);
}

void MakeRoomForCapture(EngineView& view, double sampleRate) {
  constexpr double kSeconds = 10;
  // Rounded up, so that ten seconds fit at any rate: 44100 Hz needs 441000 frames.
  view.capture.Init(static_cast<uint64_t>(std::ceil(kSeconds * sampleRate)));
}

void KeepCapture(EngineView& view, double sampleRate) {
  if (view.capturedBlock < 0) return;
  EngineView::Captured next;
  // Emptied before MakeRoomForCapture sets the buffer up anew for the new rate. Several changes of
  // rate append to the same capturedBefore.
  view.capture.PopAvailableInterleaved(next.samples, SIZE_MAX, &next.places);
  if (!view.capturedBefore) view.capturedBefore.emplace();
  EngineView::Captured& all = *view.capturedBefore;
  all.samples.insert(all.samples.end(), next.samples.begin(), next.samples.end());
  all.places.insert(all.places.end(), next.places.begin(), next.places.end());
  MakeRoomForCapture(view, sampleRate);
}
