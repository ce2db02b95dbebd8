/*
 * Passes changes to the pedals' order, sums and bypass on to the instrument. It holds nothing but
 * a reference, so one can be made for a single call, as VelmoraHost::SetLink does.
 */
#pragma once

#include "instrument/core/routes.h"
#include "instrument/core/velmora.h"
#include "pedals/pedal_edits.h"

namespace editor {

class VelmoraPedals final : public pedals::PedalServices {
 public:
  explicit VelmoraPedals(Velmora& velmora) : mVelmora(velmora) {}

  const FXStages& Stages() const override { return mVelmora.GetFXStages(); }
  void Arrange(const FXStages& stages) override { mVelmora.SetFXStages(stages); }
  bool IsSummed(int slot) const override { return mVelmora.GetPedalSum(slot); }
  void Sum(int slot, bool on) override { mVelmora.SetPedalSum(slot, on); }
  uint32_t HeardBlocks() const override { return BlocksHeardAlone(mVelmora); }
  void Edit(const std::function<void()>& edit) override {
    // Stays open until the function has returned, so that several changes made in it share one
    // edit.
    const Velmora::EditScope scope(mVelmora);
    edit();
  }
  bool AreHeard() const override { return pedals::IsAnyPedalHeard(mVelmora, Stages()); }
  bool AreBypassed() const override { return mVelmora.IsFXBypassed(); }
  void Bypass(bool on) override { mVelmora.SetFXBypassed(on); }

 private:
  Velmora& mVelmora;
};

}  // namespace editor
