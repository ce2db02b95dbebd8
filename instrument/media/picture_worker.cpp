/*
 * Loads a picture, makes its spectrum and, when asked, its sound on one thread. The public methods
 * note what is wanted under mMutex, raise a counter in mWishes and mostly wake the thread; Run
 * compares the counters with those it has heard and does the most basic work first. Long work runs
 * unlocked on mConverter, which these methods don't touch outside that thread. Afterwards the
 * counters tell whether the result is still wanted in mView.
 */
#include "instrument/media/picture_worker.h"

#include <system_error>
#include <utility>

#include "support/worker_queue.h"

namespace {

using Progress = ImageToSampleConverter::Progress;

}  // namespace

PictureWorker::PictureWorker(std::function<void()> onChange) : mOnChange(std::move(onChange)) {
  try {
    // mThread is the last member, so the others are ready when Run begins. If no thread starts,
    // Open does nothing and the error stays in view.
    mThread = std::thread([this] { Run(); });
  } catch (const std::system_error&) {
    mView.error = "The system gives no more threads.";
  }
}

PictureWorker::~PictureWorker() {
  {
    // Set under the lock, so that Run can't miss it between testing and falling asleep. The join
    // may have to wait for a picture that is being loaded.
    const std::lock_guard lock(mMutex);
    mEnd = true;
  }
  mWake.notify_all();
  if (mThread.joinable()) mThread.join();
}

void PictureWorker::Open(const std::filesystem::path& picture, const ImageSampleParameters& settings,
                         PictureTurn turn) {
  if (!mThread.joinable()) return;
  {
    const std::lock_guard lock(mMutex);
    mPicture = picture;
    mSettings = settings;
    mTurn = turn;
    // Turns meant for the former picture must not reach the new one.
    mTransforms.clear();
    mView = {};
    mView.isLoading = mHasPicture = !picture.empty();
    ForgetSound();
    ++mWishes.picture;
    ++mChanges;
  }
  mWake.notify_all();
}

void PictureWorker::Change(const ImageSampleParameters& settings) {
  {
    const std::lock_guard lock(mMutex);
    // Equal settings keep the sound that is already made.
    if (settings == mSettings) return;
    mSettings = settings;
    ForgetSound();
    ++mWishes.spectrum;
  }
  mWake.notify_all();
}

void PictureWorker::Transform(ImageSampleTransform transform) {
  {
    const std::lock_guard lock(mMutex);
    mTransforms.push_back(transform);
    ForgetSound();
    ++mWishes.spectrum;
  }
  mWake.notify_all();
}

void PictureWorker::MakeSound() {
  {
    const std::lock_guard lock(mMutex);
    // mHasPicture is also true during loading. A sound may thus be asked for early; Run takes
    // picture and spectrum first.
    if (mView.sound || mView.isMakingSound || !mHasPicture) return;
    mView.isMakingSound = true;
    mView.error.clear();
    ++mWishes.sound;
    ++mChanges;
  }
  mWake.notify_all();
}

void PictureWorker::CancelSound() {
  const std::lock_guard lock(mMutex);
  // Nobody is woken: the raised counter ends the loop in MakeSound, and a sleeping thread has
  // nothing to do.
  if (!mView.isMakingSound) return;
  ForgetSound();
  ++mChanges;
}

// The caller holds mMutex. While the width is 0, an error is that of loading or of the missing
// thread, and stays.
void PictureWorker::ForgetSound() {
  if (mView.width > 0) mView.error.clear();  // it was that of a sound
  mView.sound = nullptr;
  mView.isMakingSound = false;
  ++mWishes.sound;
}

PictureWorker::View PictureWorker::Now() const {
  const std::lock_guard lock(mMutex);
  return mView;
}

