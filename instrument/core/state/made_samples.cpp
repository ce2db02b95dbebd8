/*
 * Writes sounds made from pictures or cut out of other sounds as WAV files into the user's
 * samples, and names and finds the cropped films that belong to samples. A sample is tied to its
 * picture or film by a link file beside it, named after the sample with ".ilink" or ".vlink"
 * added. Both Keep functions choose a free path, write the link, then the sample, and take the
 * link away if the sample fails. Errors come back as text in MadeSample, with an empty path.
 */
#include "instrument/core/state/made_samples.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/media_links.h"
#include "instrument/media/supported_files.h"
#include "support/paths.h"
#include "support/text.h"
#include "support/wav_writer.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* kCropped = "cropped_";

// "sliced_kick" of "kick" and of "sliced_kick".
std::string Named(const char* prefix, const std::string& stem) {
  return stem.starts_with(prefix) ? stem : prefix + stem;
}

// Looks at the entry itself and not at what it points to, so a symbolic link that leads nowhere
// still takes the name.
bool IsTaken(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

// "kick.wav", "kick_1.wav" and so on. Where only a link is left, an old film would come with a new sound.
fs::path FreePathFor(const fs::path& folder, const std::string& wanted, const char* ending) {
  // Cut before the number is added, so that a long name can't lose its number and keep the loop
  // from ending.
  const std::string stem(CutUtf8(wanted, kLongestStem));
  fs::path path = folder / (stem + ending);
  for (int number = 1;
       IsTaken(path) || IsTaken(path.string() + ".vlink") || IsTaken(path.string() + ".ilink"); ++number) {
    path = folder / (stem + "_" + std::to_string(number) + ending);
  }
  return path;
}

// The link is already there, and leads nowhere without the sample.
MadeSample WithoutSample(const fs::path& path, const char* link, const std::string& error) {
  // A failure to remove is dropped, so that the caller gets the error that came first.
  std::error_code ignored;
  fs::remove(path.string() + link, ignored);
  return {"", error};
}

}  // namespace

// The picture is copied to the library first, since the link has to name that copy. "kick.png"
// becomes "image_kick.wav", or "image_kick_1.wav" if that is taken. If a later step fails, the
// copy in the library stays.
MadeSample KeepPictureSound(const PictureWorker::Sound& sound, const DataFolders& folders) {
  std::string error;
  const auto picture =
      CopyToMediaLibrary(sound.picture, folders.importedSamples / "Images", "image_sample", &error);
  if (!picture) return {"", error};
  const std::string stem = sound.picture.stem().string();
  const fs::path path = FreePathFor(folders.userSamples, "image_" + (stem.empty() ? "image" : stem), ".wav");
  error = RememberImage(path.string(), *picture, &sound.settings, sound.turn);
  if (!error.empty()) return {"", error};
  if (!WriteWav(path, WavFormat::Pcm16, 1, sound.settings.WithinRanges().sampleRate, sound.samples.data(),
                sound.samples.size(), &error))
    return WithoutSample(path, ".ilink", error);
  return {path.string(), ""};
}

// Interleaves the channels: left 1, 2 and right 3, 4 become 1, 3, 2, 4. `samples` needs room for
// `count` times the channels, and nothing here checks that the range lies within the slice.
void SoundSlice::Read(int64_t from, int count, float* samples) const {
  const auto start = static_cast<size_t>(first + from);
  const int channels = Channels();
  for (int c = 0; c < channels; ++c) {
    const float* side = (c == 0 ? sound->left : sound->right).data() + start;
    for (int i = 0; i < count; ++i) samples[i * channels + c] = side[i];
  }
}

