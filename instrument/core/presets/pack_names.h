#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

struct DataFolders;

// What those who write packs and those who read them agree on. A pack is a zip archive with presets, and with
// the samples of each preset name in a folder: "Bass/Deep.fxp", "samples/Deep/kick.wav". Within its pack a
// preset calls its samples by their bare names.

inline constexpr std::string_view kPackSamples = "samples/";
inline constexpr size_t kLongestMediaLink = 64 * 1024;

std::string WithSlashes(std::string path);  // in place of backslashes
std::string FileNameOf(const std::string& path);

// Samples that come with the program aren't packed: everybody has them. Their folder has many names.
bool IsFactorySamplePath(const std::string& path, const DataFolders& folders);

// What a pack may bring: sound, films, pictures, and the links between them.
bool IsMediaName(std::string_view name);
// The same of a file that is there, by what it holds. Presets come from anywhere, and what one calls its
// sample could be a private letter.
bool IsMediaFile(const std::filesystem::path& file);

// Small files beside samples that name the film or picture they were made from, in their first line.
bool IsMediaLink(std::string_view name);
std::string WithLinkedPath(std::string_view link,
                           const std::function<std::string(const std::string& path)>& newPath);
