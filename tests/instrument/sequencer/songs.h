/*
 * Builds notes, clips and envelopes by value from a few arguments, leaving every field that is not
 * set here as its type initialises it.
 */
#pragma once

#include <utility>

#include "instrument/sequencer/project.h"

// Small songs for the tests.
namespace velmora_seq {

inline Note MakeNote(float start, float length, int pitch, int velocity = 100, int tag = -1) {
  Note note;
  note.start = start;
  note.length = length;
  note.pitch = pitch;
  note.velocity = velocity;
  note.tag = tag;
  return note;
}

inline Item MakeItem(float start, float length, std::vector<Note> notes = {}) {
  Item item;
  item.start = start;
  item.length = length;
  item.notes = std::move(notes);
  return item;
}

inline Item MakeClip(float start, float length, std::string path = "hit.wav") {
  Item clip = MakeItem(start, length);
  clip.samplePath = std::move(path);
  return clip;
}

// The braces fill the envelope by position, so a change to the order of its members must be
// followed here.
inline AutomationEnvelope MakeEnvelope(int target, std::vector<AutomationPoint> points) {
  return {target, "", std::move(points), false};
}

}  // namespace velmora_seq
