/*
 * Splits a song into shared, unchangeable tracks and a remainder, and puts copies of them together
 * again in Song.
 */
#include "instrument/sequencer/kept_song.h"

#include <utility>

namespace velmora_seq {
namespace {

template <class AnyTrack>
std::shared_ptr<const AnyTrack> Keep(AnyTrack&& track, const std::shared_ptr<const AnyTrack>& older) {
  // Cleared before the comparison, or a track that merely sounds would differ from its older self
  // and be stored again.
  for (Item& item : track.items) {
    item.playing = false;
    for (Note& note : item.notes) note.playing = false;
  }
  return older && *older == track ? older : std::make_shared<const AnyTrack>(std::move(track));
}

}  // namespace

// Tracks are compared place by place, so an audio track that has moved to another index is stored
// anew. The older song is needed only during this call, as shared tracks have shared owners.
KeptSong::KeptSong(Project song, const KeptSong* older) {
  for (size_t t = 0; t < song.tracks.size(); ++t)
    mTracks[t] = Keep(std::move(song.tracks[t]), older ? older->mTracks[t] : nullptr);
  for (size_t t = 0; t < song.audioTracks.size(); ++t) {
    const bool isThere = older && t < older->mAudioTracks.size();
    mAudioTracks.push_back(Keep(std::move(song.audioTracks[t]), isThere ? older->mAudioTracks[t] : nullptr));
  }
  song.tracks = {};
  song.audioTracks.clear();
  mRest = std::move(song);
}

Project KeptSong::Song() const {
  Project song = mRest;
  for (size_t t = 0; t < mTracks.size(); ++t) song.tracks[t] = *mTracks[t];
  for (const auto& track : mAudioTracks) song.audioTracks.push_back(*track);
  return song;
}

}  // namespace velmora_seq
