/*
 * Writes presets and samples to files the user chooses. The functions of Velmora check that there
 * is something to export and ask for a place; the answer comes later in a callback, and an empty
 * path starts nothing. PresetManager::Export then begins a job that writes, and when it ends tells
 * its problems. A result of true means that the question was asked or the job begun, not that a
 * file exists.
 */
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

// With an error code a missing or unreadable path gives false instead of an exception.
bool IsFile(const std::string& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

// "/x/Lead.fxp" gives "Lead"; an empty path gives the other name.
std::string NameOr(const std::string& path, const std::string& otherwise) {
  const std::string name = fs::path(path).stem().string();
  return name.empty() ? otherwise : name;
}

// Only what is too loud for the file is made softer.
TransferResult WriteSample(const SampleBuffer& sample, const std::string& path) {
  // Starting at 1 keeps quiet samples as they are: a peak of 0.4 gives a gain of 1, a peak of 2 a
  // gain of 0.5.
  float peak = 1;
  for (const float value : sample.left) peak = std::max(peak, std::fabs(value));
  WavWriter wav;
  // The steps stop at the first failure, and its error becomes the problem told. One channel is
  // written, the left.
  const bool isDone = wav.Open(path, WavFormat::Pcm16, 1, sample.sampleRate) &&
                      wav.Write(sample.left.data(), sample.left.size(), 1 / peak) && wav.Close();
  return isDone ? TransferResult{} : TransferResult{false, {wav.Error()}};
}

}  // namespace

bool PresetManager::Export(const char* caption, const std::string& file, Transfers::Job write) {
  mTransfers.Begin("Exporting", std::move(write), [this, caption, file](const TransferResult& result) {
    for (const std::string& problem : result.problems) Tell(caption, problem);
    // Remembered only after success, so a failed export leaves the former file in place.
    if (result.isDone) mExported = file;
  });
  return true;
}

bool PresetManager::ExportUserPresetsToZip(const std::string& archive) {
  // The job has its own copy of the path, as it can outlast this call, and sees the instrument as
  // const.
  return Export("Export Presets", archive,
                [archive, &velmora = std::as_const(mVelmora)](Transfers::Progress& progress) {
                  return ExportUserPresets(*velmora.mFolders, velmora, archive, progress);
                });
}

bool PresetManager::ExportPresetToZip(const std::string& preset, const std::string& archive) {
  // The preset's path is copied into the job as well.
  return Export("Export Preset", archive,
                [preset, archive, &velmora = std::as_const(mVelmora)](Transfers::Progress& progress) {
                  return ExportPreset(*velmora.mFolders, velmora, preset, archive, progress);
                });
}

bool PresetManager::ExportUserSamplesToZip(const std::string& archive) {
  return Export("Export Samples", archive,
                [archive, &folders = *mVelmora.mFolders](Transfers::Progress& progress) {
                  return ExportUserSamples(folders, archive, progress);
                });
}

bool Velmora::ExportPresetFilePath(const std::string& preset) {
  // Checked before the question, so nobody picks a place for a preset that isn't there.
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
  // Picked before the question: a sample that is loaded into the block while the dialog is open
  // isn't the one that gets written.
  const auto sound = sample.sampleBuffer.Newest();
  if (!sound || sound->left.empty()) {
    Tell("Export Sample", "No sample is loaded in this oscillator to export.");
    return false;
  }
  // Block 2 without a path suggests "OSC_3_Sample", counted from 1.
  const std::string name = NameOr(sample.samplePath, "OSC_" + std::to_string(block + 1) + "_Sample");
  mEditorLink->AskWhereToSave(name, mFolders->recorded, "wav", [this, sound](const std::string& path) {
    if (path.empty()) return;
    mPresets->Export("Export Sample", path, [=](Transfers::Progress&) { return WriteSample(*sound, path); });
  });
  return true;
}

bool Velmora::ExportSampleFilePath(const std::string& sample) {
  if (!mEditorLink || !IsFile(sample)) return false;
  // ".aif" is offered as "aif". Without an ending, or with a lone dot, "wav" is offered.
  const std::string ending = fs::path(sample).extension().string();
  mEditorLink->AskWhereToSave(NameOr(sample, "Sample"), mFolders->recorded,
                              ending.size() > 1 ? ending.substr(1) : "wav",
                              [this, sample](const std::string& path) {
                                if (path.empty()) return;
                                mPresets->Export("Export Sample", path, [=](Transfers::Progress&) {
                                  std::string problem;
                                  // The file is copied as it is, whereas the sample of a block is
                                  // written anew as 16 bit.
                                  const bool isDone = CopyFile(sample, path, &problem);
                                  return isDone ? TransferResult{} : TransferResult{false, {problem}};
                                });
                              });
  return true;
}

// Without the mark for changes: it names a folder.
std::string Velmora::GetRenderPresetName() const {
  const std::string& path = mPresets->GetCurrentPresetPath();
  return path.empty() ? "Default" : fs::path(path).stem().string();
}
