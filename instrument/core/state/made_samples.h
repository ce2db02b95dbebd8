#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "instrument/media/picture_worker.h"

struct DataFolders;

// Samples that are made here, out of pictures, films and other sounds. Each becomes a file of its own, so
// that what other sounds use never changes, and undo finds what was there before. What belongs to a sample is
// written before it: so none ever lies in the menus without its film or picture. Texts are for the user.
// [any thread but the audio thread]

struct MadeSample {
  std::string path;   // empty when it couldn't be written
  std::string error;  // then
};

MadeSample KeepPictureSound(const PictureWorker::Sound& sound, const DataFolders& folders);

// A piece of a sound, interleaved.
struct SoundSlice {
  std::filesystem::path source;  // gives its name
  const float* samples = nullptr;
  int64_t frames = 0;
  int channels = 1;
  double sampleRate = 44100;
};
// As loud as can be. `film` is the piece of the film that belongs to it; empty for none.
MadeSample KeepSlice(const SoundSlice& slice, const std::filesystem::path& film, const DataFolders& folders);

// Where the piece of a film is to be written, before its sound is kept.
std::filesystem::path PathForCroppedFilm(const std::filesystem::path& source, const DataFolders& folders);
