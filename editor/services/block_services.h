#pragma once

namespace editor {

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
  kSample  // the oscillator's, while it plays a sample
};

// The blocks as wholes: how they feed each other, and copies of their sections. [UI thread]
class BlockServices {
 public:
  virtual ~BlockServices() = default;

  virtual bool IsModulator(int block) const = 0;  // it feeds another block

  // Which page is seen: the oscillator's, or one of the two that come in its place.
  virtual Page ShownPage(int block) const = 0;
  virtual void ShowPage(int block, Page page) = 0;

  CopiedSection copied;
};

}  // namespace editor
