#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "instrument/core/velmora.h"
#include "instrument/effects/slots.h"
#include "instrument/links/link.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project.h"
#include "instrument/synth/waves/custom_waveform.h"
#include "instrument/synth/waves/wave_generator.h"

// What the presets are written with. A patch turns the knobs of a new instrument as a hand would; blocks,
// LFOs and macros count from 0.

using enum Wave;
enum LfoWave {
  kLfoSine,
  kLfoTriangle,
  kLfoSawUp,
  kLfoSawDown,
  kLfoSquare,
  kLfoExpUp,
  kLfoExpDown,
  kLfoDrawn,
  kLfoNoise,
  kLfoRandom
};
enum Filter { kNoFilter, kLowPass, kBandPass, kHighPass };
enum Drive { kTanh, kSigmoid, kHardClip, kFoldback };
enum FilterKind { kLadder, kDiode, kStateVariable, kSteep };
enum Spectrum { kSubtract, kMultiply, kDarken, kAdd };  // the first ways of two spectra to meet
enum Effect { kEq, kDist, kCrush, kComp, kPhaser, kFlanger, kChorus, kFXFilter, kDelay, kReverb };

// The pedals' knobs that macros move most.
inline constexpr int kDistDrive = 0, kDistVolume = 4, kDistMix = 5, kCrushMix = 4, kPhaserMix = 3,
                     kFlangerMix = 3, kChorusMix = 4, kFilterCutoff = 0, kFilterResonance = 1,
                     kDelayFeedback = 2, kDelayMix = 3, kReverbDecay = 0, kReverbMix = 2;

struct Value {
  Value(int param, double value) : param(param), value(value) {}
  Value(int param, Wave wave) : Value(param, static_cast<int>(wave)) {}
  int param;
  double value;
};
struct Reach {  // how far a macro or wheel moves a parameter, -1 to 1
  int param;
  double amount;
};

velmora_seq::Note MakeNote(double beat, double length, int key, int velocity = 100);
std::vector<velmora_seq::Note> Chord(std::initializer_list<int> keys);  // for a bar

class Patch {
 public:
  explicit Patch(Velmora& velmora);  // with enough voices for a pianist's foot

  // Switches a block on and sets its parameters (BlockParam).
  void Block(int block, std::initializer_list<Value> values);
  struct Lfo {
    double rate;  // Hz, or beats when synced
    int wave = kLfoSine;
    bool synced = false;
    int retrigger = 0;      // 1 starts with each note, 2 for each voice
    double startPhase = 0;  // degrees
    bool once = false;      // one cycle, then it stays
    double gain = 100;      // at rest; macros and the wheel can turn it up
  };
  void SetLfo(int block, int lfo, const Lfo& settings, std::initializer_list<Reach> reaches);
  // Each voice begins away from where it stays, and is there after this time: like a skin that was struck, or
  // lips that look for their note. Drawn, since the plain waves end below their middle.
  void Settle(int block, int lfo, double seconds, std::initializer_list<Reach> reaches);
  struct Arp {
    double beats = 0.25;  // of a step
    int type = 0;         // 0 up, 1 down, 2 up and down, 5 random, 6 as played, 7 chords
    double swing = 0;
    std::vector<int> pitches = {0};
    std::vector<double> gates = {0.7}, velocities = {1};  // each repeats over the steps
    std::vector<int> ties = {};                           // steps that run into the next one
  };
  void SetArp(int block, const Arp& arp);
  void FollowArp(int block, int leader) { velmora.SetArpSource(block, leader); }
  // What makes the block's arpeggiator step in place of the clock.
  void StepWith(int block, const LinkSource& source, double amount = 1) {
    Move(source, {{GlobalParam::kStepTrigger + block, amount}});
  }

  // A filter that only the hand opens: soft keys are dark, and hard ones keep nearly all that the wave holds.
  // Louder keys are brighter ones too, so that "Vel Sens" can be lower than without it.
  struct Hand {
    double cutoff = 500, reach = 0.8, keyTrack = 55;
    int style = kLadder;
  };
  void Touch(std::initializer_list<int> blocks, const Hand& hand = {500, 0.8, 55, kLadder});
  static Hand DrumHand() { return {2000, 0.8, 0, kStateVariable}; }
  static Hand HatHand() { return {4000, 0.6, 0, kStateVariable}; }
  // Low keys come from one side and high ones from the other, as from a grand piano.
  void SpreadKeys(std::initializer_list<int> blocks);
  // The block shapes those that it feeds by its spectrum (Spectrum). That takes time, so
  // fewer voices play.
  void BlendSpectrum(int block, int algorithm);

