/*
 * Carries sound between a callback and a PulseAudio stream that goes in one direction. Open
 * connects and waits for the server's verdict on the calling thread, then leaves the connection to
 * a thread of its own. That thread moves sound whenever the server has room or data, and sleeps in
 * the client's loop in between. Other threads learn about latency, loss and moves through atomics
 * and a name behind a lock.
 */
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "app/devices/pulse_audio.h"
#include "app/devices/pulse_client.h"

namespace {

constexpr int kBuffers = 3;  // few: each one more delays what is played
constexpr auto kServerChooses = static_cast<uint32_t>(-1);

// Sound with its channels side by side, as the instrument wants it; most servers mix them sample by sample.
class Channels {
 public:
  void Prepare(int count, int frames) {
    mSamples.assign(count, std::vector<float>(frames));
    mPointers.clear();
    for (auto& samples : mSamples) mPointers.push_back(samples.data());
  }
  float* const* Get() const { return mPointers.data(); }

  // Null is silence.
  void ReadFrom(const float* interleaved, int frames) {
    const size_t count = mPointers.size();
    for (size_t c = 0; c < count; ++c) {
      for (int i = 0; i < frames; ++i) mPointers[c][i] = interleaved ? interleaved[i * count + c] : 0.0f;
    }
  }
  void WriteTo(float* interleaved, int frames) const {
    const size_t count = mPointers.size();
    for (size_t c = 0; c < count; ++c) {
      for (int i = 0; i < frames; ++i) interleaved[i * count + c] = mPointers[c][i];
    }
  }

 private:
  std::vector<std::vector<float>> mSamples;
  std::vector<float*> mPointers;
};

class PulseStream final : public AudioStream {
 public:
  PulseStream(std::shared_ptr<StreamCallback> callback, std::string idsBegin)
      : mCallback(std::move(callback)), mIdsBegin(std::move(idsBegin)) {}
  ~PulseStream() override {
    // The flag must be set before the wake-up, so that the thread finds it when its wait ends. The
    // stream may be touched only after the join, since the client serves one thread at a time.
    mEnds = true;
    mClient.Wake();
    if (mThread.joinable()) mThread.join();
    if (!mStream) return;
    pa_stream_disconnect(mStream);
    pa_stream_unref(mStream);
  }

  bool Open(const StreamRequest& request);

  int Frames() const override { return mFrames; }
  int LatencyFrames() const override { return mLatency; }
  bool IsLost() const override { return mLost; }
  std::string MovedTo() const override {
    const std::lock_guard lock(mMoving);
    return mMovedTo;
  }

 private:
  size_t BytesOf(int frames) const { return static_cast<size_t>(frames) * mFrameBytes; }
  bool IsGood() const { return mClient.IsConnected() && pa_stream_get_state(mStream) == PA_STREAM_READY; }

  // [audio thread]
  void Run();
  void Play();
  void Listen();
  void MeasureLatency(int framesTaken);
  void OnMoved();
  void OnSource(const pa_source_info* source);

