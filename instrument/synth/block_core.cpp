/*
 * Renders one block of the synth, piece by piece. Parameters land in the state that the voices
 * share; Begin then turns settings, wheels, LFOs and modulation into one BlockPiece. After it
 * returns true, Oscillate and Finish have to alternate until Oscillate returns false: one fills a
 * group of voices and lists the channels to be filtered, the other mixes that group and moves on.
 * A piece may fall into several stretches, and a stretch into several groups. What a screen shows
 * leaves through relaxed atomics.
 */
#include "instrument/synth/block_core.h"

#include <algorithm>
#include <cmath>

#include "instrument/numbers/param_ids.h"

using P = BlockParam;

namespace {

constexpr double kRedrawSeconds = 0.005;
constexpr int kPublishFrames = 8 * kPieceFrames;  // as often as a screen can show it

// Whether the held notes would jump from one sound to another.
bool ChangesKind(int param, const BlockSettings& now) {
  // Asked after the new value is stored. A filter's style makes no difference while there is no
  // filter, nor does the type of an effect that is off; switching either on or off counts by
  // itself.
  switch (param) {
    case P::kWaveform:
    case P::kFilterType:
    case P::kFXOn:
    case P::kSidechainFM:
    case P::kSidechainAM:
      return true;
    case P::kFilterStyle:
      return now.filterType != 0;
    case P::kFXType:
      return now.fxOn;
    default:
      return false;
  }
}

std::shared_ptr<const DrawnWave> PrepareWave(const CustomWaveform& shape, bool forOscillator) {
  auto wave = std::make_shared<DrawnWave>();
  wave->shape = shape;
  // Only the oscillator plays from a bank; LFOs read the table of the shape directly, so theirs is
  // left out.
  if (forOscillator) wave->bank = MakeDrawnWave(shape.table);
  return wave;
}

}  // namespace

BlockCore::BlockCore(int maxVoices) : voices(std::clamp(maxVoices, 1, 128)), mRows(kVoiceGroup) {
  mNoteOns.reserve(kMostNoteOns);
  static const std::shared_ptr<const DrawnWave> first = PrepareWave(CustomWaveform(), true);
  for (auto& wave : drawnWaves) wave.Replace(first);
  // The synth and the state keep plain pointers into these vectors. Neither vector may change its
  // size after this, or voices and sample players would be looked up in freed memory.
  for (size_t i = 0; i < voices.size(); ++i) {
    voices[i].Init(state, static_cast<int>(i));
    synth.AddVoice(&voices[i]);
  }
  state.voices = voices.data();
  samplePlayers.resize(voices.size());
  state.samplePlayers = samplePlayers.data();
  SetPolyphony(8);
  Reset(44100);
}

// A rate of 0 or less keeps the present one. The jump comes last, so that the ramps stand at their
// targets instead of gliding there from values they had before.
void BlockCore::Reset(double sampleRate) {
  if (sampleRate > 0) state.SetSampleRate(sampleRate);
  synth.SetSampleRateAndBlockSize(state.sampleRate, kPieceFrames);
  Silence();
  JumpToSettings();
}

void BlockCore::SetPolyphony(int count) {
  count = std::clamp(count, 1, static_cast<int>(voices.size()));
  // Oscillate visits only the first `count` voices. One beyond them would no longer be rendered,
  // so it is cut before the limit moves.
  for (size_t i = count; i < voices.size(); ++i) voices[i].Cut();
  synth.Allocator().SetMaxVoices(count);
  state.activeVoices = count;
}

// True means that the parameter is dealt with, and SetParam looks no further.
bool BlockCore::SetGlobal(int param, double value) {
  if (param >= GlobalParam::kMacro && param < GlobalParam::kMacro + 8) {
    mMacros[param - GlobalParam::kMacro] = value;
  } else if (param == P::kSpectralBlend) {
    state.spectralMode = static_cast<int>(std::lround(std::clamp(value, 0.0, 8.0)));
  } else if (param == P::kSampleResample) {
    state.resamples = value > 0.5;
  } else if (param == GlobalParam::kMasterCutoff) {
    mMasterCutoff = value;
  } else if (param == GlobalParam::kMasterResonance) {
    mMasterResonance = value;
  } else if (param == GlobalParam::kMasterSwing) {
    mSwing = value / 100;
    for (LfoSettings& lfo : state.lfos) lfo.swing = mSwing;
  } else if (param == GlobalParam::kModWheelRatio) {
    mModWheelRatio = value;
  } else if (param == GlobalParam::kPolyphony) {
    SetPolyphony(static_cast<int>(std::lround(std::clamp(value, 0.0, 1000.0))));
  } else if (param == GlobalParam::kPitchBendRange) {
    mBendRange = value;
    const int semitones = static_cast<int>(std::lround(std::clamp(value, 0.0, 24.0)));
    synth.SetPitchBendRange(semitones);
    // How many full bends make an octave: 6 for a range of 2 semitones. A range of 0 gives 0
    // instead of a division by zero. The ramp of the bend uses mBendRange, which isn't rounded.
    state.bendsPerOctave = semitones > 0 ? 12.0 / semitones : 0;
  } else {
    return false;
  }
  return true;
}

