/*
 * Lets libavformat read a file through this object's own callbacks instead of opening it by
 * itself. Open sets up the file, the buffer, the input and the context in this order; Read and
 * Seek share mPosition, and Close undoes whatever part of this exists, also after a failed Open.
 */
#include "support/decoding/media_file.h"

#include <cerrno>
#include <mutex>
#include <utility>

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

  if (!mFile.Open(path, error)) return false;
  auto* buffer = static_cast<uint8_t*>(av_malloc(kBufferSize));
  mInput = buffer ? avio_alloc_context(buffer, kBufferSize, 0, this, &Read, nullptr, &Seek) : nullptr;
  mContext = mInput ? avformat_alloc_context() : nullptr;
  if (!mContext) {
    // Without an input nobody else owns the buffer yet; once there is one, Close frees it.
    if (!mInput) av_free(buffer);
    return fail(FileError("open", path, ENOMEM));
  }
  mContext->pb = mInput;
  mContext->io_open = &OpenNothingElse;
  mContext->format_whitelist = av_strdup(kContainers);
  // The ending helps to recognise some formats; the rest of the name must not be taken for an address.
  const std::string name = "media" + path.extension().string();
  // On failure this frees the context and sets mContext to null, so the Close in fail doesn't free
  // it twice.
  if (avformat_open_input(&mContext, name.c_str(), nullptr, nullptr) != 0 ||
      avformat_find_stream_info(mContext, nullptr) < 0) {
    return fail("\"" + path.filename().string() + "\" is no sound or film that can be read.");
  }
  return true;
}

void MediaFile::Close() {
  avformat_close_input(&mContext);
  // Taken from the input, as libavformat may have replaced the buffer that Open allocated. It has
  // to go before the input, which doesn't free it.
  if (mInput) av_freep(&mInput->buffer);
  avio_context_free(&mInput);
  mFile.Close();
  mPosition = 0;
}

int MediaFile::Read(void* self, uint8_t* target, int size) {
  auto* file = static_cast<MediaFile*>(self);
  if (file->mStopped) return AVERROR_EXIT;
  const int64_t count = file->mFile.ReadAt(file->mPosition, target, size);
  // Zero bytes must be turned into AVERROR_EOF, since libavformat expects that at the end instead
  // of 0.
  if (count <= 0) return count < 0 ? AVERROR(errno) : AVERROR_EOF;
  file->mPosition += count;
  return static_cast<int>(count);
}

int64_t MediaFile::Seek(void* self, int64_t offset, int whence) {
  auto* file = static_cast<MediaFile*>(self);
  const auto size = static_cast<int64_t>(file->mFile.Size());
  // AVSEEK_FORCE is only a flag on top of the mode. AVSEEK_SIZE asks for the size and leaves the
  // position alone.
  switch (whence & ~AVSEEK_FORCE) {
    case AVSEEK_SIZE:
      return size;
    case SEEK_SET:
      break;
    case SEEK_CUR:
      offset += file->mPosition;
      break;
    case SEEK_END:
      offset += size;
      break;
    default:
      return AVERROR(EINVAL);
  }
  if (offset < 0) return AVERROR(EINVAL);
  return file->mPosition = offset;
}
