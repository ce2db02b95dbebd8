#include "support/decoding/media_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <mutex>
#include <utility>

#include "support/files.h"

extern "C" {
#include <libavformat/avformat.h>
}

namespace {

// By the names of their readers; "mov" is also MP4 and M4A, "matroska" is also WebM.
constexpr const char* kContainers = "wav,aiff,mp3,flac,ogg,caf,mov,matroska,avi";
constexpr int kBufferSize = 64 * 1024;

int OpenNothingElse(AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
  return AVERROR(EPERM);
}

}  // namespace

bool MediaFile::Open(const std::filesystem::path& path, std::string* error) {
  Close();
  const auto fail = [&](std::string text) {
    if (error) *error = std::move(text);
    Close();
    return false;
  };
  static std::once_flag quiet;
  std::call_once(quiet, [] { av_log_set_level(AV_LOG_QUIET); });

  mFile = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);  // a pipe without a writer would block
  struct stat info {};
  if (mFile < 0 || fstat(mFile, &info) != 0) return fail(FileError("open", path, errno));
  if (!S_ISREG(info.st_mode)) return fail(FileError("open", path, S_ISDIR(info.st_mode) ? EISDIR : EINVAL));

  auto* buffer = static_cast<uint8_t*>(av_malloc(kBufferSize));
  mInput = buffer ? avio_alloc_context(buffer, kBufferSize, 0, this, &Read, nullptr, &Seek) : nullptr;
  mContext = mInput ? avformat_alloc_context() : nullptr;
  if (!mContext) {
    if (!mInput) av_free(buffer);
    return fail(FileError("open", path, ENOMEM));
  }
  mContext->pb = mInput;
  mContext->io_open = &OpenNothingElse;
  mContext->format_whitelist = av_strdup(kContainers);
  // The ending helps to recognise some formats; the rest of the name must not be taken for an address.
  const std::string name = "media" + path.extension().string();
  if (avformat_open_input(&mContext, name.c_str(), nullptr, nullptr) != 0 ||
      avformat_find_stream_info(mContext, nullptr) < 0) {
    return fail("\"" + path.filename().string() + "\" is no sound or film that can be read.");
  }
  return true;
}

void MediaFile::Close() {
  avformat_close_input(&mContext);
  if (mInput) av_freep(&mInput->buffer);
  avio_context_free(&mInput);
  if (mFile >= 0) close(std::exchange(mFile, -1));
  mPosition = 0;
}

int MediaFile::Read(void* self, uint8_t* target, int size) {
  auto* file = static_cast<MediaFile*>(self);
  ssize_t count;
  do {
    count = pread(file->mFile, target, size, file->mPosition);
  } while (count < 0 && errno == EINTR);
  if (count < 0) return AVERROR(errno);
  if (count == 0) return AVERROR_EOF;
  file->mPosition += count;
  return static_cast<int>(count);
}

int64_t MediaFile::Seek(void* self, int64_t offset, int whence) {
  auto* file = static_cast<MediaFile*>(self);
  struct stat info {};
  if (fstat(file->mFile, &info) != 0) return AVERROR(errno);
  switch (whence & ~AVSEEK_FORCE) {
    case AVSEEK_SIZE:
      return info.st_size;
    case SEEK_SET:
      break;
    case SEEK_CUR:
      offset += file->mPosition;
      break;
    case SEEK_END:
      offset += info.st_size;
      break;
    default:
      return AVERROR(EINVAL);
  }
  if (offset < 0) return AVERROR(EINVAL);
  return file->mPosition = offset;
}