void BlockCore::SetParam(int param, double value) {
  BlockSettings& s = state.settings;
  // Infinite values and NaN end here, before they can get into a ramp or a filter, where they
  // would stay.
  if (!std::isfinite(value) || SetGlobal(param, value) || state.SetLfo(param, value)) return;
  // No return here: the block's own settings are offered the same parameter afterwards.
  if (mArpKnobs.Set(param, value)) UpdateArp();
  if (!s.Set(param, value)) return;
  if (param >= P::kNoteTuning && param < P::kNoteTuning + 12) ++state.pitchVersion;
  if (ChangesKind(param, s)) ++state.kindVersion;
  switch (param) {
    case P::kAttack:
    case P::kDecay:
    case P::kRelease:
    case P::kFilterAttack:
    case P::kFilterDecay:
    case P::kFilterRelease:
      return state.UpdateRates();
    case P::kWaveform:
    case P::kTune:
    case P::kFine:
    case P::kOctave:
    case P::kKeyTracking:
    case P::kMidiMap:
    case P::kSampleBaseNote:
      ++state.pitchVersion;
      return;
    case P::kLegato:
    case P::kOscOn:
      return UpdatePlayMode();
    case P::kSmartGlide:
      if (!s.smartGlide) state.smartGlide.Clear();
      return;
    default:
      return;
  }
}

// The wave is prepared in full on the caller's side. Rendering only picks it up with Refresh, an
// LFO when it runs next and the oscillator once its last redraw has faded in.
void BlockCore::SetDrawnWave(int wave, const CustomWaveform& shape) {
  drawnWaves[wave].Replace(PrepareWave(shape, wave == BlockState::kOscillatorWave));
}
std::shared_ptr<const DrawnWave> BlockCore::KeepDrawnWave(int wave, const CustomWaveform& shape) {
  auto drawn = PrepareWave(shape, wave == BlockState::kOscillatorWave);
  drawnWaves[wave].Keep(drawn);
  return drawn;
}

bool BlockCore::Sounds() const {
  if (Rests()) return false;
  return !state.tails.Empty() ||
         std::any_of(voices.begin(), voices.end(), [](const Voice& v) { return v.GetBusy(); });
}

// Where each ramp is heading, and in how many seconds. The cutoff is in octaves, held at 1 or more
// so that the logarithm stays finite; the bend is in octaves too, so a full wheel with a range of
// 2 semitones gives 2 / 12. The blend comes from mBlend rather than from the settings, because
// TurnBlend decides when a new mode may be heard.
std::array<BlockCore::RampSetup, BlockCore::kRamps> BlockCore::RampTargets() const {
  const BlockSettings& s = state.settings;
  std::array<RampSetup, kRamps> t;
  t[kCutoff] = {std::log2(std::max(s.cutoff, 1.0)), 0.02};
  t[kResonance] = {s.resonance, 0.01};
  t[kPulseWidth] = {s.pulseWidth, 0.01};
  t[kPhase] = {s.phase, 0.05};
  t[kSustain] = {s.sustain, 0.005};
  t[kFilterEnvAmount] = {s.filterEnvAmount, 0.02};
  t[kFilterVelocity] = {s.filterVelocity, 0.01};
  t[kFilterKeyTrack] = {s.filterKeyTrack, 0.01};
  t[kFilterSustain] = {s.filterSustain, 0.005};
  t[kBlend] = {mBlend, 0.01};
  t[kBend] = {wheels.bend * mBendRange / 12, 0.005};
  t[kMasterCutoff] = {mMasterCutoff, 0.005};
  t[kMasterResonance] = {mMasterResonance, 0.005};
  t[kPitchBend] = {wheels.bend, 0.005};
  t[kModWheel] = {wheels.modulation * mModWheelRatio, 0.005};
  t[kBreath] = {wheels.breath, 0.005};
  for (int m = 0; m < 8; ++m) t[kMacro + m] = {mMacros[m], 0.005};
  return t;
}

