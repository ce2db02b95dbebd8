/*
 * Gives the song editor its view of the instrument: the project and its history, the blocks, the
 * levels, the transport and the audio clips. For an edit the editor takes a copy of the project
 * with its generation, hands the changed one back with that number, and records both states in the
 * history. Sets of blocks travel as bit masks, with bit b for block b. Levels are normalized and
 * go through the parameters, so that the knobs, the host and the song see the same value.
 */
#include "editor/velmora/velmora_song.h"

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "support/steady_clock.h"

namespace editor {

using namespace velmora_seq;

namespace {

// The knob behind a row's level.
int LevelParam(int row) {
  // Rows below kOscTracks are blocks with a volume each; from there on it is the master volume.
  // The gain of an audio track is set by SetAudioTrackVolume() instead.
  return row < kOscTracks ? BlockParamIndex(row, BlockParam::kVolume) : GlobalParam::kMasterVolume;
}

}  // namespace

// --- The song

uint64_t VelmoraSong::EditGeneration() const {
  return mVelmora.Song().mSequencer.mEditGeneration;
}
Project VelmoraSong::GetMidiSequencerProject(uint64_t* generation) const {
  return mVelmora.Song().GetMidiSequencerProject(generation);
}
uint64_t VelmoraSong::UpdateMidiSequencerProject(const Project& song, uint64_t baseGeneration) {
  return mVelmora.Song().UpdateMidiSequencerProject(song, baseGeneration);
}
void VelmoraSong::RecordMidiSequencerHistory(const Project& before, const Project& after,
                                             bool editInProgress) {
  mVelmora.RecordMidiSequencerHistory(before, after, editInProgress);
  // Called for each recorded step, even while the edit is still in progress.
  mVelmora.OnEdited();
}
void VelmoraSong::FlushMidiSequencerHistory() {
  mVelmora.FlushMidiSequencerHistory();
}
std::pair<int, int> VelmoraSong::GetMidiSeqTimeSignature() const {
  return mVelmora.Song().GetMidiSeqTimeSignature();
}
double VelmoraSong::GetMidiSeqTempo() const {
  return mVelmora.Song().GetMidiSeqTempo();
}
void VelmoraSong::SetMidiSeqTempo(double bpm) {
  // Comes before the new tempo, while the old one still holds. The time signature below follows
  // the same order.
  mVelmora.Song().KeepTimingInStep();
  mVelmora.Song().SetMidiSeqTempo(bpm);
}
void VelmoraSong::SetMidiSeqTimeSignature(int numerator, int denominator) {
  mVelmora.Song().KeepTimingInStep();
  mVelmora.Song().SetMidiSeqTimeSignature(numerator, denominator);
}
double VelmoraSong::Swing() const {
  // The parameter is in percent: 50 becomes 0.5.
  return mVelmora.GetParam(GlobalParam::kMasterSwing)->Value() / 100;
}
FileMusic& VelmoraSong::FromFiles() {
  return mVelmora.Song().FromFiles();
}
// Once the song is changed it no longer counts as the factory's, even though the preset's path is
// still the same.
bool VelmoraSong::IsFactorySong() const {
  const PresetManager& presets = mVelmora.Presets();
  return presets.IsKept(presets.GetCurrentPresetPath()) && !mVelmora.HasSongChanges();
}
void VelmoraSong::RecordCopyAction(const std::function<void()>& action) {
  mVelmora.RecordCopyAction(action);
}

// --- The blocks

BlockTies VelmoraSong::Ties() const {
  return mVelmora.Song().GetBlockTies();
}
bool VelmoraSong::IsBlockModulator(int block) const {
  return mVelmora.IsBlockModulator(block);
}
// True when a block that is switched on uses the vocoder or a sidechain. Those settings in a
// silent block don't count.
bool VelmoraSong::HasListeningBlock() const {
  for (int b = 0; b < kNumBlocks; ++b) {
    const auto isOn = [&](int param) { return mVelmora.BlockSwitch(b, param); };
    if (isOn(BlockParam::kOscOn) &&
        (isOn(BlockParam::kVocoder) || isOn(BlockParam::kSidechainFM) || isOn(BlockParam::kSidechainAM)))
      return true;
  }
  return false;
}
std::pair<int, int> VelmoraSong::KeysOf(int block) const {
  // Without a split the block answers to all MIDI keys.
  if (!mVelmora.BlockSwitch(block, BlockParam::kSplitOn)) return {0, 127};
  const auto key = [&](int param) { return static_cast<int>(mVelmora.BlockValue(block, param)); };
  // Sorted, because the two knobs can be crossed: a low key of 72 and a high key of 48 give {48,
  // 72}.
  return std::minmax({key(BlockParam::kSplitLow), key(BlockParam::kSplitHigh)});
}
int VelmoraSong::BlocksOn() const {
  int on = 0;
  // A switch is 0 or 1 and is moved to its block's bit: blocks 0 and 2 on give 5.
  for (int b = 0; b < kNumBlocks; ++b) on |= mVelmora.BlockSwitch(b, BlockParam::kOscOn) << b;
  return on;
}
bool VelmoraSong::AreDrums(int blocks) const {
  constexpr int kFewKeys = 3;  // a drum may lie on its neighbours' keys too
  // Blocks that are off neither help nor hinder. If none is left, the answer at the end is false.
  blocks &= BlocksOn();
  for (int b = 0; b < kNumBlocks; ++b) {
    const auto [low, high] = KeysOf(b);
    // The difference is one less than the number of keys: 36 to 38 is 2 and passes as a drum, 36
    // to 39 is 3 and doesn't. A block that ignores the key is a drum at any width.
    const bool isDrum = !mVelmora.BlockSwitch(b, BlockParam::kKeyTracking) || high - low < kFewKeys;
    if ((blocks >> b & 1) && !isDrum) return false;
  }
  return blocks != 0;
}
void VelmoraSong::SwitchBlocksOn(int blocks, bool editInProgress) {
  mVelmora.Song().SwitchBlocks(blocks, true, editInProgress);
}
void VelmoraSong::SwitchBlocksOff(int blocks) {
  mVelmora.Song().SwitchBlocks(blocks, false, false);
}
// Finds the blocks whose sound was never shaped or is back at its defaults. On, volume, pan and
// solo belong to the mix, so a quiet block panned to the left can still be plain.
int VelmoraSong::PlainBlocks() const {
  const auto isPlain = [&](int block) {
    for (int p = 0; p < BlockParam::kEnd; ++p) {
      const bool isMixed = p == BlockParam::kOscOn || p == BlockParam::kVolume || p == BlockParam::kPan ||
                           p == BlockParam::kSolo;
      const iplug::IParam& param = *mVelmora.GetParam(BlockParamIndex(block, p));
      // Compared exactly: the slightest turn of a knob makes the block no longer plain.
      if (!isMixed && param.Value() != param.GetDefault()) return false;
    }
    return true;
  };
  int plain = 0;
  for (int b = 0; b < kNumBlocks; ++b) plain |= isPlain(b) << b;
  return plain;
}
void VelmoraSong::ResetOSCParameters(int blockMask) {
  mVelmora.ResetOSCParameters(blockMask);
}

void VelmoraSong::SetTrackFocus(int block) {
  mVelmora.SetTrackFocus(block);
}
void VelmoraSong::ClearTrackFocus() {
  mVelmora.ClearTrackFocus();
}

// Moves a lane to the same parameter of another block and returns that parameter's present value,
// normalized. Empty means the lane can't be carried, and it is then unchanged.
std::optional<float> VelmoraSong::CarryLane(AutomationEnvelope& lane, int fromBlock, int toBlock) const {
  if (lane.target == kTargetPitchBend) return 0.5f;  // wheels are the same everywhere
  if (lane.target == kTargetModWheel) return 0.f;
  const ParamPlace place = kVelmoraParams.PlaceOf(lane.target);
  // Targets that are no parameter, or that belong to another block than the one being left, stay
  // where they are.
  if (lane.target < 0 || place.block != fromBlock) return {};
  // The name goes along with the number, or the lane would still be called after the old block.
  // Within the same block only the value is looked up.
  if (fromBlock != toBlock) {
    lane.target = kVelmoraParams.NumberOf(toBlock, place.param);
    lane.name = mVelmora.GetParam(lane.target)->GetName();
  }
  return static_cast<float>(mVelmora.GetParam(lane.target)->GetNormalized());
}

// --- Levels

double VelmoraSong::TrackLevel(int row) const {
  return mVelmora.GetParam(LevelParam(row))->GetNormalized();
}
double VelmoraSong::DefaultTrackLevel(int row) const {
  // The default is a plain value; normalized, it can be compared with TrackLevel().
  return mVelmora.GetParam(LevelParam(row))->ToNormalized(mVelmora.GetParam(LevelParam(row))->GetDefault());
}
// Takes a normalized level, so unlike a plain value it needs no conversion. Put a drag between
// BeginTrackLevel() and EndTrackLevel().
void VelmoraSong::SetTrackLevel(int row, double level) {
  const int param = LevelParam(row);
  mVelmora.SendParameterValueFromUI(param, level);
  mVelmora.SendParameterValueFromDelegate(param, level, true);
}
void VelmoraSong::FitTrackLevel(int row, double level) {
  mVelmora.Song().FitLevel(row, level);
}
// Tells the host that a gesture begins. It needs its EndTrackLevel() with the same row, or the
// host would take the knob as still held.
void VelmoraSong::BeginTrackLevel(int row) {
  mVelmora.BeginInformHostOfParamChangeFromUI(LevelParam(row));
}
void VelmoraSong::EndTrackLevel(int row) {
  mVelmora.EndInformHostOfParamChangeFromUI(LevelParam(row));
}
float VelmoraSong::Meter(int row) const {
  // Relaxed is enough: the meter is a single number for display, and no other data is read on the
  // strength of it.
  return mVelmora.View().mSeqMeters[row].load(std::memory_order_relaxed);
}

// --- Playing

PlayMoment VelmoraSong::Now() const {
  // Taken once, so that the fields describe the same moment of the transport.
  const SongMoment now = mVelmora.Song().mSequencer.transport.Now();
  return {now.playing, now.position, now.jump, now.playOnce};
}
void VelmoraSong::SetMidiSequencerTransport(bool play, double beat) {
  mVelmora.Song().SetMidiSequencerTransport(play, beat);
}
void VelmoraSong::SetMidiSequencerTransportLoop(double start, double end) {
  mVelmora.Song().SetMidiSequencerTransportLoop(start, end);
}
void VelmoraSong::ScheduleMidiSequencerTransport(double beat, double quantum, double loopStart,
                                                 double loopEnd) {
  mVelmora.Song().ScheduleMidiSequencerTransport(beat, quantum, loopStart, loopEnd);
}
void VelmoraSong::ScheduleMidiSequencerTransportWithPlayOnce(double beat, double quantum, double playEnd,
                                                             double returnStart, double returnEnd) {
  mVelmora.Song().ScheduleMidiSequencerTransportWithPlayOnce(beat, quantum, playEnd, returnStart, returnEnd);
}
void VelmoraSong::CancelScheduledMidiSequencerTransport() {
  mVelmora.Song().CancelScheduledMidiSequencerTransport();
}
void VelmoraSong::SetMidiSequencerPlayOnce(bool on, double playEnd, double returnStart, double returnEnd) {
  mVelmora.Song().SetMidiSequencerPlayOnce(on, playEnd, returnStart, returnEnd);
}
void VelmoraSong::SetMidiSequencerInputMask(int tracks) {
  mVelmora.Song().SetMidiSequencerInputMask(tracks);
}
void VelmoraSong::SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int lane) {
  mVelmora.Song().SendMidiSequencerEvent(block, msg, lane);
}

// --- Audio clips

std::shared_ptr<const SampleBuffer> VelmoraSong::SampleOf(const std::string& path) {
  return mVelmora.Song().FindAudioTrackSample(path);
}
void VelmoraSong::SetAudioTrackVolume(int track, float gain) {
  mVelmora.Song().SetAudioTrackVolume(track, gain);
}
void VelmoraSong::SetAudioTrackItemOffset(int track, int item, float beats) {
  mVelmora.Song().SetAudioTrackItemOffset(track, item, beats);
}

// For measuring the time between two calls; it is no time of day.
double VelmoraSong::Seconds() const {
  return SteadySeconds();
}
void VelmoraSong::Tell(std::string_view problem) {
  // Copied into a string, so the caller's text has to last only until this returns.
  mVelmora.Tell("Song", std::string(problem));
}

}  // namespace editor
