/*
 * Loads samples into the blocks, links films and pictures to them and deletes their files. A
 * stored path goes through SampleFinder, its sound comes from the cache or from a block that still
 * plays it, and both travel as a LoadedSample. Changes to a block end in ChangeSample, which opens
 * an edit, lets PutSample swap source and buffer, and notifies the editor. A missing file keeps
 * its own path while a namesake may lend its sound, so that the wanted file is found again once it
 * is back.
 */
#include <thread>

#include "instrument/core/editor_link.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/made_samples.h"
#include "instrument/core/state/media_links.h"
#include "instrument/core/state/sample_cache.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/media/supported_files.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/text.h"
#include "support/wav_writer.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

bool IsBlock(int block) {
  return block >= 0 && block < kNumBlocks;
}
bool IsFile(const std::string& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

}  // namespace

SampleDesk::SampleDesk(Velmora& velmora)
    : mVelmora(velmora),
      mCache(std::make_unique<SampleCache>()),
      mShelf(std::make_unique<SampleShelf>(*velmora.mFolders)) {}
SampleDesk::~SampleDesk() = default;

std::string SampleDesk::ResolveSampleFilePath(const std::string& storedPath) const {
  return SampleFinder(*mVelmora.mFolders).FindAny(storedPath);
}
// Keeps the first two channels, whereas the samples for blocks are loaded with their mean.
std::shared_ptr<const SampleBuffer> SampleDesk::LoadSampleBufferFromFile(const std::string& path) {
  return path.empty() ? nullptr : mCache->Load(path, KeepChannels::FirstTwo);
}

// A file may be gone while a block still plays it.
std::shared_ptr<const SampleBuffer> SampleDesk::SampleOfFile(const std::string& path) const {
  if (auto sample = mCache->Load(path, KeepChannels::Mean)) return sample;
  for (int b = 0; b < kNumBlocks; ++b) {
    const BlockSample& playing = mVelmora.Block(b).mSample;
    if (playing.samplePath == path && playing.sampleBuffer.Newest()) return playing.sampleBuffer.Newest();
  }
  return nullptr;
}

// A file that is gone may have a namesake.
void SampleDesk::Complete(LoadedSample& sample, SampleFinder& finder) const {
  const std::string& path = sample.source.samplePath;
  if (path.empty()) return;
  if (!IsFile(path)) {
    const std::string other = finder.FindNamesake(path);
    const auto lent = other.empty() ? nullptr : mCache->Load(other, KeepChannels::Mean);
    // A sound that a block still plays is preferred to the namesake's.
    if (!sample.buffer) sample.buffer = lent;
    // The buffers are compared because a block may already play the namesake under the missing
    // path. SampleOfFile then hands that buffer back, and the lender is still named if the cache
    // gives the same one.
    if (lent && sample.buffer == lent) sample.lender = other;
  }
  sample.source.sampleMissing = !sample.buffer;
}

LoadedSample SampleDesk::ReadSample(const SampleSource& source) const {
  LoadedSample sample{source};
  if (source.samplePath.empty()) return sample;
  SampleFinder finder(*mVelmora.mFolders);
  sample.source.samplePath = finder.Find(source.samplePath);
  sample.buffer = SampleOfFile(sample.source.samplePath);
  Complete(sample, finder);
  return sample;
}

// A sample's path is resolved with Find alone, since a namesake must not take its place in what is
// stored. Films and pictures have no lender, so FindAny may put another file there. A film that
// can't be used also loses its range, back to the whole from 0 to 1.
std::array<SampleSource, kNumBlocks> SampleDesk::FindSources(const SoundRecord& sound, SampleFinder& finder) {
  std::array<SampleSource, kNumBlocks> sources = sound.samples;
  for (SampleSource& source : sources) {
    source.samplePath = finder.Find(source.samplePath);
    source.videoPath = finder.FindAny(source.videoPath);
    source.imagePath = finder.FindAny(source.imagePath);
    if (!VelmoraVideoMedia::SupportsPath(source.videoPath)) {
      source.videoPath.clear();
      source.videoStart = 0;
      source.videoEnd = 1;
    }
    if (!SupportsPicturePath(source.imagePath)) source.imagePath.clear();
  }
  return sources;
}

