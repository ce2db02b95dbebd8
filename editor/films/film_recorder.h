#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "editor/films/film_services.h"
#include "editor/films/film_take.h"
#include "editor/films/take_saver.h"

namespace editor {

// Records takes with a block's film and makes an MP4 of each, one after the other, which is then offered to
// the user. Playing goes on all the while, and so does recording: nothing is written while a take is
// recorded. A take stays on the disk until its film is whole. [UI thread]
class FilmRecorder {
 public:
  explicit FilmRecorder(FilmServices& services) : mServices(services), mSaver(services) {}
  ~FilmRecorder();

  bool IsRecording() const { return mTake != nullptr; }
  int Block() const { return mBlock; }  // that is recorded; -1 without any
  double Seconds() const { return mTake ? mTake->Seconds() : 0; }
  // What else goes on, between takes.
  struct Work {
    enum Kind { kWritesFilm, kSaves } kind;
    float done;  // 0 to 1
  };
  std::optional<Work> Now() const;
  // Takes that were recorded before, and have no film yet.
  int Waiting() const { return static_cast<int>(mWaiting.size()); }

  // Brings back what an earlier window left: takes without a film, and films that nobody has saved yet.
  void Resume();
  void Start(int block);
  void Stop();
  // Often enough: what is heard waits for a few seconds only. A take also ends when the block plays another
  // film, and what was played until then is kept. When the device changes its rate, the next one begins.
  void Update();

 private:
  bool Begin();
  void End();
  bool Feed(int block);
  void TakeUpWhatIsLeft();
  void WriteNextFilm();
  void EndFilm();

  FilmServices& mServices;
  int mBlock = -1;
  FilmFollower::Film mFilm;
  std::shared_ptr<FilmTake> mTake;                 // that is recorded
  std::deque<std::shared_ptr<FilmTake>> mWaiting;  // for their films; that of the first is written
  std::unique_ptr<FilmCopy> mCopy;
  // The window before has only just closed, and a copy of it still holds its take.
  bool mResumesLater = false;
  std::vector<float> mSamples, mPlaces;
  TakeSaver mSaver;
};

}  // namespace editor