void BlockCore::JumpToSettings() {
  state.modulation.Arrive();
  state.dc.Arrive();
  // Has to be set before RampTargets, which reads it. A turn that was under way is dropped, and
  // the blend stands open in its new mode.
  mBlend = state.settings.blend;
  mBlendWaits = 0;
  state.blendTurn.Jump(true);
  const auto targets = RampTargets();
  for (int i = 0; i < kRamps; ++i) {
    mRamps[i].Jump(targets[i].value);
    mRounded[i].Jump(targets[i].value);
  }
}

BlockPiece BlockCore::BeginPiece(const SongClock& transport, int frames, const Levels& levels) {
  // First, since it may change mBlend and make the blend's ramps jump; the targets below are read
  // after that.
  TurnBlend(frames);
  const auto targets = RampTargets();
  std::array<ModValue, kRamps> c;
  for (int i = 0; i < kRamps; ++i) {
    mRamps[i].Glide(targets[i].value, static_cast<int>(targets[i].seconds * state.sampleRate));
    Row line;
    c[i] = mRounded[i].Next(mRamps[i].Next(line, frames), state.smoothing.knob, mRampRows[i], frames);
  }
  if (c[kCutoff].row) {  // it moves in octaves
    Row one;
    Rows().Fill(one, 1, frames);
    Rows().Exponential(mRampRows[kCutoff], one, 0, 1e9f, frames);
  } else {
    // While it stands still the setting itself is used, so the way through the logarithm and back
    // can't shift it.
    c[kCutoff].value = static_cast<float>(state.settings.cutoff);
  }
  RedrawOscillator(frames);
  state.dc.BeginPiece(state.sampleRate, frames);
  if (state.sample.Refresh(*sample)) ++state.sampleVersion;
  BlockPiece piece;
  piece.frames = frames;
  // True only for a piece that begins on a multiple of kPieceFrames. Where such a length is
  // rendered as two halves, just the first one drifts, so the pace doesn't depend on how the time
  // is cut up.
  piece.drifts = mPosition % kPieceFrames == 0;
  piece.cutoff = c[kCutoff];
  piece.resonance = c[kResonance];
  piece.pulseWidth = c[kPulseWidth];
  piece.phase = c[kPhase];
  piece.sustain = c[kSustain];
  piece.filterEnvAmount = c[kFilterEnvAmount];
  piece.filterVelocity = c[kFilterVelocity];
  piece.filterKeyTrack = c[kFilterKeyTrack];
  piece.filterSustain = c[kFilterSustain];
  piece.bend = c[kBend];
  piece.masterCutoff = c[kMasterCutoff];
  piece.masterResonance = c[kMasterResonance];
  // Starts from single values; the macros and wheels are then replaced by their ramps, and an
  // arpeggiator that is on adds its rows. RunLfos needs all of these in place, because they may
  // modulate the LFOs.
  piece.sources = SourcesNow(levels);
  for (int m = 0; m < 8; ++m) piece.sources[ModSource::kMacro + m] = c[kMacro + m];
  piece.sources[ModSource::kPitchBend] = c[kPitchBend];
  piece.sources[ModSource::kModWheel] = c[kModWheel];
  piece.sources[ModSource::kBreath] = c[kBreath];
  for (int i = 0; i < Arpeggiator::kLanes && arp.settings.on; ++i)
    piece.sources[ModSource::kArp + i].row = arp.LaneRow(i);

  RunLfos(transport, piece);
  uint32_t shared = ModSource::Bit(ModSource::kModWheel) | ModSource::Bit(ModSource::kBreath);
  for (int m = 0; m < 8; ++m) shared |= ModSource::Bit(ModSource::kMacro + m);
  for (int i = 0; i < Arpeggiator::kLanes; ++i) shared |= ModSource::Bit(ModSource::kArp + i);
  // An LFO that the voices shape for themselves differs from one voice to the next, so it stays
  // out of the shared sources.
  for (int i = 0; i < 4; ++i) {
    if (!state.VoiceShapes(i)) shared |= ModSource::Bit(ModSource::kLfo + i);
  }
  const bool arrived = state.modulation.BeginPiece(piece.sources, shared, state.sampleRate, frames);

  ControlSum blend(mBlendRow, frames);
  Row modulated;
  blend.Add(c[kBlend]);
  // Modulation reaches across all modes, 0 to 23: with the knob at 5, an amount of 0.5 leads to 5
  // + 11.5 = 16.5. The sum is clamped below, as a row and as a single value.
  blend.Add(state.modulation.Total(P::kBlend, piece.sources, modulated, frames), 23);
  state.blendMode = blend.Result();
  if (state.blendMode.row) Rows().Clamp(mBlendRow, 0, 23, frames);
  state.blendMode.value = std::clamp(state.blendMode.value, 0.f, 23.f);

  // PublishTotals writes only the destinations that are modulated now. Without clearing, one that
  // has just lost its modulation would go on showing its last total.
  if (arrived) ClearTotals();
  if (arrived || mPosition % kPublishFrames == 0) PublishTotals(piece.sources);
  for (int i = 0; i < 2; ++i) piece.sidechain[i] = sidechain[i];
  if (state.settings.vocoder && sidechain[0]) RunVocoder(piece);
  return piece;
}

