#include "instrument/core/velmora.h"

bool Velmora::IsKeyVisuallyPressed(int) const {
  return false;
}
bool Velmora::IsChordRootKeyHeld(int) const {
  return false;
}
bool Velmora::IsChordVoiceKeyHeld(int) const {
  return false;
}
bool Velmora::AreAnyKeysOrSequencerActive() const {
  return false;
}
void Velmora::SetTrackFocus(int) {}
void Velmora::RefreshTrackFocus() {}
void Velmora::ClearTrackFocus() {}
