/*
 * Compares files piece by piece, and uses that to copy a file into a folder only if no equal one
 * is found under the names that are tried.
 */
#include "support/kept_copy.h"

#include "support/files.h"

namespace fs = std::filesystem;

bool HaveSameContent(const fs::path& a, const fs::path& b) {
  constexpr size_t kPiece = 1 << 16;
  InputFile files[2];
  if (!files[0].Open(a) || !files[1].Open(b) || files[0].Size() != files[1].Size()) return false;
  std::string pieces[2] = {std::string(kPiece, 0), std::string(kPiece, 0)};
  for (uint64_t at = 0; at < files[0].Size(); at += kPiece) {
    int64_t read[2];
    for (int i = 0; i < 2; ++i) read[i] = files[i].ReadAt(at, pieces[i].data(), kPiece);
    // A short last piece leaves old bytes behind it in both buffers. They were equal in the round
    // before, so whole buffers can be compared.
    if (read[0] <= 0 || read[0] != read[1] || pieces[0] != pieces[1]) return false;
  }
  return true;
}

std::optional<fs::path> KeepCopy(const fs::path& file, const fs::path& folder, std::string* error) {
  std::error_code status;
  const fs::path copy = FreePath(folder / file.filename(), [&](const fs::path& path) {
    return fs::exists(fs::symlink_status(path, status)) && !HaveSameContent(path, file);
  });
  // FreePath passes over existing files with other content, so one that exists here is an equal
  // copy.
  if (fs::exists(copy, status) || CopyFile(file, copy, error)) return copy;
  return std::nullopt;
}
