#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "instrument/media/films/film_grid.h"
#include "instrument/media/films/frame_pool.h"
#include "instrument/media/films/preview_cache.h"
#include "instrument/media/video_media.h"

// Pictures of a film that were decoded before: those near to the viewer's place in memory, and all of them on
// disk if there is a folder. Any thread; nobody waits for a picture to be read or written but who asked.
class PictureStore {
 public:
  using Frame = VelmoraVideoMedia::Frame;
  using Picture = std::shared_ptr<const Frame>;

  static constexpr int64_t kMemory = int64_t{128} << 20;  // bytes at hand
  static constexpr int64_t kWaiting = int64_t{64} << 20;  // and on their way to the disk

  // `step` numbers of the grid lie between two pictures of a usual film.
  PictureStore(const FilmGrid& grid, int64_t step, int width, int height, int mostPictures,
               std::unique_ptr<PreviewCache::Folder> folder);

  // Somebody looks at this picture, and pictures around it become worth keeping.
  void LookAt(int64_t number);
  int64_t Number() const;
  int Direction() const;
  FilmSpan Around() const;

  // Null if the picture has to be decoded.
  Picture Find(int64_t number);
  Picture FindInMemory(int64_t number) const;
  // The moments around this one whose picture is on the disk or, from now on, on its way there. Maybe none.
  FilmSpan Secure(int64_t number);

  // For a new picture; has anything in it.
  std::shared_ptr<Frame> NewFrame() { return mPool.Take(); }
  // Before a decoded picture is made ready: is there any use in it?
  bool Wants(FilmSpan span) const;
  void Keep(FilmSpan span, Picture picture);

  // For one thread in the background: stores a picture that waits for the disk. False if none does.
  bool StoreOne();
  // False when there is no disk, or no room on it.
  bool CanStore() const;

 private:
  struct Entry {
    int64_t last;
    Picture picture;
  };
  void Remember(FilmSpan span, Picture picture);
  void StopStoring();
  // All with the lock held.
  Picture Lookup(int64_t number) const;
  std::map<int64_t, Entry>::const_iterator FindEntry(int64_t number) const;
  Picture FindWaiting(int64_t number) const;
  bool HasRoomToWait() const;

  const FilmGrid mGrid;
  const int64_t mStep;
  const int mWidth, mHeight;
  const int64_t mCapacity;  // pictures
  const int64_t mMostWaiting;
  const std::unique_ptr<PreviewCache::Folder> mFolder;

  FramePool mPool;

  mutable std::mutex mMutex;
  int64_t mNumber = 0;
  int mDirection = 1;
  std::map<int64_t, Entry> mMemory;  // by the first number of each picture
  struct Waiting {
    FilmSpan span;
    Picture picture;
  };
  std::deque<Waiting> mWaiting;
  bool mCanStore;
};
