#pragma once

#include <filesystem>

namespace velmora_fx {

// Size and scale of the editor's window, as they were left. All instances share them.
struct EditorSettings {
  static constexpr int kHeader = 130;  // that the window is higher than `height`

  float width = 1740, height = 1024;  // UI units
  float scale = 0.5f;
  bool isChosen = false;  // by the user, or nobody has looked at it yet
  // The whole window's, which another scale leads back to; 0: its own. The screen may have no room for it
  // now.
  float wantedWidth = 0, wantedHeight = 0;
};

// All of the window is in sight, at the desktop's own scale if possible. On a low screen the board gets lower
// first; only then letters get smaller. The screen's size in pixels.
EditorSettings FirstSettings(int screenWidth, int screenHeight, float desktopFactor);

std::filesystem::path GetSettingsPath();
// Makes the folders of presets and a first settings file, where they are missing.
void EnsureFolderStructure();
// What can't be read, or makes no sense, has its default.
EditorSettings LoadSettings(const std::filesystem::path& path);
bool SaveSettings(const std::filesystem::path& path, const EditorSettings& settings);

}  // namespace velmora_fx
