/*
 * Turns an opened container into the facts that playing needs: the stream with the pictures, their
 * upright size, their rates, and the times of pictures and sound on one clock. ReadFilmFacts finds
 * the stream first, because rates, size and times are read from it, and goes on to the times only
 * when the size is acceptable. An end is sought in the index, then in the packets, then in the
 * header's claim. Either failure shows in the end as a duration that isn't above zero.
 */
#include "instrument/media/films/film_facts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "instrument/media/supported_files.h"

namespace {

// Minus infinity loses against any real time in std::max and fails std::isfinite, so an unknown
// time needs no flag of its own.
constexpr double kUnknown = -std::numeric_limits<double>::infinity();
constexpr int kLongestSide = 8192;

double Seconds(const AVStream& stream, int64_t time) {
  return time == AV_NOPTS_VALUE ? kUnknown : static_cast<double>(time) * av_q2d(stream.time_base);
}

// Gives the first stream of the type for which libav has a decoder, so a track that can't be
// decoded is passed over for a later one; -1 if there is none.
int FindStream(const AVFormatContext& file, AVMediaType type) {
  for (unsigned i = 0; i < file.nb_streams; ++i) {
    const AVStream& stream = *file.streams[i];
    // A song's cover is no film.
    if (stream.codecpar->codec_type == type && !(stream.disposition & AV_DISPOSITION_ATTACHED_PIC) &&
        avcodec_find_decoder(stream.codecpar->codec_id))
      return static_cast<int>(i);
  }
  return -1;
}

// The matrix maps places of the decoded picture to those of the upright one.
PictureTurn TurnOf(const AVStream& stream) {
  size_t size = 0;
  const uint8_t* data = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
  int32_t matrix[9];
  if (!data || size < sizeof(matrix)) return kUpright;
  std::memcpy(matrix, data, sizeof(matrix));
  // Taken as 64 bits, so that neither std::abs of the smallest 32-bit value nor the sums below can
  // overflow.
  const int64_t xToX = matrix[0], xToY = matrix[1], yToX = matrix[3], yToY = matrix[4];
  // The heavier pair decides, so a slightly slanted matrix falls to the nearest quarter turn. With
  // xToY = 65536, yToX = -65536 and zeros elsewhere, the axes are exchanged and only rows is set:
  // 0 | 2 | 4 = 6.
  const bool exchange = std::abs(xToY) + std::abs(yToX) > std::abs(xToX) + std::abs(yToY);
  const bool columns = (exchange ? xToY : xToX) < 0, rows = (exchange ? yToX : yToY) < 0;
  return static_cast<PictureTurn>(columns | rows << 1 | exchange << 2);
}

bool ReadSize(AVFormatContext& file, FilmFacts& facts) {
  AVStream& stream = *file.streams[facts.stream];
  const int width = stream.codecpar->width, height = stream.codecpar->height;
  if (width <= 0 || height <= 0 || width > kLongestSide || height > kLongestSide) return false;
  facts.info.width = width;
  facts.info.height = height;
  const AVRational shape = av_guess_sample_aspect_ratio(&file, &stream, nullptr);
  // Stretches the width to square pixels: 720 x 576 with a shape of 16:15 becomes 768 x 576. A
  // shape that leads to an absurd width is ignored and the coded width stays.
  if (shape.num > 0 && shape.den > 0) {
    const double wide = width * av_q2d(shape);
    if (wide >= 1 && wide <= kLongestSide) facts.info.width = static_cast<int32_t>(std::lround(wide));
  }
  facts.turn = TurnOf(stream);
  // Bit 4 means exchanged axes. This has to follow the stretching, since the pixel shape belongs
  // to the picture as it is decoded.
  if (facts.turn & 4) std::swap(facts.info.width, facts.info.height);
  return true;
}

void ReadRates(const AVStream& stream, FilmFacts& facts) {
  const auto rate = [](AVRational value, double otherwise) {
    return value.num > 0 && value.den > 0 ? av_q2d(value) : otherwise;
  };
  // The average rate counts first, then r_frame_rate, and 30 if the file names neither.
  facts.info.frameRate = rate(stream.avg_frame_rate, rate(stream.r_frame_rate, 30));
  facts.finestRate = rate(stream.r_frame_rate, facts.info.frameRate);
}

// The end of each stream by the time stamps that are really there, from the last key picture on.
std::vector<double> ReadEnds(AVFormatContext& file, int pictures) {
  std::vector<double> ends(file.nb_streams, kUnknown);
  AVPacket* packet = av_packet_alloc();
  if (!packet) return ends;
  // Asking for the latest possible time backwards leads to the last key picture, so only the tail
  // is read. If the seek fails, reading goes on from where the file stands, and a stream without
  // packets from there on stays unknown.
  av_seek_frame(&file, pictures, std::numeric_limits<int64_t>::max(), AVSEEK_FLAG_BACKWARD);
  while (av_read_frame(&file, packet) >= 0) {
    const AVStream& stream = *file.streams[packet->stream_index];
    const int64_t time = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
    // Packets come in decoding order, so the last one read need not be the last one shown; hence
    // the maximum.
    double& end = ends[packet->stream_index];
    if (time != AV_NOPTS_VALUE)
      end = std::max(end, Seconds(stream, time) + packet->duration * av_q2d(stream.time_base));
    av_packet_unref(packet);
  }
  av_packet_free(&packet);
  return ends;
}

// Where the last packet ends that lies inside the file, if its header lists them all.
double IndexedEnd(AVFormatContext& file, AVStream& stream, double claimed) {
  constexpr double kLongestPicture = 60;  // seconds; more than that after the last packet is a lie
  const int64_t size = avio_size(file.pb);
  const int count = avformat_index_get_entries_count(&stream);
  // An index with less than half of the promised frames says nothing about the end.
  if (stream.nb_frames <= 0 || count < stream.nb_frames / 2) return kUnknown;
  int last = count - 1;
  const AVIndexEntry* entry = nullptr;
  // Goes back over entries that reach beyond the end of the file, as in one that was cut off. If
  // the size can't be told it is negative, no entry fits, and the end is unknown.
  for (; last >= 0; --last) {
    entry = avformat_index_get_entry(&stream, last);
    if (entry->pos + entry->size <= size) break;
  }
  // The estimate below needs an entry before the last one.
  if (last < 1) return kUnknown;
  const double begin = Seconds(stream, entry->timestamp);
  // The claim is believed only if no entry was cut off and it lies less than a minute after the
  // last one begins. Otherwise the last picture is taken to last as long as the one before: begins
  // of 9.96 and 10.00 give an end of 10.04.
  if (last == count - 1 && claimed >= begin && claimed - begin < kLongestPicture) return claimed;
  return 2 * begin - Seconds(stream, avformat_index_get_entry(&stream, last - 1)->timestamp);
}

// The time of one stream on the film's clock.
struct Range {
  double start = kUnknown, end = kUnknown;
  bool IsKnown() const { return std::isfinite(start) && std::isfinite(end) && end > start; }
};

// Headers may lie, and films that were written to a pipe have no length. So what is there counts.
void ReadTimes(AVFormatContext& file, FilmFacts& facts) {
  const int sound = FindStream(file, AVMEDIA_TYPE_AUDIO);
  std::vector<double> read;
  // Tries the sources of an end from the cheapest to the least reliable. The packets are read once
  // at most, and both streams share the result. A missing duration makes the claim minus infinity,
  // which no check accepts.
  const auto rangeOf = [&](int index) {
    Range range;
    if (index < 0) return range;
    AVStream& stream = *file.streams[index];
    range.start = Seconds(stream, stream.start_time);
    if (!std::isfinite(range.start)) range.start = 0;
    const double claimed = range.start + Seconds(stream, stream.duration);
    range.end = IndexedEnd(file, stream, claimed);
    if (!range.IsKnown()) {
      if (read.empty()) read = ReadEnds(file, facts.stream);
      range.end = read[index];
    }
    if (!range.IsKnown()) range.end = claimed;
    return range;
  };
  Range pictures = rangeOf(facts.stream), audio = rangeOf(sound);
  // Parts cut out of a long recording may keep its clock.
  facts.start = std::max(0.0, audio.IsKnown() ? std::min(pictures.start, audio.start) : pictures.start);

  VelmoraVideoMedia::Info& info = facts.info;
  // Moves a range to the film's clock and lets the duration grow to cover it. Pictures from 10 to
  // 70 and sound from 9.5 to 69 start the film at 9.5: the pictures begin at 0.5 and last 60, the
  // sound begins at 0 and lasts 59.5, and the film lasts 60.5. What lies before zero on the file's
  // clock is cut off.
  const auto place = [&](Range range, double& start, double& duration) {
    if (!range.IsKnown()) return;
    start = std::max(0.0, range.start - facts.start);
    duration = range.end - facts.start - start;
    info.duration = std::max(info.duration, start + duration);
  };
  place(pictures, info.videoStart, info.videoDuration);
  place(audio, info.audioStart, info.audioDuration);
  // Pictures without a known range count as lasting for the whole film.
  if (info.videoDuration <= 0) info.videoDuration = info.duration;
}

}  // namespace

// What can't be read is left to those who say why.
bool VelmoraVideoMedia::IsFilm(const std::filesystem::path& path) {
  MediaFile file;
  // The path is asked first, so unsupported files aren't opened at all.
  return SupportsPath(path) && (!file.Open(path) || FindStream(*file.Context(), AVMEDIA_TYPE_VIDEO) >= 0);
}

bool ReadFilmFacts(const MediaFile& file, FilmFacts& facts, std::string& error) {
  AVFormatContext& context = *file.Context();
  facts = {};
  facts.stream = FindStream(context, AVMEDIA_TYPE_VIDEO);
  if (facts.stream < 0) {
    error = "The selected file does not contain a video track.";
    return false;
  }
  ReadRates(*context.streams[facts.stream], facts);
  if (ReadSize(context, facts)) ReadTimes(context, facts);
  if (facts.info.duration > 0) return true;
  error = "The selected video has invalid dimensions or duration.";
  return false;
}
