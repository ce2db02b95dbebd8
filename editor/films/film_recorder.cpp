/*
 * Records a block that plays a film into a take, and writes finished takes out as films, one at a
 * time. Start opens a take, Update feeds it, and Stop puts it into mWaiting. While nothing is
 * recorded, Update starts a copy for the front take and, once that has ended, hands the film or
 * the bare sound to mSaver. Update has to be called regularly, since it drives both the recording
 * and the writing.
 */
#include "editor/films/film_recorder.h"

#include <set>
#include <system_error>
#include <utility>

#include "support/lasting_file.h"
#include "support/names_by_time.h"

namespace fs = std::filesystem;

namespace editor {
namespace {

constexpr const char* kName = "sampled_video_";

}  // namespace

// Ends the take before the last feed, so that nothing arrives after it. The take isn't removed,
// which lets Resume look for it later.
FilmRecorder::~FilmRecorder() {
  if (!mTake) return;
  mServices.EndTake();
  Feed(mBlock);
}

std::optional<FilmRecorder::Work> FilmRecorder::Now() const {
  if (mTake) return std::nullopt;
  if (mCopy) return Work{Work::kWritesFilm, mCopy->Progress()};
  if (mSaver.IsSaving()) return Work{Work::kSaves, mSaver.Progress()};
  return std::nullopt;
}

void FilmRecorder::Resume() {
  // While earlier copies are still ending, Update looks a second time once they are done.
  mResumesLater = FilmCopy::AnyEnding();
  TakeUpWhatIsLeft();
  std::error_code error;
  std::set<fs::path> films;
  for (fs::directory_iterator entry(mServices.TakeFolder(), error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    if (name.starts_with(kName) && name.ends_with(".mp4")) films.insert(entry->path());
  }
  for (const fs::path& film : films) mSaver.OfferFilm(film);
  if (!films.empty()) return;
  // Otherwise a dialog would open out of the blue, once the film is there.
  if (!mWaiting.empty()) {
    mServices.Tell(
        "What you recorded last time is kept. Its film is being written; then you choose where to save it.");
  }
}

void FilmRecorder::TakeUpWhatIsLeft() {
  for (const fs::path& left : LastingFile::FindLeft(mServices.TakeFolder())) {
    const auto take = std::make_shared<FilmTake>();
    std::error_code ignored;
    if (!take->OpenLeft(left)) continue;
    const bool hasFilm = fs::exists(take->Target(), ignored);  // which was whole when the program ended
    if (take->Frames() == 0 || hasFilm) {
      take->Remove();
    } else {
      mWaiting.push_back(take);
    }
  }
}

void FilmRecorder::Start(int block) {
  if (IsRecording()) return;
  mFilm = mServices.FilmOf(block);
  if (mFilm.path.empty() || !Begin()) return;
  // Begins only after storage exists; if it is refused, the new take is removed again.
  if (!mServices.BeginTake(block)) {
    mTake->Remove();
    mTake = nullptr;
    return;
  }
  mBlock = block;
  if (mCopy) mCopy->Rest(true);
}

bool FilmRecorder::Begin() {
  const auto take = std::make_shared<FilmTake>();
  std::string error;
  if (take->Begin(mFilm, mServices.SampleRate(), mServices.TakeFolder() / NameByTime(kName, ".mp4"), error)) {
    mTake = take;
    return true;
  }
  mServices.Tell("Could not create temporary video storage. " + error);
  return false;
}

void FilmRecorder::End() {
  mServices.EndTake();
  mBlock = -1;
  if (mCopy) mCopy->Rest(false);
}

void FilmRecorder::Stop() {
  if (!IsRecording()) return;
  // End resets mBlock, but the last feed still needs it.
  const int block = mBlock;
  End();
  Feed(block);  // what came until then
  mWaiting.push_back(std::exchange(mTake, nullptr));
  TakeUpWhatIsLeft();
}

void FilmRecorder::Update() {
  mSaver.Update();
  if (!IsRecording()) {
    if (mResumesLater && !FilmCopy::AnyEnding()) {
      mResumesLater = false;
      TakeUpWhatIsLeft();
    }
    if (mCopy && mCopy->HasEnded()) EndFilm();
    if (!mCopy && !mWaiting.empty()) WriteNextFilm();
    return;
  }
  if (!Feed(mBlock)) {
    End();
    mSaver.OfferSound(std::exchange(mTake, nullptr), "The disk is full. The take ends here.");
  } else if (mServices.FilmOf(mBlock) != mFilm) {
    Stop();
  } else if (mServices.SampleRate() != mTake->SampleRate()) {
    // A take has a single sample rate, so a change closes this one and goes on in a new one
    // without ending the recording. If no new one can be made, it ends.
    mWaiting.push_back(std::exchange(mTake, nullptr));
    if (!Begin()) End();
  }
}

bool FilmRecorder::Feed(int block) {
  mServices.DrainTake(mSamples, mPlaces);
  return mTake->Add(mSamples, mPlaces, mServices.PlaceOf(block));
}

// The front take stays in mWaiting while its copy runs; EndFilm removes it. An empty take is
// dropped, and the next one has its turn at the next Update.
void FilmRecorder::WriteNextFilm() {
  if (mWaiting.front()->Frames() > 0) {
    mCopy = std::make_unique<FilmCopy>(FilmTake::PlanForFilm(mWaiting.front()));
    return;
  }
  mWaiting.front()->Remove();
  mWaiting.pop_front();
}

void FilmRecorder::EndFilm() {
  // Copied out first, because the next line destroys the copy that holds it.
  const std::string error = mCopy->Error();
  mCopy = nullptr;
  const std::shared_ptr<FilmTake> take = std::move(mWaiting.front());
  mWaiting.pop_front();
  // Without a film the take is kept and its sound offered; otherwise the take is removed and only
  // the film goes on.
  if (!error.empty()) return mSaver.OfferSound(take, error);
  const fs::path film = take->Target();
  take->Remove();
  mSaver.OfferFilm(film);
}

}  // namespace editor
