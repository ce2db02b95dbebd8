#include "instrument/core/desks/sample_desk.h"
#include "instrument/core/desks/song_desk.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/state/autosave_file.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

constexpr uint64_t kLargestSound = 256 << 20;  // bytes

bool SoundTheSame(const SoundRecord& a, const SoundRecord& b) {
  iplug::IByteChunk bytes[2];
  WriteSound(a, bytes[0]);
  WriteSound(b, bytes[1]);
  return bytes[0].Size() == bytes[1].Size() &&
         std::memcmp(bytes[0].GetData(), bytes[1].GetData(), static_cast<size_t>(bytes[0].Size())) == 0;
}

}  // namespace

std::string Velmora::GetAutosavePresetPath() const {
  return (mFolders->root / "autosave.preset").string();
}

// The sound is copied here and written elsewhere, so that nobody waits for the disk.
void Velmora::SaveAutosavePreset() {
  if (ISequencerEditor* song = Song().Editor()) song->StoreRecorded();
  mSaver->Discard();  // an older one is of no use any more
  mSaver->Post([this, path = GetAutosavePresetPath(), sound = std::shared_ptr(CurrentSound())] {
    iplug::IByteChunk chunk;
    WriteSound(*sound, chunk);
    BlendTrailer(*sound).Write(chunk);
    std::string problem;
    const std::string_view bytes(reinterpret_cast<const char*>(chunk.GetData()), chunk.Size());
    if (WriteFile(path, bytes, &problem)) {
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
    auto saved = CurrentSound();
    PutSound(std::move(sound));
    const auto now = CurrentSound();
    if (!now->details.presetPath.empty()) {
      saved = std::move(ReadPreset(now->details.presetPath, *this).sound.record);
      if (saved) {
        saved->Complete(*now);
        // The files count, not how the preset calls them.
        std::vector<LoadedSample> samples = Samples().ReadSamples(*saved);
        for (size_t b = 0; b < samples.size(); ++b) saved->samples[b] = std::move(samples[b].source);
      }
    }
    if (saved) {  // neither where it lies nor how it is looked at is a change, nor what the song has turned
      saved->details.presetPath = now->details.presetPath;
      for (int b = 0; b < kNumBlocks; ++b) {
        saved->details.blocks[b].effectView = now->details.blocks[b].effectView;
        saved->details.blocks[b].vocoderView = now->details.blocks[b].vocoderView;
      }
      for (const auto& track : now->project.tracks) {
        for (const auto& lane : track.envelopes)
          if (lane.target >= 0 && lane.target < kNumParams)
            saved->params[lane.target] = now->params[lane.target];
      }
    }
    mPresetModified = !saved || !SoundTheSame(*saved, *now);
  }

  if (reading.outcome == SoundOutcome::kLoaded) return TellOutcome(reading);
  KeepUnreadAutosave(reading.outcome == SoundOutcome::kRefused
                         ? "The sound of your last session can't be read."
                         : "A part of your last session can't be read.");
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
