/*
 * Writes presets into an instrument, and stops the program with a message when a value, link,
 * sample or song is refused. Nearly everything ends in Set, which turns a knob, or in Move, which
 * links a source to knobs; the rest builds lists for these two. Many steps read back what earlier
 * ones left: Heard the block switches, Move the pedals in the chain, Level and the macros the
 * volumes. So blocks come first, then Effects, Level and EvenKeys, then the macros, with
 * LastMacros and LinkRows at the end.
 */
#include "patch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/sample_desk.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "instrument/core/state/sound_details.h"
#include "instrument/links/link.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/links.h"
#include "support/dsp/sync_steps.h"

using P = BlockParam;

Patch::Patch(Velmora& velmora) : velmora(velmora) {
  Set(GlobalParam::kPolyphony, 48);
}

velmora_seq::Note MakeNote(double beat, double length, int key, int velocity) {
  velmora_seq::Note note;
  note.start = static_cast<float>(beat);
  note.length = static_cast<float>(length);
  note.pitch = key;
  note.velocity = velocity;
  return note;
}

// Each note stops 0.05 beats before the bar of 4 is over, which leaves a gap before the same key
// is struck again.
std::vector<velmora_seq::Note> Chord(std::initializer_list<int> keys) {
  std::vector<velmora_seq::Note> notes;
  for (const int key : keys) notes.push_back(MakeNote(0, 3.95, key, 90));
  return notes;
}

// The knob is cut into 32 equal slots, and the middle of one is returned, so that rounding can't
// slip into a neighbour. The entry at index 3 gives 3.5 / 32 = 0.109.
double Patch::SyncedPlace(double beats) {
  for (size_t i = 0; i < kSyncSteps.size(); ++i) {
    if (std::fabs(kSyncSteps[i].beats - beats) < 1e-6) return (static_cast<double>(i) + 0.5) / 32;
  }
  std::fprintf(stderr, "There is no length of %g beats.\n", beats);
  std::abort();
}

// The value is in the knob's own unit, both ends of its range included, and is normalized only on
// its way out.
void Patch::Set(int param, double value) {
  iplug::IParam& knob = *velmora.GetParam(param);
  if (value < knob.GetMin() || value > knob.GetMax()) {
    std::fprintf(stderr, "%s can't be %g.\n", knob.GetName(), value);
    std::abort();
  }
  velmora.SendParameterValueFromUI(param, knob.ToNormalized(value));
}

// Knobs that aren't named keep their values, so a block can be set in several calls; a later value
// for the same knob wins.
void Patch::Block(int block, std::initializer_list<Value> values) {
  Set(BlockParamIndex(block, P::kOscOn), 1);
  for (const Value& v : values) Set(BlockParamIndex(block, v.param), v.value);
}

void Patch::Move(const LinkSource& source, const std::vector<Reach>& reaches) {
  for (const Reach& reach : reaches) {
    const int pedal = FXTargetOfParam(reach.param).slot;
    // A reach for a pedal that isn't in the chain is dropped without a word. That lets Space name
    // hall, room and delay for any sound, but it also means that Effects must come before the
    // macros.
    if (reach.amount == 0 || (pedal >= 0 && !HasPedal(pedal))) continue;
    if (velmora.SetLink(source, reach.param, reach.amount)) continue;
    std::fprintf(stderr, "Nothing moves %s like that.\n", velmora.GetParam(reach.param)->GetName());
    std::abort();
  }
}

void Patch::SetLfo(int block, int lfo, const Lfo& settings, std::initializer_list<Reach> reaches) {
  const auto param = [&](P::LfoId id) { return BlockParamIndex(block, P::Lfo(lfo, id)); };
  Set(param(P::kLfoSync), settings.synced);
  // One knob serves both units. Beats go in as a place on it, past the range check in Set, while
  // Hz go in as they are.
  if (settings.synced) {
    SetSynced(param(P::kLfoRate), settings.rate);
  } else {
    Set(param(P::kLfoRate), settings.rate);
  }
  Set(param(P::kLfoWave), settings.wave);
  Set(param(P::kLfoRetrig), settings.retrigger);
  Set(BlockParamIndex(block, P::kLfoStartPhase + lfo), settings.startPhase);
  Set(BlockParamIndex(block, P::kLfoHold + lfo), settings.once);
  Set(param(P::kLfoGain), settings.gain);
  Move(LinkSource::Lfo(block, lfo), In({block}, reaches));
}

void Patch::Settle(int block, int lfo, double seconds, std::initializer_list<Reach> reaches) {
  // One cycle lasts as long as asked: 0.05 seconds make 20 Hz. The drawn curve falls from 1 to 0
  // and is held there, so the links end up adding nothing and the knobs' own values remain.
  SetLfo(block, lfo, {.rate = 1 / seconds, .wave = kLfoDrawn, .retrigger = 2, .once = true}, reaches);
  Draw(block, lfo, {{0, 1, -0.6}, {1, 0}});
}

