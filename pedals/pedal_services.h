#pragma once

#include <cstdint>
#include <functional>

#include "instrument/effects/chain/fx_stages.h"

namespace pedals {

// The order of the pedals, and what is set of them besides parameters. [UI thread]
class PedalServices {
 public:
  virtual ~PedalServices() = default;

  virtual const FXStages& Stages() const = 0;
  // Heard without a gap, and one undo step. What is as it was leaves no trace.
  virtual void Arrange(const FXStages& stages) = 0;

  // Where blocks send to pedals: whether they share one effect.
  virtual bool IsSummed(int slot) const { return false; }
  virtual void Sum(int slot, bool on) {}

  // The blocks that aren't heard through others alone, bit by bit.
  virtual uint32_t HeardBlocks() const { return 0xFF; }

  // All that it changes is one undo step, or one edit for the host.
  virtual void Edit(const std::function<void()>& edit) { edit(); }

  virtual bool AreHeard() const { return true; }  // something goes through one of them
  // As if there were no pedals.
  virtual bool AreBypassed() const { return false; }
  virtual void Bypass(bool on) {}
};

}  // namespace pedals
