#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "instrument/media/picture_worker.h"
#include "support/sample_buffer.h"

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

// A piece of a sound.
struct SoundSlice {
  std::filesystem::path source;  // gives its name
  std::shared_ptr<const SampleBuffer> sound;
  int64_t first = 0, frames = 0;

  int Channels() const { return sound->right.empty() ? 1 : 2; }
  // Interleaved, from a frame of the piece on.
  void Read(int64_t from, int count, float* samples) const;
};
// As loud as can be. `film` is the piece of the film that belongs to it; empty for none. A job that isn't
// wanted any more leaves nothing.
MadeSample KeepSlice(const SoundSlice& slice, const std::filesystem::path& film, const DataFolders& folders);

// Where the piece of a film is to be written, before its sound is kept.
std::filesystem::path PathForCroppedFilm(const std::filesystem::path& source, const DataFolders& folders);
// Such a piece, also one that came with a pack.
bool IsCroppedFilm(const std::filesystem::path& file, const DataFolders& folders);
// Those pieces that belong to these samples and to no others: no menu shows them, so they go with their
// samples.
std::vector<std::string> FilmsCroppedFor(const std::vector<std::string>& samples, const DataFolders& folders);