void Patch::SetArp(int block, const Arp& arp) {
  const auto set = [&](int param, double value) { Set(BlockParamIndex(block, param), value); };
  SetSynced(BlockParamIndex(block, P::kArpRate), arp.beats);
  set(P::kArpType, arp.type);
  set(P::kArpSwing, arp.swing);
  // The longest list sets the number of steps, and shorter ones start over: three pitches with two
  // gates give three steps, the third with the first gate. No list may be empty, since its size
  // divides the index.
  const size_t steps = std::max({arp.pitches.size(), arp.gates.size(), arp.velocities.size()});
  set(P::kArpSteps, static_cast<double>(steps));
  for (size_t i = 0; i < steps; ++i) {
    const int step = static_cast<int>(i);
    set(P::kArpPitch + step, arp.pitches[i % arp.pitches.size()]);
    set(P::kArpGate + step, arp.gates[i % arp.gates.size()]);
    set(P::kArpVelocity + step, arp.velocities[i % arp.velocities.size()]);
  }
  for (const int step : arp.ties) set(P::kArpJoint + step, 1);
  set(P::kArpOn, 1);
}

void Patch::Touch(std::initializer_list<int> blocks, const Hand& hand) {
  for (const int block : blocks) {
    // The filter's own velocity amount goes to 0, so that only the link below opens it, upwards
    // from the given cutoff.
    Block(block, {{P::kFilterType, kLowPass},
                  {P::kFilterStyle, double(hand.style)},
                  {P::kCutoff, hand.cutoff},
                  {P::kFilterVelocity, 0},
                  {P::kFilterKeyTrack, hand.keyTrack}});
    Move(LinkSource::Performance(LinkSource::kVelocity), In({block}, {{P::kCutoff, hand.reach}}));
  }
}

void Patch::SpreadKeys(std::initializer_list<int> blocks) {
  for (const int block : blocks) {
    // The knob rests near one side, and the link from the keys carries it across to the other.
    Set(BlockParamIndex(block, P::kPan), -45);
    Move(LinkSource::Performance(LinkSource::kKeytrack), In({block}, {{P::kPan, 0.95}}));
  }
}

void Patch::BlendSpectrum(int block, int algorithm) {
  constexpr int kSpectral = 23;
  // The block's knob only says that the blend is spectral; which way is kept in a global parameter
  // for each block. The voice count is global too, so one such block lowers it for the whole
  // patch.
  Set(BlockParamIndex(block, P::kBlend), kSpectral);
  Set(GlobalParam::kSpectralBlend + block, algorithm);
  Set(GlobalParam::kPolyphony, 16);
}

std::vector<Reach> Patch::In(std::initializer_list<int> blocks, std::initializer_list<Reach> reaches) {
  std::vector<Reach> all;
  for (const int block : blocks) {
    for (const Reach& reach : reaches) {
      // Numbers below kCount belong to a block and are shifted to each one; others are kept as
      // they are, and so appear once for each block.
      const bool isGlobal = reach.param >= BlockParam::kCount;
      all.push_back({isGlobal ? reach.param : BlockParamIndex(block, reach.param), reach.amount});
    }
  }
  return all;
}

void Patch::Macro(int macro, const char* name, const std::vector<Reach>& reaches) {
  Move(LinkSource::Macro(macro), reaches);
  // The hall is tried first, and the room only if the hall is missing or isn't moved. Stopping at
  // the first match keeps the blocks from being raised twice.
  for (const int reverb : {int{kReverb}, kRoom}) {  // the larger one of both counts
    const auto mix = std::find_if(reaches.begin(), reaches.end(),
                                  [&](const Reach& reach) { return reach.param == FX(reverb, kReverbMix); });
    if (mix == reaches.end() || !HasPedal(reverb)) continue;
    KeepLoud(LinkSource::Macro(macro), reverb, mix->amount);
    break;
  }
  velmora.mDetails->macroNames[macro] = name;
}

// With 0.5 and 0.2, the hall gets 0.5, the room 0.3 and the delay 0.2.
std::vector<Reach> Patch::Space(double reach, double echoes) {
  std::vector<Reach> reaches = {{FX(kReverb, kReverbMix), reach}, {FX(kRoom, kReverbMix), 0.6 * reach}};
  if (echoes != 0) reaches.push_back({FX(kDelay, kDelayMix), echoes});
  return reaches;
}