// Whoever draws under a held key changes the wave with every movement. Each new one takes over from the last
// in 5 ms, at the same phase; those that come meanwhile wait for it.
void BlockCore::RedrawOscillator(int frames) {
  Received<DrawnWave>& wave = state.drawnWaves[BlockState::kOscillatorWave];
  Slide& fade = state.redrawn;
  // Only a finished fade looks for a new wave. The old one is kept before Refresh can exchange it,
  // and let go again if nothing new came or the block rests, as there is nothing to fade then.
  if (fade.to == 1) {
    state.drawnBefore = wave.Shared();
    if (wave.Refresh(drawnWaves[BlockState::kOscillatorWave]) && !mRests) fade.to = 0;
  }
  if (fade.to == 1) state.drawnBefore = nullptr;
  // With 64 frames at 44100 Hz a step is about 0.29, so the fade takes four pieces. Each begins
  // where the last one ended, which keeps it continuous.
  const float step = static_cast<float>(frames / (kRedrawSeconds * state.sampleRate));
  fade = {fade.to, std::min(fade.to + step, 1.f)};
}

// To a neighbouring mode the knob glides. On its way to a distant one all those between would be heard: there
// the blend closes, and opens again in its new mode.
void BlockCore::TurnBlend(int frames) {
  constexpr double kNear = 1.5, kTurnSeconds = 0.01;
  const double wanted = state.settings.blend;
  // From 4 to 5 the knob glides; from 4 to 9 it leaps. While it leaps mBlend keeps the old mode
  // until the blend has closed, and if the knob returns close to that mode before then, the blend
  // simply opens again.
  const bool leaps = std::fabs(wanted - mBlend) > kNear;
  if (!leaps) {
    mBlend = wanted;
  } else if (state.blendTurn.Is(false)) {
    if (std::max(wanted, mBlend) > int{BlendMode::kFold})
      mBlendWaits = SpectralBlend::StartFrames(state.sampleRate);
    // Both stages of smoothing have to jump along, or the modes in between would be heard after
    // all. This is done while the blend is closed.
    mBlend = wanted;
    mRamps[kBlend].Jump(wanted);
    mRounded[kBlend].Jump(wanted);
  }
  const auto step = static_cast<float>(1 / (kTurnSeconds * state.sampleRate));
  // Opens only when the mode has arrived and the wait is over. The wait is counted down after this
  // line, so the piece that sets it stays closed too. One way takes 10 ms, 441 frames at 44100 Hz.
  state.blendTurn.MoveEvenly(mBlend == wanted && mBlendWaits == 0, step, frames);
  mBlendWaits = std::max(mBlendWaits - frames, 0);
}

void BlockCore::PublishTotals(const ModSources& sources) {
  state.modulation.ForDestinations([&](int destination) {
    Row row;
    // One frame is enough for a display, so the total is taken at the start of the piece.
    const float total = state.modulation.Total(destination, sources, row, 1).At(0);
    mTotals[destination].store(total, std::memory_order_relaxed);
  });
}

void BlockCore::ClearTotals() {
  for (auto& total : mTotals) total.store(0, std::memory_order_relaxed);
}

