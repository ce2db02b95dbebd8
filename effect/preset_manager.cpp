/*
 * Finds, loads, imports and places the effect's presets in one folder. Play reads a file, takes
 * the sound out of it and gives it to the plug-in; SetCurrent then notes the path here and in the
 * plug-in. ImportPreset builds on Play and adds a copy to the folder where needed. The remaining
 * overrides pass the library's calls on to the plug-in.
 */
#include "effect/preset_manager.h"

#include "effect/velmora_fx.h"
#include "framework/graphics/graphics.h"
#include "support/files.h"
#include "support/paths.h"
#include "support/preset_file.h"

namespace fs = std::filesystem;

namespace velmora_fx {

PresetManager::PresetManager(VelmoraFX& plugin) : mPlugin(plugin), mRoot(DataRoot("VelmoraFX") / "presets") {}

std::vector<PresetNode> PresetManager::FindPresets() {
  return ScanPresetFolder(mRoot);
}

std::optional<PresetLibrary::Problem> PresetManager::Play(const std::string& path) {
  constexpr const char* kCaption = "Load Preset";
  std::string file, problem;
  // The extra 1024 bytes leave room for what surrounds the sound in the file.
  if (!ReadFile(path, kLargestPresetChunk + 1024, file, &problem)) return Problem{kCaption, problem};
  const auto sound = PresetChunk(file);
  if (!sound) {
    const std::string name = fs::path(path).filename().string();
    return Problem{kCaption, "\"" + name + "\" is no preset, or a part of it is missing."};
  }
  iplug::IByteChunk chunk;
  chunk.PutBytes(sound->data(), static_cast<int>(sound->size()));
  problem = mPlugin.LoadSound(chunk);
  if (!problem.empty()) return Problem{kCaption, problem};
  // Reached only once the sound is loaded: after a failure the earlier preset stays current.
  SetCurrent(path);
  return std::nullopt;
}

void PresetManager::LoadInitPreset() {
  mPlugin.ResetToDefaults();
  SetCurrent("");
}

// Beside the preset that plays, unless that came from others.
fs::path PresetManager::SaveFolder() const {
  const fs::path own = mRoot / "user presets", folder = fs::path(mCurrent).parent_path();
  const bool isOwn = IsInside(folder, mRoot) && !IsInside(folder, mRoot / "imported");
  // A folder that takes no files also leads to "user presets".
  return isOwn && TakesFiles(folder) ? folder : own;
}

bool PresetManager::ImportPreset(const std::string& path) {
  constexpr const char* kCaption = "Import Preset";
  const std::string name = fs::path(path).filename().string();
  if (fs::path(path).extension() != ".fxp") return Tell(kCaption, "\"" + name + "\" is no preset.");
  // Played before anything is copied, so a file that can't be loaded never gets into "imported".
  if (const auto problem = Play(path)) return Tell(kCaption, problem->text);
  ScanPresets();
  if (const std::string own = FindPreset(GetPresets(), path); !own.empty()) {  // it is one of them
    SetCurrent(own);
    return true;
  }
  std::string file, problem;
  // Read a second time, as Play hands back only a problem and not the bytes.
  const auto kept = ReadFile(path, kLargestPresetChunk + 1024, file, &problem)
                        ? AddFile(mRoot / "imported" / name, file, &problem)
                        : std::nullopt;
  // Empty when either reading or adding failed; `problem` has the reason from whichever it was.
  // Play has already made the outside path the current one.
  if (!kept) return Tell(kCaption, problem);  // it plays from where it is
  // The copy may have got another name, so the path comes from AddFile and not from `name`.
  SetCurrent(kept->string());
  ScanPresets();
  return true;
}

void PresetManager::SetCurrent(const std::string& path) {
  mCurrent = path;
  mPlugin.OnPreset(path);
}

bool PresetManager::GiveSound(iplug::IByteChunk& chunk) {
  return mPlugin.SaveSound(chunk);
}
void PresetManager::OnSaved() {
  mPlugin.OnSaved();
}
void PresetManager::OnLost() {
  mPlugin.OnPresetGone();
}

void PresetManager::Say(const std::string& caption, const std::string& problem) {
  // Without graphics there is nowhere to show the message, and it is dropped.
  if (iplug::igraphics::IGraphics* graphics = mPlugin.Graphics())
    graphics->ShowMessageBox(problem.c_str(), caption.c_str(), iplug::igraphics::kMB_OK);
}

}  // namespace velmora_fx
