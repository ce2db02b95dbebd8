#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/autosave_file.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

constexpr uint64_t kLargestSound = 256 << 20;  // bytes

}  // namespace

std::string Velmora::GetAutosavePresetPath() const {
  return (mFolders->root / "autosave.preset").string();
}

// The sound is copied here, compared and written elsewhere, so that nobody waits for the disk.
void Velmora::SaveAutosavePreset() {
  mSaver->Discard();  // an older one is of no use any more
  mSaver->Post([this, path = GetAutosavePresetPath(), sound = std::shared_ptr(SoundWithRecorded())] {
    std::string problem;
    if (mAutosaveFile->Update(path, *sound, problem)) {
      mSaveFailed = false;
    } else if (!mSaveFailed.exchange(true)) {
      Tell("Autosave", "Your work can't be saved. " + problem + " Velmora goes on trying.");
    }
  });
}

bool Velmora::FinishAutosave() {
  mSaver->Finish();
  return !mSaveFailed;
}

void Velmora::LoadAutosavePreset() {
  const fs::path path = GetAutosavePresetPath();
  std::error_code error;
  if (!fs::exists(path, error)) return;
  std::string bytes, problem;
  if (!ReadFile(path, kLargestSound, bytes, &problem)) return KeepUnreadAutosave(problem);
  if (bytes.empty()) return;
  iplug::IByteChunk chunk;
  chunk.PutBytes(bytes.data(), static_cast<int>(bytes.size()));
  const auto trailer = BlendTrailer::Take(chunk);
  SoundReading reading = ReadSound(chunk, 0, *this);
  auto sound = std::move(reading.record);
  if (sound) sound->Complete(*CurrentSound(false));
  if (!sound && trailer) sound = CurrentSound();
  if (trailer) trailer->Apply(*sound);
  if (sound) {
    sound->details.presetPath = mFolders->FindPreset(sound->details.presetPath);
    PutSound(std::move(sound));
    HasChanges();
    if (reading.outcome == SoundOutcome::kLoaded && !reading.newer) mAutosaveFile->Know(std::move(bytes));
  }

  if (reading.outcome == SoundOutcome::kLoaded && !reading.newer) return TellOutcome(reading);
  KeepUnreadAutosave(
      reading.outcome == SoundOutcome::kRefused ? "The sound of your last session can't be read."
      : reading.newer ? "A newer version of Velmora has saved your last session. What this one "
                        "knows of it was loaded."
                      : "A part of your last session can't be read.");
  if (reading.outcome != SoundOutcome::kRefused) SaveAutosavePreset();
}

// The next save would take its place.
void Velmora::KeepUnreadAutosave(const std::string& problem) {
  const fs::path path = GetAutosavePresetPath(), kept = FreePath(path);
  std::error_code error;
  fs::rename(path, kept, error);
  Tell("Autosave", problem + (error ? "" : " Its file is kept as " + kept.string() + "."));
}

void Velmora::CheckPeriodicAutosave() {
  if (mAutosave.IsDue(mEdits->open > 0)) SaveAutosavePreset();
}