void PictureWorker::Run() {
  NameThisThread("picture");
  Wishes heard;
  Lock lock(mMutex);
  for (;;) {
    // Wishes pile up into one: if the spectrum counter goes from 4 to 7 during other work, one
    // spectrum is made, with the newest settings.
    mWake.wait(lock, [&] { return mEnd || mWishes != heard; });
    if (mEnd) return;
    if (mWishes.picture != heard.picture) {
      heard.picture = mWishes.picture;
      Load(lock);
    } else if (mWishes.spectrum != heard.spectrum) {
      heard.spectrum = mWishes.spectrum;
      MakeSpectrum(lock);
    } else {
      heard.sound = mWishes.sound;
      // The counter also rises when a sound is dropped, so the flag decides.
      if (mView.isMakingSound) MakeSound(lock);
    }
  }
}

void PictureWorker::Load(Lock& lock) {
  const int64_t wish = mWishes.picture;
  const std::filesystem::path path = mPicture;
  const PictureTurn turn = mTurn;
  lock.unlock();
  std::string error;
  const bool isThere = !path.empty() && mConverter.LoadImage(path, error);
  if (isThere) mConverter.RestoreTurn(turn);
  if (!isThere) mConverter.UseImage({}, {});
  lock.lock();
  // A newer Open has reset the view already, and its own Load will replace this image.
  if (mEnd || mWishes.picture != wish) return;
  mView.isLoading = false;
  mView.error = error;
  mHasPicture = isThere;
  if (isThere) {
    // No call of Changed here; MakeSpectrum makes it once there is something to show.
    ++mWishes.spectrum;
  } else {
    ForgetSound();
    Changed(lock);
  }
}

void PictureWorker::MakeSpectrum(Lock& lock) {
  if (mView.isLoading || !mView.error.empty()) return;
  const int64_t picture = mWishes.picture;
  const ImageSampleParameters settings = mSettings.WithinRanges();
  const auto transforms = std::exchange(mTransforms, {});
  lock.unlock();
  for (const ImageSampleTransform transform : transforms) mConverter.TransformImage(transform);
  const auto spectrum = std::make_shared<Spectrum>();
  spectrum->width = settings.gridWidth;
  spectrum->height = settings.gridHeight;
  spectrum->settings = settings;
  const bool begun = mConverter.BeginNormalPreview(settings, settings.gridWidth, settings.gridHeight);
  auto progress = begun ? Progress::More : Progress::Failed;
  lock.lock();
  // Compares the picture's counter, not the spectrum's, so newer settings don't break this off.
  // The pixels are written unlocked, as nobody else holds this spectrum before it is in the view.
  while (progress == Progress::More && !mEnd && mWishes.picture == picture) {
    lock.unlock();
    progress = mConverter.ContinueNormalPreview(12, spectrum->pixels);
    lock.lock();
  }
  if (progress != Progress::Done || mWishes.picture != picture) return;
  mView.spectrum = spectrum;
  mView.width = mConverter.Image().width;
  mView.height = mConverter.Image().height;
  mView.turn = mConverter.Turn();
  Changed(lock);
}

void PictureWorker::MakeSound(Lock& lock) {
  const int64_t wish = mWishes.sound;
  const auto sound = std::make_shared<Sound>();
  sound->settings = mSettings;
  lock.unlock();
  std::string error;
  sound->picture = mConverter.ImagePath();
  sound->turn = mConverter.Turn();
  auto progress = mConverter.BeginSynthesis(sound->settings, error) ? Progress::More : Progress::Failed;
  lock.lock();
  while (progress == Progress::More && !mEnd && mWishes.sound == wish) {
    lock.unlock();
    progress = mConverter.ContinueSynthesis(20, error);
    lock.lock();
  }
  // Whoever raised the counter has also reset the flag and the sound, so the view is left alone.
  if (mEnd || mWishes.sound != wish) return;
  mView.isMakingSound = false;
  if (progress == Progress::Done) {
    sound->samples = mConverter.Samples();
    mView.sound = sound;
  }
  mView.error = error;
  Changed(lock);
}

void PictureWorker::Changed(Lock& lock) {
  ++mChanges;
  if (!mOnChange) return;
  // Unlocked, because an onChange that calls Now would otherwise wait for itself. The view may
  // change meanwhile, so callers do this last.
  lock.unlock();
  mOnChange();
  lock.lock();
}
