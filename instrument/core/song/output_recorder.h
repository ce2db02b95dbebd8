#pragma once

#include <array>
#include <atomic>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "support/audio_fifo.h"
#include "support/growing_wav.h"
#include "support/worker_queue.h"

// What the device plays, on its way to a file. One for each recording.
//
// A voice that sings to it comes in later than it is played. So the own sound waits for it: in the file both
// lie together, from the first frame that was played to the last one.
class OutputRecording {
 public:
  explicit OutputRecording(double sampleRate, int voiceDelay = 0);

  // [audio thread] What is played, and what comes in meanwhile; null for nothing.
  void Write(const double* left, const double* right, int frames, const float* const* voice = nullptr);
  // Nothing that is played from now on belongs to it. It ends once the voice has answered to the last frame.
  void Stop();
  // It ends now, and the own sound is there to its last frame. [while nobody writes]
  void End();
  // The disk takes no more of it, and the user was told: it has to end. [any thread]
  bool IsCutShort() const { return mCutShort.load(std::memory_order_relaxed); }
  double SampleRate() const { return mSampleRate; }
  double Seconds() const { return static_cast<double>(mFrames) / mSampleRate; }

 private:
  friend class OutputRecorder;
  uint64_t Room() const;  // of frames that wait for the disk

  AudioFIFO mFifo;
  std::atomic<uint64_t> mFrames{0};
  std::atomic<bool> mStopped{false}, mEnded{false}, mCutShort{false};
  const double mSampleRate;

  // [audio thread]
  const int64_t mDelay;
  std::vector<std::array<double, 2>> mWaiting;  // the own sound
  int64_t mNow = 0, mPlayed = 0;                // frames in all, and those that belong to it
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
  std::shared_ptr<OutputRecording> Begin(double sampleRate, int voiceDelay = 0);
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