// The bands follow the key that was played last.
void BlockCore::RunVocoder(BlockPiece& piece) {
  const BlockSettings& s = state.settings;
  int key = 60;
  for (int i = 0; i < state.activeVoices; ++i) {
    if (voices[i].GetBusy()) key = voices[i].mSoundingKey;
  }
  Row signal[2];
  for (int i = 0; i < 2; ++i) {
    // The equalizers work in place, so they get a copy and the sidechain stays as it came.
    Rows().Copy(signal[i], sidechain[i], piece.frames);
    mVocoderEqs[i].SetGains(s.vocLow, s.vocMid, s.vocHigh, state.sampleRate);
    mVocoderEqs[i].Process(signal[i].v, piece.frames);
  }
  state.vocoderBands.Set(s.vocBands, state.sampleRate);
  // With full tracking, key 72 gives a factor of 2 and key 48 one half. Without a busy voice the
  // key is 60, which leaves the bands where they are.
  const double tune = s.vocTrack > 0.001 ? std::exp2(s.vocTrack * (key - 60) / 12) : 1;
  mVocoder.Process(state.vocoderBands, {s.vocSibilance, s.vocAttack, s.vocRelease, s.vocSmooth, tune},
                   signal[0], signal[1], piece.frames, *mVocoderLevels);
  piece.vocoder = mVocoderLevels.get();
}

// One value for each source, without rows. LFOs appear with the value of the last frame they
// rendered; that is how an earlier LFO can be modulated by a later one that hasn't run in this
// piece.
ModSources BlockCore::SourcesNow(const Levels& levels) const {
  ModSources now;
  const auto set = [&now](int source, double value) { now[source] = {static_cast<float>(value)}; };
  for (int m = 0; m < 8; ++m) set(ModSource::kMacro + m, mMacros[m]);
  for (int i = 0; i < 4; ++i) set(ModSource::kLfo + i, mLfoValues[i]);
  set(ModSource::kPitchBend, wheels.bend);
  set(ModSource::kModWheel, wheels.modulation * mModWheelRatio);
  set(ModSource::kVelocity, input.velocity);
  set(ModSource::kAftertouch, input.aftertouch);
  set(ModSource::kKeyTrack, input.key);
  set(ModSource::kFlipFlop, input.flipFlop);
  set(ModSource::kBreath, wheels.breath);
  for (int b = 0; b < kNumSynthBlocks; ++b) now[ModSource::kBlockOutput + b] = levels[b];
  for (int i = 0; i < Arpeggiator::kLanes; ++i) set(ModSource::kArp + i, mArpValues[i]);
  return now;
}

// The block's own LFOs, one after the other: each may be modulated by those before it, and by what the later
// ones did last.
void BlockCore::RunLfos(const SongClock& transport, BlockPiece& piece) {
  const uint32_t running = RunningLfos();
  for (int i = 0; i < 4; ++i) {
    if (!(running >> i & 1)) continue;
    // One that RunLfoAhead has already run isn't run again, or it would advance twice in the same
    // piece.
    if (!(mLfosAhead >> i & 1)) RunLfo(i, piece.sources, transport, piece.frames);
    piece.sources[ModSource::kLfo + i] = mLfoControls[i];
  }
  mLfosAhead = 0;
  // Only after the loop, since LfoRow reads these offsets. Those of this piece are used up and the
  // others are counted from the next one: after 64 frames, 70 becomes 6.
  std::erase_if(mNoteOns, [&](int at) { return at < piece.frames; });
  for (int& at : mNoteOns) at -= piece.frames;
}

// For whoever needs an LFO before this block begins its piece. `frames` has to be the length of
// that piece, because RunLfos then takes over the row as it is. Asking again before that returns
// the same row.
const ModValue& BlockCore::RunLfoAhead(int lfo, const SongClock& transport, int frames,
                                       const Levels& levels) {
  if (!(mLfosAhead >> lfo & 1)) RunLfo(lfo, SourcesNow(levels), transport, frames);
  mLfosAhead |= 1u << lfo;
  return mLfoControls[lfo];
}

void BlockCore::RunLfo(int lfo, const ModSources& sources, const SongClock& transport, int frames) {
  state.drawnWaves[lfo].Refresh(drawnWaves[lfo]);
  // Set on every run, because Refresh may have exchanged the wave this points into.
  state.lfos[lfo].custom = state.drawnWaves[lfo].Get()->shape.table.data();
  Row phase;
  const LfoModulation modulation = ModulationOfLfo(lfo, phase, [&](int destination, Row& row) {
    return state.modulation.Total(destination, sources, row, frames);
  });
  mLfoControls[lfo] = LfoRow(lfo, modulation, transport, frames);
  mLfoValues[lfo] = mLfoControls[lfo].At(frames - 1);
}

