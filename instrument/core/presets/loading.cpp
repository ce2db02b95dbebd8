/*
 * Loads a preset into the running instrument, or hands a pack over to be imported. Play reads a
 * single preset and gives it to Put, which fills in the record, makes it the current sound and
 * passes on any messages about it. mPack, mPartlyRead and the current preset path share one job:
 * from them, Here picks the place where the user is.
 */
#include <algorithm>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/arrivals.h"
#include "support/files.h"
#include "support/preset_file.h"
#include "support/zip.h"

namespace fs = std::filesystem;

// A pack comes in first. It then plays from among the imported ones, but the next one is its neighbour.
std::optional<PresetLibrary::Problem> PresetManager::Play(const std::string& path) {
  if (ZipReader::IsZip(path)) {
    ImportPack(path, {}, mPack = path);
    return std::nullopt;
  }
  StoredPreset preset = ReadPreset(path, mVelmora);
  if (!preset) return Problem{preset.problem.caption, preset.problem.text};
  Put(std::move(preset), path);
  return std::nullopt;
}

void PresetManager::Put(StoredPreset preset, const std::string& path) {
  SoundReading& sound = preset.sound;
  const bool isWhole = sound.outcome == SoundOutcome::kLoaded && !sound.newer;
  mPartlyRead = isWhole ? "" : path;
  // Otherwise Here would go on answering with the pack.
  mPack.clear();
  // Needs the sound that is current so far, so it must come before PutSound replaces it.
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

const std::string& PresetManager::Here() const {
  if (!mPack.empty()) return mPack;
  // A sound that came in only partly has no preset path of its own, so its file is known from
  // mPartlyRead.
  return GetCurrentPresetPath().empty() ? mPartlyRead : GetCurrentPresetPath();
}

bool PresetManager::GiveSound(iplug::IByteChunk& chunk) {
  return mVelmora.SerializeState(chunk);
}
void PresetManager::OnSaved() {
  mVelmora.mPresetModified = false;
  mVelmora.Song().FromFiles() = {};  // from here on it is a song of the user's own
}
void PresetManager::OnLost() {
  mVelmora.OnEdited();
}

void PresetManager::Say(const std::string& caption, const std::string& problem) {
  mVelmora.Tell(caption, problem);
}
