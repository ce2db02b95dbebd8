#pragma once

#include <array>
#include <memory>

#include "instrument/effects/chain/fx_modulation.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/effects/chain/fx_values.h"
#include "instrument/effects/units/run_out.h"
#include "instrument/effects/units/wait.h"

namespace velmora_fx {

// The ten effects in the order in which they are heard. The rows are the board's; to the sound they are one
// line. [audio thread]
class EffectRows {
 public:
  // A finished order, so that nothing is made while sound runs.
  struct Order {
    Order() = default;
    explicit Order(const FXStages& rows);  // clean ones
    bool Has(int kind) const;
    bool operator==(const Order&) const = default;

    int count = 0;
    std::array<int, kFXKinds> kinds{};
  };

  // Frames that the sound takes through them, whatever is heard: hosts make up for it, and would stop the
  // sound where it changes. Sixteen, since a host that delays its other tracks by less, or by what isn't a
  // multiple of it, may write beside its buffers when it exports.
  static constexpr int kLatency = 16;

  EffectRows();

  void Reset(double sampleRate);  // all silent, with the values they have; allocates for a new rate
  void Silence() { Reset(mSampleRate); }
  // An effect that comes in begins from silence.
  void SetOrder(const Order& order);
  // The values with what their links add. Later pieces of a buffer need only what moves.
  void Turn(const FXValues& values, const FXLinks& links, const FXSources& sources, bool all);
  void TakeRoom(FXRoom& room);  // for long echoes; swaps in what was made aside
  void SetTempo(double beatsPerMinute, bool transportRuns);
  void Process(double* left, double* right, int frames);
  // Has the memory of those that are heard ready, before the sound begins: their first seconds cost no more
  // than the next.
  void Warm(const FXValues& values, const FXLinks& links);
  bool AnyMoves(const FXLinks& links) const;

 private:
  // What plays. A late effect does so when it has left the rows, too: as the last one, and without its mix.
  Order LineOf(const Order& order) const;

  std::array<std::unique_ptr<FXBase>, kFXKinds> mUnits;
  Order mOrder{kDefaultFXStages}, mLine;
  double mSampleRate = 44100;
  // In another order an effect hears something else at once, and so does the listener: what was there before
  // leads over. Echoes of a jump would be jumps too.
  std::array<std::array<RunOut, 2>, kFXKinds> mInputs;
  std::array<RunOut, 2> mOutput;
  // What a late effect leaves of the latency.
  using Held = std::array<double, kLatency - Wait::kFrames>;
  static void HoldBack(Held& held, double* side, int frames);
  std::array<Held, 2> mHeld{};
};

// How long the effects of these rows are heard after their input has ended. Those whose mix is closed aren't.
FXTail TailOf(const EffectRows::Order& order, const FXValues& values, const FXLinks& links, double tempo);

}  // namespace velmora_fx
