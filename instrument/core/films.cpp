#include "instrument/core/films.h"

#include <algorithm>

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
  const double loop =
      std::min(velmora.BlockValue(block, P::kSampleLoopStart), velmora.BlockValue(block, P::kSampleLoopEnd)) +
      velmora.BlockValue(block, P::kSampleLoopShift);
  const double start = std::clamp(fromLoop ? loop : velmora.BlockValue(block, P::kPhase) / 360, 0.0, 1.0);
  const double time = velmora.BlockSwitch(block, P::kSampleReverse) ? 1 - start : start;
  return BendSampleTime(time, velmora.BlockValue(block, P::kPulseWidth) / 100);
}
