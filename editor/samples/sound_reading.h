#pragma once

#include <atomic>
#include <memory>
#include <stop_token>
#include <string>

#include "support/sample_buffer.h"
#include "support/worker_queue.h"

namespace editor {

// Reads a whole sound, or that of a film, while the window goes on. Gone, it ends within a moment.
class SoundReading {
 public:
  explicit SoundReading(const std::string& path);
  ~SoundReading() { mStop.request_stop(); }
  SoundReading(const SoundReading&) = delete;
  SoundReading& operator=(const SoundReading&) = delete;

  float Progress() const { return mProgress; }  // 0 to 1
  bool HasEnded() const { return mHasEnded; }
  // Then: null when it can't be read, and why.
  const std::shared_ptr<const SampleBuffer>& Sound() const { return mSound; }
  const std::string& Error() const { return mError; }

 private:
  std::atomic<float> mProgress{0};
  std::atomic<bool> mHasEnded{false};
  std::shared_ptr<const SampleBuffer> mSound;
  std::string mError;
  std::stop_source mStop;
  WorkerQueue mWorker{"sound"};  // ends before all else
};

}  // namespace editor
