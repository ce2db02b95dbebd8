#include "instrument/media/film_copy.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

using namespace VelmoraVideoMedia;

namespace {

int RateOfCopy(double rate) {
  constexpr double kMost = 60;
  return std::isfinite(rate) && rate > 0 ? static_cast<int>(std::lround(std::clamp(rate, 1.0, kMost))) : 30;
}

}  // namespace

FilmCopy::FilmCopy(Plan plan) : mPlan(std::move(plan)) {
  mWorker.Post([this] {
    if (!Write() && mError.empty()) mError = "The film could not be written.";
    mHasEnded = true;
  });
}

bool FilmCopy::Cancel() {
  mIsCancelled = true;
  Rest(false);
  {
    const std::lock_guard lock(mMutex);
    if (mReader) mReader->Stop();
  }
  mWorker.Finish();
  return !mError.empty();
}

void FilmCopy::Rest(bool rests) {
  mRests = rests;
  mRests.notify_all();
}

bool FilmCopy::GoesOn() {
  mRests.wait(true);
  return !mIsCancelled;
}

bool FilmCopy::OpenFilm() {
  auto reader = CreateReader(mPlan.film, mError, 0, false);
  const std::lock_guard lock(mMutex);
  if (reader && mIsCancelled) reader->Stop();
  mReader = std::move(reader);
  return mReader != nullptr;
}

bool FilmCopy::Write() {
  if (!OpenFilm()) return false;
  const Info& info = mReader->GetInfo();
  const int fps = RateOfCopy(info.frameRate);
  const auto writer =
      CreateWriter(mPlan.target, info.width, info.height, fps, mPlan.sampleRate, mPlan.channels, mError);
  if (!writer) return false;

  if (mPlan.gain) mGain = mPlan.gain([this] { return GoesOn(); });
  const double length = static_cast<double>(mPlan.frames) / mPlan.sampleRate;
  const auto pictures = std::max<int64_t>(1, static_cast<int64_t>(std::ceil(length * fps)));
  // The last picture may begin just before the sound ends. It shows no moment that lies behind that.
  const double last = std::max(0.0, length - 0.5 / fps);
  Frame picture;
  for (int64_t i = 0; i < pictures && GoesOn(); ++i) {
    const double seconds = std::min(static_cast<double>(i) / fps, last);
    if (!mReader->ReadFrame(info.SourceSecondsForAudioNorm(mPlan.placeAt(seconds)), picture, mError) ||
        writer->AppendVideoFrame(picture, i, mError) != AppendResult::Accepted ||
        !CopySound(*writer, static_cast<double>(i + 1) / fps))
      return false;
    mProgress = static_cast<float>(i + 1) / static_cast<float>(pictures);
  }
  return !mIsCancelled && writer->Finish(mError);
}

// Sound and pictures go side by side: players want them near each other in the file.
bool FilmCopy::CopySound(Writer& writer, double until) {
  constexpr int kPiece = 8192;
  std::vector<float> samples(size_t{kPiece} * mPlan.channels);
  const auto end = std::min(mPlan.frames, static_cast<int64_t>(std::ceil(until * mPlan.sampleRate)));
  while (mCopied < end) {
    const int count = static_cast<int>(std::min<int64_t>(kPiece, end - mCopied));
    if (!mPlan.sound(mCopied, count, samples.data())) {
      mError = "The sound could not be read.";
      return false;
    }
    for (float& x : samples) x *= mGain;
    if (writer.AppendAudio(samples.data(), count, mCopied, mError) != AppendResult::Accepted) return false;
    mCopied += count;
  }
  return true;
}
