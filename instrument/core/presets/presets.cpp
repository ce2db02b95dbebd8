/*
 * Turns down any preset file without reading it, and gives renders one fixed preset name.
 */
#include "instrument/core/velmora.h"

bool Velmora::ImportPresetFile(const std::string&) {
  return false;
}
std::string Velmora::GetRenderPresetName() const {
  return "Default";
}
