/*
 * Tells films and pictures by the lower-cased extension of the path; a picture that isn't known by
 * its extension is opened and recognised by its first three bytes.
 */
#include "instrument/media/supported_files.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "support/files.h"
#include "support/text.h"

namespace {

template <size_t N>
bool EndsInOneOf(const std::filesystem::path& path, const std::string_view (&endings)[N]) {
  // The ending keeps its dot, as the lists do. A path without an extension gives an empty string,
  // which is in neither list.
  const std::string ending = LowerAscii(path.extension().string());
  return std::find(std::begin(endings), std::end(endings), ending) != std::end(endings);
}

constexpr std::string_view kFilms[] = {".mp4", ".mov", ".m4v", ".webm", ".avi", ".3gp", ".3g2"};
constexpr std::string_view kPictures[] = {".jpeg", ".jpg", ".jpe", ".jfif", ".png", ".heif", ".heic", ".svg"};

}  // namespace

bool VelmoraVideoMedia::SupportsPath(const std::filesystem::path& path) {
  return EndsInOneOf(path, kFilms);
}

bool SupportsPicturePath(const std::filesystem::path& path) {
  if (EndsInOneOf(path, kPictures)) return true;
  InputFile file;
  char start[3] = {};
  return !path.empty() && file.Open(path) && file.ReadAt(0, start, 3) == 3 &&
         std::memcmp(start, "\xFF\xD8\xFF", 3) == 0;
}
