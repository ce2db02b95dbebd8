/*
 * Keeps a take as one binary file: a fixed head, the film's path, then frames of left, right and
 * place as raw floats. Begin writes the head and Add appends frames, while OpenLeft restores the
 * same state from a file that was left. Reading goes by offsets from mHead, so both ways in set it
 * before a frame is read. PlanForFilm wraps these reads in callbacks for the film's writer.
 */
#include "editor/films/film_take.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cmath>
#include <cstring>

#include "support/files.h"

namespace editor {
namespace {

constexpr int kPiece = 16384;  // frames

// Begins the file; the film's path follows.
struct Head {
  std::array<char, 8> kind{'f', 'i', 'l', 'm', 't', 'a', 'k', 'e'};
  double sampleRate = 0, start = 0, end = 1;
  uint64_t pathBytes = 0;

  // The head comes from the disk and its numbers are used at once: the path's length sizes a
  // string, and the rate divides in Seconds. A NaN fails these comparisons too.
  bool IsSound() const {
    constexpr double kFastest = 1e6;
    constexpr uint64_t kLongestPath = 4096;
    return kind == Head().kind && sampleRate >= 1 && sampleRate <= kFastest && start >= 0 && start <= 1 &&
           end >= 0 && end <= 1 && pathBytes > 0 && pathBytes <= kLongestPath;
  }
};

}  // namespace

bool FilmTake::Begin(const FilmFollower::Film& film, double sampleRate, const std::filesystem::path& target,
                     std::string& error) {
  mFilm = film;
  mSampleRate = sampleRate;
  if (!mFile.Open(target, &error)) return false;
  const std::string path = film.path.string();
  const Head head{.sampleRate = sampleRate, .start = film.start, .end = film.end, .pathBytes = path.size()};
  // The head takes 40 bytes, so with a path of 20 bytes the first frame begins at byte 60.
  mHead = sizeof head + path.size();
  if (mFile.Write(&head, sizeof head) && mFile.Write(path.data(), path.size())) return true;
  // Before Remove, whose own calls could change errno.
  error = FileError("write", target, errno);
  mFile.Remove();
  return false;
}

bool FilmTake::OpenLeft(const std::filesystem::path& left) {
  if (!mFile.OpenLeft(left)) return false;
  Head head;
  if (mFile.ReadAt(0, &head, sizeof head) && head.IsSound()) {
    std::string path(head.pathBytes, 0);
    mHead = sizeof head + path.size();
    mSampleRate = head.sampleRate;
    if (mFile.ReadAt(sizeof head, path.data(), path.size())) {
      mFilm = {.path = path, .start = head.start, .end = head.end};
      return true;
    }
  }
  mFile.Close();
  return false;
}

// `samples` must hold two values for each place. With places of 0.5 and -1 and a rest of 0.2, the
// frames get 0.5 and 0.2.
bool FilmTake::Add(const std::vector<float>& samples, const std::vector<float>& places, double rest) {
  mNew.resize(places.size());
  for (size_t i = 0; i < places.size(); ++i) {
    const float place = places[i] >= 0 ? std::min(places[i], 1.f) : static_cast<float>(rest);
    mNew[i] = {samples[2 * i], samples[2 * i + 1], place};
  }
  return mFile.Write(mNew.data(), mNew.size() * sizeof(Frame));
}

int64_t FilmTake::Frames() const {
  // A frame that was cut short doesn't count: 30 bytes after the head are two frames of 12. The
  // comparison keeps the unsigned difference from wrapping.
  return mFile.Size() > mHead ? static_cast<int64_t>((mFile.Size() - mHead) / sizeof(Frame)) : 0;
}

double FilmTake::PlaceAt(double seconds) const {
  if (Frames() == 0) return 0;
  const auto last = static_cast<double>(Frames() - 1);
  // At 44100 Hz, half a second is frame 22050; a time past the end gives the last frame.
  const auto frame = static_cast<uint64_t>(std::clamp(seconds * mSampleRate, 0.0, last));
  Frame there{};
  mFile.ReadAt(mHead + frame * sizeof there, &there, sizeof there);  // the sound tells when it can't be read
  return std::isfinite(there.place) ? std::clamp(there.place, 0.f, 1.f) : 0;
}

bool FilmTake::Read(int64_t first, int count, float* samples) const {
  std::vector<Frame> frames(static_cast<size_t>(count));
  if (!mFile.ReadAt(mHead + static_cast<uint64_t>(first) * sizeof(Frame), frames.data(),
                    frames.size() * sizeof(Frame)))
    return false;
  for (const Frame& frame : frames) {
    *samples++ = frame.left;
    *samples++ = frame.right;
  }
  return true;
}

// The peak starts at 1, so a quiet take isn't made louder: a peak of 2 gives 0.5, one of 0.5 gives
// 1. When stopped early, the gain covers only what was read.
float FilmTake::Gain(const std::function<bool()>& goesOn) const {
  float peak = 1;
  std::vector<float> samples(size_t{2} * kPiece);
  for (int64_t first = 0; first < Frames() && goesOn(); first += kPiece) {
    const int count = static_cast<int>(std::min<int64_t>(kPiece, Frames() - first));
    if (!Read(first, count, samples.data())) break;  // whoever needs it all will see that
    for (int i = 0; i < 2 * count; ++i) {
      const float size = std::fabs(samples[static_cast<size_t>(i)]);
      if (size > peak && std::isfinite(size)) peak = size;
    }
  }
  return 1 / peak;
}

FilmCopy::Plan FilmTake::PlanForFilm(const std::shared_ptr<const FilmTake>& take) {
  // From the part to the whole film: with a part from 0.2 to 0.6, place 0.5 becomes 0.4. The
  // callbacks share the take and so keep it alive.
  const auto placeAt = [take](double seconds) {
    const FilmFollower::Film& film = take->mFilm;
    return film.start + take->PlaceAt(seconds) * std::max(film.end - film.start, 0.0);
  };
  const auto sound = [take](int64_t first, int count, float* samples) {
    return take->Read(first, count, samples);
  };
  return {.film = take->mFilm.path,
          .target = take->Target(),
          .sampleRate = take->SampleRate(),
          .channels = 2,
          .frames = take->Frames(),
          .placeAt = placeAt,
          .sound = sound,
          .gain = [take](const std::function<bool()>& goesOn) { return take->Gain(goesOn); },
          .isAwaited = false};
}

}  // namespace editor
