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
#include "instrument/sequencer/arrivals.h"
#include "instrument/sequencer/links.h"

// What would be lost: the work, and whether a file holds it.

namespace {

// A sound as a file would give it back.
std::unique_ptr<SoundRecord> AsStored(const SoundRecord& sound, const iplug::Plugin& plugin) {
  iplug::IByteChunk chunk;
  WriteSound(sound, chunk);
  return std::move(ReadSound(chunk, 0, plugin).record);
}

// Where a sample lies in its data root. That may be a copy of another one, whose files are the same.
std::string PlaceInRoot(const std::string& file) {
  const std::filesystem::path path = file;
  for (auto folder = path.parent_path(); folder.has_relative_path(); folder = folder.parent_path()) {
    if (DataFolders::IsDataRoot(folder)) return path.lexically_relative(folder).string();
  }
  return file;
}

// What a song has from elsewhere: its tempo, its meter, and with that its length and loop. The solo switches
// are knobs, too.
void TakeTiming(velmora_seq::Project& song, const velmora_seq::Project& from) {
  song.tempo = from.tempo;
  song.meterNum = from.meterNum;
  song.meterDen = from.meterDen;
  song.length = from.length;
  song.loopStart = from.loopStart;
  song.loopEnd = from.loopEnd;
  for (int b = 0; b < kNumBlocks; ++b) song.tracks[b].solo = from.tracks[b].solo;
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
    for (SampleSource& source : sound->samples) {
      for (std::string* file : {&source.samplePath, &source.videoPath, &source.imagePath})
        *file = PlaceInRoot(*file);
    }
    velmora_seq::FillLastBar(sound->project);  // as it is when it plays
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

// By the preset's file, by the one that the factory had before a newer version came, or without a preset by
// the sound that came last.
bool Velmora::IsHeld(const SoundRecord& now, const std::function<void(SoundRecord& saved)>& adapt) const {
  const auto isIn = [&](std::unique_ptr<SoundRecord> saved) {
    if (!saved) return false;
    saved->Complete(now);
    if (adapt) adapt(*saved);
    return IsSavedAs(*saved, now);
  };
  const std::string& path = now.details.presetPath;
  if (path.empty()) return mStart && isIn(std::make_unique<SoundRecord>(*mStart));
  std::error_code error;
  return isIn(std::move(ReadPreset(path, *this).sound.record)) ||
         (std::filesystem::exists(mFolders->formerPreset, error) &&
          isIn(std::move(ReadPreset(mFolders->formerPreset, *this).sound.record)));
}

bool Velmora::HasChanges() {
  mPresetModified = !IsHeld(*SoundWithRecorded());
  return mPresetModified || Song().IsSungTo();
}

// Then the present sound isn't the same with the song that was saved, nor with what its rows have got from
// others since somebody has connected their blocks. What a MIDI file has brought is in that file.
bool Velmora::HasSongChanges() const {
  if (Song().IsSungTo()) return true;
  const auto now = SoundWithRecorded();
  if (mSongDesk->FromFiles().IsAll(now->project)) return false;
  const auto isHeld = [&](bool isSpread) {
    return IsHeld(*now, [&](SoundRecord& saved) {
      velmora_seq::Project song = std::move(saved.project);
      if (isSpread) SpreadTracks(song, PutInOrder(song, Song().GetBlockTies()));
      TakeTiming(song, now->project);
      saved = *now;
      saved.project = std::move(song);
    });
  };
  return !isHeld(false) && !isHeld(true);
}
