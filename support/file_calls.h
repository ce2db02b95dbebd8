#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <filesystem>

// The system's calls on files, for those who write files.

// Also when a thread's signal interrupts the call.
template <class F>
auto Retry(F&& call) {
  decltype(call()) result;
  do {
    result = call();
  } while (result < 0 && errno == EINTR);
  return result;
}

// All of it, or -1 with errno.
inline int WriteAll(int file, uint64_t position, const void* data, size_t size) {
  const auto* bytes = static_cast<const char*>(data);
  while (size > 0) {
    const ssize_t written = Retry([&] { return pwrite(file, bytes, size, static_cast<off_t>(position)); });
    if (written == 0) errno = ENOSPC;
    if (written <= 0) return -1;
    bytes += written;
    size -= written;
    position += written;
  }
  return 0;
}

// Fewer bytes only at the end of the file; -1 with errno.
inline int64_t ReadAll(int file, uint64_t position, void* target, size_t size) {
  auto* bytes = static_cast<char*>(target);
  size_t done = 0;
  while (done < size) {
    const ssize_t count =
        Retry([&] { return pread(file, bytes + done, size - done, static_cast<off_t>(position + done)); });
    if (count < 0) return -1;
    if (count == 0) break;
    done += count;
  }
  return static_cast<int64_t>(done);
}

// Makes the new name last through a power failure. Some file systems can't, and need no more than this try.
inline void FlushFolder(const std::filesystem::path& folder) {
  const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (file < 0) return;
  fsync(file);
  close(file);
}
