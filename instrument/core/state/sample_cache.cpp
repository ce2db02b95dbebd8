/*
 * Decodes sample files and shares the result for as long as somebody holds it. Size and time are
 * part of the key, so a changed file is decoded anew.
 */
#include "instrument/core/state/sample_cache.h"

#include "support/files.h"
#include "support/sample_octaves.h"

namespace fs = std::filesystem;

std::shared_ptr<const SampleBuffer> SampleCache::Load(const fs::path& path, KeepChannels keep,
                                                      std::string* error) {
  std::error_code status;
  const uintmax_t size = fs::file_size(path, status);
  const auto time = fs::last_write_time(path, status).time_since_epoch().count();
  if (status) {
    if (error) *error = FileError("read", path, status.value());
    return nullptr;
  }
  const Key key{path.string(), keep, size, time};
  {
    std::lock_guard lock(mMutex);
    if (const auto known = mSamples.find(key); known != mSamples.end()) {
      if (auto sample = known->second.lock()) return sample;
    }
  }
  // Decoded without the lock, so that other files needn't wait. Two threads may decode the same
  // file at once; the later one's buffer is then remembered.
  const std::shared_ptr<SampleBuffer> sample = LoadSampleBuffer(path, keep, error);
  if (!sample) return nullptr;
  if (keep == KeepChannels::Mean) sample->octaves = MakeOctaves(*sample);  // a block plays it
  std::lock_guard lock(mMutex);
  std::erase_if(mSamples, [](const auto& entry) { return entry.second.expired(); });
  mSamples[key] = sample;
  return sample;
}
