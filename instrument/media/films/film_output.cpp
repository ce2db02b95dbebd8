/*
 * Muxes encoded packets into an MP4 that libav writes through the callbacks Write and Seek into a
 * SafeFile. The order is Open, AddStream for each encoder, Begin, Encode with a null frame last
 * for each stream, then Finish. Encoding itself runs outside the mutex; only handing a packet to
 * the muxer is locked, so encoders on several threads hardly hold each other up.
 */
#include "instrument/media/films/film_output.h"

#include <algorithm>
#include <cstdio>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

bool FilmOutput::Open(const std::filesystem::path& target) {
  constexpr int kBufferSize = 64 * 1024;
  av_log_set_level(AV_LOG_QUIET);  // encoders tell the terminal about themselves
  if (!mFile.Open(target)) return false;
  auto* buffer = static_cast<uint8_t*>(av_malloc(kBufferSize));
  mIo = buffer ? avio_alloc_context(buffer, kBufferSize, 1, this, nullptr, &Write, &Seek) : nullptr;
  // Once the context exists the buffer belongs to it; until then it has to be freed here.
  if (!mIo) av_free(buffer);
  if (!mIo || avformat_alloc_output_context2(&mContext, nullptr, "mp4", nullptr) < 0) return false;
  mContext->pb = mIo;
  return true;
}

int FilmOutput::AddStream(const AVCodecContext& encoder) {
  AVStream* stream = avformat_new_stream(mContext, nullptr);
  if (!stream || avcodec_parameters_from_context(stream->codecpar, &encoder) < 0) return -1;
  stream->time_base = encoder.time_base;
  stream->avg_frame_rate = encoder.framerate;
  return stream->index;
}

bool FilmOutput::Begin() {
  return avformat_write_header(mContext, nullptr) >= 0;
}

bool FilmOutput::Encode(AVCodecContext& encoder, int stream, const AVFrame* frame) {
  const OwnedPacket packet(av_packet_alloc());
  int result = packet ? avcodec_send_frame(&encoder, frame) : AVERROR(ENOMEM);
  // One frame may yield no packet or several. EAGAIN means that the encoder wants more input, EOF
  // that it is drained; both are success.
  while (result >= 0) {
    result = avcodec_receive_packet(&encoder, packet.get());
    if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return true;
    if (result < 0) break;
    // Without it the last picture would last no time.
    if (packet->duration == 0) packet->duration = 1;
    packet->stream_index = stream;
    const std::lock_guard lock(mMutex);
    // The muxer may have chosen another time base when it wrote the header, so the stream's own is
    // looked up here.
    av_packet_rescale_ts(packet.get(), encoder.time_base, mContext->streams[stream]->time_base);
    result = av_interleaved_write_frame(mContext, packet.get());
    if (mIo->error < 0) return false;
  }
  return false;
}

// A full disk may show as late as here.
bool FilmOutput::Finish() {
  const bool written = av_write_trailer(mContext) >= 0;
  avio_flush(mIo);
  // The flush has to come before this check, since bytes still in the buffer can fail too. Only a
  // file without any error is committed.
  const bool complete = written && mIo->error >= 0 && mFile.Commit();
  Abandon();
  return complete;
}

// Can be called repeatedly, as the pointers are null afterwards; the destructor relies on that
// after Finish.
void FilmOutput::Abandon() {
  avformat_free_context(mContext);
  mContext = nullptr;
  // Frees the buffer the context holds now, because libav may have replaced the one from Open, and
  // avio_context_free leaves it alone.
  if (mIo) av_freep(&mIo->buffer);
  avio_context_free(&mIo);
  mFile.Abandon();
}

int FilmOutput::Write(void* self, uint8_t* bytes, int size) {
  auto* output = static_cast<FilmOutput*>(self);
  SafeFile& file = output->mFile;
  // Appends at the end and overwrites elsewhere: the muxer goes back to fill in what it learns
  // late.
  const bool atEnd = output->mPosition == file.Size();
  if (!(atEnd ? file.Write(bytes, size) : file.WriteAt(output->mPosition, bytes, size))) return AVERROR(EIO);
  output->mPosition += size;
  return size;
}

int64_t FilmOutput::Seek(void* self, int64_t offset, int whence) {
  auto* output = static_cast<FilmOutput*>(self);
  const auto size = static_cast<int64_t>(output->mFile.Size());
  // Only a question for the size; the position must not move.
  if (whence & AVSEEK_SIZE) return size;
  if (whence == SEEK_CUR) offset += static_cast<int64_t>(output->mPosition);
  if (whence == SEEK_END) offset += size;
  if (offset < 0 || offset > size) return AVERROR(EINVAL);
  output->mPosition = offset;
  return offset;
}
