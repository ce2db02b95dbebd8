/*
 * Makes a test film with ffmpeg in a temporary folder, then times reading it in both directions,
 * jumping about in it, storing and loading single pictures, and writing an MP4. MeasureFilms runs
 * these in turn if ffmpeg succeeds, and removes the folder at the end. Each measurement opens its
 * own reader and caches, so none depends on another's results. Walks are judged by processor time,
 * jumps by the clock and writing by both.
 */
#include "instrument/media/film_bench.h"

#include <sched.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <functional>
#include <string>

#include "instrument/media/films/film_reader.h"
#include "support/measure.h"
#include "support/random.h"
#include "support/steady_clock.h"

namespace fs = std::filesystem;
using namespace VelmoraVideoMedia;

namespace {

constexpr double kLength = 25;  // seconds
// At 30 pictures a second this is a key picture every 8.3 s, so the 750 pictures form three
// groups.
constexpr int kGroup = 250;     // pictures from one key picture to the next

// Everything that starts while it lives runs on one core.
class OneCore {
 public:
  // The setting belongs to the calling thread and is inherited by threads it starts later. A
  // reader therefore has to be opened after this object is made, or its threads keep the cores
  // they had.
  OneCore() {
    sched_getaffinity(0, sizeof(mBefore), &mBefore);
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof(one), &one);
  }
  ~OneCore() { sched_setaffinity(0, sizeof(mBefore), &mBefore); }

 private:
  cpu_set_t mBefore;
};

