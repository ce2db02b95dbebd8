#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "instrument/sequencer/project.h"

// What the audio thread plays: the song's notes at their absolute beats, sorted. Made away from the state
// lock, then swapped in.
namespace velmora_seq {

struct BeatRange {
  double start = 0;
  double end = 0;
  double Length() const { return end - start; }
  bool operator==(const BeatRange&) const = default;
};

// A note that sounds, cut at the end of its item and of the song. One that was cut together with its item is
// whole, as long as both halves lie side by side.
struct Span {
  double on = 0;
  double off = 0;
  uint8_t track = 0;
  uint8_t pitch = 0;
  uint8_t velocity = 0;
  uint8_t tag = 0;  // modulation lane of the voice
};

struct Event {
  double beat = 0;
  double off = 0;  // where the note ends
  uint8_t track = 0;
  uint8_t pitch = 0;
  uint8_t velocity = 0;  // 0 for a note-off
  uint8_t tag = 0;
  bool isOn = false;
  bool isDouble = false;  // one of its key begins at the same moment, and is heard for both
};

// A key that notes of one track hold. Each of them strikes it, and the last one lets it go.
struct SongKey {
  double until = 0;  // 0: nobody holds it

  bool IsHeld() const { return until > 0; }
  // Whether the key is struck with this note, or let go with its end.
  bool Begin(const Event& note) {
    const bool isStruck = !IsHeld() || !note.isDouble;
    until = std::max(until, note.off);
    return isStruck;
  }
  bool End(const Event& note) {
    if (!IsHeld() || note.beat < until) return false;
    until = 0;
    return true;
  }
};

struct Plan {
  double length = 16;
  BeatRange loop{0, 16};  // the project's own loop, or the whole song
  int32_t audibleMask = (1 << kTracks) - 1;
  std::vector<Event> events;  // by beat; at one beat, notes end before others start
  std::vector<Span> spans;    // in the order of the project
};

// With all tracks included, muting and soloing act through the mask and need no new notes.
Plan Compile(const Project& project, bool includeAll);

// How the gain of a clip moves while it overlaps another one on its track.
struct AudioCrossfade {
  enum Kind : uint8_t {
    kFadeIn,    // starts later than the other
    kFadeOut,   // starts earlier
    kMakeRoom,  // contains the other
    kWithin,    // lies inside the other
    kHalf       // covers the same beats as the other
  };
  double start = 0;
  double end = 0;
  Kind kind = kFadeIn;

  // The clip's gain at a beat; 1 outside the overlap. The gains of both clips add up to 1.
  double Gain(double beat) const;
};

// For each clip of the track the crossfades with its neighbours; their gains multiply.
std::vector<std::vector<AudioCrossfade>> CompileAudioCrossfades(const AudioTrack& track);

}  // namespace velmora_seq
