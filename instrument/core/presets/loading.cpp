#include <algorithm>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/preset_file.h"
#include "support/zip.h"

namespace fs = std::filesystem;

bool PresetManager::LoadPreset(const std::string& path) {
  return ZipReader::IsZip(path) ? ImportZipPreset(path) : LoadFirstOf({path});
}

bool PresetManager::LoadFirstOf(const std::vector<std::string>& paths) {
  SoundMessage problem;
  for (const std::string& path : paths) {
    StoredPreset preset = ReadPreset(path, mVelmora);
    if (preset) {
      Put(std::move(preset), path);
      return true;
    }
    if (problem.text.empty()) problem = preset.problem;
  }
  return !problem.text.empty() && Tell(problem.caption, problem.text);
}

void PresetManager::Put(StoredPreset preset, const std::string& path) {
  SoundReading& sound = preset.sound;
  const bool isWhole = sound.outcome == SoundOutcome::kLoaded && !sound.newer;
  mPartlyRead = isWhole ? "" : path;
  sound.record->Complete(*mVelmora.CurrentSound(false));
  sound.record->details.presetPath = isWhole ? path : "";
  mVelmora.PutSound(std::move(sound.record));
  mVelmora.mStart = isWhole ? nullptr : mVelmora.CurrentSound();
  mVelmora.mPresetModified = false;
  for (const SoundMessage& message : SoundMessages(sound)) Tell(message.caption, message.text);
}

void PresetManager::LoadInitPreset() {
  mVelmora.ResetToDefaults();
  SetCurrent("");
  mVelmora.mStart = mVelmora.CurrentSound();
  mVelmora.mPresetModified = false;
}

// Those behind the current preset, or before it. Without one everything lies behind.
std::vector<std::string> PresetManager::PathsFromHere(bool forwards) const {
  const std::string& here = GetCurrentPresetPath().empty() ? mPartlyRead : GetCurrentPresetPath();
  std::vector<std::string> paths = Paths();
  const auto place = std::find(paths.begin(), paths.end(), here);
  if (forwards) return {place == paths.end() ? paths.begin() : place + 1, paths.end()};
  if (place == paths.end()) return {};
  return {std::make_reverse_iterator(place), paths.rend()};
}

void PresetManager::LoadNextPreset() {
  LoadFirstOf(PathsFromHere(true));
}
void PresetManager::LoadPrevPreset() {
  LoadFirstOf(PathsFromHere(false));
}

bool PresetManager::SavePreset(const std::string& name) {
  iplug::IByteChunk chunk;
  mVelmora.SerializeState(chunk);
  const fs::path target = GetSaveTarget(name);
  const auto file =
      MakePresetFile({reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())},
                     target.stem().string());
  if (!file)
    return Tell("Save Preset", "This sound is too large for a preset. Its song may have too many notes.");
  std::string problem;
  if (!WriteFile(target, *file, &problem)) return Tell("Save Preset", problem);
  SetCurrent(target.string());
  mVelmora.mPresetModified = false;
  ScanPresets();
  return true;
}

bool PresetManager::Tell(const std::string& caption, const std::string& problem) {
  mVelmora.Tell(caption, problem);
  return false;
}
