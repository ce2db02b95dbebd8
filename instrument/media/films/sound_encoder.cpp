/*
 * Turns interleaved float samples into AAC packets for a FilmOutput. Open comes first, then Encode
 * for each stretch of sound, then Finish once. Encode fits the samples to the timeline, Convert
 * changes their rate and splits them by channel into mWaiting, and EncodeWaiting cuts that into
 * frames of the encoder's size. mTaken counts at the incoming rate and mEncoded at the encoder's,
 * so the two can't be compared directly.
 */
#include "instrument/media/films/sound_encoder.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswresample/swresample.h>
}

namespace {

constexpr int kPiece = 8192;  // frames

int NearestRate(const AVCodec& encoder, int rate) {
  int nearest = rate;
  for (const int* other = encoder.supported_samplerates; other && *other; ++other) {
    // The first entry is taken in any case, because the wanted rate itself has distance 0 and
    // nothing could beat it. A list of 96000, 48000 and 44100 gives 48000 for 50000. Without a
    // list the rate stays as it is.
    if (other == encoder.supported_samplerates || std::abs(*other - rate) < std::abs(nearest - rate))
      nearest = *other;
  }
  return nearest;
}

}  // namespace

SoundEncoder::~SoundEncoder() {
  swr_free(&mConverter);
}

bool SoundEncoder::Open(double sampleRate, int channels, FilmOutput& output) {
  const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_AAC);
  mCodec.reset(encoder ? avcodec_alloc_context3(encoder) : nullptr);
  mFrame.reset(av_frame_alloc());
  if (!mCodec || !mFrame) return false;
  const int rate = static_cast<int>(std::lround(std::min(sampleRate, 1e6)));
  mChannels = channels;
  mCodec->sample_rate = NearestRate(*encoder, rate);
  // One tick is one sample, so mEncoded can serve as the time of a frame.
  mCodec->time_base = {1, mCodec->sample_rate};
  mCodec->sample_fmt = AV_SAMPLE_FMT_FLTP;
  mCodec->bit_rate = 192000;
  // The encoder's setup goes into the codec context instead of the packets, as containers like MP4
  // expect. It exists once the codec is open, hence the stream is added last.
  mCodec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  av_channel_layout_default(&mCodec->ch_layout, channels);
  if (avcodec_open2(mCodec.get(), encoder, nullptr) < 0) return false;
  if (swr_alloc_set_opts2(&mConverter, &mCodec->ch_layout, AV_SAMPLE_FMT_FLTP, mCodec->sample_rate,
                          &mCodec->ch_layout, AV_SAMPLE_FMT_FLT, rate, 0, nullptr) < 0 ||
      swr_init(mConverter) < 0)
    return false;
  mStream = output.AddStream(*mCodec);
  return mStream >= 0;
}

// Convert moves mTaken on, which ends both loops. With 1000 frames taken, a start of 1500 first
// gets 500 silent ones. A start of 600 with 1000 frames drops the first 400, and with 300 frames
// drops them all.
bool SoundEncoder::Encode(const float* samples, int64_t frames, int64_t start, FilmOutput& output) {
  for (; mTaken < start;) {
    mClean.assign(size_t{kPiece} * mChannels, 0);
    if (!Convert(mClean.data(), static_cast<int>(std::min<int64_t>(kPiece, start - mTaken)), output))
      return false;
  }
  for (int64_t from = mTaken - start; from < frames; from = mTaken - start) {
    const int count = static_cast<int>(std::min<int64_t>(kPiece, frames - from));
    mClean.assign(samples + from * mChannels, samples + (from + count) * mChannels);
    // One sample that isn't a number would end the encoder's work.
    for (float& x : mClean) x = std::isfinite(x) ? std::clamp(x, -1.0f, 1.0f) : 0;
    if (!Convert(mClean.data(), count, output)) return false;
  }
  return true;
}

// Null gives what the converter still holds.
bool SoundEncoder::Convert(const float* samples, int frames, FilmOutput& output) {
  // An upper bound that includes what the converter holds back; the buffers shrink to the true
  // number afterwards.
  const int room = swr_get_out_samples(mConverter, frames);
  if (room < 0) return false;
  const size_t before = mWaiting[0].size();
  // Room for one or two channels, like mWaiting.
  uint8_t* targets[2] = {};
  for (int c = 0; c < mChannels; ++c) {
    mWaiting[c].resize(before + room);
    targets[c] = reinterpret_cast<uint8_t*>(mWaiting[c].data() + before);
  }
  const auto* source = reinterpret_cast<const uint8_t*>(samples);
  const int made = swr_convert(mConverter, targets, room, samples ? &source : nullptr, frames);
  // After a failure the buffers are as long as before.
  for (int c = 0; c < mChannels; ++c) mWaiting[c].resize(before + std::max(made, 0));
  mTaken += frames;
  return made >= 0 && EncodeWaiting(mCodec->frame_size, output);
}

// Only the last packet may be shorter.
bool SoundEncoder::EncodeWaiting(int64_t fewest, FilmOutput& output) {
  // Convert passes the full frame size, so a rest stays for the next call: of 2500 samples, frames
  // of 1024 leave 452. Finish passes 1 to send that rest too. `fewest` must be above 0, or the
  // loop wouldn't end once nothing is left.
  int64_t done = 0;
  const auto waiting = static_cast<int64_t>(mWaiting[0].size());
  bool ok = true;
  while (ok && waiting - done >= fewest) {
    const int64_t count = std::min<int64_t>(mCodec->frame_size, waiting - done);
    // The encoder may still hold the last buffer, so each frame gets a new one. This also clears
    // the fields, which is why all are set again.
    av_frame_unref(mFrame.get());
    mFrame->nb_samples = static_cast<int>(count);
    mFrame->format = mCodec->sample_fmt;
    mFrame->sample_rate = mCodec->sample_rate;
    av_channel_layout_copy(&mFrame->ch_layout, &mCodec->ch_layout);
    mFrame->pts = mEncoded;
    ok = av_frame_get_buffer(mFrame.get(), 0) >= 0;
    for (int c = 0; ok && c < mChannels; ++c)
      std::copy_n(&mWaiting[c][done], count, reinterpret_cast<float*>(mFrame->data[c]));
    ok = ok && output.Encode(*mCodec, mStream, mFrame.get());
    mEncoded += count;
    done += count;
  }
  for (int c = 0; c < mChannels; ++c) mWaiting[c].erase(mWaiting[c].begin(), mWaiting[c].begin() + done);
  return ok;
}

// The order matters: the converter's rest comes first, then the last short frame, then the null
// frame by which FFmpeg encoders are told to give out what they hold.
bool SoundEncoder::Finish(FilmOutput& output) {
  return Convert(nullptr, 0, output) && EncodeWaiting(1, output) && output.Encode(*mCodec, mStream, nullptr);
}
