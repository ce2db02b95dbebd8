#pragma once

#include "editor/song/song_audition.h"
#include "editor/song/song_commands.h"
#include "editor/song/song_places.h"

namespace editor {

class SongPart;

// What only the window can do.
class SongDialogs {
 public:
  virtual ~SongDialogs() = default;
  virtual void LeaveSong() = 0;  // closes the editor
  virtual void AskWhatToClear() = 0;
  virtual void AskForLength() = 0;
  virtual void AskAboutRegion(int region, float x) = 0;
  // Says beside the hand why something goes no further.
  virtual void TellAt(float x, float y, std::string text) = 0;
};

// What a hand does to the picture, as long as it does.
struct SongHeld {
  bool handlesOnLeft = false;         // the pointer is on the left half of the clip that has the focus
  double loopStart = 0, loopEnd = 0;  // a loop that is being drawn
  bool drawsLoop = false;
  int fader = -1;                               // the row whose level moves
  const velmora_seq::ClipSet* clips = nullptr;  // that are being moved
  const velmora_seq::ClipSet* going = nullptr;  // of these, all that would land on other rows
  int rowsDown = 0;                             // where they would land
  bool takesNewTrack = false;                   // or on an audio track of their own
  IRECT marquee;
  SongButton button = SongButton::kCount;  // that looks pressed, kCount for none
};

// Everything that gestures work with.
struct SongTools {
  SongModel& model;
  SongTransport& transport;
  SongCommands& commands;
  SongAudition& audition;
  SongDialogs& dialogs;
  SongPlaces& places;  // of the last frame
  SongHeld& held;
  const std::vector<SongPart*>& parts;  // those that others have added
};

}  // namespace editor
