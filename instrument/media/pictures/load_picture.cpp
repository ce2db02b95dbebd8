/*
 * Finds out what kind of picture a file holds and has it decoded under a time limit. JPEG and PNG
 * are decoded in this process, drawings and whatever has neither signature by a helper program
 * whose answer is read back. Both ways fill a PictureJob; LoadPicture hands over its picture on
 * success and otherwise one sentence, so the caller's picture stays as it was after a failure.
 */
#include "instrument/media/pictures/load_picture.h"

#include <chrono>
#include <cstring>
#include <new>
#include <thread>
#include <tuple>
#include <utility>

#include "instrument/media/pictures/decoders.h"
#include "instrument/media/pictures/shrinker.h"
#include "support/helper.h"
#include "support/text.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr char kUnreadable[] = "This image could not be decoded.";
constexpr char kTooSlow[] = "This image takes too long to decode.";

double SecondsSince(Clock::time_point start) {
  return std::chrono::duration<double>(Clock::now() - start).count();
}

// What the helper says: see its main.cpp.
void TakeAnswer(const Helper& helper, PictureJob& job) {
  Picture& picture = job.picture;
  const uint64_t size = helper.AnswerSize();
  int32_t sides[2] = {};
  if (!helper.ReadAnswer(0, sides, sizeof(sides))) return;
  const auto isSide = [](int32_t side) { return side > 0 && side <= Shrinker::kLongestSide; };
  // The sides are checked before memory is taken for them: 2,048 x 2,048 pixels need 16 MiB at
  // most. Other values mean that a sentence follows instead of pixels.
  if (isSide(sides[0]) && isSide(sides[1])) {
    picture.pixels.resize(size_t(4) * sides[0] * sides[1]);
    if (size != sizeof(sides) + picture.pixels.size()) return;
    if (!helper.ReadAnswer(sizeof(sides), picture.pixels.data(), picture.pixels.size())) return;
    // Set last, as DecodeElsewhere takes a width above 0 for success; an answer of the wrong
    // length leaves it 0.
    std::tie(picture.width, picture.height) = std::pair(sides[0], sides[1]);
  } else if (constexpr uint64_t kLongestSentence = 1000; size <= kLongestSentence) {
    job.error.resize(size - sizeof(sides));
    helper.ReadAnswer(sizeof(sides), job.error.data(), job.error.size());
  }
}

// By a program of its own: drawings can take all memory, and all time.
bool DecodeElsewhere(PictureJob& job, const char* kind, double patience) {
  Helper helper("velmora_picture", kind);
  if (!helper.Start(job.file.Number())) {
    job.error = "The program that decodes this image is missing.";
    return false;
  }
  // A busy computer may leave it little time for its work, and only that counts.
  for (const auto start = Clock::now(); !helper.HasEnded();
       std::this_thread::sleep_for(std::chrono::milliseconds(2))) {
    const double passed = SecondsSince(start);
    // With a patience of 9, the helper is given up once 9 seconds have passed and it has worked
    // for 9 itself, or after 90 seconds in any case.
    if (passed < patience || (passed < 10 * patience && helper.WorkedSeconds() < patience)) continue;
    job.error = kTooSlow;
    return false;
  }
  TakeAnswer(helper, job);
  return job.picture.width > 0;
}

bool DecodeHere(PictureJob& job, bool (*decode)(PictureJob&), double patience) {
  job.end = PictureJob::Worked() + patience;
  const bool isDone = decode(job);
  if (!isDone && job.IsLate()) job.error = kTooSlow;
  return isDone;
}

bool Decode(PictureJob& job, bool isDrawing, double patience) {
  char start[8] = {};
  job.file.ReadAt(0, start, sizeof(start));
  if (isDrawing) return DecodeElsewhere(job, "svg", patience);
  if (std::memcmp(start, "\xFF\xD8\xFF", 3) == 0) return DecodeHere(job, DecodeJpeg, patience);
  if (std::memcmp(start, "\x89PNG\r\n\x1A\n", 8) == 0) return DecodeHere(job, DecodePng, patience);
  return DecodeElsewhere(job, "heif", patience);
}

}  // namespace

bool LoadPicture(const std::filesystem::path& path, Picture& picture, std::string& error, double patience) {
  PictureJob job;
  const bool isDrawing = LowerAscii(path.extension().string()) == ".svg";
  bool isDone = false;
  // Running out of memory leaves `isDone` false, so it ends like any other failure, with a
  // sentence.
  try {
    if (!job.file.Open(path)) {
      if (isDrawing) job.error = "The SVG file could not be opened.";
    } else {
      isDone = Decode(job, isDrawing, patience);
    }
  } catch (const std::bad_alloc&) {
  }
  if (isDone) {
    picture = std::move(job.picture);
  } else {
    error = job.error.empty() ? kUnreadable : job.error;
  }
  return isDone;
}