// Those of all blocks, side by side.
std::vector<LoadedSample> SampleDesk::ReadSamples(const SoundRecord& sound) const {
  SampleFinder finder(*mVelmora.mFolders);
  std::vector<LoadedSample> samples;
  std::map<std::string, std::shared_ptr<const SampleBuffer>> files;
  for (SampleSource& source : FindSources(sound, finder)) {
    // Makes an entry for each path before any work is posted, so the map doesn't grow while
    // workers fill it, and blocks that share a file share one load. It must come before the move
    // below, which empties the path.
    if (!source.samplePath.empty()) files[source.samplePath];
    samples.push_back({std::move(source)});
  }
  {
    // Three files on eight cores get three threads. Without files, or when the number of cores is
    // unknown and comes as 0, the queue below still gets one.
    const int threads = std::min<int>(static_cast<int>(files.size()), std::thread::hardware_concurrency());
    WorkerQueue workers("samples", std::max(threads, 1));
    for (auto& file : files) {
      // Each task writes only to its own entry, and references into a map stay valid. The inner
      // scope ends the queue before the loop below reads the buffers.
      workers.Post([this, &file] { file.second = SampleOfFile(file.first); });
    }
  }
  for (LoadedSample& sample : samples) {
    const std::string& path = sample.source.samplePath;
    if (!path.empty()) sample.buffer = files[path];
    // Done here and not by the workers, because the finder fills its name index without a lock.
    Complete(sample, finder);
  }
  return samples;
}

// One message for all of them.
void SampleDesk::TellMissing(const std::vector<LoadedSample>& samples, const velmora_seq::Project& song) {
  SampleFinder finder(*mVelmora.mFolders);
  // Keyed by path, so a file that several blocks and clips use is told once.
  std::map<std::string, std::string> missing;  // with those that play instead
  for (const LoadedSample& sample : samples) {
    if (sample.source.sampleMissing || !sample.lender.empty())
      missing[sample.source.samplePath] = sample.lender;
  }
  for (const velmora_seq::AudioTrack& track : song.audioTracks) {
    for (const velmora_seq::Item& clip : track.items) {
      // Blocks come first and have their lender already; clips of the song only add paths that
      // aren't in the map yet. An empty lender makes the sentence say that the file is silent.
      if (clip.samplePath.empty() || missing.contains(clip.samplePath)) continue;
      if (!IsFile(finder.Find(clip.samplePath)))
        missing[clip.samplePath] = finder.FindNamesake(clip.samplePath);
    }
  }
  std::vector<std::string> sentences;
  for (const auto& [path, lender] : missing) {
    sentences.push_back("\"" + path + "\" can't be found. " +
                        (lender.empty() ? "It is silent." : "\"" + lender + "\" plays instead."));
  }
  if (!sentences.empty()) mVelmora.Tell("Missing Samples", FirstOf(sentences));
}

void SampleDesk::PutSample(int block, LoadedSample sample) {
  BlockSample& current = mVelmora.Block(block).mSample;
  // Assigns only the SampleSource part of the block's sample; its buffer is handled below.
  static_cast<SampleSource&>(current) = std::move(sample.source);
  // With the same buffer only paths or ranges have changed, as when a film is attached, and there
  // is no sound to swap. This also covers clearing a block that has none.
  if (sample.buffer == current.sampleBuffer.Newest()) return;
  // Must read the old buffer before the new one is kept. try_emplace leaves an existing entry
  // alone, so when a block is put repeatedly the buffer noted first remains.
  mVelmora.mEdits->replacing.try_emplace(block, current.sampleBuffer.Newest());
  // Takes a copy of the pointer, since the next statement moves it away.
  current.sampleBuffer.Keep(sample.buffer);
  mVelmora.Change(
      [&current, buffer = std::move(sample.buffer)]() mutable { current.sampleBuffer.Put(buffer); });
}

// A copy to alter and give back to ChangeSample. As the buffer is the block's newest, PutSample
// then leaves the sound alone.
LoadedSample SampleDesk::GetSample(int block) const {
  const BlockSample& sample = mVelmora.Block(block).mSample;
  return {sample, sample.sampleBuffer.Newest()};
}