  PulseClient mClient;
  pa_stream* mStream = nullptr;
  const std::shared_ptr<StreamCallback> mCallback;
  Channels mChannels;
  std::vector<float> mMixed;
  size_t mFrameBytes = 0;
  int mFrames = 0, mRate = 0;
  std::atomic<int> mLatency{0};
  std::array<int, 255> mMeasured{};  // the last ones: threads that come late spoil a few
  size_t mTimesMeasured = 0;
  bool mPlays = false;
  // What a microphone brings. Unknown: the server has just moved the stream. A monitor's sound is nobody's
  // voice.
  enum class Source { kVoice, kUnknown, kMonitor } mSource = Source::kVoice;
  std::atomic<bool> mEnds{false}, mLost{false};
  const std::string mIdsBegin;
  mutable std::mutex mMoving;
  std::string mMovedTo;
  std::thread mThread;
};

bool PulseStream::Open(const StreamRequest& request) {
  mPlays = !request.output.empty();
  const int channels = mPlays ? request.outputChannels : request.inputChannels;
  mFrameBytes = channels * sizeof(float);
  mFrames = request.frames;
  mRate = request.rate;
  pa_sample_spec format{PA_SAMPLE_FLOAT32NE, static_cast<uint32_t>(request.rate),
                        static_cast<uint8_t>(channels)};
  pa_buffer_attr buffers{kServerChooses, kServerChooses, kServerChooses, kServerChooses, kServerChooses};
  if (mPlays) {
    // Unasked, the server would hold two seconds. Of these, one buffer is the device's own.
    buffers.tlength = static_cast<uint32_t>(BytesOf(kBuffers * mFrames));
    // With 256 frames of stereo, 8 bytes each, the server aims for 6144 bytes, asks for more in
    // steps of at least 1024 and starts to play once it has 2048.
    buffers.minreq = static_cast<uint32_t>(BytesOf(mFrames) / 2);
    buffers.prebuf = static_cast<uint32_t>(BytesOf(mFrames));
  } else {
    buffers.fragsize = static_cast<uint32_t>(BytesOf(mFrames));
  }

  if (!mClient.Connect()) return false;
  mStream = pa_stream_new(mClient.Context(), mPlays ? "Playback" : "Record", &format, nullptr);
  if (!mStream) return false;
  pa_stream_set_moved_callback(
      mStream, [](pa_stream*, void* stream) { static_cast<PulseStream*>(stream)->OnMoved(); }, this);
  const auto flags = static_cast<pa_stream_flags_t>(PA_STREAM_ADJUST_LATENCY | PA_STREAM_INTERPOLATE_TIMING |
                                                    PA_STREAM_AUTO_TIMING_UPDATE);
  const int result =
      mPlays ? pa_stream_connect_playback(mStream, request.output.c_str(), &buffers, flags, nullptr, nullptr)
             : pa_stream_connect_record(mStream, request.input.c_str(), &buffers, flags);
  const auto settled = [this] { return pa_stream_get_state(mStream) != PA_STREAM_CREATING; };
  if (result < 0 || !mClient.WaitUntil(settled) || !IsGood()) return false;

  const pa_buffer_attr* granted = pa_stream_get_buffer_attr(mStream);
  // The server may grant longer fragments than requested: 8192 bytes at 8 per frame make blocks of
  // 1024 frames even if 512 were asked for. The buffers below are therefore sized only after this.
  if (!mPlays) mFrames = std::max(mFrames, static_cast<int>(granted->fragsize / mFrameBytes));
  mLatency = mPlays ? kBuffers * mFrames : 0;
  mChannels.Prepare(channels, mFrames);
  mMixed.resize(static_cast<size_t>(mFrames * channels));
  mThread = std::thread([this] { Run(); });
  return true;
}

void PulseStream::Run() {
  while (!mEnds && IsGood() && mSource != Source::kMonitor) {
    if (mPlays)
      Play();
    else
      Listen();
    mClient.Iterate();
  }
  // The loop ends by request, with a broken connection or stream, or because only a monitor is
  // left to listen to. The last two count as lost.
  mLost = !mEnds;
}

void PulseStream::OnMoved() {
  const char* name = pa_stream_get_device_name(mStream);
  if (!name) return;
  if (!mPlays) {
    // Until the answer comes, Listen throws away what arrives, so that no sound of a monitor
    // reaches the callback.
    mSource = Source::kUnknown;
    const auto tell = [](pa_context*, const pa_source_info* source, int end, void* stream) {
      if (!end) static_cast<PulseStream*>(stream)->OnSource(source);
    };
    if (pa_operation* question = pa_context_get_source_info_by_name(mClient.Context(), name, tell, this))
      pa_operation_unref(question);
  }
  const std::lock_guard lock(mMoving);
  mMovedTo = mIdsBegin + name;
}

// When the last microphone goes, the server takes its listeners to what the computer plays.
void PulseStream::OnSource(const pa_source_info* source) {
  mSource = source->monitor_of_sink == PA_INVALID_INDEX ? Source::kVoice : Source::kMonitor;
}

// Tells the callback the latency of the next frame that is written, or of the last of those that are taken.
// The library's own clock needs seconds to settle and wanders when threads come late, so this goes by what
// the server said last.
void PulseStream::MeasureLatency(int framesTaken) {
  const pa_timing_info* said = pa_stream_get_timing_info(mStream);
  // Before the first report there is nothing to go by, and a corrupt index would give a false
  // distance. The last latency then stays.
  if (!said || said->write_index_corrupt || said->read_index_corrupt) return;
  const auto onTheWay =
      static_cast<double>(said->write_index - said->read_index) / static_cast<double>(mFrameBytes);
  const auto age = static_cast<double>(pa_timeval_age(&said->timestamp));
  const auto untilPlayed = static_cast<double>(said->sink_usec);  // what a monitor gives is heard later, too
  // Time that has passed since the report brings playback nearer but makes recorded sound older,
  // hence the opposite signs of the age.
  const double micros =
      mPlays ? untilPlayed - age : static_cast<double>(said->source_usec) + age - untilPlayed;
  // Playback with 4096 bytes on the way at 8 per frame, a device delay of 10000 microseconds, an
  // age of 2000 and a rate of 48000: 512 / 48000 + 0.008 gives about 18.7 milliseconds, or 896
  // frames.
  const double seconds = (onTheWay - framesTaken) / mRate + 1e-6 * micros;
  mCallback->OnLatency(seconds);
  if (!mPlays) return;
  mMeasured[mTimesMeasured++ % mMeasured.size()] = static_cast<int>(std::lround(seconds * mRate));
  // A copy is reordered, because the original must keep its order of arrival for the oldest value
  // to be overwritten next. After 10 measurements only the first 10 entries are looked at and the
  // sixth smallest is taken, so the unused zeros don't count.
  auto sorted = mMeasured;
  const size_t count = std::min(mTimesMeasured, sorted.size());
  const auto middle = sorted.begin() + count / 2;
  std::nth_element(sorted.begin(), middle, sorted.begin() + count);
  mLatency = *middle;
}

void PulseStream::Play() {
  while (!mEnds) {
    const size_t room = pa_stream_writable_size(mStream);
    // An error is reported as the largest size_t, which would otherwise pass for plenty of room.
    if (room == static_cast<size_t>(-1) || room < BytesOf(mFrames)) return;
    MeasureLatency(0);
    mCallback->OnAudio(nullptr, mChannels.Get(), mFrames);
    mChannels.WriteTo(mMixed.data(), mFrames);
    if (pa_stream_write(mStream, mMixed.data(), BytesOf(mFrames), nullptr, 0, PA_SEEK_RELATIVE) < 0) return;
  }
}

void PulseStream::Listen() {
  const void* data = nullptr;
  size_t bytes = 0;
  while (!mEnds && pa_stream_peek(mStream, &data, &bytes) >= 0 && bytes > 0) {
    const auto* samples = static_cast<const float*>(data);  // null where the server has a hole
    // Zero unless the source is known to be a voice. The fragment is then dropped unheard, as peek
    // would otherwise return the same one again.
    const int there = mSource == Source::kVoice ? static_cast<int>(bytes / mFrameBytes) : 0;
    for (int left = there; left > 0;) {
      const int frames = std::min(left, mFrames);
      mChannels.ReadFrom(samples, frames);
      // The fragment counts as unread until it is dropped, so the frames up to the end of this
      // piece are subtracted. 1000 frames in blocks of 480 come as 480, 480 and 40, with 480, 960
      // and 1000 subtracted.
      MeasureLatency(there - left + frames);
      mCallback->OnAudio(mChannels.Get(), nullptr, frames);
      if (samples) samples += BytesOf(frames) / sizeof(float);
      left -= frames;
    }
    // A hole has bytes but no data and must be dropped as well. An empty buffer has zero bytes and
    // ends the loop before this.
    pa_stream_drop(mStream);
  }
}

}  // namespace

std::unique_ptr<AudioStream> OpenPulseStream(const StreamRequest& request,
                                             std::shared_ptr<StreamCallback> callback, std::string idsBegin) {
  auto stream = std::make_unique<PulseStream>(std::move(callback), std::move(idsBegin));
  if (!stream->Open(request)) return nullptr;
  return stream;
}
