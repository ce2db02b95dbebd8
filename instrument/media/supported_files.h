#pragma once

#include <filesystem>

// Whether a file can be shown: the questions that decide what happens to a dropped file, and whether a sample
// may keep a film or a picture.

namespace VelmoraVideoMedia {
// By its name alone.
bool SupportsPath(const std::filesystem::path& path);
// And there is something to see: some hold only a sound. Opens the file.
bool IsFilm(const std::filesystem::path& path);
}  // namespace VelmoraVideoMedia

// By its name; else it may still begin like a JPEG.
bool SupportsPicturePath(const std::filesystem::path& path);
