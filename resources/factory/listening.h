#pragma once

#include <array>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class Velmora;

struct PlayedNote {
  double beat, length;
  int key, velocity;
};
// What a folder's sounds are heard with, at 120 beats per minute.
struct Phrase {
  std::vector<PlayedNote> notes;
  double seconds;         // with the end
  bool withSong = false;  // as if "Play" was pressed
};
Phrase PhraseFor(const std::string& folder);

// How loud each third of an octave is, in the middle and at the sides, twenty times a second.
struct SoundPicture {
  std::vector<std::array<float, 52>> columns;  // in decibels
};
// How far two sounds lie apart that played the same: 0 for equal ones, 3 for one and its darker self, about
// 12 for two that have nothing in common.
double Distance(const SoundPicture& a, const SoundPicture& b);

// What a macro or the wheel does at its ends.
struct Move {
  double distance = 0;  // from the sound at rest, at the end that does more
  double louder = 0;    // in LU, at the louder end
};
// What there is to say about a preset.
struct Impression {
  double peak = 0;        // of the phrase
  double chordPeak = 0;   // of four notes at full velocity
  double loudness = 0;    // of the phrase, in LUFS
  double cents = 0;       // how far key 60 is from its pitch
  double silence = 0;     // seconds from the release of the chord until it can't be heard any more
  double load = 0;        // share of real time on one core, while eight notes are held
  Move macros[8], wheel;  // the wheel is heard fully up
  double movedPeak = 0;   // of the chord, with the wheel up
  double softer = 0;      // in LU, from velocity 127 to 20
  double darker = 0;      // how much more the high partials sink than the low ones, in dB
  double held = 0;        // of C3 under the pedal after 30 more keys, in dB of what is left without them
};
// Plays a sound. `make` gives a new instrument that has it: what was played before is still in its LFOs. Two
// WAV files are written: the folder's phrase, and what all sounds play.
Impression Listen(const std::function<std::unique_ptr<Velmora>()>& make, const std::string& folder,
                  const std::filesystem::path& phrase, const std::filesystem::path& same);
// Of a WAV file that was written.
SoundPicture PictureOf(const std::filesystem::path& wav);
