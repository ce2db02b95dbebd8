#pragma once

#include <atomic>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <string>

#include "editor/films/film_services.h"
#include "editor/films/film_take.h"
#include "support/worker_queue.h"

namespace editor {

// Asks where films and sounds of takes are to be kept, and brings them there while the window lives on. Until
// they are whole there, or the user gives them up, they stay where they were. [UI thread]
class TakeSaver {
 public:
  explicit TakeSaver(FilmServices& services) : mServices(services) {}
  ~TakeSaver() { mStop.request_stop(); }

  void OfferFilm(const std::filesystem::path& film);
  // Of a take that has no film for this reason: its sound alone. Whoever doesn't want that is asked no second
  // time.
  void OfferSound(const std::shared_ptr<FilmTake>& take, const std::string& problem);

  void Update();  // often
  bool IsSaving() const { return !mJobs.empty(); }
  float Progress() const { return mJobs.empty() ? 0 : mJobs.front()->done.load(); }

 private:
  struct Job {
    std::atomic<float> done{0};
    std::atomic<bool> hasEnded{false};
    std::string problem;
    std::function<void(const std::string& problem)> then;
  };
  // `run` works on the saver's thread and gives what went wrong.
  void Begin(std::function<std::string(Job&)> run, std::function<void(const std::string& problem)> then);
  void AskToDelete(std::function<void(bool yes)> then);
  void SaveSound(const std::shared_ptr<FilmTake>& take, const std::filesystem::path& target);

  FilmServices& mServices;
  std::set<std::filesystem::path> mKept;  // takes whose sound nobody wanted alone
  std::deque<std::shared_ptr<Job>> mJobs;
  std::stop_source mStop;
  WorkerQueue mWorker{"take saver"};  // ends before all else
};

}  // namespace editor
