/*
 * Chooses, loads and saves the size and scale of the editor's window. FirstSettings fits a window
 * to the screen, while LoadSettings and SaveSettings read and write a text file with one
 * `key=number` per line. EnsureFolderStructure creates that file with defaults if it is missing,
 * along with the presets' folders.
 */
#include "effect/state/editor_settings.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "support/files.h"
#include "support/paths.h"
#include "support/text.h"

namespace velmora_fx {
namespace {

constexpr uint64_t kLargestFile = 1 << 20;
constexpr float kLeastScale = 0.25f, kMostScale = 2;

void Take(std::string_view line, std::string_view key, float& value, float low, float high) {
  // A line with another key, or without a readable number, leaves the value as it was. That is how
  // defaults survive.
  if (!line.starts_with(key)) return;
  if (const auto number = ReadNumber(line.substr(key.size())))
    value = std::clamp(static_cast<float>(*number), low, high);
}

}  // namespace

EditorSettings FirstSettings(int screenWidth, int screenHeight, float desktopFactor) {
  constexpr float kLeastHeight = 800, kHostsFrame = 45;  // its bars above the editor, in pixels
  EditorSettings first;
  const float width = static_cast<float>(screenWidth),
              height = static_cast<float>(screenHeight) - kHostsFrame * desktopFactor;
  // The scale at which the default width and the least height both fit. A screen of 1920 x 1080 at
  // factor 1 leaves 1035 pixels of height: 1920 / 1740 = 1.10 is smaller than 1035 / 800 = 1.29.
  const float fit = std::min(width / first.width, height / kLeastHeight);
  // The desktop's factor is the upper limit, so 1.10 becomes 1 in that example.
  first.scale = std::clamp(fit, kLeastScale, std::clamp(desktopFactor, 1.f, kMostScale));
  // Rounded down to an even number before the header is taken off: 1035 gives 1034 - 130 = 904,
  // which lies between 670 and 1024 and stays.
  const float room = std::floor(height / first.scale / 2) * 2 - EditorSettings::kHeader;
  first.height = std::clamp(room, kLeastHeight - EditorSettings::kHeader, first.height);
  return first;
}

std::filesystem::path GetSettingsPath() {
  return DataRoot("VelmoraFX") / "settings.ini";
}

void EnsureFolderStructure() {
  // Errors are passed over here: a folder that can't be made doesn't stop the rest.
  std::error_code ignored;
  const std::filesystem::path presets = DataRoot("VelmoraFX") / "presets";
  std::filesystem::create_directories(presets / "user presets", ignored);
  std::filesystem::create_directories(presets / "imported", ignored);
  if (!std::filesystem::exists(GetSettingsPath(), ignored)) SaveSettings(GetSettingsPath(), {});
}

EditorSettings LoadSettings(const std::filesystem::path& path) {
  EditorSettings settings;
  std::string text;
  if (!ReadFile(path, kLargestFile, text)) return settings;
  std::istringstream lines(text);
  float chosen = 0;
  for (std::string line; std::getline(lines, line);) {
    Take(line, "width=", settings.width, 566, 5100);
    Take(line, "height=", settings.height, 300, 2700);
    Take(line, "scale=", settings.scale, kLeastScale, kMostScale);
    Take(line, "chosen=", chosen, 0, 1);
    Take(line, "wantedWidth=", settings.wantedWidth, 0, 5100);
    // The whole window's height: the 2700 allowed for `height` plus the header's 130.
    Take(line, "wantedHeight=", settings.wantedHeight, 0, 2830);
  }
  settings.isChosen = chosen > 0;
  return settings;
}

bool SaveSettings(const std::filesystem::path& path, const EditorSettings& settings) {
  const auto line = [](const char* key, float value) { return key + NumberText(value) + "\n"; };
  // "chosen" is written only when it is set; without the line, LoadSettings reads it as 0.
  return WriteFile(path, "[Window]\n" + line("width=", settings.width) + line("height=", settings.height) +
                             line("scale=", settings.scale) + (settings.isChosen ? "chosen=1\n" : "") +
                             line("wantedWidth=", settings.wantedWidth) +
                             line("wantedHeight=", settings.wantedHeight));
}

}  // namespace velmora_fx
