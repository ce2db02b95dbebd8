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
  return false;
}
void Velmora::SetTrackFocus(int) {}
void Velmora::RefreshTrackFocus() {}
void Velmora::ClearTrackFocus() {}
