#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "instrument/media/film_copy.h"
#include "instrument/media/film_follower.h"
#include "support/lasting_file.h"

namespace editor {

// What was played while a film was recorded: the sound, and where the film was at each moment. Nobody can
// play it again, so it lies in a file that outlives the program, until there is a film of it.
class FilmTake {
 public:
  // `target` is where its film will be, or one beside it.
  bool Begin(const FilmFollower::Film& film, double sampleRate, const std::filesystem::path& target,
             std::string& error);
  // One of those that LastingFile::FindLeft gives. False when it is in use, or none of these.
  bool OpenLeft(const std::filesystem::path& left);

  // Stereo, with a place for each frame; where that is -1, the film rests at `rest`. False when the disk is
  // full: the take is as long as what found room.
  bool Add(const std::vector<float>& samples, const std::vector<float>& places, double rest);

  const std::filesystem::path& Target() const { return mFile.Target(); }
  double SampleRate() const { return mSampleRate; }
  int64_t Frames() const;
  double Seconds() const { return static_cast<double>(Frames()) / mSampleRate; }
  double PlaceAt(double seconds) const;  // 0 to 1 of the film's part

  // [any thread, once nothing is added any more] Interleaved. False when they can't be had.
  bool Read(int64_t first, int count, float* samples) const;
  // The gain with which nothing of it is cut flat. A long one takes a while: false from `goesOn` ends it.
  float Gain(const std::function<bool()>& goesOn) const;

  static FilmCopy::Plan PlanForFilm(const std::shared_ptr<const FilmTake>& take);
  void Remove() { mFile.Remove(); }

 private:
  struct Frame {
    float left, right, place;
  };

  FilmFollower::Film mFilm;
  double mSampleRate = 44100;
  LastingFile mFile;
  uint64_t mHead = 0;  // bytes before the first frame
  std::vector<Frame> mNew;
};

}  // namespace editor