double MegabytesInUse() {
  long pages = 0;
  // The first number, the total size, is overwritten by the second, the resident pages. If reading
  // fails the result is 0.
  std::ifstream("/proc/self/statm") >> pages >> pages;
  return static_cast<double>(pages) * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

// Ends the program if the film can't be opened, so callers need not check for null.
std::unique_ptr<FilmReader> Open(const fs::path& film, bool prefetch, PreviewCache& cache) {
  std::string error;
  auto reader = FilmReader::Open(film, error, 640, prefetch, cache);
  if (reader) return reader;
  std::fprintf(stderr, "%s: %s\n", film.c_str(), error.c_str());
  std::exit(1);
}

double SecondsOfWork() {
  timespec time;
  // Adds up the processor time of all threads of the process; waiting costs nothing here.
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

void ReadAll(FilmReader& reader, int count, const std::function<double(int)>& momentOf) {
  Frame frame;
  std::string error;
  // The one frame is used for each picture. A failed read is not reported and counts like any
  // other.
  for (int i = 0; i < count; ++i) reader.ReadFrame(momentOf(i), frame, error);
}

// On one core. That is told by the work, so that it counts also while others keep the machine busy.
void MeasureWalks(const fs::path& film, const fs::path& cacheFolder) {
  const OneCore core;
  const int pictures = static_cast<int>(kLength * 30);
  const struct {
    const char* name;
    bool backwards, previews;
  } walks[] = {
      {"forwards", false, true}, {"backwards", true, true}, {"backwards without previews", true, false}};
  for (const auto& [name, backwards, previews] : walks) {
    // Each walk has a folder of its own, so that it can't find previews that an earlier one
    // stored.
    PreviewCache cache(cacheFolder / name);
    const double memory = MegabytesInUse();
    const auto reader = Open(film, previews, cache);
    // Counts from the end the walk starts at. Backwards, picture 0 is at 25 - 1/30 = 24.97 s, the
    // start of the film's last picture.
    const auto read = [&](int from, int to) {
      ReadAll(*reader, to - from,
              [&](int i) { return backwards ? kLength - (from + i + 1) / 30. : (from + i) / 30.; });
    };
    read(0, kGroup);  // fills the memory, which costs time only once
    const double start = SecondsOfWork();
    read(kGroup, pictures);
    // The speed covers the 500 pictures after the first group, while the decoded pictures are
    // divided by all 750, because the reader has also decoded for the first read.
    std::printf("film, %s: %.0f pictures a second, %.2f decoded for each, %.0f MB in use\n", name,
                (pictures - kGroup) / (SecondsOfWork() - start),
                static_cast<double>(reader->Decoded()) / pictures, MegabytesInUse() - memory);
  }
}

void MeasureJumps(const fs::path& film, const fs::path& cacheFolder) {
  constexpr int kJumps = 30;
  PreviewCache cache(cacheFolder);
  const auto reader = Open(film, false, cache);
  Random random(1);
  const double start = SteadySeconds();
  ReadAll(*reader, kJumps, [&](int) { return random.Uniform(0, kLength); });
  std::printf("random picture from the decoder: %.0f ms\n", (SteadySeconds() - start) / kJumps * 1e3);

  const Info& info = reader->GetInfo();
  const auto folder = cache.Open(film, info.width, info.height, info.frameRate, kUpright);
  Frame frame;
  std::string error;
  reader->ReadFrame(kLength / 2, frame, error);
  int number = 0;
  // Each call stores the same picture under the next number. The reading below draws from the
  // numbers below that count, so writing has to come first.
  const double writing = Measure([&] { folder->Write({number, number}, frame), ++number; });
  const double reading = Measure([&] { folder->Read(random.Below(number), info.width, info.height, frame); });
  std::printf("random picture from the disk: %.2f ms; storing one: %.2f ms\n", reading * 1e3, writing * 1e3);
}

void MeasureWriting(const fs::path& film, const fs::path& folder) {
  constexpr int kWidth = 1280, kHeight = 720, kRate = 48000, kPictures = 600, kDifferent = 50;
  std::string error;
  std::vector<Frame> frames(kDifferent);
  {
    // The frames are decoded ahead and the reader is closed again before the clock starts, so only
    // writing is measured.
    const auto reader = CreateReader(film, error, kWidth, false);
    for (int i = 0; reader && i < kDifferent; ++i) reader->ReadFrame(i / 30., frames[i], error);
  }
  // 1600 frames of two channels, the sound for one picture.
  std::vector<float> sound(kRate / 30 * 2);
  for (size_t n = 0; n < sound.size(); ++n) sound[n] = static_cast<float>(n % 100) / 200;
  const double start = SteadySeconds(), work = SecondsOfWork();
  const auto writer = CreateWriter(folder / "written.mp4", kWidth, kHeight, 30, kRate, 2, error);
  for (int i = 0; writer && i < kPictures; ++i) {
    // Of 100 places, 49 and 50 both give frame 49, and 99 gives frame 0. The motion turns round
    // without a jump, and 50 frames last for all 600 pictures.
    const int place = i % (2 * kDifferent);  // there and back
    writer->AppendVideoFrame(frames[std::min(place, 2 * kDifferent - 1 - place)], i, error);
    writer->AppendAudio(sound.data(), kRate / 30, int64_t{i} * kRate / 30, error);
  }
  // Finish belongs to the measured time, since the file is complete only after it.
  if (!writer || !writer->Finish(error)) std::fprintf(stderr, "%s\n", error.c_str());
  std::printf("MP4 of 1280 x 720 with sound: %.1f times real time, %.1f on one core\n",
              kPictures / 30. / (SteadySeconds() - start), kPictures / 30. / (SecondsOfWork() - work));
}

}  // namespace

void MeasureFilms() {
  std::string name = fs::temp_directory_path() / "velmora-films-XXXXXX";
  // mkdtemp replaces the X's inside name itself, so the command below can use name as the path of
  // the new folder.
  const fs::path folder = mkdtemp(name.data());
  // Equal values for -g and -keyint_min, with scene detection off, put key pictures exactly kGroup
  // apart.
  const std::string command =
      "ffmpeg -nostdin -v error -f lavfi -i testsrc2=s=1920x1080:r=30:d=" + std::to_string(kLength) +
      " -c:v libx264 -preset veryfast -sc_threshold 0 -pix_fmt yuv420p -g " + std::to_string(kGroup) +
      " -keyint_min " + std::to_string(kGroup) + " '" + name + "/film.mp4'";
  if (std::system(command.c_str()) == 0) {
    MeasureWalks(folder / "film.mp4", folder);
    MeasureJumps(folder / "film.mp4", folder / "jumps");
    MeasureWriting(folder / "film.mp4", folder);
  }
  fs::remove_all(folder);
}
