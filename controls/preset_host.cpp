#include "controls/preset_host.h"

namespace fs = std::filesystem;

namespace controls {

PresetHost::Target PresetHost::WhatIsAt(const fs::path& target, const std::string& own) {
  std::error_code error;
  if (!fs::exists(fs::symlink_status(target, error))) return Target::kFree;
  return target == own || fs::equivalent(target, own, error) ? Target::kCurrent : Target::kOther;
}

}  // namespace controls
