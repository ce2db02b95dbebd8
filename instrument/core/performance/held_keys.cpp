#include "instrument/core/velmora.h"

void Velmora::ReleaseHeldMidiKey(int, int, bool) {}
void Velmora::ReleaseOtherHeldKeys(int, int, int) {}
void Velmora::ReleaseChordRecordingNote(int, int) {}
void Velmora::RestoreHeldMidiNotesForBlock(int, const int*) {}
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
