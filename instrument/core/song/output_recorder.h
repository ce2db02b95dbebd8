#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "support/audio_fifo.h"
#include "support/loud_wav.h"
#include "support/worker_queue.h"

// What the device plays, on its way to a file. One for each recording.
class OutputRecording {
 public:
  explicit OutputRecording(double sampleRate);

  // [audio thread]
  void Write(const double* left, const double* right, int frames) {
    mFifo.TryPush(left, right, frames);
    mFrames.fetch_add(frames, std::memory_order_relaxed);
  }
  // Nothing more is written.
  void End() { mEnded.store(true, std::memory_order_release); }
  double Seconds() const { return static_cast<double>(mFrames) / mSampleRate; }

 private:
  friend class OutputRecorder;

  AudioFIFO mFifo;
  std::atomic<uint64_t> mFrames{0};
  std::atomic<bool> mEnded{false};
  const double mSampleRate;
  LoudWav mSound;  // what has left the audio thread
};

// Keeps recordings on the disk while they last, and makes WAV files of them, as loud as can be. One that
// can't be saved is kept, and saved before the next one begins. [UI thread]
class OutputRecorder {
 public:
  // `tell` gets sentences for the user, on a thread of its own.
  OutputRecorder(std::filesystem::path folder, std::function<void(const std::string&)> tell)
      : mFolder(std::move(folder)), mTell(std::move(tell)) {}
  ~OutputRecorder();  // waits until all is saved

  // To be handed to the audio thread, and to be ended once it has been taken from there.
  std::shared_ptr<OutputRecording> Begin(double sampleRate);
  // Waits until all that was ended is saved, or told why not.
  void Finish() { mWorker.Finish(); }

 private:
  using Recording = std::shared_ptr<OutputRecording>;
  void Follow(OutputRecording& recording);
  void Save(const Recording& recording);
  std::string Write(OutputRecording& recording) const;  // gives what went wrong

  const std::filesystem::path mFolder;
  const std::function<void(const std::string&)> mTell;
  std::weak_ptr<OutputRecording> mLast;
  std::mutex mSaving;  // one at a time, so that each finds a name of its own
  std::vector<Recording> mUnsaved;
  WorkerQueue mWorker{"recorder", 2};
};
