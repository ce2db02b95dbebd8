#include <thread>

#include "instrument/core/editor_link.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/media_links.h"
#include "instrument/core/state/sample_cache.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/media/supported_files.h"
#include "instrument/synth/velmora_dsp.h"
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

std::string Velmora::CleanFilePath(const std::string& text) {
  return ::CleanFilePath(text);
}
std::string Velmora::ResolveSampleFilePath(const std::string& storedPath) const {
  return SampleFinder(*mFolders).Find(storedPath);
}
std::shared_ptr<const SampleBuffer> Velmora::LoadSampleBufferFromFile(const std::string& path) {
  return path.empty() ? nullptr : mSampleCache->Load(path, KeepChannels::FirstTwo);
}

// A file may be gone while a block still plays it.
std::shared_ptr<const SampleBuffer> Velmora::SampleOfFile(const std::string& path) const {
  if (auto sample = mSampleCache->Load(path, KeepChannels::Mean)) return sample;
  for (int b = 0; b < kNumBlocks; ++b) {
    const BlockSample& playing = Block(b).mSample;
    if (playing.samplePath == path && playing.sampleBuffer.Newest()) return playing.sampleBuffer.Newest();
  }
  return nullptr;
}

Velmora::LoadedSample Velmora::ReadSample(const SampleSource& source) const {
  LoadedSample sample{source};
  if (source.samplePath.empty()) return sample;
  sample.source.samplePath = ResolveSampleFilePath(source.samplePath);
  sample.buffer = SampleOfFile(sample.source.samplePath);
  sample.source.sampleMissing = !sample.buffer;
  return sample;
}

// Those of all blocks, side by side.
std::vector<Velmora::LoadedSample> Velmora::ReadSamples(const SoundRecord& sound) const {
  SampleFinder finder(*mFolders);
  std::vector<LoadedSample> samples;
  std::map<std::string, std::shared_ptr<const SampleBuffer>> files;
  for (const SampleSource& source : sound.samples) {
    LoadedSample sample{source};
    SampleSource& found = sample.source;
    found.samplePath = finder.Find(source.samplePath);
    found.videoPath = finder.Find(source.videoPath);
    found.imagePath = finder.Find(source.imagePath);
    if (!VelmoraVideoMedia::SupportsPath(found.videoPath)) {
      found.videoPath.clear();
      found.videoStart = 0;
      found.videoEnd = 1;
    }
    if (!SupportsPicturePath(found.imagePath)) found.imagePath.clear();
    if (!found.samplePath.empty()) files[found.samplePath];
    samples.push_back(std::move(sample));
  }
  {
    const int threads = std::min<int>(static_cast<int>(files.size()), std::thread::hardware_concurrency());
    WorkerQueue workers("samples", std::max(threads, 1));
    for (auto& file : files) {
      workers.Post([this, &file] { file.second = SampleOfFile(file.first); });
    }
  }
  for (LoadedSample& sample : samples) {
    const std::string& path = sample.source.samplePath;
    if (!path.empty()) sample.buffer = files[path];
    sample.source.sampleMissing = !path.empty() && !sample.buffer;
  }
  return samples;
}

void Velmora::PutSample(int block, LoadedSample sample) {
  BlockSample& current = Block(block).mSample;
  static_cast<SampleSource&>(current) = std::move(sample.source);
  if (sample.buffer == current.sampleBuffer.Newest()) return;
  mEdits->replacing.try_emplace(block, current.sampleBuffer.Newest());
  current.sampleBuffer.Keep(sample.buffer);
  Change([&current, buffer = std::move(sample.buffer)]() mutable { current.sampleBuffer.Put(buffer); });
}

Velmora::LoadedSample Velmora::GetSample(int block) const {
  const BlockSample& sample = Block(block).mSample;
  return {sample, sample.sampleBuffer.Newest()};
}

void Velmora::ChangeSample(int block, LoadedSample sample) {
  const EditScope edit(*this);
  PutSample(block, std::move(sample));
  if (mEditorLink) mEditorLink->OnNotice(IEditorLink::kSample, block);
}

bool Velmora::LoadSampleFile(int block, const std::string& path) {
  if (!IsBlock(block)) return false;
  LoadedSample sample = ReadSample({.samplePath = path});
  SampleSource& source = sample.source;
  if (sample.buffer) {
    ResolveVideoForSample(source.samplePath, source.videoPath, source.videoStart, source.videoEnd);
    if (source.videoPath.empty()) ResolveImageForSample(source.samplePath, source.imagePath, nullptr);
  }
  const bool loaded = sample.buffer != nullptr;
  ChangeSample(block, std::move(sample));
  return loaded;
}

void Velmora::ClearSampleFile(int block) {
  if (IsBlock(block)) ChangeSample(block, {});
}

std::shared_ptr<const SampleBuffer> Velmora::DecodeSampleFile(const std::string& path,
                                                              std::string* problem) const {
  return mSampleCache->Load(path, KeepChannels::Mean, problem);
}

