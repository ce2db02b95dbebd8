#pragma once

#include <filesystem>
#include <list>
#include <optional>
#include <string>
#include <utility>

#include "instrument/media/picture_worker.h"

namespace editor {

// The last pictures that samples were shown with. To decode a photo again would take seconds.
class SeenPictures {
 public:
  // What a picture's look depends on.
  struct Key {
    Key() = default;
    Key(const std::string& itsPath, const ImageSampleParameters& settings, PictureTurn itsTurn)
        : path(itsPath), turn(itsTurn) {
      std::error_code unknown;
      time = std::filesystem::last_write_time(path, unknown);
      look = {.exposureEV = settings.exposureEV,
              .contrast = settings.contrast,
              .hueDegrees = settings.hueDegrees,
              .depth = settings.depth,
              .interpretation = settings.interpretation,
              .negativeGamma = settings.negativeGamma};
    }
    bool operator==(const Key&) const = default;

    std::string path;
    std::filesystem::file_time_type time;
    ImageSampleParameters look;
    PictureTurn turn = kUpright;
  };

  std::optional<PictureWorker::View> Find(const Key& key) {
    for (auto seen = mSeen.begin(); seen != mSeen.end(); ++seen) {
      if (!(seen->first == key)) continue;
      mSeen.splice(mSeen.begin(), mSeen, seen);
      return seen->second;
    }
    return std::nullopt;
  }
  void Keep(const Key& key, const PictureWorker::View& view) {
    constexpr size_t kMost = 64;  // of 0.9 MB
    mSeen.emplace_front(key, view);
    if (mSeen.size() > kMost) mSeen.pop_back();
  }

 private:
  std::list<std::pair<Key, PictureWorker::View>> mSeen;  // the last one first
};

}  // namespace editor
