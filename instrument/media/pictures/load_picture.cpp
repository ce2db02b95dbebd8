#include "instrument/media/pictures/load_picture.h"

#include <pthread.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstring>
#include <ctime>
#include <future>
#include <memory>
#include <semaphore>
#include <system_error>
#include <thread>

#include "instrument/media/pictures/decoders.h"
#include "support/text.h"
#include "support/worker_queue.h"

namespace {

constexpr char kUnreadable[] = "This image could not be decoded.";

struct Decoder {
  bool (*decode)(PictureJob&);
  bool canStop;
};

Decoder DecoderFor(const PictureJob& job, bool isDrawing) {
  if (isDrawing) return {DecodeSvg, false};
  char start[8] = {};
  job.file.ReadAt(0, start, sizeof(start));
  if (std::memcmp(start, "\xFF\xD8\xFF", 3) == 0) return {DecodeJpeg, true};
  if (std::memcmp(start, "\x89PNG\r\n\x1A\n", 8) == 0) return {DecodePng, true};
  return {DecodeHeif, false};
}

// Some libraries can't be interrupted. What takes too long goes on alone until it ends, when nobody else
// needs the processor. Only so many do that at once, for each may hold a lot of memory.
std::counting_semaphore<> gUnstoppable{3};

// How long a thread has really worked.
class WorkedTime {
 public:
  void Begin() {  // on that thread
    clockid_t clock = 0;
    if (pthread_getcpuclockid(pthread_self(), &clock) == 0) mClock = clock;
  }
  double Seconds() const {
    timespec time{};
    if (mClock == 0 || clock_gettime(mClock, &time) != 0) return 0;
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
  }

 private:
  std::atomic<clockid_t> mClock{0};
};

}  // namespace

bool LoadPicture(const std::filesystem::path& path, Picture& picture, std::string& error, double patience) {
  const auto fail = [&](std::string text) {
    error = std::move(text);
    return false;
  };
  const auto job = std::make_shared<PictureJob>();
  const bool isDrawing = LowerAscii(path.extension().string()) == ".svg";
  if (!job->file.Open(path)) return fail(isDrawing ? "The SVG file could not be opened." : kUnreadable);
  const Decoder decoder = DecoderFor(*job, isDrawing);

  const char* const tooSlow = "This image takes too long to decode.";
  const auto deadline =
      std::chrono::steady_clock::now() + std::chrono::milliseconds(std::llround(patience * 1000));
  if (!decoder.canStop && !gUnstoppable.try_acquire_until(deadline)) return fail(tooSlow);
  const auto worked = std::make_shared<WorkedTime>();
  std::promise<bool> promise;
  std::future<bool> done = promise.get_future();
  try {
    std::thread([job, decoder, worked, promise = std::move(promise)]() mutable {
      NameThisThread("picture");
      worked->Begin();
      if (!decoder.canStop) LowerThisThreadsPriority();
      bool ok = false;
      try {
        ok = decoder.decode(*job);
      } catch (const std::bad_alloc&) {
      }
      if (!decoder.canStop) gUnstoppable.release();
      promise.set_value(ok);
    }).detach();
  } catch (const std::system_error&) {
    if (!decoder.canStop) gUnstoppable.release();
    return fail(kUnreadable);
  }
  // A busy computer may leave the thread little time for its work, and only that counts.
  const auto end = deadline + 9 * std::chrono::milliseconds(std::llround(patience * 1000));
  while (done.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready) {
    if (worked->Seconds() < patience && std::chrono::steady_clock::now() < end) continue;
    job->stop = true;
    return fail(tooSlow);
  }
  if (!done.get()) return fail(job->error.empty() ? kUnreadable : job->error);
  picture = std::move(job->picture);
  return true;
}
