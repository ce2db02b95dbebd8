/*
 * Sends a note-on to a set of tracks and keeps them in a mask, so that the note-off reaches the
 * same tracks, whether the time is over, another note follows or the object goes.
 */
#include "editor/song/song_audition.h"

#include <algorithm>

namespace editor {
namespace {

constexpr double kSeconds = 0.18;

}  // namespace

void SongAudition::Play(int tracks, int key, int velocity, int lane) {
  End();
  SongServices& services = mModel.Services();
  if (services.Now().playing) return;
  // Bits from kOscTracks up are dropped, as the loops send to none beyond.
  mTracks = mModel.RelatedTracks(tracks, true) & ((1 << velmora_seq::kOscTracks) - 1);
  mKey = std::clamp(key, 0, 127);
  mUntil = services.Seconds() + kSeconds;
  const iplug::IMidiMsg on = iplug::IMidiMsg::NoteOn(mKey, std::clamp(velocity, 1, 127));
  for (int t = 0; t < velmora_seq::kOscTracks; ++t)
    if (mTracks >> t & 1) services.SendMidiSequencerEvent(t, on, lane);
}

void SongAudition::End() {
  const iplug::IMidiMsg off = iplug::IMidiMsg::NoteOff(mKey);
  for (int t = 0; t < velmora_seq::kOscTracks; ++t)
    if (mTracks >> t & 1) mModel.Services().SendMidiSequencerEvent(t, off, -1);
  // With the mask empty, a second End() sends nothing.
  mTracks = 0;
}

void SongAudition::Tick() {
  if (mTracks != 0 && mModel.Services().Seconds() >= mUntil) End();
}

}  // namespace editor
