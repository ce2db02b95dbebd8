#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project.h"
#include "instrument/synth/waves/custom_waveform.h"

// What the presets are written with. A patch turns the knobs of a new instrument as a hand would; blocks,
// LFOs and macros count from 0.

enum Wave {
  kSine,
  kTriangle,
  kSawUp,
  kSawDown,
  kSquare,
  kExpUp,
  kExpDown,
  kDrawn,
  kNoise,
  kSample = 10  // the random square between them is silent: only LFOs play it
};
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
enum FilterStyle { kLadder, kDiode, kStateVariable, kSteep };
enum Effect { kEq, kDist, kCrush, kComp, kPhaser, kFlanger, kChorus, kFXFilter, kDelay, kReverb };

// The pedals' knobs that macros move most.
inline constexpr int kDistDrive = 0, kDistVolume = 4, kDistMix = 5, kCrushMix = 4, kPhaserMix = 3,
                     kFlangerMix = 3, kChorusMix = 4, kFilterCutoff = 0, kDelayFeedback = 2, kDelayMix = 3,
                     kReverbDecay = 0, kReverbMix = 2;

struct Value {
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
  explicit Patch(Velmora& velmora) : velmora(velmora) {}

  // Switches a block on and sets its parameters (BlockParam).
  void Block(int block, std::initializer_list<Value> values);
  struct Lfo {
    double rate;  // Hz, or beats when synced
    int wave = kLfoSine;
    bool synced = false;
    int retrigger = 0;      // 1 starts with each note, 2 for each voice
    double startPhase = 0;  // degrees
    bool once = false;      // one cycle, then it stays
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

  // Makes all that is heard louder or softer, so that the presets are equally loud. Comes before the macros.
  void Level(double decibels);
  // Keeps a bass as loud on high keys as on its own: ears hear those much better. Comes right after Level.
  void EvenKeys();

  // Parameters of a block in all of these blocks at once.
  static std::vector<Reach> In(std::initializer_list<int> blocks, std::initializer_list<Reach> reaches);
  void Macro(int macro, const char* name, const std::vector<Reach>& reaches);
  // Pressure does the same, a little less; unless it is told otherwise afterwards.
  void ModWheel(const std::vector<Reach>& reaches);
  void Velocity(const std::vector<Reach>& reaches) { Move(LinkSource::Performance(2), reaches); }
  void Aftertouch(const std::vector<Reach>& reaches);

  struct Pedal {
    int effect;  // Effect, or a volume pedal
    std::vector<double> values;
    std::vector<int> blocks = {};  // that are heard through it; none named: all that are on and feed no other
  };
  // Lets single notes pass and holds back the peaks of many.
  static Pedal Limit(double decibels) { return {kComp, {decibels, 20, 0.1, 100, 100}}; }
  // One behind the other.
  void Effects(const std::vector<Pedal>& pedals);
  static int FX(int effect, int param);  // a pedal's parameter, to be moved by a macro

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

  // The value of a delay time that follows the tempo.
  static double Echo(double beats) { return 1 + 1999 * SyncedPlace(beats); }
  // The place of a synced rate or time on its knob, from 0 to 1.
  static double SyncedPlace(double beats);

  Velmora& velmora;

 private:
  std::vector<int> Heard() const;  // the blocks that are on and feed no other
  void Move(const LinkSource& source, const std::vector<Reach>& reaches);
  void KeepLoud(const LinkSource& source, double reverbReach);
  void SetSynced(int param, double beats) { velmora.SendParameterValueFromUI(param, SyncedPlace(beats)); }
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
PresetFolder Bass();
PresetFolder Drums();
PresetFolder Keys();
PresetFolder Leads();
PresetFolder Pads();
PresetFolder Plucks();
PresetFolder Songs();
PresetFolder Textures();
