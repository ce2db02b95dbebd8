/*
 * Puts a thin front before BlockCore, which holds the voices, the block's state, the arpeggiator
 * and the key input. Calls that change something go through to the core or write into its state;
 * where held notes have to follow, a count there goes up (pitchVersion, kindVersion). Queries walk
 * the voices or ask the core, and GetMotion gathers several of them into one picture. The sample
 * and the values of pitch bend, mod wheel and breath live here, outside the core.
 */
#include "instrument/synth/velmora_dsp.h"

#include <algorithm>

#include "instrument/synth/block_core.h"
#include "instrument/synth/scales.h"

VelmoraDSP<double>::VelmoraDSP(int maxVoices) : mCore(std::make_unique<BlockCore>(maxVoices)) {
  // The core points into this object. That holds because a block can be neither copied nor moved,
  // and because mCore, declared after mSample, is destroyed before it.
  mCore->sample = &mSample.sampleBuffer;
}
// Defined here since the header only declares BlockCore, and unique_ptr needs the whole type to
// delete it.
VelmoraDSP<double>::~VelmoraDSP() = default;

void VelmoraDSP<double>::Reset(double sampleRate) {
  mCore->Reset(sampleRate);
}
void VelmoraDSP<double>::SetParam(int param, double value) {
  mCore->SetParam(param, value);
}
void VelmoraDSP<double>::SetTuning(double hz) {
  mCore->state.tuningHz = hz;
  // Voice::Trigger keeps this count beside the pitch that it worked out, so a pitch from before
  // the change can be told by its older number.
  ++mCore->state.pitchVersion;
}
void VelmoraDSP<double>::SetOversampling(int oscillators, int filters) {
  BlockState& state = mCore->state;
  state.oscOversampling = oscillators;
  // The exchange stands first so that the new factor is stored even while the filter is off. Going
  // from 1 to 2 with filterType 0 stores the 2 but leaves kindVersion alone.
  const bool otherFilter =
      std::exchange(state.filterOversampling, filters) != filters && state.settings.filterType != 0;
  if (otherFilter) ++state.kindVersion;  // held notes cross over
}
void VelmoraDSP<double>::SetDCBlocker(double hz) {
  mCore->state.dc.Set(hz, mCore->state.sampleRate);
}
void VelmoraDSP<double>::SetScale(int root, int scale) {
  mCore->state.scaleRoot = root;
  mCore->state.scale = scale;
  ++mCore->state.pitchVersion;
}
void VelmoraDSP<double>::SnapAudioStateToCurrentParams() {
  mCore->JumpToSettings();
}

void VelmoraDSP<double>::ProcessMidiMsg(const iplug::IMidiMsg& msg, int lane, bool fromSequencer,
                                        bool linkedArpActive) {
  mCore->Play(msg, lane, fromSequencer, linkedArpActive);
}
bool VelmoraDSP<double>::TakeForgotten() {
  return mCore->TakeForgotten();
}
void VelmoraDSP<double>::BeginKeyFlipChord(const std::bitset<128>& newNotes) {
  mCore->BeginKeyFlip(newNotes);
}
void VelmoraDSP<double>::EndKeyFlip() {
  mCore->EndKeyFlip();
}
void VelmoraDSP<double>::KeepFingers(const std::bitset<128>& notes) {
  mCore->input.KeepFingers(notes);
}
bool VelmoraDSP<double>::IsNoteActive(int note) const {
  const auto& voices = mCore->voices;
  // Compares the key that sounds, where HeldNotes takes mKey. A released voice counts as long as
  // it is busy.
  return std::any_of(voices.begin(), voices.end(),
                     [note](const Voice& v) { return v.GetBusy() && v.mSoundingKey == note; });
}
std::bitset<128> VelmoraDSP<double>::HeldNotes() const {
  std::bitset<128> notes;
  for (const Voice& voice : mCore->voices) {
    // The bitset throws for a position above 127, so mKey has to stay within 0 to 127.
    if (voice.GetBusy() && !voice.Released()) notes.set(voice.mKey);
  }
  return notes;
}
bool VelmoraDSP<double>::Arpeggiates() const {
  return mCore->arp.settings.on;
}
int VelmoraDSP<double>::PlayingStep() const {
  // Also -1 while the arpeggiator is on but holds no notes.
  return Arpeggiates() && mCore->arp.HoldsNotes() ? mCore->arp.CurrentStep() : -1;
}
KeyAmongSteps VelmoraDSP<double>::FindKeyInArp(double beat, double beatsPerFrame, double sinceFirst) const {
  return mCore->arp.FindKey(beat, beatsPerFrame, sinceFirst);
}
int VelmoraDSP<double>::SoundingPitchClasses() const {
  int classes = 0;
  // Looks only at the first activeVoices voices, and at none before the core has them.
  for (int i = 0; mCore->HasVoices() && i < mCore->state.activeVoices; ++i) {
    const Voice& voice = mCore->voices[i];
    // The remainder is taken before the shift: keys 60, 64 and 67 set bits 0, 4 and 7, which makes
    // 145.
    if (voice.GetBusy() && !voice.Released()) classes |= 1 << voice.mKey % 12;
  }
  return classes;
}
bool VelmoraDSP<double>::IsAtRest() const {
  const iplug::VoiceAllocator& allocator = mCore->synth.Allocator();
  // Silence alone isn't enough: a held key or a pedal that is down keeps the block from resting
  // even when no voice sounds.
  return mCore->Rests() && !mCore->Sounds() && mCore->input.Held().empty() && !allocator.AnyHeld() &&
         !allocator.PedalDown();
}
bool VelmoraDSP<double>::HasActiveVoices() const {
  return mCore->Sounds();
}
void VelmoraDSP<double>::SilenceVoicesAndClearMidiState() {
  mCore->Silence();
}