ModValue BlockCore::LfoRow(int lfo, const LfoModulation& modulation, const SongClock& transport, int frames) {
  const LfoSettings& settings = state.lfos[lfo];
  SynthLFO& own = state.lfoStates[lfo];
  const bool startsWithNotes = settings.hold || settings.retrigger == LfoSettings::kRestart;
  const bool none = std::none_of(mNoteOns.begin(), mNoteOns.end(), [=](int at) { return at < frames; });
  if (!startsWithNotes || none) {
    return own.Process(settings, modulation, transport, mLfoRows[lfo], frames);
  }
  Row part;
  // Cuts the piece at the notes that restart the LFO. Notes at 10 and 40 of 64 frames give the
  // parts 0 to 10, 10 to 40 and 40 to 64, with a trigger before the second and the third. The
  // nearest later note is searched each time, so their order doesn't matter, and two notes on one
  // frame make no empty part.
  for (int first = 0; first < frames;) {
    int end = frames;
    for (const int at : mNoteOns) {
      if (at == first) own.Trigger(settings, 0, 0, 1);
      if (at > first) end = std::min(end, at);
    }
    LfoModulation rest = modulation;
    // The phase row counts from the start of the piece, but each part is rendered from its own
    // frame 0.
    if (rest.phase) rest.phase += first;
    own.Process(settings, rest, transport, part, end - first);
    std::copy_n(part.v, end - first, mLfoRows[lfo].v + first);
    first = end;
  }
  return {mLfoRows[lfo][frames - 1], mLfoRows[lfo]};
}

// A song starts with the keys that are down, and without the end of what was played before.
void BlockCore::FollowTransport(bool running) {
  // Acts on a change only. At a start, released voices are cut while held ones go on. The last
  // pitch is forgotten at a stop, and at a start unless keys are held.
  if (running == mRunning) return;
  mRunning = running;
  if (running) {
    for (Voice& voice : voices) {
      if (voice.IsReleased()) voice.Cut();
    }
  }
  if (!running || !synth.Allocator().AnyHeld()) {
    state.lastPitch = 0;
    state.smartGlide.Clear();
  }
}

// False when there is nothing to render; Oscillate and Finish are then left out. The position
// moves on even so, which keeps drift and publishing on the same grid.
bool BlockCore::Begin(const SongClock& transport, int frames, const Levels& levels) {
  FollowTransport(transport.running);
  if (Rests()) {
    // LFOs keep their place in the song, and editors show what moves.
    if (followedLfos || (state.settings.on && !state.modulation.Empty()))
      BeginPiece(transport, frames, levels);
    state.blendMode = {static_cast<float>(state.settings.blend)};
    mPosition += frames;
    return false;
  }
  // mRests still tells how the last piece ended. On waking, the ramps jump, so the first note
  // doesn't glide in from settings that were changed during the silence.
  if (mRests) JumpToSettings();
  mPiece = BeginPiece(transport, frames, levels);
  mTransport = state.transport = transport;
  mFirst = mNextVoice = 0;
  return true;
}

// Renders the next group of busy voices, up to kVoiceGroup of them. A job without channels still
// needs its Finish, which moves the block forward; without it the piece would never end.
bool BlockCore::Oscillate(FilterJob& job) {
  if (mFirst == mPiece.frames) return false;
  // Only the first group of a stretch asks for its length. The later groups have to cover the same
  // frames.
  if (mNextVoice == 0) mLength = synth.BeginStretch(mPiece.frames - mFirst);
  const BlockSettings& s = state.settings;
  job.setup = {static_cast<FilterType>(s.filterType), static_cast<FilterStyle>(s.filterStyle),
               static_cast<float>(state.sampleRate), state.filterOversampling};
  job.frames = mLength;
  job.count = mGroupSize = 0;
  for (; mNextVoice < state.activeVoices && mGroupSize < kVoiceGroup; ++mNextVoice) {
    Voice& voice = voices[mNextVoice];
    if (!voice.GetBusy()) continue;
    VoiceRows& rows = mRows[mGroupSize];
    mGroup[mGroupSize++] = &voice;
    voice.Oscillate(mPiece, mFirst, mLength, rows);
    // Such a voice hands out no channels, but it is in the group already, so Finish still mixes
    // it.
    if (s.filterType == 0 || rows.filtered) continue;
    for (int c = 0; c <= rows.stereo; ++c) {
      job.channels[job.count++] = {c ? rows.right.v : rows.left.v, *rows.cutoff, *rows.resonance,
                                   &voice.Filter(c)};
    }
  }
  return true;
}

