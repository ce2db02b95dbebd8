/*
 * Finds the film or picture that belongs to a sample, writes the links that remember it, and
 * copies media into a library folder. Both searches try the path itself first, then the link
 * beside the sample, and at last files of a fitting name, for which SearchByName asks a
 * MediaFinder. A MediaFinder lists each folder once and doesn't see later changes, so a new round
 * of questions needs a new one. Reading and writing a picture's link share ForEachParameter, which
 * keeps both in the same order.
 */
#include "instrument/core/state/media_links.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

#include "instrument/core/state/data_folders.h"
#include "instrument/media/supported_files.h"
#include "support/files.h"
#include "support/kept_copy.h"
#include "support/sound_names.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

// The limit for ReadFile. The longest link written here has 21 lines: a path, 19 parameters and
// the turn.
constexpr uint64_t kLongestLink = 64 * 1024;

bool IsFile(const fs::path& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

// "Clip.MP4" becomes "Clip.mp4"; the stem keeps its letters. Without a dot the cut falls at the
// end of the name, which then stays as it is.
std::string WithSmallEnding(const std::string& name) {
  const size_t dot = std::min(name.rfind('.'), name.size());
  return name.substr(0, dot) + LowerAscii(name.substr(dot));
}

fs::path LinkPath(const std::string& samplePath, const char* ending) {
  return samplePath + ending;
}

// The lines of a link file, the first of which isn't empty; nothing when there is none.
std::vector<std::string> ReadLink(const fs::path& path) {
  std::string text;
  std::vector<std::string> lines;
  if (!IsFile(path) || !ReadFile(path, kLongestLink, text)) return lines;
  // A missing last line break becomes the end of the text, so "a\nb" and "a\nb\n" both give two
  // lines.
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find('\n', start), text.size());
    lines.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  // Callers take lines[0] for a path as soon as there are lines, so a blank one must leave none.
  if (!lines.empty() && Trim(lines[0]).empty()) lines.clear();
  return lines;
}

// In the order of their lines.
template <class Parameters, class F>
void ForEachParameter(Parameters& p, F&& visit) {
  // The file holds no names, so this order is its format. Moving a line gives older files wrong
  // values, and a parameter added at the end would read the line where they have the turn.
  visit(p.exposureEV);
  visit(p.contrast);
  visit(p.hueDegrees);
  visit(p.depth);
  visit(p.durationSeconds);
  visit(p.lowNote);
  visit(p.highNote);
  visit(p.gridWidth);
  visit(p.gridHeight);
  visit(p.sampleRate);
  visit(p.interpretation);
  visit(p.negativeGamma);
  visit(p.pitchClassFilter);
  visit(p.imprint);
  visit(p.pitchClassMask);
  visit(p.lowCutoffHz);
  visit(p.highCutoffHz);
  visit(p.cropOffset);
  visit(p.imageZoom);
}

// Behind them comes the turn, which older files don't have.
void ReadParameters(std::span<const std::string> lines, ImageSampleParameters& parameters,
                    PictureTurn& turn) {
  size_t next = 0;
  ForEachParameter(parameters, [&](auto& value) {
    using T = std::remove_reference_t<decltype(value)>;
    // A short file leaves the other parameters as the caller passed them. A line that isn't a
    // number does so for its own parameter, but is used up, so that those behind it still match.
    if (next >= lines.size()) return;
    const std::string& line = lines[next++];
    if constexpr (std::is_floating_point_v<T>) {
      if (const auto number = ReadNumber(line)) value = static_cast<T>(*number);
    } else {
      if (const auto number = ReadInteger(line)) value = static_cast<T>(*number);
    }
  });
  parameters = parameters.WithinRanges();
  const auto number = next < lines.size() ? ReadInteger(lines[next]) : std::nullopt;
  // Keeps the three lowest bits, so the turn is within 0 to 7: a 9 becomes 1.
  turn = static_cast<PictureTurn>(number.value_or(kUpright) & 7);
}

// Where films and pictures lie that have no link, unless they lie beside their sample.
std::array<fs::path, 6> MediaPlaces(const DataFolders& folders) {
  // MayHave judges by these. They must cover the folders that Find looks through besides the
  // sample's own, or it would say no too early.
  const fs::path& imported = folders.importedSamples;
  return {imported / "Videos", imported / "Video", imported / "Images",
          imported / "Image",  imported,           folders.userSamples};
}

