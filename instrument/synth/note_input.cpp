/*
 * Filters the MIDI messages of a block and keeps the list of keys that are down. Take sorts
 * messages by kind and hands note-ons to TakeNoteOn, which checks the settings, decides whether
 * the note glides, and only then enters the key in mHeld and mSince. That order matters, since the
 * glide is judged by the keys held before this one.
 */
#include "instrument/synth/note_input.h"

#include <algorithm>

using iplug::IMidiMsg;

NoteInput::NoteInput() {
  // One place for each MIDI note. As TakeNoteOn removes a key before it appends it, the list can't
  // outgrow this and push_back doesn't allocate.
  mHeld.reserve(128);
}

void NoteInput::Clear() {
  mHeld.clear();
  mNotes = 0;
  flipFlop = 1;
}

bool NoteInput::Take(const IMidiMsg& msg, const Context& context, iplug::NoteStart& note) {
  if (msg.mData1 > 127) return false;
  if (msg.IsNoteOn()) return TakeNoteOn(msg, context, note);
  // Settings aren't asked here: a key pressed before the block was turned off or its split moved
  // must still be released.
  if (msg.IsNoteOff()) {
    std::erase(mHeld, msg.NoteNumber());
    return true;
  }
  if (msg.StatusMsg() == IMidiMsg::kPolyAftertouch) aftertouch = msg.mData2 / 127.0;
  if (msg.StatusMsg() == IMidiMsg::kChannelAftertouch) aftertouch = msg.mData1 / 127.0;
  if (msg.IsAllNotesOff()) {
    Clear();
    context.smartGlide.Clear();
  }
  return true;
}

bool NoteInput::TakeNoteOn(const IMidiMsg& msg, const Context& context, iplug::NoteStart& note) {
  const BlockSettings& s = context.settings;
  const int key = msg.NoteNumber();
  if (!s.on) return false;
  if (s.splitOn && (key < s.splitLow || key > s.splitHigh)) return false;

  velocity = std::min(msg.Velocity(), 127) / 127.0;
  this->key = key / 127.0;

  // In frames. Keys pressed within this time of each other count as one chord and don't make each
  // other glide; a key held for longer does. Pressing the same key again doesn't count as a glide
  // from itself.
  const auto since = static_cast<int64_t>(SmartGlide::kChordSeconds * context.sampleRate);
  note.glides = std::any_of(mHeld.begin(), mHeld.end(),
                            [&](int held) { return held != key && context.time - mSince[held] > since; });
  if (s.smartGlide && !s.legato) context.smartGlide.NoteOn(key, mHeld, context.time, context.sampleRate);

  // A repeated note-on moves the key to the end, so that the list stays free of duplicates and in
  // the order of pressing.
  std::erase(mHeld, key);
  mHeld.push_back(key);
  mSince[key] = context.time;
  return true;
}