CustomWaveform VelmoraDSP<double>::GetDrawnWave(int wave) const {
  return mCore->drawnWaves[wave].Newest()->shape;
}
void VelmoraDSP<double>::SetDrawnWave(int wave, const CustomWaveform& shape) {
  mCore->SetDrawnWave(wave, shape);
}
std::shared_ptr<const DrawnWave> VelmoraDSP<double>::KeepDrawnWave(int wave, const CustomWaveform& shape) {
  return mCore->KeepDrawnWave(wave, shape);
}
void VelmoraDSP<double>::PutDrawnWave(int wave, std::shared_ptr<const DrawnWave> drawn) {
  mCore->drawnWaves[wave].Put(std::move(drawn));
}
void VelmoraDSP<double>::SetLfoSwitches(int lfo, bool mirrored, bool randomStart) {
  mCore->state.lfos[lfo].mirror = mirrored;
  mCore->state.lfos[lfo].randomStart = randomStart;
}
void VelmoraDSP<double>::SetOscillatorMirror(bool mirrored) {
  // Setting the same value again leaves the count as it is, so held notes have nothing to react
  // to.
  if (std::exchange(mCore->state.mirrored, mirrored) != mirrored) ++mCore->state.kindVersion;
}
std::unique_ptr<Modulation> VelmoraDSP<double>::SwapModulation(std::unique_ptr<Modulation> modulation) {
  const auto& voices = mCore->voices;
  // Released voices that are still busy count as sounding too. The totals are cleared only when no
  // voice is left.
  const bool sounds = std::any_of(voices.begin(), voices.end(), [](const Voice& v) { return v.GetBusy(); });
  if (!sounds) mCore->ClearTotals();
  return mCore->state.modulation.Swap(std::move(modulation), sounds);
}

double VelmoraDSP<double>::GetTotalMod(int destination) const {
  // Any other index gives 0 and never reaches the core.
  const bool exists = destination >= 0 && destination < Modulation::kDestinations;
  return exists ? mCore->TotalModulation(destination) : 0;
}

double VelmoraDSP<double>::GetSamplePosition() const {
  return mCore->SamplePlace();
}
std::vector<float> VelmoraDSP<double>::GetSamplePlaces() const {
  return mCore->SamplePlaces();
}
std::optional<SampleLoop> VelmoraDSP<double>::GetPlayedLoop() const {
  return mCore->PlayedLoop();
}
std::pair<double, double> VelmoraDSP<double>::GetVideoScopeCycleAges() const {
  constexpr double kYoungest = 17;  // the picture needs some frames behind each beginning
  // The voice of the latest note is asked first, busy or not. If it can't tell, the first busy
  // voice answers, even if it doesn't know either; later ones aren't tried.
  const auto ages = mCore->voices[mCore->state.lastVoice].CycleAges(kYoungest);
  if (ages.first >= 0) return ages;
  for (const Voice& voice : mCore->voices) {
    if (voice.GetBusy()) return voice.CycleAges(kYoungest);
  }
  return ages;
}

void VelmoraDSP<double>::FollowLfos(uint32_t lfos) {
  // Replaces the whole mask, so an LFO whose bit is missing is no longer followed.
  mCore->followedLfos = lfos;
}
std::array<double, 4> VelmoraDSP<double>::GetLfoOutputs() const {
  return {mCore->LfoValue(0), mCore->LfoValue(1), mCore->LfoValue(2), mCore->LfoValue(3)};
}
std::array<double, 4> VelmoraDSP<double>::GetArpOutputs() const {
  return {mCore->ArpValue(0), mCore->ArpValue(1), mCore->ArpValue(2), mCore->ArpValue(3)};
}
std::array<double, 7> VelmoraDSP<double>::GetPerformance() const {
  const NoteInput& keys = mCore->input;
  // GetMotion copies these by index, so their order has to stay. Only the mod wheel is scaled on
  // the way.
  return {mPitchBendValue, mModWheelValue * mCore->ModWheelRatio(),
          keys.velocity,   keys.aftertouch,
          keys.key,        keys.flipFlop,
          mBreathValue};
}

BlockMotion VelmoraDSP<double>::GetMotion() const {
  BlockMotion now;
  const uint32_t running = mCore->RunningLfos();
  for (int i = 0; i < 4; ++i) {
    now.arps[i] = mCore->ArpValue(i);
    // Comes after the arpeggiator's value, which doesn't depend on an LFO. With running = 5, LFOs
    // 0 and 2 are filled in, and 1 and 3 keep the defaults of BlockMotion.
    if (!(running >> i & 1)) continue;
    now.lfos[i] = mCore->LfoValue(i);
    now.lfoPhases[i] = static_cast<float>(mCore->state.lfoStates[i].Place());
  }
  const std::array<double, 7> performance = GetPerformance();
  for (size_t i = 0; i < performance.size(); ++i) now.performance[i] = static_cast<float>(performance[i]);
  if (mCore->arp.settings.on) now.trigger = mCore->StepTrigger();
  return now;
}

VelmoraDSP<double>::SamplePlace VelmoraDSP<double>::GetSamplePlace() const {
  const auto [note, place] = mCore->NewestPlace();
  return {note, place};
}

void VelmoraDSP<double>::FreeUnused() {
  mSample.sampleBuffer.FreeUnused();
  for (auto& wave : mCore->drawnWaves) wave.FreeUnused();
}

int VelmoraDSP<double>::SnapNoteToScale(int note, int root, int scale) {
  // Without the leading colons this would call itself without end.
  return ::SnapNoteToScale(note, root, scale);
}
int VelmoraDSP<double>::GetMappedNote(int note, int mask) {
  return ::GetMappedNote(note, mask);
}
