/*
 * Edits the song's audio tracks and keeps the player in step with them. ChangeAudioTrack makes
 * small edits twice, in the song at once and in the playing tracks through Change, without
 * building the tracks anew. SendClips instead builds all playing tracks from the song and installs
 * them whole, together with the tempo. Samples come from one cache, which both the editors and the
 * playing clips use.
 */
#include <algorithm>

#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/velmora.h"

// The sound follows at once, so that a fader can be heard while it moves.
void SongDesk::ChangeAudioTrack(int track, const std::function<void(velmora_seq::AudioTrack&)>& edit,
                                std::function<void(SongPlayer&, PlayedTrack&)> follow) {
  if (track < 0 || track >= std::ssize(mSong->audioTracks)) return;
  edit(mSong->audioTracks[track]);
  mVelmora.Change([this, track, follow = std::move(follow)] {
    // Asked again when the change arrives, since the player may have other tracks than the song
    // had when it was sent.
    if (track < mSongPlayer->clips.Count()) follow(*mSongPlayer, mSongPlayer->clips.Tracks()[track]);
  });
}

void SongDesk::SetAudioTrackVolume(int track, float gain) {
  // std::clamp would let a NaN through, and it would stay in the song.
  if (!std::isfinite(gain)) return;
  // From silence to twice the height, about 6 dB more.
  gain = std::clamp(gain, 0.f, 2.f);
  ChangeAudioTrack(
      track, [gain](velmora_seq::AudioTrack& t) { t.gain = gain; },
      [gain](SongPlayer&, PlayedTrack& t) { t.gain = gain; });
}

void SongDesk::SetAudioTrackMute(int track, bool on) {
  ChangeAudioTrack(
      track, [on](velmora_seq::AudioTrack& t) { t.muted = on; },
      [on](SongPlayer&, PlayedTrack& t) { t.muted = on; });
}

void SongDesk::SetAudioTrackSolo(int track, bool on) {
  ChangeAudioTrack(
      track, [on](velmora_seq::AudioTrack& t) { t.solo = on; },
      [on](SongPlayer& player, PlayedTrack& t) {
        t.soloed = on;
        // One solo changes what is heard of the other tracks, so the player has to look at all of
        // them again.
        player.FollowAudioSolos();
      });
}

void SongDesk::SetAudioTrackItemOffset(int track, int item, float beats) {
  if (!std::isfinite(beats) || item < 0) return;
  ChangeAudioTrack(
      track,
      [=](velmora_seq::AudioTrack& t) {
        if (item < std::ssize(t.items)) t.items[item].sourceOffset = beats;
      },
      [=](SongPlayer&, PlayedTrack& t) {
        // The player's clips are sorted by start and leave out items without a sample, so the
        // item's index can't be used as a place in this list. Each clip remembers which item it
        // came from.
        for (PlayedTrack::Clip& clip : t.clips) {
          if (clip.item == item) clip.offset = beats;
        }
      });
}

std::shared_ptr<const SampleBuffer> SongDesk::GetAudioTrackSampleBuffer(const std::string& path) {
  return mClipSamples->Get(path);
}

std::shared_ptr<const SampleBuffer> SongDesk::FindAudioTrackSample(const std::string& path) const {
  return path.empty() ? nullptr : mClipSamples->Find(path)->Buffer();
}

void SongDesk::ClearAudioTrackSampleCache() {
  mClipSamples->Clear();
  // The playing clips hold samples from before the clearing; building them anew makes them ask the
  // cache again.
  SendClips();
}

void SongDesk::SendClips() {
  mVelmora.Change([this, tracks = MakePlayedTracks(*mSong, *mClipSamples), tempo = mSong->tempo]() mutable {
    // Install swaps, so the old tracks end up in this closure and go with it, not within the
    // mixer.
    mSongPlayer->clips.Install(tracks);
    mVelmora.mEngine->tempo = tempo;
  });
}

std::vector<SongDesk::SynthAudioTrackInfo> SongDesk::GetSynthAudioTracks() const {
  constexpr int kMost = 16;
  std::vector<SynthAudioTrackInfo> list;
  // Counts the tracks looked at, not those listed: with two muted among the first 16, at most 14
  // are given.
  for (int t = 0; t < std::min<int>(kMost, std::ssize(mSong->audioTracks)); ++t) {
    const velmora_seq::AudioTrack& track = mSong->audioTracks[t];
    if (track.muted || (t == 0 && track.items.empty())) continue;
    list.push_back({t, track.name.empty() ? "AUDIO " + std::to_string(t) : track.name, true});
  }
  return list;
}

std::vector<velmora_seq::Item> SongDesk::DrainMidiSeqMicRecording(std::string& message) {
  auto clips = mMicTake->Drain(mSong->tempo, message);
  for (const velmora_seq::Item& clip : clips) mClipSamples->Find(clip.samplePath);
  return clips;
}

bool SongDesk::IsMidiSeqMicTakeWaiting() const {
  return mMicTake->IsWaiting();
}
bool SongDesk::IsSungTo() const {
  return mMicTake->IsForSong();
}
