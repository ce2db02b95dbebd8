#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

// Films, as the instrument sees them: a reader that gives the picture of any moment, a writer of MP4 files,
// and the values they exchange. Errors are sentences for the user. Whether a path is a film is told by
// "instrument/media/supported_files.h".
namespace VelmoraVideoMedia {

struct Frame {
  int32_t width = 0;
  int32_t height = 0;
  double time = 0;              // seconds of the film
  std::vector<uint8_t> pixels;  // R, G, B, A with colours premultiplied, top row first, no gaps

  // Everybody who takes a picture from elsewhere asks this first.
  bool IsWellFormed() const {
    return width > 0 && height > 0 && pixels.size() == static_cast<size_t>(width) * height * 4;
  }
};

// Times are in seconds.
struct Info {
  int32_t width = 0;  // of the pictures that the reader gives
  int32_t height = 0;
  double duration = 0;
  double frameRate = 30;
  double videoStart = 0, videoDuration = 0;
  double audioStart = 0, audioDuration = 0;  // both 0 without sound

  // A sample made from a film is its soundtrack: the moment of the film that belongs to a place in the
  // sample, 0 to 1. There always is a picture at that moment.
  double SourceSecondsForAudioNorm(double norm) const;
};

// One field of the video synth in output pixels; x1 and y1 lie just outside.
struct MatrixCell {
  int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

// Any thread may ask, several at once. The destructor waits for one picture at most.
class Reader {
 public:
  virtual ~Reader() = default;
  virtual const Info& GetInfo() const = 0;
  // The picture of that moment; may have to decode it first.
  virtual bool ReadFrame(double seconds, Frame& frame, std::string& error) = 0;
  // Asks for the pictures between two places in the film's sound, 0 to 1, to be decoded ahead. Returns at
  // once. Only for readers that were made with `prefetch` and a largest side.
  virtual void PrewarmRange(double startNorm, double endNorm) = 0;
  // Nobody wants anything any more: whoever waits for a picture gets none, and is free at once.
  virtual void Stop() = 0;
};

enum class AppendResult : int32_t {
  Accepted = 0,
  NotReady = 1,  // no room at the moment: the same again later
  Failed = 2
};

// One thread at a time. The film takes its place in Finish; until then, and when anything fails, an older one
// stays.
class Writer {
 public:
  virtual ~Writer() = default;  // aborts what isn't finished
  // Shown from frameIndex / fps seconds on.
  virtual AppendResult AppendVideoFrame(const Frame& frame, int64_t frameIndex, std::string& error) = 0;
  // Interleaved samples, heard from startFrame / sampleRate seconds on. A gap is silent.
  virtual AppendResult AppendAudio(const float* samples, int32_t frames, int64_t startFrame,
                                   std::string& error) = 0;
  virtual bool MarkVideoFinished(std::string& error) = 0;
  virtual bool MarkAudioFinished(std::string& error) = 0;
  virtual bool Finish(std::string& error) = 0;
  virtual void Abort() = 0;
};

// Null on failure. With `maxDimension` above 0 neither side of the pictures is longer. Such a reader may also
// `prefetch`: it decodes ahead and keeps what it decoded, for views in which people move about.
std::unique_ptr<Reader> CreateReader(const std::filesystem::path& path, std::string& error,
                                     int32_t maxDimension, bool prefetch);

// Null on failure. Sides become even; fps is 1 to 120; there are one or two channels.
std::unique_ptr<Writer> CreateWriter(const std::filesystem::path& path, int32_t width, int32_t height,
                                     int32_t fps, double sampleRate, int32_t channels, std::string& error);

}  // namespace VelmoraVideoMedia
