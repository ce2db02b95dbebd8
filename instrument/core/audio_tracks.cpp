/*
 * Leaves audio tracks without effect: the setters ignore their arguments, and the getters hand
 * back empty lists or a null buffer, so callers have to cope with finding no track and no sample.
 */
#include "instrument/core/velmora.h"
#include "instrument/sequencer/project.h"

void Velmora::SetAudioTrackVolume(int, float) {}
void Velmora::SetAudioTrackMute(int, bool) {}
void Velmora::SetAudioTrackSolo(int, bool) {}
void Velmora::SetAudioTrackItemOffset(int, int, float) {}
std::shared_ptr<const SampleBuffer> Velmora::GetAudioTrackSampleBuffer(const std::string&) {
  return {};
}
void Velmora::ClearAudioTrackSampleCache() {}
std::vector<velmora_seq::Item> Velmora::DrainMidiSeqMicRecording(std::string&) {
  return {};
}
std::vector<Velmora::SynthAudioTrackInfo> Velmora::GetSynthAudioTracks() const {
  return {};
}
