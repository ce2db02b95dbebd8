#pragma once

#include <array>
#include <memory>
#include <vector>

#include "instrument/sequencer/project.h"

namespace velmora_seq {

// A song as the history keeps it, by the hundreds. Tracks that it has in common with an older one are there
// only once.
class KeptSong {
 public:
  explicit KeptSong(Project song, const KeptSong* older = nullptr);
  Project Song() const;

  bool SharesTrack(int track, const KeptSong& other) const { return mTracks[track] == other.mTracks[track]; }

 private:
  Project mRest;  // all but the tracks
  std::array<std::shared_ptr<const Track>, kTracks> mTracks;
  std::vector<std::shared_ptr<const AudioTrack>> mAudioTracks;
};

// A step of the history.
struct KeptEdit {
  KeptSong before, after;
};

}  // namespace velmora_seq
