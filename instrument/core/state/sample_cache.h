#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <tuple>

#include "support/decoding/decode_audio.h"

// Samples of files, decoded once for all who play them: blocks, tracks, and undo steps that bring one back.
// Keeps none alive. A file that has changed is read again. [any thread but the audio thread]
class SampleCache {
 public:
  // Null when the file can't be read; `error` says why.
  std::shared_ptr<const SampleBuffer> Load(const std::filesystem::path& path, KeepChannels keep,
                                           std::string* error = nullptr);

 private:
  using Key = std::tuple<std::string, KeepChannels, uintmax_t, int64_t>;  // with size and time

  std::mutex mMutex;
  std::map<Key, std::weak_ptr<const SampleBuffer>> mSamples;
};
