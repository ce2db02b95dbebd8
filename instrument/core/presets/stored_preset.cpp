/*
 * Reads a preset file into its bytes, the sound chunk in them and the parsed sound, and writes it
 * back with other sample paths. ReadPreset ends in ReadPresetBytes; the result may carry a problem
 * in place of a record, so the functions that take a preset test it first. PathExchange goes
 * through the old chunk once, front to back, and ReplacePresetChunk then puts the new chunk into
 * the file.
 */
#include "instrument/core/presets/stored_preset.h"

#include <algorithm>

#include "framework/plugin/byte_reader.h"
#include "instrument/sequencer/project_chunk.h"
#include "support/files.h"
#include "support/preset_file.h"

namespace {

constexpr uint64_t kLargestFile = 2 * kLargestPresetChunk;  // some have more behind the sound

using PathMap = std::function<std::string(const std::string&)>;

// Copies a sound and exchanges the paths on the way.
class PathExchange {
 public:
  // Keeps references only: the preset and the function must outlive this object, which is good for
  // one Run, since the result is moved out.
  PathExchange(const StoredPreset& preset, const PathMap& newPath)
      : mChunk(preset.chunk), mSound(preset.sound), mNewPath(newPath) {}

  // The sections must lie in the chunk in the order in which they are visited here, because CopyTo
  // can only go forward. A negative position means that the sound has no such section.
  iplug::IByteChunk Run() {
    const MediaPlaces& media = mSound.media;
    ExchangeBlocks(media.samples, 0);
    ExchangeBlocks(media.videos, 2 * sizeof(double));  // start and end of the film follow its path
    ExchangeBlocks(media.images, 0);
    if (media.song >= 0) ExchangeSong();
    CopyTo(mChunk.Size());
    return std::move(mResult);
  }

 private:
  // Copies the old bytes from mDone up to this position. Whoever writes something new in place of
  // old bytes moves mDone past them, so that they aren't copied as well.
  void CopyTo(int position) {
    mResult.PutBytes(mChunk.GetData() + mDone, position - mDone);
    mDone = position;
  }

  void ExchangeBlocks(int section, int bytesBehind) {
    if (section < 0) return;
    ByteReader in(mChunk, section);
    for (int b = 0; b < kNumBlocks; ++b) {
      const int start = in.Position();
      const std::string path = in.TakeText();
      // Nothing of this entry has been copied yet, so the next CopyTo takes it over unchanged with
      // all that follows.
      if (in.Failed()) return;  // the rest stays as it is
      CopyTo(start);
      // The new text may have another length than the old one; that's why the place in the old
      // chunk is followed by itself in mDone.
      mResult.PutStr(path.empty() || !mSound.record->PlaysSample(b) ? "" : mNewPath(path));
      mDone = in.Position();
      in.Skip(bytesBehind);
    }
  }

  void ExchangeSong() {
    velmora_seq::Project project = mSound.record->project;
    bool changed = false;
    for (velmora_seq::AudioTrack& track : project.audioTracks) {
      for (velmora_seq::Item& clip : track.items) {
        if (clip.samplePath.empty()) continue;
        std::string path = mNewPath(clip.samplePath);
        changed |= path != clip.samplePath;
        clip.samplePath = std::move(path);
      }
    }
    // A song whose paths all stay the same isn't written anew, but copied byte by byte with the
    // rest.
    if (!changed) return;
    CopyTo(mSound.media.song);
    velmora_seq::Write(mResult, project);
    mDone = mSound.media.songEnd;
  }

  const iplug::IByteChunk& mChunk;
  const SoundReading& mSound;
  const PathMap& mNewPath;
  iplug::IByteChunk mResult;
  int mDone = 0;  // of the old sound
};

}  // namespace

StoredPreset ReadPreset(const std::string& path, const iplug::Plugin& plugin) {
  std::string file, problem;
  if (ReadFile(path, kLargestFile, file, &problem))
    return ReadPresetBytes(std::move(file), std::filesystem::path(path).filename().string(), plugin);
  StoredPreset preset;
  preset.problem = {"Load Preset", problem};
  return preset;
}

StoredPreset ReadPresetBytes(std::string file, const std::string& name, const iplug::Plugin& plugin) {
  StoredPreset preset;
  preset.file = std::move(file);
  const auto chunk = PresetChunk(preset.file);
  if (!chunk) {
    preset.problem = {"Load Preset", "\"" + name + "\" is no preset, or a part of it is missing."};
    return preset;
  }
  preset.chunk.PutBytes(chunk->data(), static_cast<int>(chunk->size()));
  preset.sound = ReadSound(preset.chunk, 0, plugin);
  if (!preset) preset.problem = SoundMessages(preset.sound).front();
  return preset;
}

std::vector<std::string> GetUsedSamplePaths(const StoredPreset& preset) {
  std::vector<std::string> paths;
  if (!preset) return paths;
  const SoundRecord& sound = *preset.sound.record;
  // Looks through the list for each path, so the first appearance decides its place and a sample
  // shared by two blocks is named once.
  const auto add = [&](const std::string& path) {
    if (!path.empty() && std::find(paths.begin(), paths.end(), path) == paths.end()) paths.push_back(path);
  };
  // Goes over the blocks three times: first all samples, then all films, then all pictures.
  for (std::string SampleSource::*path :
       {&SampleSource::samplePath, &SampleSource::videoPath, &SampleSource::imagePath}) {
    for (int b = 0; b < kNumBlocks; ++b) {
      if (sound.PlaysSample(b)) add(sound.samples[b].*path);
    }
  }
  for (const velmora_seq::AudioTrack& track : sound.project.audioTracks) {
    for (const velmora_seq::Item& clip : track.items) add(clip.samplePath);
  }
  return paths;
}

std::optional<std::string> WithSamplePaths(const StoredPreset& preset, const PathMap& newPath) {
  // Without a record the places of the paths aren't known, so the file is given back as it is.
  if (!preset) return preset.file;
  const iplug::IByteChunk chunk = PathExchange(preset, newPath).Run();
  return ReplacePresetChunk(
      preset.file, {reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())});
}
