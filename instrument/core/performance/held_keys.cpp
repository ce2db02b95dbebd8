#include <algorithm>

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/desks/song_desk.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/velmora.h"

bool Velmora::IsKeyVisuallyPressed(int key) const {
  return mKeys->picture.pressed.Has(key);
}
bool Velmora::IsChordRootKeyHeld(int note) const {
  return mKeys->picture.roots.Has(note);
}
bool Velmora::IsChordVoiceKeyHeld(int note) const {
  return mKeys->picture.voices.Has(note);
}
bool Velmora::AreAnyKeysOrSequencerActive() const {
  if (!IsStreamRunning()) return false;
  return mView->mSounds || mKeys->picture.pressed.Load().any() || IsHoldActive() || IsRecordingChord() ||
         IsPreviewPlaying() || mRecording || Song().mSequencer.transport.IsPlaying() ||
         Song().mSequencer.mSeqRecording || Song().mSequencer.mCountInActive ||
         std::any_of(mParamsHeld.begin(), mParamsHeld.end(), [](const auto& held) { return held.load(); });
}
void Velmora::SetTrackFocus(int) {}
void Velmora::RefreshTrackFocus() {}
void Velmora::ClearTrackFocus() {}
