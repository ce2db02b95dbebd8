#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "instrument/synth/block_motion.h"
#include "instrument/synth/block_sample.h"
#include "instrument/synth/waves/sample_loop.h"

namespace iplug {
struct IMidiMsg;
}

class BlockCore;
class CustomWaveform;
class Modulation;
struct DrawnWave;
struct KeyAmongSteps;
template <class Sample>
class VelmoraDSP;

// One oscillator block: voices, LFOs, filter, arpeggiator. The instrument has eight.
//
// This is what the rooms above rely on. "Lane" means one key press, 0 to 127, or 128 for what all share.
template <>
class VelmoraDSP<double> {
 public:
  static constexpr int kMaxVoices = 128;

  explicit VelmoraDSP(int maxVoices = kMaxVoices);
  ~VelmoraDSP();
  VelmoraDSP(const VelmoraDSP&) = delete;
  VelmoraDSP& operator=(const VelmoraDSP&) = delete;

  void Reset(double sampleRate);
  // A parameter of the block (block_params.h), or a global one that blocks follow, with its plain value.
  void SetParam(int param, double value);
  void SetTuning(double hz);                           // the frequency of key 69
  void SetOversampling(int oscillators, int filters);  // factors, 1 for none
  void SetDCBlocker(double hz);
  void SetScale(int root, int scale);  // scales.h
  void SnapAudioStateToCurrentParams();

  // `lane` is that of the key press which plays the note, -1 for none. `linkedArpActive`: the note joins an
  // arpeggio that this block follows.
  void ProcessMidiMsg(const iplug::IMidiMsg& msg, int lane = -1, bool fromSequencer = false,
                      bool linkedArpActive = false);
  // True once after the block has let go of all notes and the pedal, which it does whenever they are to be
  // played in another way. Whoever holds them sends them anew.
  bool TakeForgotten();
  // One press replaces the notes that sound. Between the two calls come its note-ons, then the note-offs.
  void BeginKeyFlipChord(const std::bitset<128>& newNotes);
  void EndKeyFlip();
  // Of the notes that it was told to play, those that fingers still hold. Only from these others glide.
  void KeepFingers(const std::bitset<128>& notes);
  bool IsNoteActive(int note) const;
  // The notes whose voices haven't been released.
  std::bitset<128> HeldNotes() const;
  bool HasActiveVoices() const;
  bool Arpeggiates() const;
  int PlayingStep() const;  // of the arpeggiator, -1 while it is off
  KeyAmongSteps FindKeyInArp(double beat, double beatsPerFrame, double sinceFirst) const;  // see Arpeggiator
  int SoundingPitchClasses() const;  // of all notes that haven't been released, a bit for each of the twelve
  // No sound, no key, no pedal, and nothing that waits.
  bool IsAtRest() const;
  // At once, also in the middle of a wave, and forgets all notes.
  void SilenceVoicesAndClearMidiState();

  static int SnapNoteToScale(int note, int root, int scale);
  static int GetMappedNote(int note, int mask);

  BlockSample mSample;

  // Waves that the user drew: 0 to 3 of the LFOs, 4 of the oscillator. Editors change a copy and hand it
  // over. [not the audio thread]
  static constexpr int kOscillatorWave = 4, kDrawnWaves = 5;
  CustomWaveform GetDrawnWave(int wave) const;
  void SetDrawnWave(int wave, const CustomWaveform& shape);
  // The same in two steps, for what has to change together with other things.
  std::shared_ptr<const DrawnWave> KeepDrawnWave(int wave, const CustomWaveform& shape);
  void PutDrawnWave(int wave, std::shared_ptr<const DrawnWave> drawn);  // [while the block isn't rendered]
  void SetLfoSwitches(int lfo, bool mirrored, bool randomStart);        // [likewise]
  // Turns even waves and noise upside down. Others are mirrored by changing them. [likewise]
  void SetOscillatorMirror(bool mirrored);

  // All links into this block, as a finished list. Under held notes their depths glide. Gives what is no
  // longer needed, to be freed elsewhere than on the audio thread. [while the block isn't rendered]
  std::unique_ptr<Modulation> SwapModulation(std::unique_ptr<Modulation> modulation);

  // [any thread] What all links bring to a parameter at the moment, as amounts. For displays.
  double GetTotalMod(int destination) const;

  // [any thread] Where the newest note that sounds is in the sample, 0 to 1; -1 while none does.
  double GetSamplePosition() const;
  // [any thread] Likewise for all sounding notes, up to 32.
  std::vector<float> GetSamplePlaces() const;
  // [any thread] The loop that the newest of them plays, with all that moves it; none while none loops.
  std::optional<SampleLoop> GetPlayedLoop() const;
  // [audio thread, after rendering] How many frames ago the last two cycles of the latest note's wave began;
  // -1 where that is unknown.
  std::pair<double, double> GetVideoScopeCycleAges() const;

  // What else moves with this block. The LFOs in `lfos` (bit by bit) run on while the block rests.
  void FollowLfos(uint32_t lfos);
  std::array<double, 4> GetLfoOutputs() const;
  // Length, note and velocity of the arpeggiator's step, and its pulse; 0 while it is off.
  std::array<double, 4> GetArpOutputs() const;
  // Pitch bend, mod wheel, velocity, aftertouch, key, flip flop and breath, as they are now.
  std::array<double, 7> GetPerformance() const;

  // [audio thread, after rendering] All of that, and what else editors show moving.
  BlockMotion GetMotion() const;

  // Where the note that began last is in its sample, 0 to 1; -1 while none sounds. Each note has its own
  // number.
  struct SamplePlace {
    int64_t note = 0;
    double place = -1;
  };
  SamplePlace GetSamplePlace() const;

  // [idle tick] Samples and waves that were replaced while they sounded.
  void FreeUnused();

  // Set by the instrument's MIDI dispatch, read as modulation sources.
  double mPitchBendValue = 0.0;  // -1 to 1
  double mModWheelValue = 0.0;   // 0 to 1
  double mBreathValue = 0.0;     // 0 to 1

 private:
  friend class SynthEngine;

  std::unique_ptr<BlockCore> mCore;
};
