/*
 * Lets mAutosave decide, told whether keys or the sequencer are active, when SaveAutosavePreset is
 * called; SerializeState answers false and UnserializeState -1 for every chunk.
 */
#include "instrument/core/velmora.h"

bool Velmora::SerializeState(iplug::IByteChunk&) const {
  return false;
}
int Velmora::UnserializeState(const iplug::IByteChunk&, int) {
  return -1;
}
void Velmora::ResetToDefaults() {}
void Velmora::ResetOSCParameters(int) {}
void Velmora::SaveAutosavePreset() {}
void Velmora::LoadAutosavePreset() {}
void Velmora::CheckPeriodicAutosave() {
  if (mAutosave.IsDue(AreAnyKeysOrSequencerActive())) SaveAutosavePreset();
}
