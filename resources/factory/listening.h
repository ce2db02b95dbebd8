#pragma once

#include <filesystem>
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

// What there is to say about a preset.
struct Impression {
  double peak = 0;            // of the phrase
  double chordPeak = 0;       // of four notes at full velocity
  double loudness = 0;        // of the phrase, in LUFS
  double cents = 0;           // how far key 60 is from its pitch
  double silence = 0;         // seconds from the release of the chord until it can't be heard any more
  double macroPeak = 0;       // of the same chord, with any macro at either end
  double macroRange[4] = {};  // how far each of the first macros changes its loudness, in LU
  double wheelPeak = 0;       // of the same chord, with the modulation wheel up
  double wheelRange = 0;      // what that adds to its loudness, in LU
  double load = 0;            // share of real time on one core, while the chord is held
};
// Plays the sound that is loaded and writes the phrase into a WAV file.
Impression Listen(Velmora& velmora, const std::string& folder, const std::filesystem::path& wav);
