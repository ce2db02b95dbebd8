/*
 * Writes notes into clips at a given beat without moving on: the keys of a chord share one place
 * until NextStep gives another. A pitch entered again at its place changes the note there instead
 * of doubling it.
 */
#include "instrument/sequencer/steps.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/record_clip.h"

namespace velmora_seq {
namespace {

constexpr float kHair = 0.001f;  // beats that are no room

int Enter(Item& clip, float start, float length, int pitch, int velocity) {
  const auto same = std::find_if(clip.notes.begin(), clip.notes.end(), [&](const Note& note) {
    return note.pitch == pitch && std::fabs(note.start - start) < kHair;
  });
  // The note keeps its identity and its index.
  if (same != clip.notes.end()) {
    same->velocity = velocity;
    same->length = length;
    return static_cast<int>(same - clip.notes.begin());
  }
  clip.notes.push_back({start, length, pitch, velocity, false, pitch, NewIdentity()});
  return static_cast<int>(clip.notes.size()) - 1;
}

}  // namespace

int EnterStep(Item& clip, float& cursor, float step, int pitch, int velocity) {
  // This moves the caller's cursor, too. In a clip of 4 beats, a step of 0.5 at 3.75 is cut to
  // 0.25.
  if (clip.length - cursor <= kHair) cursor = 0;
  return Enter(clip, cursor, std::min(clip.length - cursor, step), pitch, velocity);
}

int EnterStep(Track& track, float place, float step, float bar, float songLength, int pitch, int velocity) {
  const int index = ClipAt(track, place, {{0, songLength}, bar, bar});
  Item& clip = track.items[index];
  const float start = place - clip.start;
  const float length = std::min({clip.length - start, bar, step});
  if (!(length > kHair)) return -1;
  Enter(clip, start, length, pitch, velocity);
  return index;
}

float NextStep(float cursor, float step, float end) {
  const float next = cursor + step;
  // From 3.5, a step of 0.5 in 4 beats gives 0; the hair catches sums that rounding leaves just
  // short of the end.
  return next < end - kHair ? next : 0;
}

void CaptureNote(Item& clip, int pitch, int velocity) {
  Enter(clip, 0, clip.length, pitch, velocity);
}

}  // namespace velmora_seq
