#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <string>

#include "support/files.h"

struct AVFormatContext;
struct AVIOContext;

// The one way to open a file with sound or film. Such files come from anywhere, so only regular files are
// read, only the containers that the instrument knows, and never another file or address that one of them
// names.
class MediaFile {
 public:
  MediaFile() = default;
  ~MediaFile() { Close(); }
  MediaFile(const MediaFile&) = delete;
  MediaFile& operator=(const MediaFile&) = delete;

  // Also looks for the streams. False with a sentence for the user.
  bool Open(const std::filesystem::path& path, std::string* error = nullptr);
  void Close();
  // [any thread] For good: reading fails from now on, so that whoever waits for it is free at once.
  void Stop() { mStopped = true; }

  // For libavformat's functions; null while closed. What its headers say may be a lie.
  AVFormatContext* Context() const { return mContext; }

 private:
  static int Read(void* self, uint8_t* target, int size);
  static int64_t Seek(void* self, int64_t offset, int whence);

  InputFile mFile;
  int64_t mPosition = 0;
  std::atomic<bool> mStopped{false};
  AVIOContext* mInput = nullptr;
  AVFormatContext* mContext = nullptr;
};
