#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "instrument/media/films/film_prefetch.h"
#include "instrument/media/films/picture_maker.h"
#include "instrument/media/films/preview_cache.h"
#include "instrument/media/video_media.h"

// Looks for a picture in memory, then on disk, and decodes it only when it is in neither place.
class FilmReader : public VelmoraVideoMedia::Reader {
 public:
  static std::unique_ptr<FilmReader> Open(const std::filesystem::path& path, std::string& error,
                                          int maxDimension, bool prefetch, PreviewCache& cache);

  const VelmoraVideoMedia::Info& GetInfo() const override { return mInfo; }
  bool ReadFrame(double seconds, VelmoraVideoMedia::Frame& frame, std::string& error) override;
  void PrewarmRange(double startNorm, double endNorm) override;
  void Stop() override { mDecoder.Stop(); }

  // For tests and measurements. How many pictures were decoded so far, on all threads.
  int64_t Decoded() const { return mDecoder.Decoded() + (mPrefetch ? mPrefetch->Decoded() : 0); }
  void WaitForPrefetch() {
    if (mPrefetch) mPrefetch->WaitUntilDone();
  }

 private:
  FilmReader() = default;
  PictureStore::Picture Decode(int64_t number);

  VelmoraVideoMedia::Info mInfo;
  FilmGrid mGrid;
  std::unique_ptr<PictureStore> mStore;

  std::mutex mDecoding;  // for the two below
  FilmDecoder mDecoder;
  std::optional<PictureMaker> mMaker;

  std::atomic<bool> mWasAsked{false};
  std::unique_ptr<FilmPrefetch> mPrefetch;  // ends before all else
};
