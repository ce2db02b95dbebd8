#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

// A song as one plain value. Positions and lengths are in beats (quarter notes), automation values run from
// 0 to 1. Nothing here refers to anything outside itself, so projects are copied, compared and swapped
// freely. Values are the same when all of them is, passing and shown things too; Equal asks what a musician
// would.
namespace velmora_seq {

// Tracks 0 to 7 play the eight oscillator blocks. The global track carries automation of everything that
// belongs to no single block. The last one is retired: it stays empty, only old files know it.
inline constexpr int kTracks = 10;
inline constexpr int kOscTracks = 8;
inline constexpr int kGlobalTrack = 8;
inline constexpr int kRetiredTrack = 9;

// What an envelope drives: a parameter of the instrument (0 and up) or one of these. Audio tracks know only
// volume and pan.
enum AutomationTarget : int32_t {
  kTargetVolume = -2,
  kTargetPan = -3,
  kTargetPitchBend = -4,
  kTargetModWheel = -5
};

// How the value moves from a point to the next one.
enum PointShape : uint8_t { kShapeLinear, kShapePower, kShapeBezier, kShapeInstant };

struct AutomationPoint {
  float beat = 0;
  float value = 0;
  float curve = 0;  // bends the segment that starts here
  PointShape shape = kShapePower;

  // The way from this point's value (0) to the next one's (1), at the fraction t of the segment.
  float Interpolate(float t) const;
  bool LeadsStraight() const {
    return shape == kShapeLinear || (shape == kShapePower && std::fabs(curve) <= 0.01f);
  }

  bool operator==(const AutomationPoint&) const = default;
};

struct AutomationEnvelope {
  int32_t target = 0;
  std::string name;
  std::vector<AutomationPoint> points;  // sorted by beat
  bool bypass = false;

  // Nobody has drawn anything yet: the lane lies where its knob stands, and leaves the sound alone.
  bool FollowsKnob() const;
  // [audio thread] The value at a beat; a positive period wraps the beat into it. 0.5 without points.
  float Evaluate(float beat, float period) const;
  // A point for this place that leaves the curve as it is.
  AutomationPoint PointOnCurve(float beat) const;

  bool operator==(const AutomationEnvelope&) const = default;
};

struct Note {
  float start = 0;  // from the start of its item
  float length = 1;
  int32_t pitch = 60;
  int32_t velocity = 100;
  bool playing = false;   // display only: sounds at the play position
  int32_t tag = -1;       // modulation lane of the voice, -1: the pitch
  uint32_t identity = 0;  // passing: follows the note through edits; neither stored nor compared

  bool operator==(const Note&) const = default;
};

// A clip. On one of the ten tracks it holds notes, on an audio track it plays a sample.
struct Item {
  float start = 0;
  float length = 1;
  bool playing = false;  // display only
  std::vector<Note> notes;
  // Begin earlier, below 0, where the clip's edge hides them. What sounds on in the clip is a note there,
  // too.
  std::vector<Note> before;
  int32_t linkId = 0;   // shared by linked copies, 0: none
  bool unique = false;  // the user took it out of automatic linking
  std::string samplePath;
  float sourceOffset = 0;  // where in the sample it starts, in beats at the song's tempo
  float rate = 1;          // sample time per timeline time
  bool resample = true;    // the rate changes speed and pitch together; off: the pitch stays
  bool reverse = false;
  uint32_t identity = 0;  // as in Note

  bool operator==(const Item&) const = default;
};

struct Track {
  bool muted = false;
  bool solo = false;
  std::vector<Item> items;
  bool lanesShown = false;      // view state
  int32_t focusedEnvelope = 0;  // view state
  std::vector<AutomationEnvelope> envelopes;
  int32_t linkGroup = 0;       // tracks of one group share recorded notes, 0: none
  int32_t explicitLinkId = 0;  // the user's own link, 0: none, -1: not yet derived from linkGroup
  uint32_t unlinkMask = 0;     // bit k: the user dissolved the link with oscillator track k

  bool operator==(const Track&) const = default;
};

struct Region {
  float start = 0;
  float end = 0;
  std::string name;
  uint32_t identity = 0;  // as in Note
};

struct AudioTrack {
  std::string name;
  bool muted = false;
  bool solo = false;
  float gain = 1;
  std::vector<Item> items;
  bool lanesShown = false;
  int32_t focusedEnvelope = 0;
  std::vector<AutomationEnvelope> envelopes;  // at most one for volume and one for pan
  uint32_t identity = 0;                      // as in Note

  bool operator==(const AudioTrack&) const = default;
};

// The length that somebody gave a song, and in which meter. SetMeter made the present one of it.
struct GivenLength {
  float beats = 0;
  int32_t meterNum = 4, meterDen = 4;
  bool wasEmpty = true;  // the song
  float present = 0;
};

struct Project {
  float length = 16;
  float loopStart = 0;  // a loop exists when it starts before it ends
  float loopEnd = 0;
  double tempo = 120;
  int32_t meterNum = 4;
  int32_t meterDen = 4;
  std::array<Track, kTracks> tracks;
  std::vector<Region> regions;
  std::vector<AudioTrack> audioTracks{AudioTrack{.name = "MIC SC"}};  // the first feeds the sidechains
  GivenLength given;                                                  // passing: neither stored nor compared

  bool HasLoop() const { return loopStart < loopEnd; }
  double BeatsPerBar() const { return meterNum * 4.0 / meterDen; }
};

// The song before and after an edit.
struct ProjectEdit {
  Project before;
  Project after;
};

// True when both are the same state of editing. Strict compares tempo, meter and shown lanes as well.
bool Equal(const Project& a, const Project& b, bool strict);
bool EqualEnvelopes(const std::vector<AutomationEnvelope>& a, const std::vector<AutomationEnvelope>& b);

// The project to install when undo or redo brings back a stored one: tempo, meter and view stay as they are
// now.
Project RestoreEdit(const Project& current, const Project& stored);

// What is shown of the tracks, as another song has it.
void TakeView(Project& song, const Project& from);

// Changes the tempo and keeps the audio clips on the beat. Ignores a tempo outside the limits.
void SetTempo(Project& project, double tempo);
// The same for a clip that comes from a song, or a time, of another tempo.
void KeepOnBeat(Item& clip, double from, double to);

// Changes the meter, and the length with it: a song has whole bars. An empty one keeps their number, any
// other goes on to the end of its last bar. Back in the old meter it has its old length.
void SetMeter(Project& project, int numerator, int denominator);
void FillLastBar(Project& project);  // of a song that was stored without

// The tracks that are switched so, bit by bit.
struct TrackSwitches {
  int muted = 0;
  int soloed = 0;
  bool audioSoloed = false;  // any audio track

  TrackSwitches() = default;
  explicit TrackSwitches(const Project& project);
  // Those that are heard: not muted, and soloed while anything is, audio tracks included.
  int Audible() const;
};
int EnabledTrackMask(const Project& project);  // the same at once

}  // namespace velmora_seq
