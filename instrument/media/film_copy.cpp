#include "instrument/media/film_copy.h"

#include <sched.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "instrument/media/video_media.h"
#include "support/worker_queue.h"

using namespace VelmoraVideoMedia;

namespace {

int RateOfCopy(double rate) {
  constexpr double kMost = 60;
  return std::isfinite(rate) && rate > 0 ? static_cast<int>(std::lround(std::clamp(rate, 1.0, kMost))) : 30;
}

std::atomic<int> gEnding{0};

// [this thread] And those that it starts. A low priority alone still costs the sound a buffer now and then: a
// sound server without real-time rights wakes up late where no core is free. With half of them it is three
// quarters as fast.
void WorkWhenNobodyElseDoes() {
  LowerThisThreadsPriority(LowPriority::kLowest);
  cpu_set_t cores;
  if (sched_getaffinity(0, sizeof cores, &cores) != 0) return;
  int free = CPU_COUNT(&cores) / 2;
  for (int core = 0; free > 0; ++core) {
    if (!CPU_ISSET(core, &cores)) continue;
    CPU_CLR(core, &cores);
    --free;
  }
  sched_setaffinity(0, sizeof cores, &cores);
}

}  // namespace

// Lives until its thread has ended, whoever began it.
class FilmCopy::Work {
 public:
  explicit Work(Plan plan) : mPlan(std::move(plan)) {}

  void Run() {
    if (!mPlan.isAwaited) WorkWhenNobodyElseDoes();
    bool isWritten = false;
    try {
      isWritten = Write();
    } catch (const std::exception&) {  // no memory is left
    }
    if (!isWritten && mError.empty()) mError = "The film could not be written.";
    End();
  }
  void Fail(const std::string& error) {
    mError = error;
    End();
  }
  void Rest(bool rests) {
    mRests = rests;
    mRests.notify_all();
  }
  void Stop() {
    mIsCancelled = true;
    Rest(false);
    const std::lock_guard lock(mMutex);
    if (mReader) mReader->Stop();
  }
  void Await() const { mHasEnded.wait(false); }

  bool IsAwaited() const { return mPlan.isAwaited; }
  float Progress() const { return mProgress; }
  bool HasEnded() const { return mHasEnded; }
  const std::string& Error() const { return mError; }

 private:
  void End() {
    std::unique_lock lock(mMutex);
    const std::unique_ptr<Reader> reader = std::move(mReader);  // whose end may take a moment
    lock.unlock();
    mHasEnded = true;
    mHasEnded.notify_all();
  }
  bool GoesOn() {  // waits while it rests
    mRests.wait(true);
    return !mIsCancelled;
  }
  bool Write();
  bool OpenFilm();
  bool CopySound(Writer& writer, double until);

  const Plan mPlan;
  std::atomic<float> mProgress{0};
  std::atomic<bool> mHasEnded{false}, mIsCancelled{false}, mRests{false};
  std::string mError;

  std::mutex mMutex;  // for making the reader and stopping it
  std::unique_ptr<Reader> mReader;
  int64_t mCopied = 0;  // frames of the sound
  float mGain = 1;
};

FilmCopy::FilmCopy(Plan plan) : mWork(std::make_shared<Work>(std::move(plan))) {
  const int counts = mWork->IsAwaited() ? 0 : 1;
  gEnding += counts;
  try {
    std::thread([work = mWork, counts]() mutable {
      NameThisThread("film copy");
      work->Run();
      work = nullptr;
      gEnding -= counts;
    }).detach();
  } catch (const std::system_error&) {
    gEnding -= counts;
    mWork->Fail("The system gives no more threads.");
  }
}

FilmCopy::~FilmCopy() {
  mWork->Stop();
  if (mWork->IsAwaited()) mWork->Await();
}

float FilmCopy::Progress() const {
  return mWork->Progress();
}
bool FilmCopy::HasEnded() const {
  return mWork->HasEnded();
}
const std::string& FilmCopy::Error() const {
  return mWork->Error();
}
void FilmCopy::Rest(bool rests) {
  mWork->Rest(rests);
}
bool FilmCopy::AnyEnding() {
  return gEnding > 0;
}

bool FilmCopy::Cancel() {
  mWork->Stop();
  mWork->Await();
  return !mWork->Error().empty();
}

bool FilmCopy::Work::OpenFilm() {
  auto reader = CreateReader(mPlan.film, mError, 0, false);
  const std::lock_guard lock(mMutex);
  if (reader && mIsCancelled) reader->Stop();
  mReader = std::move(reader);
  return mReader != nullptr;
}

bool FilmCopy::Work::Write() {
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
bool FilmCopy::Work::CopySound(Writer& writer, double until) {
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
