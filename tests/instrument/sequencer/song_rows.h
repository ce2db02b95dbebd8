#pragma once

#include <string>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/songs.h"
#include "support/text.h"

namespace velmora_seq {

// The clips of a row as text: "0+4 8+2" lie at beats 0 and 8 and are 4 and 2 long.
inline std::string RowText(const Project& song, int row) {
  std::string text;
  for (const Item& clip : ClipsOf(song, row))
    text += (text.empty() ? "" : " ") + NumberText(clip.start) + "+" + NumberText(clip.length);
  return text;
}

// The notes of a clip likewise, with their keys: "60:0+1".
inline std::string NotesText(const Item& clip) {
  std::string text;
  for (const Note& note : clip.notes)
    text += (text.empty() ? "" : " ") + std::to_string(note.pitch) + ":" + NumberText(note.start) + "+" +
            NumberText(note.length);
  return text;
}

inline ClipSet Pick(const Project& song, std::initializer_list<ClipPlace> places) {
  ClipSet clips;
  for (const ClipPlace& place : places) clips.insert(ClipsOf(song, place.row)[place.index].identity);
  return clips;
}

}  // namespace velmora_seq
