#pragma once

#include <memory>
#include <string>

#include "editor/films/film_services.h"
#include "editor/films/film_take.h"

namespace editor {

// Records a take with a block's film and makes an MP4 of it, which is then offered to the user. Playing goes
// on all the while. [UI thread]
class FilmRecorder {
 public:
  explicit FilmRecorder(FilmServices& services) : mServices(services) {}
  ~FilmRecorder();

  enum class State { kIdle, kRecording, kExporting };
  State Now() const { return mCopy ? State::kExporting : mTake ? State::kRecording : State::kIdle; }
  int Block() const { return mBlock; }  // of the take; -1 without any
  double Seconds() const { return mTake ? mTake->Seconds() : 0; }
  float Progress() const { return mCopy ? mCopy->Progress() : 0; }  // of the export

  void Start(int block);
  void Stop();
  // Often enough: what is heard waits for a few seconds only. A take also ends when the block plays another
  // film, and what was played until then is kept.
  void Update();

 private:
  bool Feed();
  void EndExport();

  FilmServices& mServices;
  int mBlock = -1;
  FilmFollower::Film mFilm;
  std::unique_ptr<FilmTake> mTake;
  std::unique_ptr<FilmCopy> mCopy;  // ends before the take
  std::filesystem::path mTarget;
  std::vector<float> mSamples, mPlaces;
};

}  // namespace editor
