#include "editor/films/film_take.h"

#include <algorithm>

namespace editor {

bool FilmTake::Begin(const FilmFollower::Film& film, double sampleRate, const std::filesystem::path& folder,
                     std::string& error) {
  mFilm = film;
  mSampleRate = sampleRate;
  mFrames = 0;
  mPlaces.clear();
  std::error_code ignored;  // then the file can't be made
  std::filesystem::create_directories(folder, ignored);
  return mSound.Open(folder, &error);
}

bool FilmTake::Add(const std::vector<float>& samples, const std::vector<float>& places, double rest) {
  for (size_t i = 0; i < places.size(); ++i) {
    const double seconds = static_cast<double>(mFrames + static_cast<int64_t>(i)) / mSampleRate;
    if (static_cast<double>(mPlaces.size()) > seconds * kPlacesPerSecond) continue;
    mPlaces.push_back(places[i] >= 0 ? std::min(places[i], 1.f) : static_cast<float>(rest));
  }
  mFrames += static_cast<int64_t>(places.size());
  return mSound.Write(samples.data(), samples.size() * sizeof(float));
}

// The one of that moment: nothing glides from one note to the next.
double FilmTake::PlaceAt(double seconds) const {
  if (mPlaces.empty()) return 0;
  const auto last = static_cast<double>(mPlaces.size() - 1);
  return mPlaces[static_cast<size_t>(std::clamp(seconds * kPlacesPerSecond, 0.0, last))];
}

FilmCopy::Plan FilmTake::PlanFor(const std::filesystem::path& target) const {
  return {.film = mFilm.path,
          .target = target,
          .sampleRate = mSampleRate,
          .channels = 2,
          .frames = mFrames,
          .placeAt =
              [this](double seconds) {
                return mFilm.start + PlaceAt(seconds) * std::max(mFilm.end - mFilm.start, 0.0);
              },
          .sound =
              [this](int64_t first, int count, float* samples) {
                constexpr uint64_t kFrame = 2 * sizeof(float);
                return mSound.ReadAt(static_cast<uint64_t>(first) * kFrame, samples,
                                     static_cast<uint64_t>(count) * kFrame);
              }};
}

}  // namespace editor
