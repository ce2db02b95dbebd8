#include "instrument/media/films/film_decoder.h"

#include <algorithm>
#include <cmath>
#include <utility>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace {

// Seconds. So far ahead it is quicker to go on than to look for a key picture.
constexpr double kNear = 0.5;
// Files don't always list all of their key pictures: beyond this, it is worth a look.
constexpr double kFar = 10;
// Enough for 8K; more would take gigabytes.
constexpr int64_t kMostPixels = 8192 * 8192;

}  // namespace

bool FilmDecoder::Open(const std::filesystem::path& path, int mostThreads, std::string& error) {
  mMostThreads = mostThreads;
  if (!mFile.Open(path, &error)) return false;
  if (!ReadFilmFacts(mFile, mFacts, error)) {
    mFile.Close();
    return false;
  }
  for (unsigned i = 0; i < mFile.Context()->nb_streams; ++i) {
    const bool wanted = static_cast<int>(i) == mFacts.stream;
    mFile.Context()->streams[i]->discard = wanted ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
  }
  return true;
}

bool FilmDecoder::StartDecoder() {
  if (!IsOpen()) return false;
  const AVStream& stream = *mFile.Context()->streams[mFacts.stream];
  const AVCodec* decoder = avcodec_find_decoder(stream.codecpar->codec_id);
  mCodec.reset(avcodec_alloc_context3(decoder));
  mPacket.reset(av_packet_alloc());
  mPicture.reset(av_frame_alloc());
  mNext.reset(av_frame_alloc());
  if (!mCodec || !mPacket || !mPicture || !mNext) return false;
  if (avcodec_parameters_to_context(mCodec.get(), stream.codecpar) < 0) return false;
  mCodec->pkt_timebase = stream.time_base;
  // Small pictures take less time than waking a thread.
  constexpr int kPixelsForOne = 500'000;
  mCodec->thread_count = std::clamp(mCodec->width * mCodec->height / kPixelsForOne, 1, mMostThreads);
  mCodec->max_pixels = kMostPixels;
  return avcodec_open2(mCodec.get(), decoder, nullptr) == 0;
}

void FilmDecoder::Rest() {
  if (!mCodec) return;
  mCodec.reset();
  mPicture.reset();
  mNext.reset();
  mHasPicture = false;
}

FilmDecoder::Step FilmDecoder::StepTo(double moment, bool backwards) {
  if (!mCodec && !mIsBroken) mIsBroken = !StartDecoder();
  if (mIsBroken) return Step::Failed;
  moment = std::min(moment, mEnd);
  const auto isThere = [&] { return mHasPicture && mBegin <= moment && moment < mNextBegin; };
  if (isThere()) return Step::Arrived;
  const bool goOn = IsBestWayOn(moment);
  if (!(goOn ? Advance() : Seek(StartFor(moment, backwards)))) return Step::Failed;
  mGoal = goOn ? std::max(mGoal, moment) : moment;
  return isThere() ? Step::Arrived : Step::OnTheWay;
}

bool FilmDecoder::IsBestWayOn(double moment) const {
  if (!mHasPicture || moment < mBegin) return false;
  if (moment <= mGoal + kNear || moment <= mNextBegin + kNear) return true;
  if (moment > mNextBegin + kFar) return false;
  return KeyBefore(moment) <= mNextBegin;
}

// Where every picture is a key picture, or every tenth, a few more cost little and save many steps back.
double FilmDecoder::StartFor(double moment, bool backwards) const {
  constexpr double kPictures = 16;
  const double run = kPictures / mFacts.info.frameRate;
  const double key = KeyBefore(moment - run);
  return backwards && moment - 2 * run < key && key <= moment - run ? moment - run : moment;
}

// As far as the file lists them; infinite if it doesn't.
double FilmDecoder::KeyBefore(double moment) const {
  const AVIndexEntry* key = avformat_index_get_entry_from_timestamp(mFile.Context()->streams[mFacts.stream],
                                                                    StampOf(moment), AVSEEK_FLAG_BACKWARD);
  return key ? SecondsOf(key->timestamp) : kAlways;
}