bool Patch::HasPedal(int slot) const {
  const FXStages& stages = velmora.GetFXStages();
  // Only a stage that holds this slot alone counts, which is how Effects and LastMacros build
  // theirs.
  return std::find(stages.begin(), stages.end(), std::vector<int>{slot}) != stages.end();
}

void Patch::LastMacros(double back, double dirt) {
  const std::vector<int> heard = Heard();
  std::vector<Reach> attack, length, width, driven;
  for (const int block : heard) {
    const auto value = [&](int param) { return velmora.GetParam(BlockParamIndex(block, param))->Value(); };
    const auto add = [&](std::vector<Reach>& reaches, std::initializer_list<Reach> more) {
      for (const Reach& reach : more) reaches.push_back({BlockParamIndex(block, reach.param), reach.amount});
    };
    // What fades in slowly gets louder when it doesn't, and what is struck when it dies later.
    const double rise = value(P::kAttack), slower = rise > 1500  ? 0.03
                                                    : rise > 250 ? 0.08
                                                    : rise < 2   ? 0.08
                                                                 : 0.13;
    // The filter opens at the same pace as the volume rises. An attack of 300 gives 0.08 to both,
    // and one of 100 gives 0.13.
    add(attack, {{P::kAttack, slower}, {P::kFilterAttack, slower}});
    // However short notes get, they end without a tick.
    const iplug::IParam& release = *velmora.GetParam(BlockParamIndex(block, P::kRelease));
    // The reach of the release is capped at 0.4 of where its knob stands: at 0.2 that is 0.08, so
    // the macro can't pull it down to nothing.
    const double sustain = value(P::kSustain), room = 0.4 * release.ToNormalized(release.Value());
    // Longer notes pile up, so the volume gives way in proportion to itself: at volume 80 and
    // sustain 50 the reach is -0.18 * 0.8 = -0.144.
    add(length, {{P::kDecay, 0.1},
                 {P::kRelease, std::min(room, sustain < 70 ? 0.13 : 0.17)},
                 {P::kVolume, (sustain < 70 ? -0.18 : -0.13) * value(P::kVolume) / 100}});
    if (sustain < 70) add(length, {{P::kSustain, 0.08}});
    // A single voice has no others to be spread against.
    if (value(P::kUnison) > 1) add(width, {{P::kWidth, 0.5}, {P::kDetune, 0.03}});
    // A mix of 0 keeps the newly switched on effect unheard until "Dirt" raises it. Blocks that
    // already use theirs keep their settings.
    if (value(P::kFXOn) < 0.5) Block(block, {{P::kFXOn, 1}, {P::kFXDrive, 14}, {P::kFXMix, 0}});
    add(driven,
        {{P::kFXDrive, 0.12}, {P::kFXMix, dirt}, {P::kVolume, -0.5 * back * value(P::kVolume) / 100}});
  }

  FXStages stages = velmora.GetFXStages();
  // If the sound has a chorus of its own, the copy is used, so that its settings stay untouched.
  const int chorus = HasPedal(kChorus) ? kFirstCopySlot + kChorus : int{kChorus};
  stages.push_back({chorus});
  Put({chorus, {0.5, 40, 12, 2, 0}}, heard);
  // The chain must hold the chorus before "Width" is made, or Move would drop its reach. Its mix
  // starts at 0, so nothing is heard of it until then.
  velmora.SetFXStages(stages);
  width.push_back({FX(chorus, kChorusMix), 0.3});

  Macro(4, "Attack", attack);
  Macro(5, "Length", length);
  Macro(6, "Width", width);
  Macro(7, "Dirt", driven);
}

void Patch::ModWheel(const std::vector<Reach>& reaches) {
  Move(LinkSource::Performance(LinkSource::kModWheel), reaches);
  for (const Reach& reach : reaches)
    Move(LinkSource::Performance(LinkSource::kAftertouch), {{reach.param, 0.6 * reach.amount}});
}

void Patch::Aftertouch(const std::vector<Reach>& reaches) {
  // ModWheel has already linked pressure to its own targets. These are set to 0 first, or they
  // would still move along with the new ones.
  for (const Link& link : velmora.Links().List()) {
    if (link.source == LinkSource::Performance(LinkSource::kAftertouch))
      velmora.SetLink(link.source, link.param, 0);
  }
  Move(LinkSource::Performance(LinkSource::kAftertouch), reaches);
}

// The more of the room, the less of the sound itself, which is louder. So the blocks come up with it.
void Patch::KeepLoud(const LinkSource& source, int reverb, double reach) {
  for (const int block : Heard()) {
    // Blocks that don't send to this reverb lose nothing to it and stay as they are.
    if (velmora.GetParam(FXSendParamNumber(reverb, block))->Value() < 0.5) continue;
    const int volume = BlockParamIndex(block, P::kVolume);
    const iplug::IParam& knob = *velmora.GetParam(volume);
    Move(source, {{volume, 0.7 * reach * knob.ToNormalized(knob.Value())}});
  }
}

