#include "editor/films/film_recorder.h"

#include <ctime>

namespace editor {
namespace {

std::string FileName() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[64];
  std::strftime(text, sizeof(text), "sampled_video_%Y%m%d_%H%M%S.mp4", &local);
  return text;
}

}  // namespace

FilmRecorder::~FilmRecorder() {
  if (Now() == State::kRecording) mServices.EndTake();
}

void FilmRecorder::Start(int block) {
  if (Now() != State::kIdle) return;
  mFilm = mServices.FilmOf(block);
  if (mFilm.path.empty()) return;
  auto take = std::make_unique<FilmTake>();
  std::string error;
  if (!take->Begin(mFilm, mServices.SampleRate(), mServices.TakeFolder(), error))
    return mServices.Tell("Could not create temporary video storage. " + error);
  if (!mServices.BeginTake(block)) return;
  mBlock = block;
  mTake = std::move(take);
}

void FilmRecorder::Stop() {
  if (Now() != State::kRecording) return;
  mServices.EndTake();
  Feed();
  mTarget = FreePath(mServices.TakeFolder() / FileName());
  mCopy = std::make_unique<FilmCopy>(mTake->PlanFor(mTarget));
}

void FilmRecorder::Update() {
  if (Now() == State::kRecording) {
    if (!Feed()) {
      mServices.Tell("The disk is full. The take ends here.");
      Stop();
    } else if (mServices.FilmOf(mBlock) != mFilm) {
      Stop();
    }
  } else if (mCopy && mCopy->HasEnded()) {
    EndExport();
  }
}

bool FilmRecorder::Feed() {
  mServices.DrainTake(mSamples, mPlaces);
  return mTake->Add(mSamples, mPlaces, mServices.PlaceOf(mBlock));
}

void FilmRecorder::EndExport() {
  const std::string error = mCopy->Error();
  mCopy = nullptr;
  mTake = nullptr;
  mBlock = -1;
  error.empty() ? mServices.OfferTake(mTarget) : mServices.Tell(error);
}

}  // namespace editor
