#include "support/decoding/decode_audio.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <limits>
#include <new>
#include <optional>

#include "support/decoding/media_file.h"
#include "support/worker_queue.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace {

template <class T, void (*Free)(T**)>
struct Freed {
  void operator()(T* object) const { Free(&object); }
};
using Codec = std::unique_ptr<AVCodecContext, Freed<AVCodecContext, avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Freed<AVPacket, av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Freed<AVFrame, av_frame_free>>;

float ToFloat(uint8_t x) {
  return (x - 128) / 128.0f;
}
float ToFloat(int16_t x) {
  return x / 32768.0f;
}
float ToFloat(int32_t x) {
  return static_cast<float>(x * 0x1p-31);
}
float ToFloat(int64_t x) {
  return static_cast<float>(static_cast<double>(x) * 0x1p-63);
}
float ToFloat(float x) {
  return std::isfinite(x) ? x : 0;
}
float ToFloat(double x) {
  return ToFloat(static_cast<float>(x));
}

// Into `channels` interleaved ones. A frame with fewer repeats its last one.
template <class T>
void Interleave(const AVFrame& frame, bool planar, int channels, float* target) {
  const int own = frame.ch_layout.nb_channels;
  for (int c = 0; c < channels; ++c) {
    const int from = std::min(c, own - 1);
    const auto* source =
        reinterpret_cast<const T*>(frame.extended_data[planar ? from : 0]) + (planar ? 0 : from);
    const int step = planar ? 1 : own;
    for (int i = 0; i < frame.nb_samples; ++i) target[i * channels + c] = ToFloat(source[i * step]);
  }
}

bool Interleave(const AVFrame& frame, int channels, float* target) {
  const auto format = static_cast<AVSampleFormat>(frame.format);
  const bool planar = av_sample_fmt_is_planar(format);
  switch (av_get_packed_sample_fmt(format)) {
    case AV_SAMPLE_FMT_U8:
      return Interleave<uint8_t>(frame, planar, channels, target), true;
    case AV_SAMPLE_FMT_S16:
      return Interleave<int16_t>(frame, planar, channels, target), true;
    case AV_SAMPLE_FMT_S32:
      return Interleave<int32_t>(frame, planar, channels, target), true;
    case AV_SAMPLE_FMT_S64:
      return Interleave<int64_t>(frame, planar, channels, target), true;
    case AV_SAMPLE_FMT_FLT:
      return Interleave<float>(frame, planar, channels, target), true;
    case AV_SAMPLE_FMT_DBL:
      return Interleave<double>(frame, planar, channels, target), true;
    default:
      return false;
  }
}

// The first stream with sound that can be decoded; all others are skipped while reading.
int ChooseStream(AVFormatContext& file) {
  int chosen = -1;
  for (unsigned i = 0; i < file.nb_streams; ++i) {
    const AVCodecParameters& parameters = *file.streams[i]->codecpar;
    const bool fits = chosen < 0 && parameters.codec_type == AVMEDIA_TYPE_AUDIO &&
                      avcodec_find_decoder(parameters.codec_id) != nullptr;
    if (fits) chosen = static_cast<int>(i);
    file.streams[i]->discard = fits ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
  }
  return chosen;
}

Codec OpenDecoder(const AVStream& stream) {
  const AVCodec* decoder = avcodec_find_decoder(stream.codecpar->codec_id);
  Codec codec(avcodec_alloc_context3(decoder));
  if (!codec || avcodec_parameters_to_context(codec.get(), stream.codecpar) < 0) return nullptr;
  codec->pkt_timebase = stream.time_base;  // needed to leave out what the encoder added
  codec->thread_count = 1;
  return avcodec_open2(codec.get(), decoder, nullptr) == 0 ? std::move(codec) : nullptr;
}

bool IsLossless(const AVStream& stream) {
  const AVCodecDescriptor* codec = avcodec_descriptor_get(stream.codecpar->codec_id);
  return !codec || (codec->props & AV_CODEC_PROP_LOSSLESS);
}

