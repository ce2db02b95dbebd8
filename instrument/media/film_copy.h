#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>

// Writes an MP4 with the pictures of a film and another sound, as somebody cut it or played through it. It
// has threads and a reader of its own, so that the film can be played meanwhile.
class FilmCopy {
 public:
  struct Plan {
    std::filesystem::path film;
    std::filesystem::path target;  // an older file there stays until the new one is complete
    double sampleRate = 44100;
    int channels = 2;    // or 1
    int64_t frames = 0;  // of the sound; the film is as long
    // [the copy's thread] What is seen at a moment of the copy, in seconds: a place in the film's own sound,
    // 0 to 1.
    std::function<double(double)> placeAt;
    // [the copy's thread] Interleaved samples from a frame on. False when they can't be had.
    std::function<bool(int64_t first, int count, float* samples)> sound;
    // [the copy's thread] What all of the sound is multiplied with; without it nothing is. To find out may
    // take as long as `goesOn` gives true.
    std::function<float(const std::function<bool()>& goesOn)> gain = nullptr;
    // Otherwise it works only when sound and window leave time, and whoever gives it up needn't wait until
    // its encoder has ended. What the functions use has to live as long as they do.
    bool isAwaited = true;
  };

  // Begins at once.
  explicit FilmCopy(Plan plan);
  ~FilmCopy();
  FilmCopy(const FilmCopy&) = delete;
  FilmCopy& operator=(const FilmCopy&) = delete;

  float Progress() const;  // 0 to 1
  bool HasEnded() const;
  // For the user, once it has ended; empty when the new film is there.
  const std::string& Error() const;
  // Costs next to nothing until it goes on again.
  void Rest(bool rests);
  // Ends it within a moment. False when the new film was complete before.
  bool Cancel();
  // Some that nobody awaits are still ending.
  static bool AnyEnding();

 private:
  class Work;
  const std::shared_ptr<Work> mWork;
};
