#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "instrument/media/video_media.h"
#include "support/worker_queue.h"

// Writes an MP4 with the pictures of a film and another sound, as somebody cut it or played through it. It
// has threads and a reader of its own, so that the film can be played meanwhile, and works only when sound
// and window leave time.
class FilmCopy {
 public:
  struct Plan {
    std::filesystem::path film;
    std::filesystem::path target;  // an older file there stays until the new one is complete
    double sampleRate = 44100;
    int channels = 2;    // or 1
    int64_t frames = 0;  // of the sound; the film is as long
    // [the copy's thread] What is seen at a moment of the copy, in seconds: a place in the film's own sound,
    // 0 to 1.
    std::function<double(double)> placeAt;
    // [the copy's thread] Interleaved samples from a frame on. False when they can't be had.
    std::function<bool(int64_t first, int count, float* samples)> sound;
    // [the copy's thread] What all of the sound is multiplied with; without it nothing is. To find out may
    // take as long as `goesOn` gives true.
    std::function<float(const std::function<bool()>& goesOn)> gain = nullptr;
  };

  // Begins at once.
  explicit FilmCopy(Plan plan);
  ~FilmCopy() { Cancel(); }
  FilmCopy(const FilmCopy&) = delete;
  FilmCopy& operator=(const FilmCopy&) = delete;

  float Progress() const { return mProgress; }  // 0 to 1
  bool HasEnded() const { return mHasEnded; }
  // For the user, once it has ended; empty when the new film is there.
  const std::string& Error() const { return mError; }
  // Costs next to nothing until it goes on again.
  void Rest(bool rests);
  // Ends it within a moment. False when the new film was complete before.
  bool Cancel();

 private:
  bool GoesOn();  // waits while it rests
  bool Write();
  bool OpenFilm();
  bool CopySound(VelmoraVideoMedia::Writer& writer, double until);

  const Plan mPlan;
  std::atomic<float> mProgress{0};
  std::atomic<bool> mHasEnded{false}, mIsCancelled{false}, mRests{false};
  std::string mError;

  std::mutex mMutex;  // for making the reader and stopping it
  std::unique_ptr<VelmoraVideoMedia::Reader> mReader;
  int64_t mCopied = 0;  // frames of the sound
  float mGain = 1;

  WorkerQueue mWorker{"film copy", 1, WorkerQueue::Priority::Lowest};  // ends before all else
};