// Takes the start of the piece's output, not that of the stretch. While voices are left it returns
// after mixing its group; tails, the end of the stretch and the step forward come once, after the
// last group.
void BlockCore::Finish(float* left, float* right) {
  left += mFirst;
  right += mFirst;
  for (int i = 0; i < mGroupSize; ++i) mGroup[i]->Finish(mPiece, mFirst, mLength, mRows[i], left, right);
  if (mNextVoice < state.activeVoices) return;
  RenderTails(mFirst, mLength, left, right);
  synth.EndStretch(mLength);
  mNextVoice = 0;
  mFirst += mLength;
  // Counted from the start of the piece each time, so rounding doesn't add up over many short
  // stretches.
  state.transport.beat = mTransport.beat + mFirst / state.sampleRate * mTransport.BeatsPerSecond();
  if (mFirst < mPiece.frames) return;
  mPosition += mFirst;
  mRests = !synth.Allocator().AnyBusy();
  PublishSamplePlaces();
}

int BlockCore::NewestSampleVoice() const {
  int newest = -1;
  if (state.settings.waveform != static_cast<int>(Wave::kSample)) return newest;
  for (int i = 0; i < static_cast<int>(voices.size()); ++i) {
    if (voices[i].GetBusy() && (newest < 0 || voices[i].mStartOrder > voices[newest].mStartOrder)) newest = i;
  }
  return newest;
}

std::pair<int64_t, double> BlockCore::NewestPlace() const {
  const int voice = NewestSampleVoice();
  if (voice < 0) return {0, -1};
  return {voices[voice].mStartOrder, samplePlayers[voice].PlaceInSample()};
}

// Run at the end of each piece that was rendered. Voices without a place are skipped, so the
// places lie packed at the front and the count says how many of them hold. A place or a loop of -1
// stands for none.
void BlockCore::PublishSamplePlaces() {
  const int newest = NewestSampleVoice();
  mSamplePlace.store(newest < 0 ? -1 : static_cast<float>(samplePlayers[newest].PlaceInSample()),
                     std::memory_order_relaxed);
  size_t count = 0;
  if (state.sample.Get() && state.settings.waveform == static_cast<int>(Wave::kSample)) {
    for (int i = 0; i < state.activeVoices && count < mSamplePlaces.size(); ++i) {
      const float place = voices[static_cast<size_t>(i)].SamplePlace();
      if (place >= 0) mSamplePlaces[count++].store(place, std::memory_order_relaxed);
    }
  }
  mSamplePlaceCount.store(static_cast<int>(count), std::memory_order_relaxed);
  const auto loop = newest < 0 ? std::nullopt : samplePlayers[newest].Loop();
  const SampleLoop shown = loop.value_or(SampleLoop{-1, -1});
  // Start and end go out in one store, so PlayedLoop can't pair the start of one loop with the end
  // of another.
  mPlayedLoop.store({static_cast<float>(shown.start), static_cast<float>(shown.end)},
                    std::memory_order_relaxed);
}

std::optional<SampleLoop> BlockCore::PlayedLoop() const {
  const auto [start, end] = mPlayedLoop.load(std::memory_order_relaxed);
  return start < 0 ? std::nullopt : std::optional(SampleLoop{start, end});
}

std::vector<float> BlockCore::SamplePlaces() const {
  return {mSamplePlaces.begin(), mSamplePlaces.begin() + mSamplePlaceCount.load(std::memory_order_relaxed)};
}

// `left` and `right` already point at the stretch, but the sends are written from the start of the
// piece and therefore need `first` as well.
void BlockCore::RenderTails(int first, int n, float* left, float* right) {
  state.tails.Render(n, [&](VoiceSignal signal, int lane, const float* l, const float* r, int frames) {
    if (signal == kOutput) {
      Rows().Add(left, l, frames);
      Rows().Add(right, r, frames);
      return;
    }
    state.sends[signal].Write(lane, l, r, first, frames);
  });
}