// Passes decoded frames on as pieces, each one when the next is there: the last one may have to be cut.
class Output {
 public:
  Output(const std::function<bool(const AudioPiece&)>& sink, int64_t mostSamples, bool isLossless)
      : mSink(sink), mMostSamples(mostSamples), mIsLossless(isLossless) {}

  // False ends the decoding.
  bool Take(const AVFrame& frame) {
    if (frame.nb_samples <= 0 || frame.ch_layout.nb_channels <= 0 || frame.sample_rate <= 0) return true;
    if (mFrames == 0) {
      mPiece.channels = frame.ch_layout.nb_channels;
      mPiece.sampleRate = frame.sample_rate;
    }
    if (!Pass() || frame.sample_rate != mPiece.sampleRate) return false;  // another recording begins
    if (!Count(frame.nb_samples)) return false;
    mSamples.resize(static_cast<size_t>(frame.nb_samples) * mPiece.channels);
    if (!Interleave(frame, mPiece.channels, mSamples.data())) return false;
    // Damaged MP3 and AAC packets can turn into thunder, a million times louder than music.
    constexpr float kLoudest = 4;
    if (!mIsLossless) {
      for (float& x : mSamples) x = std::clamp(x, -kLoudest, kLoudest);
    }
    mPiece.samples = mSamples.data();
    mPiece.frames = frame.nb_samples;
    return true;
  }
  // A stretch that the file leaves out.
  bool TakeSilence(int64_t frames) {
    if (!Pass() || !Count(frames)) return false;
    mSamples.assign(static_cast<size_t>(std::min<int64_t>(frames, kSilence)) * mPiece.channels, 0);
    mPiece.samples = mSamples.data();
    while (frames > 0) {
      mPiece.frames = static_cast<int32_t>(std::min<int64_t>(frames, kSilence));
      frames -= mPiece.frames;
      if (!Pass()) return false;
    }
    return true;
  }
  // Encoders that work in blocks fill up the last one. `frames` is the sound's true length, if known.
  void Finish(std::optional<int64_t> frames) {
    if (frames && *frames < mFrames && mFrames - *frames < mPiece.frames) {
      mPiece.frames -= static_cast<int32_t>(mFrames - *frames);
    }
    Pass();
  }
  void SetFileLength(double seconds) { mPiece.fileSeconds = seconds; }
  int64_t Frames() const { return mFrames; }
  bool TooLong() const { return mTooLong; }

 private:
  static constexpr int kSilence = 4096;  // frames a piece

  bool Count(int64_t frames) {
    mFrames += frames;
    mTooLong = mFrames > std::numeric_limits<int32_t>::max() || mFrames * mPiece.channels > mMostSamples;
    return !mTooLong;
  }
  bool Pass() {
    const AudioPiece piece = mPiece;
    mPiece.frames = 0;
    return piece.frames == 0 || mSink(piece);
  }

  const std::function<bool(const AudioPiece&)>& mSink;
  const int64_t mMostSamples;
  const bool mIsLossless;
  std::vector<float> mSamples;
  AudioPiece mPiece{};
  int64_t mFrames = 0;
  bool mTooLong = false;
};

// Films may leave out stretches of their sound, like those that were muted. Closed up, all that follows would
// come before its pictures. Ogg has no such stretches, but often odd time stamps: other players don't mind
// them.
class Holes {
 public:
  Holes(const AVFormatContext& file, const AVStream& stream) : mSeconds(av_q2d(stream.time_base)) {
    if (std::string_view(file.iformat->name) == "ogg") return;
    for (unsigned i = 0; i < file.nb_streams; ++i) {
      const AVStream& other = *file.streams[i];
      const bool isFilm = other.codecpar->codec_type == AVMEDIA_TYPE_VIDEO &&
                          !(other.disposition & AV_DISPOSITION_ATTACHED_PIC);
      if (isFilm && file.duration > 0) mLongest = static_cast<double>(file.duration) / AV_TIME_BASE;
    }
  }