bool Velmora::DeleteSampleFiles(const std::vector<std::string>& paths) {
  std::set<std::string> deleted;
  std::string problem;
  for (const std::string& path : paths) {
    const std::string failed = RemoveSample(path);
    if (failed.empty()) deleted.insert(path);
    if (problem.empty()) problem = failed;
  }
  const EditScope edit(*this);
  for (int b = 0; b < kNumBlocks; ++b) {
    const SampleSource& source = Block(b).mSample;
    if (deleted.contains(source.samplePath) || deleted.contains(source.videoPath) ||
        deleted.contains(source.imagePath)) {
      ClearSampleFile(b);
    }
  }
  if (!problem.empty()) Tell("Delete Sample", problem);
  return problem.empty();
}

bool Velmora::HasSampleVideo(int block) const {
  return IsBlock(block) && VelmoraVideoMedia::SupportsPath(Block(block).mSample.videoPath);
}
bool Velmora::HasSampleImage(int block) const {
  return IsBlock(block) && SupportsPicturePath(Block(block).mSample.imagePath);
}

bool Velmora::ResolveVideoForSample(const std::string& samplePath, std::string& videoPath, double& start,
                                    double& end) const {
  const auto link = FindVideoOfSample(samplePath, *mFolders);
  videoPath = link ? link->path : "";
  start = link ? link->start : 0;
  end = link ? link->end : 1;
  return link.has_value();
}
bool Velmora::ResolveImageForSample(const std::string& samplePath, std::string& imagePath,
                                    ImageSampleParameters* parameters) const {
  const auto link = FindImageOfSample(samplePath, *mFolders);
  imagePath = link ? link->path : "";
  if (parameters) *parameters = link ? link->parameters : ImageSampleParameters();
  return link.has_value();
}
bool Velmora::HasAssociatedVideo(const std::string& samplePath) const {
  return FindVideoOfSample(samplePath, *mFolders).has_value();
}
bool Velmora::HasAssociatedImage(const std::string& samplePath) const {
  return FindImageOfSample(samplePath, *mFolders).has_value();
}

// The path of a film or picture that is to stay with a sample; empty when that can't be.
std::string Velmora::TakeMedia(const std::string& path, bool copy, const char* folder, const char* stem) {
  std::string problem;
  const auto kept = copy ? CopyToMediaLibrary(path, mFolders->importedSamples / folder, stem, &problem)
                         : std::optional(path);
  if (!kept) Report(problem);
  return kept.value_or("");
}

bool Velmora::AttachVideoToSample(int block, const std::string& videoPath, double start, double end,
                                  bool copyToLibrary, bool openOverlay) {
  const std::string path = CleanFilePath(videoPath);
  if (!IsBlock(block) || !VelmoraVideoMedia::SupportsPath(path) || !IsFile(path)) return false;
  const std::string kept = TakeMedia(path, copyToLibrary, "Videos", "video_sample");
  if (kept.empty()) return false;

  LoadedSample sample = GetSample(block);
  SampleSource& source = sample.source;
  source.videoPath = kept;
  source.videoStart = std::clamp(std::isfinite(start) ? start : 0, 0.0, 1.0);
  source.videoEnd = std::clamp(std::isfinite(end) ? end : 1, 0.0, 1.0);
  if (source.videoEnd <= source.videoStart) source.videoEnd = 1;
  if (!source.samplePath.empty()) {
    const VideoLink link{source.videoPath, source.videoStart, source.videoEnd};
    if (const std::string problem = RememberVideo(source.samplePath, link); !problem.empty()) Report(problem);
  }
  ChangeSample(block, std::move(sample));
  if (openOverlay && mEditorLink) mEditorLink->OnNotice(IEditorLink::kOpenVideo, block);
  return true;
}

bool Velmora::AttachImageToSample(int block, const std::string& imagePath,
                                  const ImageSampleParameters* parameters, bool copyToLibrary,
                                  bool reopenEditor) {
  const std::string path = CleanFilePath(imagePath);
  if (!IsBlock(block) || !IsFile(path) || !SupportsPicturePath(path)) return false;
  const std::string kept = TakeMedia(path, copyToLibrary, "Images", "image_sample");
  if (kept.empty()) return false;

  LoadedSample sample = GetSample(block);
  sample.source.imagePath = kept;
  if (const std::string& file = sample.source.samplePath; !file.empty()) {
    if (const std::string problem = RememberImage(file, kept, parameters); !problem.empty()) Report(problem);
  }
  ChangeSample(block, std::move(sample));
  if (reopenEditor) ReEditImageSample(block);
  return true;
}

void Velmora::ReEditImageSample(int block) {
  if (HasSampleImage(block) && mEditorLink) mEditorLink->OnNotice(IEditorLink::kEditImage, block);
}

void Velmora::ClearSampleVideo(int block) {
  if (!IsBlock(block)) return;
  LoadedSample sample = GetSample(block);
  sample.source.videoPath.clear();
  sample.source.videoStart = 0;
  sample.source.videoEnd = 1;
  ChangeSample(block, std::move(sample));
}

void Velmora::ClearSampleImage(int block) {
  if (!IsBlock(block)) return;
  LoadedSample sample = GetSample(block);
  sample.source.imagePath.clear();
  ChangeSample(block, std::move(sample));
}
