#include "instrument/core/velmora.h"

void Velmora::PlayPreview(const std::vector<float>&, int, double, double, double) {}
void Velmora::StopPreview() {}
bool Velmora::IsPreviewPlaying() const {
  return false;
}
int Velmora::GetPreviewPlayPos() const {
  return -1;
}
bool Velmora::BeginLiveVideoAudioCapture(int) {
  return false;
}
void Velmora::EndLiveVideoAudioCapture() {}
size_t Velmora::DrainLiveVideoAudio(std::vector<float>&, size_t, std::vector<float>*) {
  return 0;
}
void Velmora::TriggerOscPreview(int, EOscPreviewType, int, bool) {}
void Velmora::EndOscPreviewGesture(int, int) {}
void Velmora::CancelOscPreview(int) {}
void Velmora::TriggerLfoAdsrPreview(int, int, int, bool) {}
void Velmora::EndLfoAdsrPreviewGesture(int, int, int) {}
void Velmora::CancelLfoAdsrPreview(int, int) {}
