#include <algorithm>
#include <cmath>

#include "instrument/core/editor_link.h"
#include "instrument/core/presets/pack_export.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/files.h"
#include "support/paths.h"
#include "support/text.h"
#include "support/wav_writer.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

bool IsFile(const std::string& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

const std::string kNoArchive = "The preset archive could not be exported. ";

std::string NameOr(const std::string& path, const std::string& otherwise) {
  const std::string name = fs::path(path).stem().string();
  return name.empty() ? otherwise : name;
}

}  // namespace

// One missing sample of many presets stops nobody.

bool PresetManager::ExportUserPresetsToZip(const std::string& archive) {
  const fs::path folder = mVelmora.mFolders->userPresets;
  std::vector<std::string> paths;
  FlattenPresets(ScanPresetFolder(folder), paths);
  PackExport pack(*mVelmora.mFolders, mVelmora);
  std::vector<std::string> leftOut;
  bool isEmpty = true;
  for (const std::string& path : paths) {
    if (ZipReader::IsZip(path)) {
      leftOut.push_back("\"" + fs::path(path).filename().string() + "\" is a pack already.");
      continue;
    }
    pack.Add({path, fs::path(path).lexically_relative(folder)});
    isEmpty = false;
  }
  if (isEmpty) {
    return Tell("Export Presets", "There are no presets of your own to export." +
                                      (leftOut.empty() ? "" : " " + FirstOf(leftOut)));
  }
  if (!pack.Write(archive)) return Tell("Export Presets", kNoArchive + pack.Problem());
  leftOut.insert(leftOut.end(), pack.LeftOut().begin(), pack.LeftOut().end());
  if (!leftOut.empty())
    Tell("Export Presets", "The presets were exported, but something is missing. " + FirstOf(leftOut));
  return true;
}

bool PresetManager::ExportPresetToZip(const std::string& preset, const std::string& archive) {
  PackExport pack(*mVelmora.mFolders, mVelmora);
  pack.Add({preset, fs::path(preset).filename()});
  if (!pack.LeftOut().empty()) return Tell("Export Preset", kNoArchive + pack.LeftOut().front());
  return pack.Write(archive) || Tell("Export Preset", kNoArchive + pack.Problem());
}

bool PresetManager::ExportUserSamplesToZip(const std::string& archive) {
  std::string problem;
  const bool done = ExportUserSamples(*mVelmora.mFolders, archive, problem);
  if (!problem.empty()) Tell("Export Samples", problem);
  return done;
}

bool Velmora::ExportPresetFilePath(const std::string& preset) {
  if (!mEditorLink || !IsFile(preset)) return false;
  // Not beside the preset: there it would take its place.
  mEditorLink->AskWhereToSave(NameOr(preset, "Preset"), HomeFolder(), "fxp",
                              [this, preset](const std::string& path) {
                                if (!path.empty()) mPresets->ExportPresetToZip(preset, path);
                              });
  return true;
}

bool Velmora::ExportAllUserSamplesToZip() {
  if (!mEditorLink) return false;
  mEditorLink->AskWhereToSave("UserSamples", mFolders->userSamples, "zip", [this](const std::string& path) {
    if (!path.empty()) mPresets->ExportUserSamplesToZip(path);
  });
  return true;
}

bool Velmora::ExportSampleFile(int block) {
  if (!mEditorLink || block < 0 || block >= kNumBlocks) return false;
  const BlockSample& sample = Block(block).mSample;
  if (!sample.sampleBuffer.Newest()) {
    Tell("Export Sample", "No sample is loaded in this oscillator to export.");
    return false;
  }
  const std::string name = NameOr(sample.samplePath, "OSC_" + std::to_string(block + 1) + "_Sample");
  mEditorLink->AskWhereToSave(name, mFolders->recorded, "wav", [this, block](const std::string& path) {
    if (!path.empty()) Samples().WriteSampleBufferToWavFile(block, path);
  });
  return true;
}

bool Velmora::ExportSampleFilePath(const std::string& sample) {
  if (!mEditorLink || !IsFile(sample)) return false;
  const std::string ending = fs::path(sample).extension().string();
  mEditorLink->AskWhereToSave(NameOr(sample, "Sample"), mFolders->recorded,
                              ending.size() > 1 ? ending.substr(1) : "wav",
                              [this, sample](const std::string& path) {
                                std::string problem;
                                if (!path.empty() && !CopyFile(sample, path, &problem))
                                  Tell("Export Sample", problem);
                              });
  return true;
}

// Without the mark for changes: it names a folder.
std::string Velmora::GetRenderPresetName() const {
  const std::string& path = mPresets->GetCurrentPresetPath();
  return path.empty() ? "Default" : fs::path(path).stem().string();
}
