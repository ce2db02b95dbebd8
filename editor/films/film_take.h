#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "instrument/media/film_copy.h"
#include "instrument/media/film_follower.h"
#include "support/files.h"

namespace editor {

// What was played while a film was recorded: the sound, and where the film was at each moment. An hour of
// sound takes 1.4 GB, so it waits on the disk.
class FilmTake {
 public:
  // In the folder where the film will be written.
  bool Begin(const FilmFollower::Film& film, double sampleRate, const std::filesystem::path& folder,
             std::string& error);
  // Stereo, with a place for each frame; where that is -1, the film rests at `rest`. False when the disk is
  // full.
  bool Add(const std::vector<float>& samples, const std::vector<float>& places, double rest);

  double Seconds() const { return static_cast<double>(mFrames) / mSampleRate; }
  // 0 to 1 of the film's part.
  double PlaceAt(double seconds) const;
  // The take has to live as long as the copy.
  FilmCopy::Plan PlanFor(const std::filesystem::path& target) const;

 private:
  static constexpr double kPlacesPerSecond = 240;

  FilmFollower::Film mFilm;
  double mSampleRate = 44100;
  ScratchFile mSound;
  int64_t mFrames = 0;
  std::vector<float> mPlaces;  // kPlacesPerSecond
};

}  // namespace editor
