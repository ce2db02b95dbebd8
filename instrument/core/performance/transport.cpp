#include <cmath>

#include "instrument/core/velmora.h"
#include "instrument/sequencer/project.h"

void Velmora::TapTempo(std::chrono::steady_clock::time_point) {}
void Velmora::SetMidiSequencerTransport(bool, double) {}
void Velmora::SetMidiSequencerTransportLoop(double, double) {}
void Velmora::ScheduleMidiSequencerTransport(double, double, double, double) {}
void Velmora::ScheduleMidiSequencerTransportWithPlayOnce(double, double, double, double, double) {}
void Velmora::CancelScheduledMidiSequencerTransport() {}
bool Velmora::HasScheduledMidiSequencerTransport() const {
  return false;
}
double Velmora::GetScheduledMidiSequencerBeat() const {
  return -1;
}
void Velmora::SetMidiSequencerPlayOnce(bool, double, double, double) {}
bool Velmora::IsMidiSeqPlayOnceActive() const {
  return false;
}
double Velmora::GetMidiSeqTempo() const {
  const double tempo = mSettings.masterTempo;
  return std::isfinite(tempo) && tempo > 0.0 ? tempo : 120.0;
}
void Velmora::SetMidiSeqTempo(double) {}
std::pair<int, int> Velmora::GetMidiSeqTimeSignature() const {
  return {4, 4};
}
void Velmora::SetMidiSeqTimeSignature(int, int) {}
void Velmora::StartMidiSeqMetronomeCountIn(double) {}
void Velmora::CancelMidiSeqMetronomeCountIn() {}
velmora_seq::Project Velmora::GetMidiSequencerProject(uint64_t*) const {
  return {};
}
uint64_t Velmora::UpdateMidiSequencerProject(velmora_seq::Project, uint64_t) {
  return 0;
}
