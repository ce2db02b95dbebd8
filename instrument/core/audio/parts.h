#pragma once

#include <cstdint>

#include "instrument/synth/piece.h"

// What may take part in the sound besides the blocks; any of it may be absent. All calls come from the thread
// that renders, with the state lock held.

// A stretch of at most 1,024 frames on its way to the outputs.
struct Slice {
  int frames = 0;
  double sampleRate = 44100;
  SongClock transport;         // at the first frame
  const float* input[2] = {};  // live input, finite; silence while there is none
  bool hasInput = false;
  double *left = nullptr, *right = nullptr;  // the sound so far
};

// The song.
class ISequencerPart {
 public:
  virtual ~ISequencerPart() = default;
  // Says where the song is. Comes with the transport of the free clock.
  virtual void Begin(const Slice& slice, SongClock& transport) = 0;
  virtual bool IsAnyTrackSoloed() const { return false; }
  // Clips that aren't heard themselves: blocks listen to them as to the live input. False without any.
  virtual bool MixSidechain(const Slice& slice, double* left, double* right) { return false; }
  virtual void MixTracks(const Slice& slice) {}     // in front of "Master Vol"
  virtual void MixMetronome(const Slice& slice) {}  // behind it
  virtual void Record(const Slice& slice) {}        // what the device gets
};

// The pedals.
class IEffectsPart {
 public:
  virtual ~IEffectsPart() = default;
  virtual void SetParam(int param, double value) = 0;  // by its number in the instrument's list
  virtual void SetFilterOversampling(int factor) = 0;
  virtual void Reset(double sampleRate) = 0;
  // Those of the blocks that are heard through the pedals, bit by bit. The plain mix leaves them out.
  virtual uint32_t Takes(uint32_t blocks) const = 0;
  // Adds their sound to the slice. Bit b of `heard` is off while another block's solo silences block b.
  virtual void Render(const Slice& slice, uint32_t heard) = 0;
  virtual bool Rings() const = 0;  // something of it can still be heard
};
