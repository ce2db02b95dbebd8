/*
 * Asks where a finished film or a take's sound should go, and does the slow file work on a worker
 * thread. OfferFilm and OfferSound lead through the dialogs, Begin queues the work, and Update
 * calls `then` on the UI thread for jobs that have ended, in their order. A take is removed only
 * after its sound was written without a problem, or when the user confirms it.
 */
#include "editor/films/take_saver.h"

#include <algorithm>
#include <system_error>
#include <utility>
#include <vector>

#include "support/move_file.h"
#include "support/wav_writer.h"

namespace fs = std::filesystem;

namespace editor {
namespace {

// What went wrong, if anything.
std::string WriteSound(const FilmTake& take, const fs::path& target, std::atomic<float>& done) {
  constexpr int kPiece = 65536;
  const auto goesOn = [] { return !IsJobStopped(); };
  const auto frames = static_cast<uint64_t>(take.Frames());
  // Samples of 16 bits need half the room, so a take too long for a float WAV is written with
  // them.
  const bool fits = frames <= WavWriter::MaximumFrames(WavFormat::Float32, 2);
  WavWriter file;
  bool good = file.Open(target, fits ? WavFormat::Float32 : WavFormat::Pcm16, 2, take.SampleRate());
  // This reads through the take once before the first sample is written, and the progress stays at
  // 0 meanwhile.
  const float gain = good ? take.Gain(goesOn) : 1;
  std::vector<float> samples(size_t{2} * kPiece);
  for (uint64_t at = 0; good && at < frames; at += kPiece) {
    // An empty answer counts as success, and SaveSound would then remove the take. But a stop
    // comes only from the destructor, after which no Update calls `then`.
    if (!goesOn()) return "";
    const uint64_t count = std::min<uint64_t>(kPiece, frames - at);
    if (!take.Read(static_cast<int64_t>(at), static_cast<int>(count), samples.data()))
      return "The sound could not be read.";
    good = file.Write(samples.data(), count, gain);
    done = static_cast<float>(at) / static_cast<float>(frames);
  }
  return good && file.Close() ? "" : file.Error();
}

}  // namespace

void TakeSaver::Begin(std::function<std::string(Job&)> run,
                      std::function<void(const std::string& problem)> then) {
  // Shared by the queue and the worker, so either may let go of it first.
  const auto job = std::make_shared<Job>();
  job->then = std::move(then);
  mJobs.push_back(job);
  mWorker.Post(
      [job, run = std::move(run)] {
        if (!IsJobStopped()) job->problem = run(*job);
        // Last, after the problem is written: once Update sees this flag, it may read the text
        // without a lock.
        job->hasEnded = true;
      },
      mStop.get_token());
}

void TakeSaver::Update() {
  while (!mJobs.empty() && mJobs.front()->hasEnded) {
    // Off the queue before `then` runs, so that `then` finds a queue without this job.
    const std::shared_ptr<Job> job = std::move(mJobs.front());
    mJobs.pop_front();
    job->then(job->problem);
  }
}

// It may be the best take of the evening: it doesn't go with a slip of the hand.
void TakeSaver::AskToDelete(std::function<void(bool yes)> then) {
  mServices.Ask("Delete this recording? It isn't saved anywhere else.", std::move(then));
}

void TakeSaver::OfferFilm(const fs::path& film) {
  mServices.AskWhereToSave(film.stem(), "mp4", [this, film](const fs::path& target) {
    if (target.empty()) {
      return AskToDelete([this, film](bool yes) {
        std::error_code ignored;
        if (yes) {
          fs::remove(film, ignored);
        } else {
          // Asks for a place again, so the dialogs go round until there is a target or the delete
          // is confirmed.
          OfferFilm(film);
        }
      });
    }
    const auto move = [film, target](Job& job) {
      std::string problem;
      const auto goesOn = [&job](double done) {
        job.done = static_cast<float>(done);
        return !IsJobStopped();
      };
      return MoveFile(film, target, goesOn, &problem) ? "" : problem;
    };
    Begin(move, [this, film](const std::string& problem) {
      if (!problem.empty()) mServices.Tell(problem + " The recording is still here: " + film.string());
    });
  });
}

void TakeSaver::OfferSound(const std::shared_ptr<FilmTake>& take, const std::string& problem) {
  // Remembered by the film's target and in memory only, so a new window may ask once more.
  if (mKept.contains(take->Target())) return;
  const auto keep = [this, take] { mKept.insert(take->Target()); };
  mServices.Ask(problem + " What you played is kept. Save its sound alone?", [=, this](bool yes) {
    if (!yes) return keep();
    mServices.AskWhereToSave(take->Target().stem(), "wav", [=, this](const fs::path& target) {
      if (!target.empty()) return SaveSound(take, target);
      // Who cancels the file dialog has two ways out: delete the take, or leave it on the disk and
      // not be asked again.
      AskToDelete([=](bool gone) {
        if (gone) {
          take->Remove();
        } else {
          keep();
        }
      });
    });
  });
}

void TakeSaver::SaveSound(const std::shared_ptr<FilmTake>& take, const fs::path& target) {
  Begin([take, target](Job& job) { return WriteSound(*take, target, job.done); },
        [this, take](const std::string& problem) {
          if (problem.empty()) {
            take->Remove();
          } else {
            // Nothing was entered in mKept on this way, so the question does come again, now with
            // the new problem.
            OfferSound(take, problem);
          }
        });
}

}  // namespace editor