double FilmDecoder::SecondsOf(int64_t stamp) const {
  return static_cast<double>(stamp) * av_q2d(mCodec->pkt_timebase) - mFacts.start;
}
int64_t FilmDecoder::StampOf(double seconds) const {
  return static_cast<int64_t>(std::floor((seconds + mFacts.start) / av_q2d(mCodec->pkt_timebase)));
}

// From the last key picture before the moment on. In films with overlapping groups the wanted picture may
// belong to the group before: then decoding begins there.
bool FilmDecoder::Seek(double moment) {
  double target = moment;
  for (double back = 1; !mStopped;) {
    const bool fromStart = target <= 0;
    mHasPicture = false;
    if (SeekFile(fromStart ? 0 : target) && Decode() && (fromStart || mNextBegin <= moment)) {
      if (fromStart) mNextBegin = -kAlways;
      return Advance();
    }
    if (fromStart) {
      mIsBroken = !mStopped;
      return false;
    }
    constexpr double kBefore = 0.001;
    if (mLanding - kBefore < target) {
      target = mLanding - kBefore;
    } else {  // nothing was found there, as behind the end of a file that was cut
      target -= back;
      back *= 2;
    }
  }
  return false;
}

bool FilmDecoder::SeekFile(double target) {
  AVFormatContext* file = mFile.Context();
  const int64_t stamp = StampOf(target);
  avcodec_flush_buffers(mCodec.get());
  mLanding = kAlways;
  mNextBegin = -kAlways;
  return av_seek_frame(file, mFacts.stream, stamp, AVSEEK_FLAG_BACKWARD) >= 0 ||
         av_seek_frame(file, mFacts.stream, stamp, 0) >= 0;
}

// The next picture becomes the current one, and the one behind it is decoded too: only that tells for how
// long the current one is shown.
bool FilmDecoder::Advance() {
  std::swap(mPicture, mNext);
  mBegin = mNextBegin;
  mHasPicture = true;
  if (Decode()) return true;
  mNextBegin = kAlways;
  if (!mStopped) mEnd = std::min(mEnd, mBegin);
  return !mStopped;
}

// The picture that is shown next, into mNext. False at the end.
bool FilmDecoder::Decode() {
  const double before = mNextBegin;
  while (!mStopped) {
    const int result = avcodec_receive_frame(mCodec.get(), mNext.get());
    if (result == AVERROR_EOF || (result == AVERROR(EAGAIN) && !Feed())) return false;
    if (result != 0) continue;  // something damaged was left out
    const int64_t stamp = mNext->best_effort_timestamp;
    if (stamp != AV_NOPTS_VALUE) {
      mNextBegin = SecondsOf(stamp);
    } else {  // as in many AVI files
      const double landing = std::isfinite(mLanding) ? mLanding : 0;
      mNextBegin = std::isfinite(before) ? before + 1 / mFacts.info.frameRate : landing;
    }
    if (mNextBegin > before) return true;
  }
  return false;
}

// Gives the decoder the next packet; at the end of the file, the sign that there are no more.
bool FilmDecoder::Feed() {
  AVPacket* packet = mPacket.get();
  while (av_read_frame(mFile.Context(), packet) >= 0) {
    const bool wanted = packet->stream_index == mFacts.stream;
    if (wanted) {
      const int64_t stamp = packet->dts != AV_NOPTS_VALUE ? packet->dts : packet->pts;
      if (mLanding == kAlways && stamp != AV_NOPTS_VALUE) mLanding = SecondsOf(stamp);
      avcodec_send_packet(mCodec.get(), packet);
      ++mDecoded;
    }
    av_packet_unref(packet);
    if (wanted) return true;
    if (mStopped) return false;
  }
  return avcodec_send_packet(mCodec.get(), nullptr) == 0;
}
