#pragma once

#include <array>

#include "editor/song/song_model.h"

namespace editor {

// Sounds a note for a moment, as it is placed or moved. Only while the song rests. [UI thread]
class SongAudition {
 public:
  explicit SongAudition(SongModel& model) : mModel(model) {}
  ~SongAudition() { End(); }

  // On these tracks and their relatives. The lane is that of the note, -1: its key.
  void Play(int tracks, int key, int velocity, int lane);
  void End();
  void Tick();  // once a frame: it ends by itself

 private:
  SongModel& mModel;
  int mTracks = 0, mKey = 0;
  double mUntil = 0;
};

}  // namespace editor
