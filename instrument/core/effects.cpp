/*
 * Prepares effect chains and pedals outside the audio thread and hands them over through Change,
 * so that building them doesn't hold up the sound. ArrangePedals edits the chain that plays, while
 * RenewEffects puts a wholly new one in its place. Both clean the stages first and keep
 * mPedalsMade in step, which tells the next edit what exists already. The sends are read from the
 * parameters each time; a pedal's sum switch lies in a parameter if its slot has one, and in the
 * sound's details otherwise.
 */
#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/core/pedal_sends.h"
#include "instrument/core/settings.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"

namespace {

FXChain::Setup Setup(const Velmora& velmora) {
  const Settings& settings = velmora.mSettings;
  FXChain::Setup setup;
  setup.sampleRate = velmora.SampleRate();
  setup.blockSize = AudioEngine::kMaxFrames;
  // A factor of 1 means no oversampling, whatever factor the settings remember.
  setup.filterOversampling = settings.enableFilterOversampling ? settings.filterOversampling : 1;
  return setup;
}

FXValues Values(const Velmora& velmora) {
  FXValues values;
  for (int param = kFirstFXParam; param < kNumParams; ++param)
    values.Set(param, velmora.GetParam(param)->Value());
  return values;
}

}  // namespace

FXSends SendsOf(const Velmora& velmora) {
  FXSends sends;
  for (int param = kFirstFXParam; param < kNumParams; ++param)
    sends.Set(param, velmora.GetParam(param)->Value());
  for (int slot = 0; slot < kFXSlots; ++slot) sends.shared[slot] = velmora.GetPedalSum(slot);
  return sends;
}

int AllModulators(const Velmora& velmora) {
  int modulators = 0;
  // Bit b stands for block b: if blocks 0 and 3 are modulators, the result is 1 + 8 = 9.
  for (int b = 0; b < kNumBlocks; ++b) modulators |= velmora.IsBlockModulator(b) << b;
  return modulators;
}

const FXStages& Velmora::GetFXStages() const {
  return mDetails->fxStages;
}

void Velmora::SetFXStages(const FXStages& stages) {
  EditSound([&](SoundRecord& sound) { sound.details.fxStages = stages; });
}

// Only new pedals are made.
void Velmora::ArrangePedals() {
  mDetails->fxStages = CleanFXStages(mDetails->fxStages);
  FXChain::Edit edit = FXChain::Prepare(Setup(*this), mDetails->fxStages, Values(*this), mPedalsMade);
  // Marked only after Prepare has seen the old set, or the new pedals would pass for existing
  // ones.
  for (const auto& [slot, pedal] : edit.pedals) mPedalsMade.set(slot);
  Change([this, edit = std::move(edit)]() mutable { mEffects->chain->Install(edit); });
}

// Their memory is at hand, so the audio thread doesn't wait for the system when the first note comes.
void Velmora::RenewEffects(bool softly) {
  mDetails->fxStages = CleanFXStages(mDetails->fxStages);
  // The new chain holds just the pedals in the stages, so those made earlier and since removed no
  // longer count.
  mPedalsMade.reset();
  for (const auto& stage : mDetails->fxStages)
    for (const int slot : stage) mPedalsMade.set(slot);
  auto chain = std::make_unique<FXChain>(Setup(*this), mDetails->fxStages, Values(*this));
  chain->Warm(SendsOf(*this), AllModulators(*this));
  Change([this, softly, chain = std::move(chain)]() mutable { mEffects->Replace(chain, softly); });
}

bool Velmora::GetPedalSum(int slot) const {
  if (!IsFXSlot(slot)) return false;
  const int param = FXSumParamNumber(slot);
  return param < 0 ? mDetails->pedalSums[slot] : GetParam(param)->Bool();
}

void Velmora::SetPedalSum(int slot, bool on) {
  if (!IsFXSlot(slot)) return;
  FXSends sends = SendsOf(*this);
  sends.shared[slot] = on;
  // Warmed with the switch as it is about to be, before the parameter or the sound changes, so
  // that what the new routing needs is there when the audio thread follows it.
  mEffects->Warm(mStateLock, sends, AllModulators(*this));
  if (const int param = FXSumParamNumber(slot); param >= 0) return SendParameterValueFromUI(param, on);
  EditSound([=](SoundRecord& sound) { sound.details.pedalSums[slot] = on; });
}

void Velmora::SetFXBypassed(bool on) {
  mFXBypassed = on;
  Change([this, on] { mEffects->bypassed = on; });
}
