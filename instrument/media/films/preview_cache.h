#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "instrument/media/films/film_grid.h"
#include "instrument/media/pictures/picture.h"
#include "instrument/media/video_media.h"

// Pictures of films on disk, so that a film that was opened before needs no decoder. Each film has a folder,
// all of them share one limit. Whoever deletes files there costs nobody more than time, and failures are
// silent for the same reason.
class PreviewCache {
 public:
  static constexpr int64_t kLimit = int64_t{512} << 20;  // bytes

  explicit PreviewCache(std::filesystem::path root, int64_t limit = kLimit)
      : mRoot(std::move(root)), mLimit(limit) {}
  PreviewCache(const PreviewCache&) = delete;
  PreviewCache& operator=(const PreviewCache&) = delete;

  // The one of this program.
  static PreviewCache& Shared();

  // The pictures of one film at one size. Any thread.
  class Folder {
   public:
    Folder(PreviewCache& cache, std::string name);
    ~Folder();
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;

    const std::filesystem::path& Path() const { return mPath; }
    bool Has(int64_t number) const;
    // A damaged picture is removed, so that it will be made anew.
    bool Read(int64_t number, int width, int height, VelmoraVideoMedia::Frame& frame) const;
    // The picture of all these moments; those that are there already stay. False when there is no room.
    bool Write(FilmSpan span, const VelmoraVideoMedia::Frame& frame);

   private:
    std::filesystem::path PathOf(int64_t number) const;

    PreviewCache& mCache;
    const std::string mName;
    const std::filesystem::path mPath;
    int64_t mOrder = 0;
  };
  // Null if the film can't be read.
  std::unique_ptr<Folder> Open(const std::filesystem::path& film, int width, int height, double rate,
                               PictureTurn turn);

 private:
  bool MakeRoom(const std::string& name, int64_t bytes);
  // When the film was opened, counted from 1; 0 for one that isn't open.
  int64_t OrderOf(const std::string& name);

  const std::filesystem::path mRoot;
  const int64_t mLimit;

  std::mutex mMutex;        // one counts and removes at a time
  int64_t mTotal = -1;      // bytes in all folders; -1 before the first count
  int64_t mSinceCount = 0;  // written here; others may write too

  std::mutex mOpenMutex;
  std::map<std::string, int64_t> mOpen;
  int64_t mLastOrder = 0;
};