std::vector<int> Patch::Heard() const {
  std::vector<int> heard;
  for (int b = 0; b < kNumBlocks; ++b) {
    if (velmora.BlockSwitch(b, P::kOscOn) && !velmora.IsBlockModulator(b)) heard.push_back(b);
  }
  return heard;
}

void Patch::Effects(const std::vector<Pedal>& pedals) {
  // Pedals that name no blocks get those heard at this moment; a block switched on later isn't
  // sent to them.
  const std::vector<int> heard = Heard();
  FXStages stages;
  for (const Pedal& pedal : pedals) {
    stages.push_back({pedal.effect});
    Put(pedal, pedal.blocks.empty() ? heard : pedal.blocks);
  }
  velmora.SetFXStages(stages);
}

void Patch::Put(const Pedal& pedal, const std::vector<int>& blocks) {
  for (const int block : blocks) Set(FXSendParamNumber(pedal.effect, block), 1);
  // Values go to the pedal's knobs by position, and knobs beyond the end of the list are left
  // alone.
  for (size_t i = 0; i < pedal.values.size(); ++i)
    Set(FX(pedal.effect, static_cast<int>(i)), pedal.values[i]);
}

void Patch::Level(double decibels) {
  mLevel = decibels;
  for (const int block : Heard()) {
    const int volume = BlockParamIndex(block, P::kVolume);
    // -6 dB is a factor of 0.501, so volume 80 becomes 40.1. A rise beyond the knob's range ends
    // in Set's abort.
    Set(volume, velmora.GetParam(volume)->Value() * std::pow(10, decibels / 20));
  }
}

void Patch::EvenKeys() {
  constexpr double kFall = 0.98,
                   kHome = 36 / 127.0;  // silent just above the highest key; as before on the low C
  for (const int block : Heard()) {
    const int volume = BlockParamIndex(block, P::kVolume);
    // The volume falls in a line from key 0, so the start is raised until key 36 is back at the
    // old value: 50 / (1 - 0.98 * 0.283) = 69.2. The link then takes away 98% of that over the
    // whole keyboard.
    const double lowest = velmora.GetParam(volume)->Value() / (1 - kFall * kHome);
    Set(volume, lowest);
    Move(LinkSource::Performance(LinkSource::kKeytrack), {{volume, -kFall * lowest / 100}});
  }
}

void Patch::Sample(int block, const char* file) {
  Block(block, {{P::kWaveform, kSample}});
  if (velmora.Samples().LoadSampleFile(block, (std::string("Factory Samples/") + file).c_str())) return;
  std::fprintf(stderr, "There is no sample %s.\n", file);
  std::abort();
}

void Patch::Draw(int block, int wave, std::vector<CustomWaveform::Point> points) {
  velmora.SetWave(block, wave, {.points = std::move(points)});
}

void Patch::Song(double tempo, const std::vector<Part>& parts) {
  constexpr int kBars = 4;
  velmora_seq::Project song;
  song.tempo = tempo;
  song.length = 4 * kBars;
  for (const Part& part : parts) {
    for (int bar = 0; bar < kBars; ++bar) {
      auto& item = song.tracks[part.block].items.emplace_back();
      item.start = 4.f * static_cast<float>(bar);
      item.length = 4;
      // Bars repeat until four are full: two play as 0, 1, 0, 1 and three as 0, 1, 2, 0. A part
      // needs at least one. Notes count their beats from the start of their own bar.
      item.notes = part.bars[bar % part.bars.size()];
    }
  }
  Song(std::move(song));
}

void Patch::Song(velmora_seq::Project song) {
  // A result of 0 means that the project was refused.
  if (velmora.Song().UpdateMidiSequencerProject(std::move(song), 0) != 0) return;
  std::fprintf(stderr, "The song doesn't fit.\n");
  std::abort();
}

void Patch::LinkRows() {
  velmora_seq::Project song = velmora.Song().GetMidiSequencerProject();
  // Only an empty song gets its rows linked. Blocks 0 and 2 make the mask 5, with two bits set; a
  // lone block has nothing to be linked with. The ordering below is done for every song.
  if (!velmora.Song().mSequencer.mHasContent) {
    int rows = 0;
    for (int b = 0; b < kNumBlocks; ++b) rows |= velmora.BlockSwitch(b, P::kOscOn) << b;
    if (std::popcount(static_cast<unsigned>(rows)) > 1) velmora_seq::LinkTracks(song, rows);
  }
  velmora_seq::PutInOrder(song, velmora.Song().GetBlockTies());
  Song(std::move(song));
}