MadeSample KeepSlice(const SoundSlice& slice, const fs::path& film, const DataFolders& folders) {
  constexpr float kLoudest = 0.98f;
  constexpr int kPiece = 1 << 16;
  // Room for two channels of 65536 frames. A slice of 100000 frames is read as 65536 and then
  // 34464.
  std::vector<float> piece(size_t{kPiece} * 2);
  // In pieces, since an hour is long.
  const auto forEachPiece = [&](auto&& use) {
    for (int64_t from = 0; from < slice.frames; from += kPiece) {
      const int count = static_cast<int>(std::min<int64_t>(kPiece, slice.frames - from));
      slice.Read(from, count, piece.data());
      // A stopped job ends the pass like a failed write, and while writing that leads to
      // WithoutSample().
      if (IsJobStopped() || !use(count)) return false;
    }
    return true;
  };
  // The slice is read twice, because the gain has to be known before the first frame is written.
  float peak = 0;
  forEachPiece([&](int count) {
    // An infinite value as the peak would make the gain 0 and silence the whole slice.
    for (int i = 0; i < count * slice.Channels(); ++i)
      if (const float x = std::fabs(piece[static_cast<size_t>(i)]); std::isfinite(x))
        peak = std::max(peak, x);
    return true;
  });
  const fs::path path =
      FreePathFor(folders.userSamples, Named("sliced_", slice.source.stem().string()), ".wav");
  std::string error = film.empty() ? "" : RememberVideo(path.string(), {film.string()});
  if (!error.empty()) return {"", error};
  WavWriter writer;
  // A peak of 0.49 gives a gain of 2, and one of 1.96 gives 0.5. Silence keeps 1, as there is
  // nothing to divide by.
  const float gain = peak > 0 ? kLoudest / peak : 1;
  // Closing counts as well: the sample is reported as made only once Close() has succeeded.
  if (!writer.Open(path, WavFormat::Pcm16, slice.Channels(), slice.sound->sampleRate) ||
      !forEachPiece([&](int count) { return writer.Write(piece.data(), count, gain); }) || !writer.Close())
    return WithoutSample(path, ".vlink", writer.Error());
  return {path.string(), ""};
}

// Only chooses the name and creates nothing, so two calls in a row can give the same path.
// Cropping "cropped_clip.mp4" again gives "cropped_clip_1.mp4" while the first is there.
fs::path PathForCroppedFilm(const fs::path& source, const DataFolders& folders) {
  const std::string stem = source.stem().string();
  return FreePathFor(folders.importedSamples / "Videos",
                     Named(kCropped, stem.empty() ? "video_sample" : stem), ".mp4");
}

bool IsCroppedFilm(const fs::path& file, const DataFolders& folders) {
  return file.filename().string().starts_with(kCropped) && VelmoraVideoMedia::IsFilm(file) &&
         IsInside(file, folders.importedSamples);
}

// Gathers the cropped films that the given samples link to, then strikes out those that another
// sample below the root links to as well.
std::vector<std::string> FilmsCroppedFor(const std::vector<std::string>& samples,
                                         const DataFolders& folders) {
  constexpr std::string_view kLink = ".vlink";
  std::error_code error;
  const std::set<std::string> own(samples.begin(), samples.end());
  std::set<std::string> films;
  for (const std::string& sample : samples) {
    const auto link =
        IsTaken(sample + std::string(kLink)) ? FindVideoOfSample(sample, folders) : std::nullopt;
    if (link && IsCroppedFilm(link->path, folders)) films.insert(link->path);
  }
  // Saves the walk through the whole data folder when there is no film to look for.
  if (films.empty()) return {};
  for (fs::recursive_directory_iterator entry(folders.root, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string path = entry->path().string();
    // "kick.wav.vlink" stands for "kick.wav". The given samples are passed over, or their own
    // links would strike out their films.
    const std::string sample = path.ends_with(kLink) ? path.substr(0, path.size() - kLink.size()) : "";
    const auto link =
        sample.empty() || own.contains(sample) ? std::nullopt : FindVideoOfSample(sample, folders);
    if (link) films.erase(link->path);
  }
  return {films.begin(), films.end()};
}