  // Makes all that is heard louder or softer, so that the presets are equally loud. Comes before the macros.
  void Level(double decibels);
  double LastLevel() const { return mLevel; }
  // Keeps a bass as loud on high keys as on its own: ears hear those much better. Comes right after Level.
  void EvenKeys();

  // Parameters of a block in all of these blocks at once.
  static std::vector<Reach> In(std::initializer_list<int> blocks, std::initializer_list<Reach> reaches);
  // The first four are named by what is heard: the sound's colour, its movement, the space around it, its
  // bite.
  void Macro(int macro, const char* name, const std::vector<Reach>& reaches);
  // The last four are the same everywhere: "Attack", "Length", "Width" and "Dirt". These come last of all,
  // since they put a chorus behind all pedals. `back` is the share of the volume that "Dirt" takes in return
  // for what it adds, and `dirt` how far it goes.
  void LastMacros(double back = 0, double dirt = 0.4);
  // Pressure does the same, a little less; unless it is told otherwise afterwards.
  void ModWheel(const std::vector<Reach>& reaches);
  void Velocity(const std::vector<Reach>& reaches) {
    Move(LinkSource::Performance(LinkSource::kVelocity), reaches);
  }
  void Aftertouch(const std::vector<Reach>& reaches);

  struct Pedal {
    int effect;  // Effect, or a volume pedal
    std::vector<double> values;
    std::vector<int> blocks = {};  // that are heard through it; none named: all that are on and feed no other
  };
  // What lies around a key, a string or a drum: a small room that answers at once, and behind it the hall.
  static constexpr int kRoom = kFirstCopySlot + kReverb;
  static Pedal Room(double mix = 20) { return {kRoom, {0.5, 0.5, mix, 40, 1, 0.1, 90}}; }
  // Pads and all that begins slowly need only the hall, of size 0.8 to 1.2.
  static Pedal Hall(double decay, double mix, double damping = 50, double size = 1.6) {
    return {kReverb, {decay, size, mix, damping, 0, 0.1, 85}};
  }
  // For a macro: more of all that echoes, as far as the sound has it.
  static std::vector<Reach> Space(double reach, double echoes = 0);
  // Lets single notes pass and holds back the peaks of many.
  static Pedal Limit(double decibels) { return {kComp, {decibels, 20, 0.1, 100, 100}}; }
  // One behind the other.
  void Effects(const std::vector<Pedal>& pedals);
  // A pedal's parameter, to be moved by a macro.
  static int FX(int effect, int param) { return FXParamNumber(effect, param); }

  void Sample(int block, const char* file);  // one of the factory samples
  void Draw(int block, int wave, std::vector<CustomWaveform::Point> points);
  void Set(int param, double value);

  // Plays from the beginning when "Play" is pressed. Notes of a bar each, which repeat over the song.
  struct Part {
    int block;
    std::vector<std::vector<velmora_seq::Note>> bars;
  };
  void Song(double tempo, const std::vector<Part>& parts);
  void Song(velmora_seq::Project song);
  // Comes last of all. A sound without a song is one instrument: what is written or imported on one of its
  // rows plays all of them. The links are as the song's editor would put them in order.
  void LinkRows();

  // The value of a delay time that follows the tempo.
  static double Echo(double beats) { return 1 + 1999 * SyncedPlace(beats); }
  // The place of a synced rate or time on its knob, from 0 to 1.
  static double SyncedPlace(double beats);

  Velmora& velmora;

 private:
  std::vector<int> Heard() const;  // the blocks that are on and feed no other
  void Move(const LinkSource& source, const std::vector<Reach>& reaches);
  bool HasPedal(int slot) const;
  void Put(const Pedal& pedal, const std::vector<int>& blocks);
  void KeepLoud(const LinkSource& source, int reverb, double reach);
  void SetSynced(int param, double beats) { velmora.SendParameterValueFromUI(param, SyncedPlace(beats)); }

  double mLevel = 0;
};

// One preset. Its folder's file describes it.
struct Preset {
  const char* name;
  std::function<void(Patch&)> make;
};
struct PresetFolder {
  const char* name;
  std::vector<Preset> presets;
};
PresetFolder Arps();
PresetFolder Basses();
PresetFolder Bells();
PresetFolder Brass();
PresetFolder Drums();
PresetFolder Films();
PresetFolder Guitars();
PresetFolder Keys();
PresetFolder Leads();
PresetFolder Pads();
PresetFolder Plucks();
PresetFolder Songs();
PresetFolder Strings();
PresetFolder Textures();
PresetFolder Voices();
