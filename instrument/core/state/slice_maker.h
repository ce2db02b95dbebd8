#pragma once

#include <atomic>
#include <filesystem>
#include <stop_token>
#include <string>

#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/made_samples.h"
#include "support/worker_queue.h"

// Makes a sample of a piece of a sound, and where that belongs to a film, of the same piece of the film. It
// works in the background; a long film takes minutes.
class SliceMaker {
 public:
  // Begins at once. `film` is the whole one, empty for none.
  SliceMaker(SoundSlice slice, std::filesystem::path film, const DataFolders& folders);
  ~SliceMaker() { Stop(); }
  SliceMaker(const SliceMaker&) = delete;
  SliceMaker& operator=(const SliceMaker&) = delete;

  float Progress() const { return mProgress; }  // 0 to 1
  bool HasEnded() const { return mHasEnded; }
  const MadeSample& Result() const { return mResult; }  // once it has ended
  // Nobody wants it any more: it ends within a moment, and nothing of it is left.
  void Stop() { mStop.request_stop(); }

 private:
  void Make();
  std::string CropFilm(const std::filesystem::path& target);  // what went wrong

  const SoundSlice mSlice;
  const std::filesystem::path mFilm;
  const DataFolders mFolders;
  std::atomic<float> mProgress{0};
  std::atomic<bool> mHasEnded{false};
  MadeSample mResult;
  std::stop_source mStop;
  WorkerQueue mWorker{"slice"};  // ends before all else
};
