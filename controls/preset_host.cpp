#include "controls/preset_host.h"

namespace fs = std::filesystem;

namespace controls {

PresetHost::Target PresetHost::WhatIsAt(const fs::path& target, const std::string& own) {
  std::error_code error;
  if (!fs::exists(fs::symlink_status(target, error))) return Target::kFree;
  return target == own || fs::equivalent(target, own, error) ? Target::kCurrent : Target::kOther;
}

// The folders that every user has keep the names that they have always had on the disk.
std::string PresetHost::TitleOf(const std::string& folder) {
  return folder == "user presets" ? "User Presets" : folder == "imported" ? "Imported" : folder;
}

}  // namespace controls
