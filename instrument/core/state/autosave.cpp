/*
 * Keeps the present sound in a single file and brings it back from there. Saves run on a worker
 * queue, and mSaveFailed carries their result back to FinishAutosave. Loading takes what can be
 * read, completes it from the current sound and puts it in place. A file that wasn't fully
 * understood is first renamed, and only then may a new one be saved under its path.
 */
#include <cmath>

#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/autosave_file.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/arrivals.h"
#include "support/files.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

// That is 268,435,456, which still fits the int that PutBytes is given below.
constexpr uint64_t kLargestSound = 256 << 20;  // bytes

}  // namespace

std::string Velmora::GetAutosavePresetPath() const {
  return (mFolders->root / "autosave.preset").string();
}

// The sound is copied here, compared and written elsewhere, so that nobody waits for the disk.
void Velmora::SaveAutosavePreset() {
  mSaver->Discard();  // an older one is of no use any more
  const std::shared_ptr<const SoundRecord> sound = SoundWithRecorded();
  std::optional<int> wokenByFile;
  if (const velmora_seq::FileMusic& files = Song().FromFiles(); files.IsAll(sound->project))
    wokenByFile = files.WokenBlocks(sound->project);
  // The captured pointer keeps the sound alive until the worker is done with it.
  mSaver->Post([this, path = GetAutosavePresetPath(), sound, wokenByFile] {
    std::string problem;
    if (mAutosaveFile->Update(path, *sound, wokenByFile, problem)) {
      mSaveFailed = false;
    } else if (!mSaveFailed.exchange(true)) {
      // The exchange lets only the first of several failures in a row speak. A save that works
      // clears the flag, so a later failure is told again.
      Tell("Autosave", "Your work can't be saved. " + problem + " Velmora goes on trying.");
    }
  });
}

bool Velmora::FinishAutosave() {
  mSaver->Finish();
  // Read after Finish, or it could be the result of an earlier save.
  return !mSaveFailed;
}

void Velmora::LoadAutosavePreset() {
  const fs::path path = GetAutosavePresetPath();
  std::error_code error;
  if (!fs::exists(path, error)) return;
  std::string bytes, problem;
  if (!ReadFile(path, kLargestSound, bytes, &problem)) return KeepUnreadAutosave(problem);
  // An empty file counts as no autosave: nothing is told and nothing is kept.
  if (bytes.empty()) return;
  iplug::IByteChunk chunk;
  chunk.PutBytes(bytes.data(), static_cast<int>(bytes.size()));
  const auto trailer = BlendTrailer::Take(chunk);
  SoundReading reading = ReadSound(chunk, 0, *this);
  auto sound = std::move(reading.record);
  if (sound) sound->Complete(*CurrentSound(false));
  // With a trailer there is still something to load, so the current sound takes the place of the
  // unreadable one. That also gives Apply a sound to work on.
  if (!sound && trailer) sound = CurrentSound();
  if (trailer) trailer->Apply(*sound);
  if (sound) {
    sound->details.presetPath = mFolders->FindPreset(sound->details.presetPath);
    // Needs the preset path found just above, and has to come before PutSound takes the sound
    // away.
    GiveBackMoved(ReadMovedBySong(chunk, reading.end), *sound);
    PutSound(std::move(sound));
    if (const auto woken = ReadWokenByFile(chunk, reading.end);
        woken && reading.outcome == SoundOutcome::kLoaded)
      Song().FromFiles().Remember(Song().GetMidiSequencerProject(), {}, *woken);
    HasChanges();
    if (reading.outcome == SoundOutcome::kLoaded && !reading.newer) mAutosaveFile->Know(std::move(bytes));
  }

  if (reading.outcome == SoundOutcome::kLoaded && !reading.newer) return TellOutcome(reading);
  KeepUnreadAutosave(
      reading.outcome == SoundOutcome::kRefused ? "The sound of your last session can't be read."
      : reading.newer ? "A newer version of Velmora has saved your last session. What this one "
                        "knows of it was loaded."
                      : "A part of your last session can't be read.");
  // The old file has been moved aside by now, so what could be loaded is saved afresh. After a
  // refused sound nothing is written here.
  if (reading.outcome != SoundOutcome::kRefused) SaveAutosavePreset();
}

// A hand had left them where the preset has them: the file of an earlier version, or else the present one.
void Velmora::GiveBackMoved(const std::vector<int>& params, SoundRecord& sound) const {
  if (params.empty() || sound.details.presetPath.empty()) return;
  const auto makeSame = [&](const fs::path& file, SoundRecord& made) {
    const auto saved = std::move(ReadPreset(file, *this).sound.record);
    if (!saved) return false;
    saved->Complete(made);
    for (const int param : params) {
      made.params[param] = saved->params[param];
      // The solo of a block lies in its parameter and in its track, so both are set, or they would
      // disagree. Rounding makes 0.4 off and 1 on.
      if (const auto [block, own] = kVelmoraParams.PlaceOf(param); block >= 0 && own == BlockParam::kSolo)
        made.project.tracks[block].solo = std::round(saved->params[param]) != 0;
    }
    return IsSavedAs(*saved, made);
  };
  // Tried on a copy, because makeSame changes what it is given even when the result doesn't match.
  // The present preset is the last resort, so there its answer isn't needed.
  auto former = std::make_unique<SoundRecord>(sound);
  if (makeSame(mFolders->formerPreset, *former)) {
    sound = std::move(*former);
  } else {
    makeSame(sound.details.presetPath, sound);
  }
}

// The next save would take its place.
void Velmora::KeepUnreadAutosave(const std::string& problem) {
  const fs::path path = GetAutosavePresetPath(), kept = FreePath(path);
  std::error_code error;
  fs::rename(path, kept, error);
  // If the renaming fails, the file still has its old name and the message says nothing of a kept
  // one.
  Tell("Autosave", problem + (error ? "" : " Its file is kept as " + kept.string() + "."));
}

void Velmora::CheckPeriodicAutosave() {
  if (mAutosave.IsDue(mEdits->open > 0)) SaveAutosavePreset();
}
