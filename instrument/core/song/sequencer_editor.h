#pragma once

#include <cstdint>

namespace velmora_seq {
struct Project;
}

// The sequencer's editor, as the core sees it. Tracks are bits: 0 to 7 the blocks, 8 the global one.
// [UI thread]
class ISequencerEditor {
 public:
  virtual ~ISequencerEditor() = default;
  // These tracks begin or end to record the moves of knobs.
  virtual void OnParamRecordChanged(uint32_t tracks) {}
  // A knob was moved, to a value from 0 to 1. It belongs to the place where the song is. One that is held is
  // let go later.
  virtual void RecordAutomationPoint(int track, int param, float value, bool isHeld) {}
  virtual void OnKnobReleased(int param) {}
  // What is being recorded lies beside the song until a pass ends. Whoever saves or replaces the song asks.
  virtual bool HasRecorded() const { return false; }
  virtual void PutRecordedInto(velmora_seq::Project& copy) const {}  // with what is still held
  virtual void StoreRecorded(bool everything) {}  // what is over, or also what is held; and it goes on
  virtual void FinishRecording() {}
};
