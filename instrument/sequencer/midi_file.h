#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "instrument/sequencer/project.h"

// Standard MIDI Files: notes, names, tempo and meter. Everything else in them is passed over.
namespace velmora_seq {

struct ParsedMidiTrack {
  int32_t index = 0;
  std::string name;
  std::vector<Note> notes;  // by start, then by key; in beats from the beginning of the song
  int32_t channel = -1;     // 0 to 15, -1: several
  float firstStart = 0;
  float lastEnd = 0;
};

struct ParsedMidiSong {
  int32_t format = 0;
  int32_t division = 480;  // ticks per quarter note
  double tempo = 0;  // as in the file, whatever a project may hold; so is the meter. 0: the file names none
  bool changesTempo = false;  // so that one hears it: a good part of the music is faster or slower
  int32_t meterNum = 4;
  int32_t meterDen = 4;
  std::vector<ParsedMidiTrack> tracks;  // those with notes; a single one is split by its channels
  int32_t headerTrackCount = 0;
};

// False when the file can't be read or holds no notes. A damaged one gives the notes before the damage.
bool ReadMidiFileFromDisk(const std::string& path, ParsedMidiSong& song);
bool ParseMidiData(std::string_view data, ParsedMidiSong& song);

struct ExportMidiTrack {
  std::string name;
  std::vector<Note> notes;  // in beats from the beginning of the song
};

// The bytes of a whole file: a conductor track, then one track for each that has notes, on channels of their
// own.
std::string WriteMidiSong(const std::vector<ExportMidiTrack>& tracks, double tempo, int meterNum,
                          int meterDen, int division);

}  // namespace velmora_seq