  // Frames that are missing before this one, when `taken` are there. Never beyond the film's length.
  int64_t Before(const AVFrame& frame, int64_t taken) {
    constexpr double kShortest = 0.04;  // seconds; less is only written inaccurately
    if (frame.best_effort_timestamp == AV_NOPTS_VALUE || frame.sample_rate <= 0) return 0;
    const double begin = static_cast<double>(frame.best_effort_timestamp) * mSeconds;
    const double hole = taken > 0 ? begin - mEnd : 0;
    mEnd = begin + static_cast<double>(frame.nb_samples) / frame.sample_rate;
    if (!(hole > kShortest)) return 0;
    const double room = mLongest - static_cast<double>(taken + frame.nb_samples) / frame.sample_rate;
    return std::llround(std::clamp(room, 0.0, hole) * frame.sample_rate);
  }

 private:
  const double mSeconds;  // a time stamp's unit
  double mLongest = 0;    // the film; 0 for all other sounds
  double mEnd = 0;        // of the last frame
};

// What the file says, where that is exact to the sample and the codec needs it.
std::optional<int64_t> LengthInFrames(const AVFormatContext& file, const AVStream& stream, int sampleRate) {
  if (IsLossless(stream)) return std::nullopt;
  // Loops in M4A files often carry it as a text: zero, frames added in front, frames added behind, length.
  const AVDictionaryEntry* text = av_dict_get(file.metadata, "iTunSMPB", nullptr, 0);
  long long length = 0;
  if (text && std::sscanf(text->value, "%*x %*x %*x %llx", &length) == 1 && length > 0) return length;
  const bool exact = stream.time_base.num == 1 && stream.time_base.den == sampleRate;
  return exact && stream.duration > 0 ? std::optional(stream.duration) : std::nullopt;
}

// A damaged packet is skipped; a null one asks for what the decoder still holds.
bool DecodePacket(AVCodecContext& codec, const AVPacket* packet, AVFrame& frame, Holes& holes,
                  Output& output) {
  if (avcodec_send_packet(&codec, packet) < 0) return true;
  while (avcodec_receive_frame(&codec, &frame) == 0) {
    const int64_t missing = holes.Before(frame, output.Frames());
    if (missing > 0 && !output.TakeSilence(missing)) return false;
    if (!output.Take(frame)) return false;
  }
  return true;
}

// As fit into half of the free memory: while a sound grows, it takes twice its size for a moment, and more
// would end the program instead of the loading.
int64_t MostSamples() {
  std::ifstream info("/proc/meminfo");
  std::string name;
  for (int64_t kilobytes = 0; info >> name >> kilobytes; info.ignore(64, '\n')) {
    if (name == "MemAvailable:") return kilobytes * 1024 / 2 / static_cast<int64_t>(sizeof(float));
  }
  return int64_t{1} << 29;
}

bool Decode(const std::filesystem::path& path, const std::function<bool(const AudioPiece&)>& sink,
            int64_t mostSamples, std::string* error) try {
  const auto fail = [&](const std::string& text) {
    if (error) *error = text;
    return false;
  };
  MediaFile file;
  if (!file.Open(path, error)) return false;
  const int index = ChooseStream(*file.Context());
  if (index < 0) return fail("\"" + path.filename().string() + "\" has no sound.");
  const Codec codec = OpenDecoder(*file.Context()->streams[index]);
  const Packet packet(av_packet_alloc());
  const Frame frame(av_frame_alloc());
  if (!codec || !packet || !frame)
    return fail("The sound of \"" + path.filename().string() + "\" can't be read.");

  Output output(sink, mostSamples, IsLossless(*file.Context()->streams[index]));
  Holes holes(*file.Context(), *file.Context()->streams[index]);
  const int64_t length = file.Context()->duration;
  output.SetFileLength(length > 0 ? static_cast<double>(length) / AV_TIME_BASE : 0);
  bool goOn = true;
  while (goOn && !IsJobStopped() && av_read_frame(file.Context(), packet.get()) >= 0) {
    if (packet->stream_index == index) goOn = DecodePacket(*codec, packet.get(), *frame, holes, output);
    av_packet_unref(packet.get());
  }
  if (IsJobStopped()) return fail("\"" + path.filename().string() + "\" isn't wanted any more.");
  if (goOn && DecodePacket(*codec, nullptr, *frame, holes, output)) {
    output.Finish(LengthInFrames(*file.Context(), *file.Context()->streams[index], codec->sample_rate));
  }
  if (output.TooLong()) return fail("\"" + path.filename().string() + "\" is too long to be loaded.");
  return output.Frames() > 0 || fail("\"" + path.filename().string() + "\" has no sound.");
} catch (const std::bad_alloc&) {
  if (error) *error = "\"" + path.filename().string() + "\" doesn't fit into the free memory.";
  return false;
}

}  // namespace