// How they may be called.
struct SearchByName {
  std::span<const char* const> endings;
  const char* prefix;     // that samples made from them have
  bool numbered = false;  // "clip_2" may come from "clip"
  const char* folder;

  std::optional<std::string> Find(const fs::path& sample, const DataFolders& folders,
                                  MediaFinder& finder) const {
    const std::vector<std::string> names = Names(sample.stem().string());
    if (!finder.MayHave(sample.parent_path(), names)) return std::nullopt;
    const fs::path& imported = folders.importedSamples;
    const std::string singular(folder, std::string_view(folder).size() - 1);
    // The place counts before the name, and the name before the ending: for "clip_2.wav", a
    // "clip.mp4" beside it wins over a "clip_2.mp4" among the imported films.
    for (const fs::path& place :
         {sample.parent_path(), imported / folder, imported / singular, imported, folders.userSamples}) {
      for (const std::string& name : names) {
        for (const char* ending : endings) {
          if (const std::string file = finder.FileIn(place, name + ending); !file.empty())
            return (place / file).string();
        }
      }
    }
    return std::nullopt;
  }

  // The closest name comes first. For films, "video_clip_2" gives "video_clip_2", "clip_2",
  // "video_clip" and "clip".
  std::vector<std::string> Names(const std::string& stem) const {
    std::vector<std::string> names;
    const auto add = [&](const std::string& name) {
      if (name.empty()) return;
      names.push_back(name);
      // A stem that is just the prefix would leave an empty name, which would match a file called
      // ".mp4".
      if (name.starts_with(prefix) && name != prefix)
        names.push_back(name.substr(std::string_view(prefix).size()));
    };
    add(stem);
    const size_t line = stem.rfind('_');
    const bool hasNumber = line != std::string::npos && line + 1 < stem.size() &&
                           stem.find_first_not_of("0123456789", line + 1) == std::string::npos;
    if (numbered && hasNumber) add(stem.substr(0, line));
    return names;
  }
};

constexpr const char* kVideoEndings[] = {".mp4", ".mov", ".m4v", ".webm"};
constexpr SearchByName kVideos{kVideoEndings, "video_", true, "Videos"};
constexpr const char* kImageEndings[] = {".png", ".jpg", ".jpeg", ".heif", ".heic", ".svg", ".bmp"};
constexpr SearchByName kImages{kImageEndings, "image_", false, "Images"};

}  // namespace

std::optional<VideoLink> FindVideoOfSample(const std::string& samplePath, const DataFolders& folders) {
  const std::string sample = CleanFilePath(samplePath);
  if (sample.empty()) return std::nullopt;
  if (VelmoraVideoMedia::IsFilm(sample)) return VideoLink{sample};

  VideoLink link;
  const std::vector<std::string> lines = ReadLink(LinkPath(sample, ".vlink"));
  // A missing or unreadable line gives the default, here the whole film; a 1.7 becomes 1.
  const auto fraction = [&](size_t line, double otherwise) {
    const auto number = line < lines.size() ? ReadNumber(lines[line]) : std::nullopt;
    return std::clamp(number.value_or(otherwise), 0.0, 1.0);
  };
  link.start = fraction(1, 0);
  link.end = fraction(2, 1);
  if (!lines.empty()) {
    link.path = SampleFinder(folders).FindAny(lines[0]);
    if (VelmoraVideoMedia::SupportsPath(link.path) && IsFile(link.path)) return link;
  }
  // The part that the link told stays in `link`, so it also holds for a film that is found only by
  // its name.
  MediaFinder finder(folders);
  const auto found = kVideos.Find(sample, folders, finder);
  if (!found) return std::nullopt;
  link.path = *found;
  return link;
}

std::optional<ImageLink> FindImageOfSample(const std::string& samplePath, const DataFolders& folders) {
  const std::string sample = CleanFilePath(samplePath);
  if (sample.empty()) return std::nullopt;
  const auto isImage = [](const std::string& path) { return IsFile(path) && SupportsPicturePath(path); };
  if (isImage(sample)) return ImageLink{sample};

  const std::vector<std::string> lines = ReadLink(LinkPath(sample, ".ilink"));
  if (!lines.empty()) {
    ImageLink link{SampleFinder(folders).FindAny(lines[0])};
    if (isImage(link.path)) {
      ReadParameters(std::span(lines).subspan(1), link.parameters, link.turn);
      return link;
    }
  }
  // Unlike a film's part, the parameters of a link whose picture is gone aren't used: a picture
  // found by name gets the defaults.
  MediaFinder finder(folders);
  const auto found = kImages.Find(sample, folders, finder);
  return found ? std::optional(ImageLink{*found}) : std::nullopt;
}

