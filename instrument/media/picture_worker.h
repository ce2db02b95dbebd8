#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "instrument/media/image_to_sample_converter.h"

// Turns a picture into a spectrum and a sound while somebody pulls at it, on a thread of its own. The newest
// wish counts, but a spectrum that was begun is finished: so something is seen also while a hand moves.
class PictureWorker {
 public:
  struct Spectrum {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;  // R is the lowest byte, top row first
    ImageSampleParameters settings;
  };
  struct Sound {
    std::vector<float> samples;  // one channel at the rate of the settings
    ImageSampleParameters settings;
    std::filesystem::path picture;
    PictureTurn turn = kUpright;
  };
  struct View {
    int width = 0, height = 0;  // of the upright picture; 0 until it is there
    PictureTurn turn = kUpright;
    std::shared_ptr<const Spectrum> spectrum;  // the last one that was finished
    std::shared_ptr<const Sound> sound;        // of the newest settings; null until it is asked for and made
    bool isLoading = false, isMakingSound = false;
    std::string error;
  };

  // `onChange` is called on the worker's thread when there is something new to see.
  explicit PictureWorker(std::function<void()> onChange = nullptr);
  ~PictureWorker();
  PictureWorker(const PictureWorker&) = delete;
  PictureWorker& operator=(const PictureWorker&) = delete;

  // An empty path for none. The turn is that of an earlier visit.
  void Open(const std::filesystem::path& picture, const ImageSampleParameters& settings,
            PictureTurn turn = kUpright);
  // Whatever sound there is, or on its way, is that of other settings then.
  void Change(const ImageSampleParameters& settings);
  void Transform(ImageSampleTransform transform);
  void MakeSound();
  void CancelSound();  // the one that is being made

  View Now() const;
  int64_t Changes() const { return mChanges; }  // goes up with each change of the view

 private:
  using Lock = std::unique_lock<std::mutex>;
  // Go up with each wish of their kind.
  struct Wishes {
    int64_t picture = 0, spectrum = 0, sound = 0;
    bool operator==(const Wishes&) const = default;
  };

  void Run();
  void Load(Lock& lock);
  void MakeSpectrum(Lock& lock);
  void MakeSound(Lock& lock);
  void ForgetSound();
  void Changed(Lock& lock);

  const std::function<void()> mOnChange;
  ImageToSampleConverter mConverter;  // belongs to the thread

  mutable std::mutex mMutex;  // for all below
  std::condition_variable mWake;
  bool mEnd = false;
  Wishes mWishes;
  std::filesystem::path mPicture;
  bool mHasPicture = false;  // or it is being loaded
  ImageSampleParameters mSettings;
  PictureTurn mTurn = kUpright;  // that the picture had before
  std::vector<ImageSampleTransform> mTransforms;
  View mView;
  std::atomic<int64_t> mChanges{0};

  std::thread mThread;
};
