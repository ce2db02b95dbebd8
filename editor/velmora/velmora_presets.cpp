/*
 * Connects the preset browser to the instrument. Questions about files, folders and neighbouring
 * presets go to the preset manager, while unsaved changes, the rendered preset and the exports of
 * the current sound go to the Velmora itself. Nothing is cached here, so an answer holds only for
 * the moment of the call. Before something replaces the sound, HasChanges() and WhatElseGoes()
 * tell what would be lost; SaveTarget() and RenameTarget() look at a place before Save() and
 * Rename() write to it.
 */
#include "editor/velmora/velmora_presets.h"

#include <filesystem>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

namespace fs = std::filesystem;

namespace editor {

using Target = VelmoraPresets::Target;

// The manager is fetched once and kept by reference, so the Velmora must keep the same one as long
// as this object lives.
VelmoraPresets::VelmoraPresets(Velmora& velmora, const OpenWork& work)
    : mVelmora(velmora), mPresets(velmora.Presets()), mWork(work) {}

// Notes recorded but not yet stored count as a modification too. Without a song editor only the
// flag decides.
VelmoraPresets::Title VelmoraPresets::Current() const {
  const ISequencerEditor* song = mVelmora.Song().Editor();
  return {mPresets.GetCurrentBankName(), mVelmora.GetRenderPresetName(),
          mVelmora.mPresetModified || (song && song->HasRecorded())};
}
// Wider than HasSongChanges(): unfinished work in the editor counts as well, even when the preset
// itself is untouched.
bool VelmoraPresets::HasChanges() {
  return mVelmora.HasChanges() || !mWork.Unfinished().empty();
}
std::string VelmoraPresets::WhatElseGoes() const {
  const std::string song = HasSongChanges() ? "Your work in the song would be lost, too." : "";
  const std::string work = mWork.Unfinished();
  // The space goes in only between two sentences. If either is missing, the other stands alone,
  // and with neither the result is empty.
  return song + (song.empty() || work.empty() ? "" : " ") + work;
}
bool VelmoraPresets::HasSongChanges() const {
  return mVelmora.HasSongChanges();
}
const std::string& VelmoraPresets::CurrentPath() const {
  return mPresets.GetCurrentPresetPath();
}
// Returns string literals, so the pointer stays valid; without a mark it is an empty text, not
// null.
const char* VelmoraPresets::SoundMark() const {
  return mVelmora.mSettings.lqMode ? "LQ" : "";
}

const std::vector<PresetNode>& VelmoraPresets::Tree() const {
  return mPresets.GetPresets();
}
void VelmoraPresets::Rescan() {
  mPresets.ScanPresets();
}
std::string VelmoraPresets::Folder() const {
  return mPresets.GetPresetsRootPath();
}
bool VelmoraPresets::IsFactory(const std::string& path) const {
  return mPresets.IsKept(path);
}
bool VelmoraPresets::HoldsSong(const std::string& path) const {
  return mPresets.HoldsSong(path);
}
std::string VelmoraPresets::PackOf(const std::string& path) const {
  return mPresets.GetPresetDeleteAllFolder(path);
}

int VelmoraPresets::CountIn(const std::string& folder) const {
  return mPresets.CountDeletable(folder);
}
bool VelmoraPresets::DeletesCurrent(const std::string& folder) const {
  return mPresets.DeletesCurrent(folder);
}

void VelmoraPresets::Load(const std::string& path) {
  mPresets.LoadPreset(path);
}
bool VelmoraPresets::HasNext() {
  return mPresets.HasNextPreset();
}
void VelmoraPresets::LoadNext() {
  mPresets.LoadNextPreset();
}
bool VelmoraPresets::HasPrevious() {
  return mPresets.HasPrevPreset();
}
void VelmoraPresets::LoadPrevious() {
  mPresets.LoadPrevPreset();
}
void VelmoraPresets::LoadInit() {
  mPresets.LoadInitPreset();
}

// The manager works out where this name would land, and that place is judged against the current
// preset's path.
Target VelmoraPresets::SaveTarget(const std::string& name) const {
  return WhatIsAt(mPresets.GetSaveTarget(name), CurrentPath());
}
std::string VelmoraPresets::SaveFolder() const {
  return mPresets.SaveFolder().string();
}
void VelmoraPresets::Save(const std::string& name) {
  // What was recorded has to be in the song before the preset is written, or the file would lack
  // it.
  if (ISequencerEditor* song = mVelmora.Song().Editor()) song->StoreRecorded(false);
  mPresets.SavePreset(name);
}
// Judged against the preset being renamed, which need not be the current one.
Target VelmoraPresets::RenameTarget(const std::string& path, const std::string& name) const {
  return WhatIsAt(mPresets.GetRenameTarget(path, name), path);
}
void VelmoraPresets::Rename(const std::string& path, const std::string& name) {
  mPresets.RenamePreset(path, name);
}
void VelmoraPresets::Delete(const std::string& path) {
  mPresets.DeletePreset(path);
}
void VelmoraPresets::DeletePack(const std::string& folder) {
  mPresets.DeletePresetsInFolder(folder);
}

void VelmoraPresets::Import(const std::string& path, std::function<void()> then) {
  std::error_code error;
  // With an error code this doesn't throw. A path that can't be examined counts as no folder and
  // goes to ImportPreset().
  if (fs::is_directory(path, error)) {
    mPresets.ImportFolder(path, then);
  } else {
    mPresets.ImportPreset(path, then);
  }
}
void VelmoraPresets::Export(const std::string& path) {
  mVelmora.ExportPresetFilePath(path);
}
void VelmoraPresets::ExportSamples() {
  mVelmora.ExportAllUserSamplesToZip();
}
void VelmoraPresets::ExportAll(const std::string& archive) {
  mPresets.ExportUserPresetsToZip(archive);
}

VelmoraPresets::Transfer VelmoraPresets::Running() const {
  // One snapshot for both fields, so that the name and the progress belong to the same transfer.
  const Transfers::Shown now = mPresets.GetTransfers().Now();
  return {now.name, now.progress};
}
void VelmoraPresets::CancelTransfers() {
  mPresets.GetTransfers().Cancel();
}
std::string VelmoraPresets::TakeExported() {
  return mPresets.TakeExported();
}

}  // namespace editor
