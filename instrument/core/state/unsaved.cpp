#include <cstring>
#include <limits>

#include "framework/plugin/byte_chunk.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/links.h"

// What would be lost: the work, and whether a file holds it.

namespace {

// A sound as a file would give it back.
std::unique_ptr<SoundRecord> AsStored(const SoundRecord& sound, const iplug::Plugin& plugin) {
  iplug::IByteChunk chunk;
  WriteSound(sound, chunk);
  return std::move(ReadSound(chunk, 0, plugin).record);
}

}  // namespace

std::unique_ptr<SoundRecord> Velmora::SoundWithRecorded() const {
  auto sound = CurrentSound();
  if (const ISequencerEditor* song = Song().Editor()) song->PutRecordedInto(sound->project);
  return sound;
}

void Velmora::ForgetSongValues() {
  for (auto* values : {&mSongValues, &mHandValues}) {
    for (auto& value : *values)
      value.store(std::numeric_limits<double>::quiet_NaN(), std::memory_order_relaxed);
  }
}

// How the sound is looked at, lanes that nobody has drawn in, and what the song's editor puts in order by
// itself are no changes: whatever else shall be none belongs here, or into TakeLooks if undo doesn't know it
// either.
bool Velmora::IsSavedAs(const SoundRecord& saved, const SoundRecord& now) const {
  const auto file = AsStored(saved, *this), work = AsStored(now, *this);
  if (!file || !work) return false;
  file->TakeLooks(*work);
  iplug::IByteChunk bytes[2];
  SampleFinder finder(*mFolders);
  for (const auto& [sound, chunk] : {std::pair(file.get(), &bytes[0]), std::pair(work.get(), &bytes[1])}) {
    sound->samples = SampleDesk::FindSources(*sound, finder);  // the files count, not how they are called
    velmora_seq::PutInOrder(sound->project, Song().GetBlockTies());
    for (int row = 0; row < velmora_seq::CountRows(sound->project); ++row) {
      std::erase_if(velmora_seq::LanesOf(sound->project, row),
                    [](const auto& lane) { return lane.FollowsKnob(); });
    }
    WriteSound(*sound, *chunk);
  }
  return bytes[0].Size() == bytes[1].Size() &&
         std::memcmp(bytes[0].GetData(), bytes[1].GetData(), static_cast<size_t>(bytes[0].Size())) == 0;
}

bool Velmora::HasChanges() {
  const auto now = SoundWithRecorded();
  const std::string& path = now->details.presetPath;
  if (path.empty()) return mPresetModified = !mStart || !IsSavedAs(*mStart, *now);
  const auto holdsIt = [&](const std::string& file) {
    const auto saved = std::move(ReadPreset(file, *this).sound.record);
    if (saved) saved->Complete(*now);
    return saved && IsSavedAs(*saved, *now);
  };
  std::error_code error;
  const bool hasFormer = std::filesystem::exists(mFolders->formerPreset, error);
  return mPresetModified = !holdsIt(path) && !(hasFormer && holdsIt(mFolders->formerPreset));
}
