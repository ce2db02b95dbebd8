#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "framework/plugin/midi_msg.h"
#include "instrument/sequencer/arrivals.h"
#include "instrument/sequencer/links.h"

struct SampleBuffer;

namespace editor {

// Where the song is.
struct PlayMoment {
  bool playing = false;
  double beat = 0;
  double jump = -1;   // the beat of a jump that waits for its bar, -1 none
  bool once = false;  // what plays comes once, then its loop returns

  bool operator==(const PlayMoment&) const = default;
};

// What the song's editor asks of the instrument. What the instrument has too bears the name that it has
// there. Rows are those of clips.h, tracks and blocks are numbers or, in masks, bits. [UI thread]
class SongServices {
 public:
  virtual ~SongServices() = default;

  // --- The song. The editor works on a copy, and hands it back with the number of the edit that it knows.
  virtual uint64_t EditGeneration() const = 0;
  virtual velmora_seq::Project GetMidiSequencerProject(uint64_t* generation) const = 0;
  // The number of this edit; 0 when the song was changed meanwhile, and then nothing happens.
  virtual uint64_t UpdateMidiSequencerProject(const velmora_seq::Project& song, uint64_t baseGeneration) = 0;
  virtual void RecordMidiSequencerHistory(const velmora_seq::Project& before,
                                          const velmora_seq::Project& after, bool editInProgress) = 0;
  virtual void FlushMidiSequencerHistory() = 0;
  virtual std::pair<int, int> GetMidiSeqTimeSignature() const = 0;
  virtual double GetMidiSeqTempo() const = 0;
  virtual void SetMidiSeqTempo(double bpm) = 0;
  virtual void SetMidiSeqTimeSignature(int numerator, int denominator) = 0;
  virtual double Swing() const = 0;  // of fine grids, 0 to 1
  // What files have brought into the song. Another sound's song begins without.
  virtual velmora_seq::FileMusic& FromFiles() = 0;
  // It came with a sound of the factory, and nobody has changed it since.
  virtual bool IsFactorySong() const { return false; }
  // All that the action changes, in the song and in the sound, is one undo step.
  virtual void RecordCopyAction(const std::function<void()>& action) = 0;

  // --- The blocks
  virtual velmora_seq::BlockTies Ties() const = 0;
  virtual bool IsBlockModulator(int block) const = 0;
  virtual bool HasListeningBlock() const { return true; }  // to the track for the sidechains
  // The lowest and the highest key that play it.
  virtual std::pair<int, int> KeysOf(int block) const = 0;
  virtual int BlocksOn() const = 0;  // that aren't switched off, bit by bit
  // Whether those of these blocks that are on are a drum kit: no key has a tone of its own.
  virtual bool AreDrums(int) const { return false; }
  // As a part of the undo step that is open, or of the next one that the song makes.
  virtual void SwitchBlocksOn(int blocks, bool editInProgress) = 0;
  virtual void SwitchBlocksOff(int blocks) = 0;
  virtual int PlainBlocks() const = 0;  // that sound as in a new sound, but for their level
  virtual void ResetOSCParameters(int blockMask) = 0;
  // Points a lane of one block to the same knob of another one, see clipboard.h.
  virtual std::optional<float> CarryLane(velmora_seq::AutomationEnvelope& lane, int fromBlock,
                                         int toBlock) const = 0;
  // Keys play the block and its relatives alone, until the focus is taken away.
  virtual void SetTrackFocus(int block) = 0;
  virtual void ClearTrackFocus() = 0;

  // --- Levels. Those of the first rows are knobs, 0 to 1: between the two calls their moves are one step.
  virtual double TrackLevel(int row) const = 0;
  virtual double DefaultTrackLevel(int row) const = 0;
  virtual void SetTrackLevel(int row, double level) = 0;
  // The same for a block that makes room for others: no hand has moved it, and no lane records it.
  virtual void FitTrackLevel(int row, double level) { SetTrackLevel(row, level); }
  virtual void BeginTrackLevel(int row) = 0;
  virtual void EndTrackLevel(int row) = 0;
  virtual float Meter(int row) const = 0;  // what is heard of any row, 1 at full scale

  // --- Playing
  virtual PlayMoment Now() const = 0;
  virtual void SetMidiSequencerTransport(bool play, double beat) = 0;
  virtual void SetMidiSequencerTransportLoop(double start, double end) = 0;
  virtual void ScheduleMidiSequencerTransport(double beat, double quantum, double loopStart,
                                              double loopEnd) = 0;
  virtual void ScheduleMidiSequencerTransportWithPlayOnce(double beat, double quantum, double playEnd,
                                                          double returnStart, double returnEnd) = 0;
  virtual void CancelScheduledMidiSequencerTransport() = 0;
  virtual void SetMidiSequencerPlayOnce(bool on, double playEnd, double returnStart, double returnEnd) = 0;
  // Blocks that live keys play, and whose tracks record them; -1 as long as the song takes none.
  virtual void SetMidiSequencerInputMask(int tracks) = 0;
  virtual void SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int lane) = 0;

  // --- Audio clips
  // Null as long as the file is being decoded, and for one that can't be read. Never waits.
  virtual std::shared_ptr<const SampleBuffer> SampleOf(const std::string& path) = 0;
  // Heard at once, while the hand still moves it. The song gets it afterwards. Tracks count from 0.
  virtual void SetAudioTrackVolume(int track, float gain) = 0;
  virtual void SetAudioTrackItemOffset(int track, int item, float beats) = 0;

  virtual double Seconds() const = 0;  // runs evenly, for presses that are held
  virtual void Tell(std::string_view problem) = 0;
};

}  // namespace editor
