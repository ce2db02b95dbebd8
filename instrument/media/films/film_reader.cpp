/*
 * Gives the picture for a moment by turning it into a number of the grid, asking the store, and
 * decoding under mDecoding when the store has none. With previews the grid is as coarse as the
 * pictures, the store gets a disk cache, and a FilmPrefetch works ahead with its own decoder.
 * Without them the grid is fine and this reader decodes alone. Open builds decoder, grid, store,
 * maker and prefetch in this order, as each needs earlier ones.
 */
#include "instrument/media/films/film_reader.h"

#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>

namespace {

using VelmoraVideoMedia::Info;

// Previews are kept for so many moments a second: for each picture of a usual film.
double PreviewRate(const FilmFacts& facts) {
  constexpr double kMost = 60;
  const double rate = facts.info.frameRate;
  // The tenth is slack for rates that differ only by rounding: 29.97 against 30 stays 29.97, while
  // an average of 24 with a finest rate of 60 gives 60.
  const bool varies = facts.finestRate > 1.1 * rate;
  return std::clamp(varies ? facts.finestRate : rate, 1.0, kMost);
}
// Without previews every moment counts.
constexpr double kFineRate = 60000;

int DecoderThreads() {
  // hardware_concurrency may be 0 when it is unknown; the clamp makes that one thread.
  return std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, 4);
}

// Shrinks only, keeping the proportions: 1920 x 1080 into 640 becomes 640 x 360. A limit below 1
// means none, and no side shrinks below 2.
void FitInto(Info& info, int longest) {
  const int side = std::max(info.width, info.height);
  if (longest < 1 || side <= longest) return;
  const double scale = static_cast<double>(longest) / side;
  for (int32_t* length : {&info.width, &info.height}) {
    *length = std::max(2, static_cast<int32_t>(std::llround(*length * scale)));
  }
}

// Half a picture: so the nearest one is chosen. With few pictures a second, the one that is shown.
double Tolerance(double frameRate) {
  constexpr double kLongest = 1 / 30.;
  // 25 pictures a second give 0.02 seconds; 10 would give 0.05 and are held to a thirtieth.
  return std::min(kLongest, 0.5 / frameRate);
}

}  // namespace

std::unique_ptr<FilmReader> FilmReader::Open(const std::filesystem::path& path, std::string& error,
                                             int maxDimension, bool prefetch, PreviewCache& cache) {
  if (path.empty()) {
    error = "The video path is invalid.";
    return nullptr;
  }
  std::unique_ptr<FilmReader> reader(new FilmReader);
  if (!reader->mDecoder.Open(path, DecoderThreads(), error)) return nullptr;
  Info& info = reader->mInfo = reader->mDecoder.Facts().info;
  FitInto(info, maxDimension);
  // Previews need a size limit too; at full size there is no prefetch, whatever was asked.
  const bool previews = prefetch && maxDimension >= 1;
  const double rate = previews ? PreviewRate(reader->mDecoder.Facts()) : kFineRate;
  FilmGrid& grid = reader->mGrid = {info.duration, rate, Tolerance(info.frameRate)};

  // Loops and films that run backwards return to pictures, which would take long to decode again.
  constexpr int kMostPreviews = 180, kMost = 1000;
  // How many numbers one picture covers: 1 for previews, and 60000 / 25 = 2400 on the fine grid of
  // a film with 25 pictures a second.
  const auto step =
      previews ? 1 : std::max<int64_t>(1, std::llround(kFineRate / std::max(info.frameRate, 1.0)));
  reader->mStore = std::make_unique<PictureStore>(
      grid, step, info.width, info.height, previews ? kMostPreviews : kMost,
      previews ? cache.Open(path, info.width, info.height, rate, reader->mDecoder.Facts().turn) : nullptr);
  reader->mMaker.emplace(reader->mDecoder, grid, info, *reader->mStore);
  if (previews) {
    // Runs on the prefetch thread, so it needs the lock to keep the decoder's memory from
    // vanishing under Decode. The bare pointer holds because mPrefetch is the last member and
    // joins its thread before the others are destroyed.
    const auto atRest = [reader = reader.get()] {
      const std::lock_guard lock(reader->mDecoding);
      reader->mDecoder.Rest();
    };
    reader->mPrefetch = std::make_unique<FilmPrefetch>(path, grid, info, *reader->mStore, atRest);
    reader->PrewarmRange(0, 1);
  }
  return reader;
}

bool FilmReader::ReadFrame(double seconds, VelmoraVideoMedia::Frame& frame, std::string& error) {
  const int64_t number = mGrid.NumberOf(seconds);
  mWasAsked = true;
  // The store learns the new place before it is searched, and the prefetch is woken even after a
  // hit, because what lies around the viewer has changed.
  mStore->LookAt(number);
  PictureStore::Picture picture = mStore->Find(number);
  if (!picture) picture = Decode(number);
  if (mPrefetch) mPrefetch->Wake();
  if (picture) {
    frame = *picture;
  } else {
    error = "Could not decode the video frame.";
  }
  return picture != nullptr;
}

PictureStore::Picture FilmReader::Decode(int64_t number) {
  const std::lock_guard lock(mDecoding);
  if (PictureStore::Picture picture = mStore->FindInMemory(number)) return picture;  // somebody was quicker
  // The prefetch stops decoding while somebody waits here, leaving the processor to this decoder.
  if (mPrefetch) mPrefetch->Rest(true);
  PictureMaker::Result result;
  // Each step brings one picture nearer until it arrives or fails. No path leaves the loop early,
  // so the prefetch is released after a failure too, and ReadFrame turns an empty picture into its
  // error.
  do {
    result = mMaker->StepTo(number);
    if (mPrefetch) mPrefetch->Wake();  // pictures for the disk
  } while (result.step == FilmDecoder::Step::OnTheWay);
  if (mPrefetch) mPrefetch->Rest(false);
  return result.picture;
}

void FilmReader::PrewarmRange(double startNorm, double endNorm) {
  constexpr int64_t kMostWarmed = 512;
  if (!mPrefetch) return;
  // As a list: of two passing values, minmax would give references to nothing.
  const auto [first, last] = std::minmax({mGrid.NumberOf(mInfo.SourceSecondsForAudioNorm(startNorm)),
                                          mGrid.NumberOf(mInfo.SourceSecondsForAudioNorm(endNorm))});
  if (!mWasAsked) mStore->LookAt(first);  // they will begin there
  // Long ranges are cut to their first 512 numbers: 100 to 2000 becomes 100 to 611.
  mPrefetch->Warm({first, std::min(last, first + kMostWarmed - 1)});
}

std::unique_ptr<VelmoraVideoMedia::Reader> VelmoraVideoMedia::CreateReader(const std::filesystem::path& path,
                                                                           std::string& error,
                                                                           int32_t maxDimension,
                                                                           bool prefetch) {
  return FilmReader::Open(path, error, maxDimension, prefetch, PreviewCache::Shared());
}
