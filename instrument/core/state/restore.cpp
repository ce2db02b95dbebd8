/*
 * Gathers the current sound in a SoundRecord and puts such records, or single steps of the
 * history, back in place. RestoreState and ResetToDefaults make a record for PutSound, which reads
 * its samples first, then replaces everything within one WholeState and clears the history.
 * ApplyStep goes through the same PutSample, SetLinks, PutDetails and PutKeys, but only for what
 * the step names. What blocks, effects and engine have to take over is passed to Change in
 * closures that carry their own copies of the values.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/core/editor_link.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/routes.h"
#include "instrument/core/song/clip_samples.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/state/sound_messages.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/arrivals.h"
#include "instrument/synth/voice/blend.h"

namespace {

// The table is rendered here, so that the change which puts the wave in place finds it finished.
CustomWaveform Shape(const WaveRecord& drawn) {
  CustomWaveform shape;
  shape.points = drawn.points;
  shape.RenderTable();
  return shape;
}

// What the blends of this sound need, so that its first note has them.
std::shared_ptr<SynthEngine::RouteRoom> MakeRouteRoom(Velmora& velmora) {
  // One bit for each block: if blocks 0 and 2 need it, this is 1 + 4 = 5.
  uint32_t spectral = 0;
  for (int b = 0; b < kNumBlocks; ++b) {
    const bool isLinked = velmora.Links().IsLinked(BlockParamIndex(b, BlockParam::kBlend));
    // A linked blend counts whatever its value is now, since the link can move it while notes
    // sound.
    const bool reaches = isLinked || velmora.BlockValue(b, BlockParam::kBlend) > int{BlendMode::kFold};
    spectral |= uint32_t{reaches} << b;
  }
  return velmora.Engine().synth.MakeRoom(RoutesOf(velmora), spectral);
}

}  // namespace

std::unique_ptr<SoundRecord> Velmora::CurrentSound(bool withSong) const {
  auto sound = std::make_unique<SoundRecord>();
  ReadCurrentSound(*sound);
  if (withSong) {
    sound->project = Song().GetMidiSequencerProject();
    // The solo switches are taken from the parameters just read, whatever the song's tracks say.
    for (int b = 0; b < kNumBlocks; ++b)
      sound->project.tracks[b].solo = std::round(sound->params[BlockParamIndex(b, BlockParam::kSolo)]) != 0;
  }
  // Also without the song, whose project is otherwise left as a new record has it.
  sound->project.tempo = Song().GetMidiSeqTempo();
  return sound;
}

void Velmora::ReadCurrentSound(SoundRecord& sound) const {
  for (int i = 0; i < kNumParams; ++i) sound.params[i] = HandValue(i);
  sound.links = mLinks->Tables();
  sound.details = *mDetails;
  for (int b = 0; b < kNumBlocks; ++b) sound.samples[b] = Block(b).mSample;
  sound.keys = mModes.keys;
}

// The order of the pedals is heard after ArrangePedals or RenewEffects, and who follows whose arpeggio after
// SyncLinkedArpeggiators.
void Velmora::PutDetails(const SoundDetails& details) {
  // The waves must go before mDetails is replaced: PutWave compares with it, and would find each
  // wave unchanged and leave the blocks with the old ones.
  for (int b = 0; b < kNumBlocks; ++b)
    for (int w = 0; w < kBlockWaves; ++w) PutWave(b, w, details.blocks[b].waves[w]);
  for (int m = 0; m < 8; ++m) GetParam(GlobalParam::kMacro + m)->SetName(details.macroNames[m]);
  *mDetails = details;
  Change([this, sums = details.pedalSums] {
    for (size_t slot = 0; slot < sums.size(); ++slot) mEffects->SetShared(static_cast<int>(slot), sums[slot]);
  });
}

void Velmora::PutKeys(const SoundKeys& keys) {
  mModes.keys = keys;
  SendPlayModes();
  RedrawEditor();
}

void Velmora::PutWave(int block, int wave, const WaveRecord& drawn) {
  WaveRecord& current = mDetails->blocks[block].waves[wave];
  if (drawn == current) return;
  // Only new points need a new table; a change of the mirror or the seed goes without one.
  if (drawn.points != current.points) {
    // Shape and KeepDrawnWave run right here, while the closure is made. Only PutDrawnWave is left
    // for the change itself.
    Change([this, block, wave, shape = Block(block).KeepDrawnWave(wave, Shape(drawn))]() mutable {
      Block(block).PutDrawnWave(wave, shape);
    });
  }
  Change([this, block, wave, mirrored = drawn.mirrored, seed = drawn.noiseSeed] {
    if (wave == kOscillatorWave) {
      Block(block).SetOscillatorMirror(mirrored);
    } else {
      Block(block).SetLfoSwitches(wave, mirrored, seed);
    }
  });
  current = drawn;
}

void Velmora::SetWave(int block, int wave, const WaveRecord& drawn) {
  // PutWave uses both numbers as indices without asking, so they are checked here.
  if (block < 0 || block >= kNumBlocks || wave < 0 || wave >= kBlockWaves) return;
  const EditScope edit(*this);
  WaveRecord storable = drawn;
  // Points beyond the limit are dropped from the end.
  if (storable.points.size() > WaveRecord::kMostPoints) storable.points.resize(WaveRecord::kMostPoints);
  PutWave(block, wave, storable);
}

void Velmora::PutSound(std::unique_ptr<SoundRecord> sound, bool isLoaded) {
  CancelOfflineRender(true);
  // Samples and messages need the record, so they come before it is moved away. Reading files also
  // takes time, and nothing has been replaced yet.
  std::vector<LoadedSample> samples = Samples().ReadSamples(*sound);
  if (isLoaded) Samples().TellMissing(samples, sound->project);
  Song().Clips().Clear();
  PutSound(std::move(sound), std::move(samples));
}

// Everything is made ready while the old sound plays; then all of it changes between two buffers.
void Velmora::PutSound(std::unique_ptr<SoundRecord> sound, std::vector<LoadedSample> samples) {
  FinishEdits();
  Song().ArmParamRecord(~0, false);
  {
    // What has to change together stays within this scope. The history, the host and the editor
    // follow once it has closed.
    const WholeState whole(*this);
    Change([this] { mKeys->Silence(); });
    for (int i = 0; i < kNumParams; ++i) GetParam(i)->Store(sound->params[i]);
    ForgetSongValues();
    for (int b = 0; b < kNumBlocks; ++b) Samples().PutSample(b, std::move(samples[b]));
    SetLinks(sound->links);
    PutDetails(sound->details);
    RenewEffects(false);
    PutKeys(sound->keys);
    ClearTrackFocus();
    SyncLinkedArpeggiators();

    Song().SetMidiSequencerTransport(false, 0);
    Song().SetMidiSequencerInputMask(-1);
    for (int b = 0; b < kNumBlocks; ++b) {
      // A solo in either the song or the parameters counts. This needs the parameters of the new
      // sound, which were stored above.
      sound->project.tracks[b].solo |= BlockSwitch(b, BlockParam::kSolo);
    }
    velmora_seq::FillLastBar(sound->project);
    Song().UpdateMidiSequencerProject(std::move(sound->project), 0);
    Song().FromFiles() = {};
    Song().KeepRoutes();
    // The room is made now, while the closure is built, and so has to come after the new
    // parameters and links. The change itself only takes it over.
    Change([this, room = MakeRouteRoom(*this)] {
      if (room) mEngine->synth.TakeRoom(*room);
      // The blocks snap to the current parameters, so all of these have to be taken over before
      // the first block does.
      for (int i = 0; i < kNumParams; ++i) TakeParam(i);
      for (int b = 0; b < kNumBlocks; ++b) Block(b).SnapAudioStateToCurrentParams();
      mEngine->BeginAnew();
    });
  }
  // The steps kept so far tell of changes to the sound that has just been replaced.
  ClearHistory();
  OnEdited();
  for (int i = 0; i < kNumParams; ++i) SendParameterValueFromAPI(i, 0, false);
  if (mEditorLink) mEditorLink->OnNotice(IEditorLink::kNewSound, -1);
  RedrawEditor();
}

// Forwards takes what each change led to, backwards what was there before it. Samples are read
// ahead of the WholeState, so that no file is waited for inside it.
void Velmora::ApplyStep(const ParamHistoryStep& step, bool forwards) {
  const auto pick = [forwards](const auto& change) -> const auto& {
    return forwards ? change.after : change.before;
  };
  std::vector<LoadedSample> samples;
  for (const SampleChange& change : step.sampleChanges) samples.push_back(Samples().ReadSample(pick(change)));

  {
    const WholeState whole(*this);
    for (const ParamChange& change : step.paramChanges) {
      GetParam(change.paramIdx)->Store(pick(change));
      // NaN is unequal to every number, so whatever the song sets next counts as new.
      mSongValues[change.paramIdx] = std::numeric_limits<double>::quiet_NaN();  // even if it had set the same
    }
    for (size_t i = 0; i < samples.size(); ++i)
      Samples().PutSample(step.sampleChanges[i].block, std::move(samples[i]));
    if (!step.detailChanges.empty()) {
      // The changes are made in a copy, since PutDetails has to compare the result with what
      // mDetails still holds.
      const auto sound = CurrentSound(false);
      const SoundKeys keys = sound->keys;
      ApplyDetailChanges(step.detailChanges, forwards, sound->details, sound->keys);
      // Copied because PutDetails overwrites mDetails; afterwards there would be no difference
      // left to see.
      const FXStages stages = mDetails->fxStages;
      PutDetails(sound->details);
      if (mDetails->fxStages != stages) ArrangePedals();
      if (sound->keys != keys) PutKeys(sound->keys);  // else held keys might be let go
    }
    if (!step.linkChanges.empty()) {
      const auto links = std::make_unique<LinkTables>(mLinks->Tables());
      ApplyLinkChanges(step.linkChanges, forwards, *links);
      SetLinks(*links);
    }
  }
  mEdits->KeepReplaced();
  if (!step.detailChanges.empty()) SyncLinkedArpeggiators();
  // The values are in place by now. Editor and host are told of each, and a solo switch is passed
  // on to the song as well.
  for (const ParamChange& change : step.paramChanges) {
    const int param = change.paramIdx;
    SendParameterValueFromDelegate(param, pick(change), false);
    if (Host()) Host()->ParamEdited(param, GetParam(param)->GetNormalized());
    if (const auto [block, own] = kVelmoraParams.PlaceOf(param); block >= 0 && own == BlockParam::kSolo)
      Song().SyncMidiSequencerOscSolo(block);
  }
  if (step.timing) Song().SetTiming(pick(*step.timing));
  if (step.song) {
    // The same song goes on, and with it whatever is being recorded.
    uint64_t known = 0;
    // `known` tells which state of the song this was, so that the update below can notice when it
    // has changed since.
    const velmora_seq::Project now = Song().GetMidiSequencerProject(&known);
    velmora_seq::Project restored = velmora_seq::RestoreEdit(now, pick(*step.song).Song());
    for (const ParamChange& change : step.paramChanges) {
      // The song was kept in the middle of the edit, when the switch had moved already.
      const auto [block, own] = kVelmoraParams.PlaceOf(change.paramIdx);
      if (block >= 0 && own == BlockParam::kSolo) restored.tracks[block].solo = now.tracks[block].solo;
    }
    // A 0 means that the song has moved on since it was read. The second call passes 0 as the
    // known state and so puts it in regardless.
    if (Song().UpdateMidiSequencerProject(restored, known) == 0)
      Song().UpdateMidiSequencerProject(restored, 0);  // automation was faster
  }
  OnEdited();
  if (mEditorLink) mEditorLink->OnNotice(IEditorLink::kHistory, -1);
}

bool Velmora::SerializeState(iplug::IByteChunk& chunk) const {
  WriteSound(*CurrentSound(), chunk);
  return true;
}

// Gives the position where reading ended, for whoever reads on in the chunk.
int Velmora::UnserializeState(const iplug::IByteChunk& chunk, int pos) {
  return RestoreState(chunk, pos).end;
}

SoundOutcome Velmora::RestoreState(const iplug::IByteChunk& chunk, int pos) {
  SoundReading reading = ReadSound(chunk, pos, *this);
  // Without a record the current sound stays as it is, and only the outcome is told.
  if (reading.record) {
    // The current sound has to be read before PutSound replaces it.
    reading.record->Complete(*CurrentSound(false));
    PutSound(std::move(reading.record));
  }
  TellOutcome(reading);
  return reading;
}

void Velmora::TellOutcome(const SoundOutcome& sound) {
  for (const SoundMessage& message : SoundMessages(sound)) Tell(message.caption, message.text);
}

// Nothing of the sound stays, but for the pages that are shown.
void Velmora::ResetToDefaults() {
  auto sound = std::make_unique<SoundRecord>();
  for (int i = 0; i < kNumParams; ++i) sound->params[i] = GetParam(i)->GetDefault();
  // The preset's path and the views of each block are carried over by hand, since PutDetails
  // replaces all details.
  sound->details.presetPath = mDetails->presetPath;
  for (int b = 0; b < kNumBlocks; ++b) {
    sound->details.blocks[b].effectView = mDetails->blocks[b].effectView;
    sound->details.blocks[b].vocoderView = mDetails->blocks[b].vocoderView;
  }
  PutSound(std::move(sound), false);
  Change([this] { mKeys->ResetWheels(0xFF); });
  if (mEditorLink) mEditorLink->OnNotice(IEditorLink::kDefaults, -1);
}
