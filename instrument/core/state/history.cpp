#include "instrument/core/velmora.h"

void Velmora::SyncParamHistorySnapshot(bool) {}
void Velmora::RecordParamHistoryChange(int, iplug::EParamSource) {}
void Velmora::CommitActiveGesture() {}
void Velmora::RecordCopyAction(const std::function<void()>&) {}
void Velmora::FlushMidiSequencerHistory() {}
bool Velmora::UndoParamChange() {
  return false;
}
bool Velmora::RedoParamChange() {
  return false;
}
void Velmora::RecordMidiSequencerHistory(const velmora_seq::Project&, const velmora_seq::Project&, bool) {}
