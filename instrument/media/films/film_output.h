#pragma once

#include <filesystem>
#include <mutex>
#include <string>

#include "instrument/media/films/libav.h"
#include "support/files.h"

struct AVIOContext;

// An MP4 file that is being written, with its encoders' packets in the order that players wish. It takes its
// place when it is complete. Each encoder may have a thread of its own.
class FilmOutput {
 public:
  FilmOutput() = default;
  ~FilmOutput() { Abandon(); }
  FilmOutput(const FilmOutput&) = delete;
  FilmOutput& operator=(const FilmOutput&) = delete;

  bool Open(const std::filesystem::path& target);
  // For opened encoders with global headers, all before Begin. Gives the stream's number.
  int AddStream(const AVCodecContext& encoder);
  bool Begin();
  // Null ends the stream: what the encoder still holds comes out.
  bool Encode(AVCodecContext& encoder, int stream, const AVFrame* frame);
  bool Finish();
  void Abandon();

  // Why the file couldn't be written; empty when something else was wrong.
  std::string Error() const {
    const std::lock_guard lock(mMutex);
    return mFile.Error();
  }

 private:
  static int Write(void* self, uint8_t* bytes, int size);
  static int64_t Seek(void* self, int64_t offset, int whence);

  mutable std::mutex mMutex;  // for all below while encoders work
  SafeFile mFile;
  uint64_t mPosition = 0;
  AVIOContext* mIo = nullptr;
  AVFormatContext* mContext = nullptr;
};
