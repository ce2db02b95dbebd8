#include "instrument/core/velmora.h"

std::string Velmora::GetSettingsPath() const {
  return {};
}
void Velmora::LoadSettings() {}
bool Velmora::SaveSettings() {
  return false;
}
