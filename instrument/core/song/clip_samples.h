#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <stop_token>
#include <string>
#include <vector>

#include "instrument/sequencer/time_stretch.h"
#include "support/sample_buffer.h"
#include "support/worker_queue.h"

// The file behind clips. It is decoded once, in the background; until then the clips are silent.
class ClipSample {
 public:
  // [any thread] Null while it isn't decoded, and for a file that can't be.
  const velmora_seq::ClipSource* Source() const {
    return mReady.load(std::memory_order_acquire) ? &mSource : nullptr;
  }
  // For playing it faster; none until they have been asked for and made.
  std::span<const SampleOctave> Octaves() const {
    return mHasOctaves.load(std::memory_order_acquire) ? mOctaves : std::span<const SampleOctave>{};
  }
  // The whole file, likewise.
  std::shared_ptr<const SampleBuffer> Buffer() const { return Source() ? mBuffer : nullptr; }
  // [audio thread] While something of it sounds, it stays in memory, whoever else lets go of it.
  void Hold() const { mHolders.fetch_add(1, std::memory_order_relaxed); }
  void Release() const { mHolders.fetch_sub(1, std::memory_order_release); }

 private:
  friend class ClipSamples;

  std::mutex mMutex;  // held while it is decoded
  bool mTried = false;
  std::shared_ptr<const SampleBuffer> mBuffer;
  std::vector<int32_t> mAttacks;
  velmora_seq::ClipSource mSource;
  std::vector<SampleOctave> mOctaves;
  std::atomic<bool> mReady{false}, mWantsOctaves{false}, mHasOctaves{false};
  mutable std::atomic<int> mHolders{0};
};

// All files of the song's clips, by their path. [not the audio thread]
class ClipSamples {
 public:
  using Load = std::function<std::shared_ptr<const SampleBuffer>(const std::string& path)>;
  explicit ClipSamples(Load load) : mLoad(std::move(load)) {}
  ~ClipSamples() {
    mStop.request_stop();
    mWorker.Discard();
  }

  // Starts to decode it if nobody asked for it before.
  std::shared_ptr<const ClipSample> Find(const std::string& path);
  // Somebody plays it faster and higher.
  void MakeOctaves(const std::string& path);
  // Waits until it is decoded. Null when it can't be.
  std::shared_ptr<const SampleBuffer> Get(const std::string& path);
  // Files are read again when they are next asked for.
  void Clear();
  // [idle tick] What was cleared and doesn't sound any more.
  void FreeUnused();

 private:
  std::shared_ptr<ClipSample> Sample(const std::string& path, bool& isNew);
  void Decode(ClipSample& sample, const std::string& path) const;
  static void AddOctaves(ClipSample& sample);

  const Load mLoad;
  std::mutex mMutex;
  std::map<std::string, std::shared_ptr<ClipSample>> mSamples;
  std::vector<std::shared_ptr<ClipSample>> mCleared;  // that may still sound
  std::stop_source mStop;                             // nobody wants any of them
  WorkerQueue mWorker{"clips", 2};
};