void SampleDesk::ChangeSample(int block, LoadedSample sample) {
  // Opened before PutSample, which notes the replaced buffer in the edits.
  const Velmora::EditScope edit(mVelmora);
  PutSample(block, std::move(sample));
  if (mVelmora.mEditorLink) mVelmora.mEditorLink->OnNotice(IEditorLink::kSample, block);
}

// A failed load changes the block too: it keeps the path, marked as missing and without sound, and
// the result is false. The links are looked up only for a file that gave a sound, and a picture
// only when there is no film.
bool SampleDesk::LoadSampleFile(int block, const std::string& path) {
  if (!IsBlock(block)) return false;
  LoadedSample sample = ReadSample({.samplePath = path});
  SampleSource& source = sample.source;
  if (!sample.lender.empty()) {  // this file was wanted, not another one
    sample.buffer = nullptr;
    source.sampleMissing = true;
  }
  if (sample.buffer) {
    ResolveVideoForSample(source.samplePath, source.videoPath, source.videoStart, source.videoEnd);
    if (source.videoPath.empty()) ResolveImageForSample(source.samplePath, source.imagePath, nullptr);
  }
  // Read now, because the sample is moved away in the next line.
  const bool loaded = sample.buffer != nullptr;
  ChangeSample(block, std::move(sample));
  return loaded;
}

void SampleDesk::ClearSampleFile(int block) {
  if (IsBlock(block)) ChangeSample(block, {});
}

std::shared_ptr<const SampleBuffer> SampleDesk::DecodeSampleFile(const std::string& path,
                                                                 std::string* problem) const {
  return mCache->Load(path, KeepChannels::Mean, problem);
}

bool SampleDesk::DeleteSampleFiles(const std::vector<std::string>& paths) {
  std::set<std::string> deleted;
  std::string problem;
  // Asked before the samples go, because RemoveSample also removes what remembers their films.
  const std::vector<std::string> films = FilmsCroppedFor(paths, *mVelmora.mFolders);
  for (const std::string& path : paths) {
    const std::string failed = RemoveSample(path);
    if (failed.empty()) deleted.insert(path);
    // Only the first problem is told, but the remaining samples are still tried.
    if (problem.empty()) problem = failed;
  }
  for (const std::string& film : films) {
    std::error_code ignored;
    // The films go only if every sample could be removed. One that wasn't there gives false and
    // doesn't count as deleted.
    if (problem.empty() && std::filesystem::remove(film, ignored)) deleted.insert(film);
  }
  // One edit around the loop, so that clearing several blocks belongs together. A block is cleared
  // whole even if only its film or picture was deleted.
  const Velmora::EditScope edit(mVelmora);
  for (int b = 0; b < kNumBlocks; ++b) {
    const SampleSource& source = mVelmora.Block(b).mSample;
    if (deleted.contains(source.samplePath) || deleted.contains(source.videoPath) ||
        deleted.contains(source.imagePath)) {
      ClearSampleFile(b);
    }
  }
  if (!problem.empty()) mVelmora.Tell("Delete Sample", problem);
  return problem.empty();
}

bool SampleDesk::HasSampleVideo(int block) const {
  return IsBlock(block) && VelmoraVideoMedia::SupportsPath(mVelmora.Block(block).mSample.videoPath);
}
bool SampleDesk::HasSampleImage(int block) const {
  return IsBlock(block) && SupportsPicturePath(mVelmora.Block(block).mSample.imagePath);
}

// Without a link the outputs are reset as well, to no path and the range from 0 to 1, so nothing
// of an earlier sample stays in them.
bool SampleDesk::ResolveVideoForSample(const std::string& samplePath, std::string& videoPath, double& start,
                                       double& end) const {
  const auto link = FindVideoOfSample(samplePath, *mVelmora.mFolders);
  videoPath = link ? link->path : "";
  start = link ? link->start : 0;
  end = link ? link->end : 1;
  return link.has_value();
}
bool SampleDesk::ResolveImageForSample(const std::string& samplePath, std::string& imagePath,
                                       ImageSampleParameters* parameters) const {
  const auto link = FindImageOfSample(samplePath, *mVelmora.mFolders);
  imagePath = link ? link->path : "";
  if (parameters) *parameters = link ? link->parameters : ImageSampleParameters();
  return link.has_value();
}
bool SampleDesk::HasAssociatedVideo(const std::string& samplePath) const {
  return FindVideoOfSample(samplePath, *mVelmora.mFolders).has_value();
}
bool SampleDesk::HasAssociatedImage(const std::string& samplePath) const {
  return FindImageOfSample(samplePath, *mVelmora.mFolders).has_value();
}

