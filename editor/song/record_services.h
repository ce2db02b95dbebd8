#pragma once

#include <string>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "instrument/sequencer/project.h"
#include "instrument/sequencer/song_time.h"

namespace editor {

// A key or wheel that was played, and when.
struct PlayedInput {
  iplug::IMidiMsg msg;
  velmora_seq::SongTime at;
  int tracks = 0;          // that record it, bit by bit
  bool isRunning = false;  // the song
  bool wasDown = false;    // before the song took the keys
  velmora_seq::StepsBefore steps;
};

// What recording asks of the instrument. What the instrument has too bears the name that it has there. [UI
// thread]
class RecordServices {
 public:
  virtual ~RecordServices() = default;

  virtual velmora_seq::SongTime Now() const = 0;
  virtual uint64_t Installs()
      const = 0;  // grows when another song comes, by undo too: it isn't recorded any more
  virtual bool ReadMidiSequencerInput(PlayedInput& input) = 0;  // the next one, false for none

  // How far hands have turned the pitch bend (-1 to 1) or the mod wheel of a block, as far as it is heard
  // there.
  virtual double WheelInHand(int32_t target, int block) const = 0;

  // Once a bar was counted in, the instrument begins to play and record by itself.
  virtual bool IsRecording() const = 0;
  virtual void SetMidiSeqRecording(bool on) = 0;
  virtual bool IsCountingIn() const = 0;
  virtual int CountedBeat() const = 0;  // of that bar, from 0; -1 for none
  virtual void StartMidiSeqMetronomeCountIn(double beat) = 0;
  virtual void CancelMidiSeqMetronomeCountIn() = 0;
  virtual bool HasMetronome() const = 0;
  virtual void SetMetronome(bool on) = 0;
  virtual bool CountsIn() const = 0;
  virtual void SetCountIn(bool on) = 0;

  // Rows that record the moves of knobs: blocks and the global one, bit by bit.
  virtual int ArmedRows() const = 0;
  virtual void ArmRow(int row, bool on) = 0;  // with its relatives

  // The microphone's takes become clips of the first audio track. What goes wrong is told to the user.
  virtual bool IsMicArmed() const = 0;
  virtual void SetMidiSeqMicArmed(bool on) = 0;
  virtual std::vector<velmora_seq::Item> DrainMidiSeqMicRecording() = 0;
  virtual bool IsMidiSeqMicTakeWaiting() const = 0;  // more of them is on its way
};

}  // namespace editor