// Cameras write "MVI.MP4". Sounds are many, and nobody asks for them here.
const std::map<std::string, std::string>& MediaFinder::NamesIn(const fs::path& folder) {
  // The entry is made before the folder is read, so one that can't be read stays empty and isn't
  // tried again. References to it stay valid while other folders are added, which MayHave and
  // Imported need.
  const auto [known, isNew] = mNames.try_emplace(folder.native());
  if (!isNew) return known->second;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    std::string name = entry->path().filename().string();
    if (!IsSoundName(name) && entry->is_regular_file(status))
      known->second.try_emplace(WithSmallEnding(name), name);
  }
  return known->second;
}

std::string MediaFinder::FileIn(const fs::path& folder, const std::string& name) {
  const auto& names = NamesIn(folder);
  const auto found = names.find(WithSmallEnding(name));
  return found == names.end() ? "" : found->second;
}

const std::set<std::string>& MediaFinder::Imported() {
  if (mImported) return *mImported;
  mImported.emplace();
  for (const fs::path& place : MediaPlaces(mFolders)) {
    for (const auto& [key, name] : NamesIn(place)) mImported->insert(name.substr(0, name.rfind('.')));
  }
  return *mImported;
}

// A yes only means that a search is worth it: one file in the sample's folder that isn't a sound
// is enough, whatever its name.
bool MediaFinder::MayHave(const fs::path& folder, const std::vector<std::string>& names) {
  const std::set<std::string>& imported = Imported();
  return !NamesIn(folder).empty() || std::any_of(names.begin(), names.end(), [&](const std::string& name) {
    return imported.contains(name);
  });
}

bool MediaFinder::Has(const std::string& samplePath, Media media) {
  const fs::path sample(samplePath);
  const bool video = media == Media::kVideo;
  if (video && VelmoraVideoMedia::SupportsPath(sample)) return true;
  const std::string link = sample.filename().string() + (video ? ".vlink" : ".ilink");
  // Only a sample with a link pays for the full question, which opens the link and checks where it
  // leads. For the others the folder lists are enough.
  if (!FileIn(sample.parent_path(), link).empty()) {
    return video ? FindVideoOfSample(samplePath, mFolders).has_value()
                 : FindImageOfSample(samplePath, mFolders).has_value();
  }
  return (video ? kVideos : kImages).Find(sample, mFolders, *this).has_value();
}

std::string RememberVideo(const std::string& samplePath, const VideoLink& link) {
  std::string error;
  WriteFile(LinkPath(samplePath, ".vlink"),
            link.path + "\n" + NumberText(link.start) + "\n" + NumberText(link.end) + "\n", &error);
  return error;
}

std::string RememberImage(const std::string& samplePath, const std::string& imagePath,
                          const ImageSampleParameters* parameters, PictureTurn turn) {
  std::string text = imagePath + "\n", error;
  if (parameters) {
    ForEachParameter(*parameters, [&](const auto& value) { text += NumberText(value) + "\n"; });
    // Readers take a missing line as upright, so that one needn't be written.
    if (turn != kUpright) text += NumberText(turn) + "\n";
  }
  WriteFile(LinkPath(samplePath, ".ilink"), text, &error);
  return error;
}

std::optional<std::string> CopyToMediaLibrary(const fs::path& source, const fs::path& library,
                                              const char* namelessStem, std::string* error) {
  std::error_code status;
  // Compares the folders themselves, so another spelling of the library's path counts too. If it
  // can't be asked, the file is treated as one from elsewhere.
  if (fs::equivalent(source.parent_path(), library, status)) return source.string();
  std::string stem(CutUtf8(source.stem().string(), kLongestStem));
  const std::string ending = source.extension().string();
  if (stem.empty()) stem = namelessStem;
  fs::path target = library / (stem + ending);
  // The status of the link itself is asked, so a link that leads nowhere still takes its name. If
  // "clip.mp4" is another film, "clip_1.mp4" is tried, then "clip_2.mp4"; importing the same film
  // again ends at its earlier copy.
  for (int number = 1; fs::exists(fs::symlink_status(target, status)); ++number) {
    if (HaveSameContent(target, source)) return target.string();
    target = library / (stem + "_" + std::to_string(number) + ending);
  }
  return CopyFile(source, target, error) ? std::optional(target.string()) : std::nullopt;
}
