#include "instrument/media/pictures/load_picture.h"

#include <chrono>
#include <cmath>
#include <cstring>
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
  std::promise<bool> promise;
  std::future<bool> done = promise.get_future();
  try {
    std::thread([job, decoder, promise = std::move(promise)]() mutable {
      NameThisThread("picture");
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
  if (done.wait_until(deadline) != std::future_status::ready) {
    job->stop = true;
    return fail(tooSlow);
  }
  if (!done.get()) return fail(job->error.empty() ? kUnreadable : job->error);
  picture = std::move(job->picture);
  return true;
}