bool DecodeAudio(const std::filesystem::path& path, const std::function<bool(const AudioPiece&)>& sink,
                 std::string* error) {
  return Decode(path, sink, std::numeric_limits<int64_t>::max(), error);
}

bool DecodeAudio(const std::filesystem::path& path, DecodedAudio& audio, std::string* error) {
  DecodedAudio result;
  const auto sink = [&](const AudioPiece& piece) {
    const size_t count = static_cast<size_t>(piece.frames) * piece.channels;
    result.samples.insert(result.samples.end(), piece.samples, piece.samples + count);
    result.channels = piece.channels;
    result.sampleRate = piece.sampleRate;
    result.frames += piece.frames;
    return true;
  };
  if (!Decode(path, sink, MostSamples(), error)) return false;
  audio = std::move(result);
  return true;
}

namespace {

// The sides of a frame with more than two channels.
void MixToStereo(const float* frame, int channels, float& left, float& right) {
  double rest = 0;  // the sum of damaged samples may be larger than any float
  for (int c = 2; c < channels; ++c) rest += frame[c];
  rest /= channels - 2;
  left = static_cast<float>(0.5 * (frame[0] + rest));
  right = static_cast<float>(0.5 * (frame[1] + rest));
}

}  // namespace

std::shared_ptr<SampleBuffer> LoadSampleBuffer(const std::filesystem::path& path, KeepChannels keep,
                                               std::string* error, std::atomic<float>* progress) {
  std::vector<float> left, right;
  int channels = 1;
  double rate = 44100;
  const int64_t mostSamples = MostSamples();
  const auto begin = [&](const AudioPiece& piece) {
    channels = piece.channels;
    rate = piece.sampleRate;
    // A long sound that grows step by step would take twice its size.
    const double frames = std::min(1.01 * piece.fileSeconds * rate, static_cast<double>(mostSamples) / 2);
    left.reserve(static_cast<size_t>(frames));
    if (keep != KeepChannels::Mean && channels > 1) right.reserve(static_cast<size_t>(frames));
  };
  const auto sink = [&](const AudioPiece& piece) {
    if (left.empty()) begin(piece);
    const float* frame = piece.samples;
    for (int i = 0; i < piece.frames; ++i, frame += channels) {
      if (keep == KeepChannels::Stereo && channels > 2) {
        MixToStereo(frame, channels, left.emplace_back(), right.emplace_back());
        continue;
      }
      if (keep != KeepChannels::Mean) {
        left.push_back(frame[0]);
        if (channels > 1) right.push_back(frame[1]);
        continue;
      }
      double sum = 0;
      for (int c = 0; c < channels; ++c) sum += frame[c];
      left.push_back(static_cast<float>(sum * (1.0 / channels)));
    }
    if (progress && piece.fileSeconds > 0)
      *progress =
          std::min(static_cast<float>(static_cast<double>(left.size()) / rate / piece.fileSeconds), 1.f);
    return true;
  };
  if (!Decode(path, sink, mostSamples, error)) return nullptr;
  for (std::vector<float>* side : {&left, &right})
    if (side->capacity() > side->size() + side->size() / 16) side->shrink_to_fit();
  auto buffer = MakeSampleBuffer(std::move(left), std::move(right), rate);
  buffer->channelCount = keep == KeepChannels::FirstTwo ? channels : buffer->channelCount;
  return buffer;
}