// The path of a film or picture that is to stay with a sample; empty when that can't be.
std::string SampleDesk::TakeMedia(const std::string& path, bool copy, const char* folder, const char* stem) {
  std::string problem;
  const auto kept =
      copy ? CopyToMediaLibrary(path, mVelmora.mFolders->importedSamples / folder, stem, &problem)
           : std::optional(path);
  if (!kept) mVelmora.Report(problem);
  return kept.value_or("");
}

bool SampleDesk::AttachVideoToSample(int block, const std::string& videoPath, double start, double end,
                                     bool copyToLibrary, bool openOverlay) {
  const std::string path = CleanFilePath(videoPath);
  if (!IsBlock(block) || !VelmoraVideoMedia::SupportsPath(path) || !IsFile(path)) return false;
  // Comes before the block is touched: if the copy fails, the block stays as it was.
  const std::string kept = TakeMedia(path, copyToLibrary, "Videos", "video_sample");
  if (kept.empty()) return false;

  LoadedSample sample = GetSample(block);
  SampleSource& source = sample.source;
  source.videoPath = kept;
  // clamp would let NaN through, so values that aren't finite become the ends of the range first.
  // A start of 0.75 with an end of 0.25 then plays from 0.75 to 1.
  source.videoStart = std::clamp(std::isfinite(start) ? start : 0, 0.0, 1.0);
  source.videoEnd = std::clamp(std::isfinite(end) ? end : 1, 0.0, 1.0);
  if (source.videoEnd <= source.videoStart) source.videoEnd = 1;
  // Links are remembered by the sample's path, so a block without one just holds the film. If
  // remembering fails, that is reported and the block gets the film all the same.
  if (!source.samplePath.empty()) {
    const VideoLink link{source.videoPath, source.videoStart, source.videoEnd};
    if (const std::string problem = RememberVideo(source.samplePath, link); !problem.empty())
      mVelmora.Report(problem);
  }
  ChangeSample(block, std::move(sample));
  if (openOverlay && mVelmora.mEditorLink) mVelmora.mEditorLink->OnNotice(IEditorLink::kOpenVideo, block);
  return true;
}

bool SampleDesk::AttachImageToSample(int block, const std::string& imagePath,
                                     const ImageSampleParameters* parameters, bool copyToLibrary,
                                     bool reopenEditor) {
  const std::string path = CleanFilePath(imagePath);
  if (!IsBlock(block) || !IsFile(path) || !SupportsPicturePath(path)) return false;
  const std::string kept = TakeMedia(path, copyToLibrary, "Images", "image_sample");
  if (kept.empty()) return false;

  LoadedSample sample = GetSample(block);
  sample.source.imagePath = kept;
  // "file" refers into the sample, so it must be used before the sample is moved into the block.
  if (const std::string& file = sample.source.samplePath; !file.empty()) {
    if (const std::string problem = RememberImage(file, kept, parameters); !problem.empty())
      mVelmora.Report(problem);
  }
  ChangeSample(block, std::move(sample));
  // Only after ChangeSample, since ReEditImageSample looks for the picture in the block itself.
  if (reopenEditor) ReEditImageSample(block);
  return true;
}

void SampleDesk::ReEditImageSample(int block) {
  if (HasSampleImage(block) && mVelmora.mEditorLink)
    mVelmora.mEditorLink->OnNotice(IEditorLink::kEditImage, block);
}

// Changes the block only. What RememberVideo stored isn't touched here, so loading the sample
// again can bring the film back.
void SampleDesk::ClearSampleVideo(int block) {
  if (!IsBlock(block)) return;
  LoadedSample sample = GetSample(block);
  sample.source.videoPath.clear();
  sample.source.videoStart = 0;
  sample.source.videoEnd = 1;
  ChangeSample(block, std::move(sample));
}

void SampleDesk::ClearSampleImage(int block) {
  if (!IsBlock(block)) return;
  LoadedSample sample = GetSample(block);
  sample.source.imagePath.clear();
  ChangeSample(block, std::move(sample));
}
