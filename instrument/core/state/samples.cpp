#include "instrument/core/velmora.h"

bool Velmora::LoadSampleFile(int, const std::string&) {
  return false;
}
void Velmora::ClearSampleFile(int) {}
std::shared_ptr<const SampleBuffer> Velmora::LoadSampleBufferFromFile(const std::string&) {
  return {};
}
bool Velmora::WriteSampleBufferToWavFile(int, const std::string&) const {
  return false;
}
std::string Velmora::CleanFilePath(const std::string&) {
  return {};
}
std::string Velmora::ResolveSampleFilePath(const std::string&) const {
  return {};
}
bool Velmora::HasSampleVideo(int) const {
  return false;
}
bool Velmora::HasSampleImage(int) const {
  return false;
}
bool Velmora::ResolveVideoForSample(const std::string&, std::string&, double&, double&) const {
  return false;
}
bool Velmora::AttachVideoToSample(int, const std::string&, double, double, bool, bool) {
  return false;
}
void Velmora::ClearSampleVideo(int) {}
void Velmora::ClearSampleImage(int) {}
