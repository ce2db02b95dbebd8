#pragma once

#include <atomic>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "support/audio_fifo.h"
#include "support/growing_wav.h"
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
  // The disk takes no more of it, and the user was told: it has to end. [any thread]
  bool IsCutShort() const { return mCutShort.load(std::memory_order_relaxed); }
  double SampleRate() const { return mSampleRate; }
  double Seconds() const { return static_cast<double>(mFrames) / mSampleRate; }

 private:
  friend class OutputRecorder;
  uint64_t Room() const;  // of frames that wait for the disk

  AudioFIFO mFifo;
  std::atomic<uint64_t> mFrames{0};
  std::atomic<bool> mEnded{false}, mCutShort{false};
  const double mSampleRate;
};

// Brings recordings to the disk while they last, and at their end makes WAV files of them, as loud as can be.
// What a crash cut short, or found no room, is made one as soon as possible: when Velmora starts, and before
// the next recording. [UI thread]
class OutputRecorder {
 public:
  struct Folders {
    std::filesystem::path recordings;
    std::filesystem::path spare;  // where they grow when the first can't be written
    std::filesystem::path takes;  // of the microphone, which need no levelling
  };
  // `tell` gets sentences for the user, on a thread of its own. A part of a recording has at most so many
  // frames.
  OutputRecorder(Folders folders, std::function<void(const std::string&)> tell,
                 uint64_t longestPart = GrowingWav::MostFrames())
      : mFolders(std::move(folders)), mTell(std::move(tell)), mLongestPart(longestPart) {}
  ~OutputRecorder();  // waits until all is saved

  // To be handed to the audio thread, and to be ended once it has been taken from there.
  std::shared_ptr<OutputRecording> Begin(double sampleRate);
  // Saves what is left of earlier recordings and takes, and tells the user.
  void SaveWhatIsLeft();
  // The file that has become of a recording since this was last asked; empty: none.
  std::filesystem::path TakeSaved();
  // Waits until all that was ended is saved, or told why not.
  void Finish() { mWorker.Finish(); }

 private:
  using Parts = std::deque<GrowingWav>;  // of one recording: a WAV holds no more than 3 hours
  void Follow(OutputRecording& recording);
  bool Add(Parts& parts, std::vector<float>& samples, double sampleRate);
  bool Fail(const std::string& reason);  // gives false
  void SaveLeftRecordings(const std::filesystem::path& folder);
  void SaveLeftTakes();
  enum class End { kWanted, kCutShort, kCrash };  // the user knows the first two
  void Save(Parts& parts, End end);
  void ShowSaved(const std::filesystem::path& file);
  // Makes one file of them, or several when they last for more than 6 hours. Gives what went wrong.
  std::string Level(const Parts& parts, std::filesystem::path& file) const;

  const Folders mFolders;
  const std::function<void(const std::string&)> mTell;
  const uint64_t mLongestPart;
  std::weak_ptr<OutputRecording> mLast;
  std::mutex mSaving;  // one at a time, so that each finds a name of its own
  std::mutex mSavedMutex;
  std::filesystem::path mSaved;
  WorkerQueue mWorker{"recorder", 2};
};
