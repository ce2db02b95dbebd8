#include "instrument/core/velmora.h"

void Velmora::SetArpPlaybackActive(int, bool) {}
void Velmora::SyncLinkedArpeggiators() {}
int Velmora::GetArpMidiSource(int block) const {
  return block;
}
