#pragma once

#include <array>
#include <string>

#include "instrument/synth/block_routes.h"

namespace blocks {

// What a copy button has picked up. It names its source; the values are read when it is put down.
struct CopiedSection {
  enum Kind { kNothing = -1, kOscillator, kFilter, kLfo, kArpeggiator, kMidi, kWave, kTuning, kBlock };
  Kind kind = kNothing;
  int block = -1;
  int lfo = -1;  // of an LFO and its wave, -1: the oscillator's

  bool operator==(const CopiedSection&) const = default;
};

// The part of a block that shares its place with others.
enum class Page {
  kAlways,
  kOscillator,
  kEffects,
  kVocoder,
  kSample,  // the oscillator's, while it plays a sample
  kLfo1,    // the four LFOs share one place
  kLfo2,
  kLfo3,
  kLfo4
};
constexpr Page LfoPage(int lfo) {
  return static_cast<Page>(static_cast<int>(Page::kLfo1) + lfo);
}
constexpr int LfoOf(Page page) {  // -1: none's
  return page >= Page::kLfo1 ? static_cast<int>(page) - static_cast<int>(Page::kLfo1) : -1;
}

// The blocks as wholes: how they feed each other, and copies of their sections. [UI thread]
class BlockServices {
 public:
  virtual ~BlockServices() = default;

  virtual bool IsModulator(int block) const = 0;  // it feeds another block
  virtual BlockRoutings Routes() const { return {}; }
  virtual bool ShowsRoutes() const { return true; }  // as lines between the blocks
  // Where a product lets roles be exchanged, as one undo step.
  virtual bool CanSwap(int modulator, int carrier) const { return false; }
  virtual void Swap(int modulator, int carrier) {}

  // Which page is seen: the oscillator's, or one of the two that come in its place.
  virtual Page ShownPage(int block) const = 0;
  virtual void ShowPage(int block, Page page) = 0;
  virtual int ShownLfo(int block) const = 0;
  virtual void ShowLfo(int block, int lfo) = 0;

  // How loud it is now, left and right; 1 is full.
  virtual std::array<float, 2> Levels(int block) const = 0;

  // The song records what is turned on the block.
  virtual bool IsRecordingArmed(int block) const = 0;
  virtual void ArmRecording(int block, bool on) = 0;

  // --- Arpeggiators
  virtual int PlayingStep(int block) const = 0;       // -1: it is off
  virtual int ArpLeader(int block) const = 0;         // whose pattern it plays: its own, or another block's
  virtual void FollowArp(int block, int leader) = 0;  // -1: none any more
  // Where on the way through the steps their trigger is, 0 to 1, once links have moved it; -1: nothing does.
  virtual float TriggerPlace(int block) const { return -1; }

  // --- Notes, a bit for each of the twelve pitch classes
  virtual int SoundingNotes(int block) const = 0;
  virtual bool MarksNotes(int block) const = 0;          // on its note map
  virtual void MarkNotes(uint32_t blocks, bool on) = 0;  // bit by bit, as one undo step

  // What is copied names its place only, so another sound lets it go.
  CopiedSection copied;
  virtual bool CanPaste(const CopiedSection& from, const CopiedSection& to) const {
    return from.kind == to.kind;
  }
  // As one undo step, where it can be. Tells what had to be left out; empty: nothing.
  virtual std::string Paste(const CopiedSection& from, const CopiedSection& to) = 0;
};

}  // namespace blocks
