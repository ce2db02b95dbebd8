#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "instrument/media/video_media.h"

// Pictures in memory that others gave back: fresh memory costs as much time as scaling a picture. Any thread.
class FramePool {
 public:
  // With anything in it.
  std::shared_ptr<VelmoraVideoMedia::Frame> Take() {
    std::unique_ptr<VelmoraVideoMedia::Frame> frame;
    {
      const std::lock_guard lock(mSpare->mutex);
      if (!mSpare->frames.empty()) {
        frame = std::move(mSpare->frames.back());
        mSpare->frames.pop_back();
      }
    }
    if (!frame) frame = std::make_unique<VelmoraVideoMedia::Frame>();
    return {frame.release(), [spare = mSpare](VelmoraVideoMedia::Frame* used) { spare->TakeBack(used); }};
  }

 private:
  struct Spare {
    void TakeBack(VelmoraVideoMedia::Frame* used) {
      constexpr size_t kMost = 2;  // usually one goes when one comes
      std::unique_ptr<VelmoraVideoMedia::Frame> frame(used);
      const std::lock_guard lock(mutex);
      if (frames.size() < kMost) frames.push_back(std::move(frame));
    }
    std::mutex mutex;
    std::vector<std::unique_ptr<VelmoraVideoMedia::Frame>> frames;
  };
  std::shared_ptr<Spare> mSpare = std::make_shared<Spare>();
};
