/*
 * Runs one audio stream through RtAudio. OpenRtStream builds the stream, finds its devices by
 * name, opens and starts it; from then on the library calls Play for each buffer, which hands it
 * to the callback. Errors reach OnError, which counts them for the stream that last played on that
 * thread, and Play turns repeated failures into mLost. The destructor closes the stream before the
 * callback and the sign are let go.
 */
#include "app/devices/rt_stream.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

#include "support/steady_clock.h"

namespace {

constexpr int kBuffers = 2;  // few: each one more delays what is played

class RtStream final : public AudioStream {
 public:
  RtStream(RtAudio::Api api, std::shared_ptr<StreamCallback> callback, std::shared_ptr<int> sign)
      : mSign(std::move(sign)), mApi(api), mAudio(api), mCallback(std::move(callback)) {
    mAudio.showWarnings(false);
  }
  ~RtStream() override {
    if (mApi == RtAudio::UNIX_JACK) WaitForJack();
    // Closed here rather than by mAudio's own end: mCallback is declared later and so is destroyed
    // earlier, while the audio thread may use it until the close.
    if (mAudio.isStreamOpen()) mAudio.closeStream();
  }

  bool Open(const StreamRequest& request);

  int Frames() const override { return mFrames; }
  int LatencyFrames() const override { return mLatency; }
  // Lost either because Play saw too many failures or because the library closed the stream by
  // itself.
  bool IsLost() const override { return mLost || !mAudio.isStreamOpen(); }
  // While another program exports a song, JACK runs as fast as it can.
  bool RunsInRealTime() const override { return mApi != RtAudio::UNIX_JACK; }

 private:
  bool FindDevice(const std::string& name, RtAudio::StreamParameters& parameters);
  void WaitForJack() const;

  // [audio thread]
  int Play(float* output, float* input, int frames);
  static void OnError(RtAudioError::Type, const std::string&);
  // The error callback gets no pointer to a stream, so each thread remembers the one it plays. It
  // is null on a thread that never ran Play, and OnError then counts nothing.
  static thread_local RtStream* tCurrent;

  const std::shared_ptr<int> mSign;  // goes after the stream is closed
  const RtAudio::Api mApi;
  RtAudio mAudio;
  const std::shared_ptr<StreamCallback> mCallback;
  std::vector<float*> mIn, mOut;
  int mFrames = 0, mLatency = 0;
  int mErrors = 0, mErrorsThen = 0, mFailedInARow = 0;  // of the audio thread
  std::atomic<double> mLastBuffer{0};
  std::atomic<bool> mLost{false};
};

thread_local RtStream* RtStream::tCurrent = nullptr;

// Leaves the number of the first device with exactly this name in `parameters`.
bool RtStream::FindDevice(const std::string& name, RtAudio::StreamParameters& parameters) {
  const unsigned count = mAudio.getDeviceCount();
  for (unsigned i = 0; i < count; ++i) {
    parameters.deviceId = i;
    if (mAudio.getDeviceInfo(i).name == name) return true;
  }
  return false;
}

bool RtStream::Open(const StreamRequest& request) {
  const std::string &output = request.output, &input = request.input;
  RtAudio::StreamParameters out, in;
  out.nChannels = static_cast<unsigned>(request.outputChannels);
  in.nChannels = static_cast<unsigned>(request.inputChannels);
  // An empty name skips the search, and that side is then opened as null, so a stream can go one
  // way only.
  if ((!output.empty() && !FindDevice(output, out)) || (!input.empty() && !FindDevice(input, in)))
    return false;

  RtAudio::StreamOptions options;
  options.flags = RTAUDIO_NONINTERLEAVED;
  options.numberOfBuffers = kBuffers;
  options.streamName = "Velmora";
  // A wish at first; openStream writes back the size that the device really uses.
  auto frames = static_cast<unsigned>(request.frames);
  const auto onBuffer = [](void* output, void* input, unsigned frames, double, RtAudioStreamStatus,
                           void* stream) {
    return static_cast<RtStream*>(stream)->Play(static_cast<float*>(output), static_cast<float*>(input),
                                                static_cast<int>(frames));
  };
  mAudio.openStream(output.empty() ? nullptr : &out, input.empty() ? nullptr : &in, RTAUDIO_FLOAT32,
                    static_cast<unsigned>(request.rate), &frames, onBuffer, this, &options, OnError);
  // With an error callback set, a refusal may arrive there instead of as an exception, so the
  // stream's state decides.
  if (!mAudio.isStreamOpen()) return false;
  mFrames = static_cast<int>(frames);
  // Never less than the queued buffers: if the library reports 0 at 512 frames, this gives 1024.
  mLatency = static_cast<int>(std::max<long>(mAudio.getStreamLatency(), kBuffers * mFrames));
  // Both need their size before the start, since Play runs on another thread from then on and
  // takes the channel counts from them.
  mOut.resize(request.outputChannels);
  mIn.resize(request.inputChannels);
  mAudio.startStream();
  return mAudio.isStreamRunning();
}

// When a JACK server ends, the library closes the stream on a thread of its own. Two at once would crash.
void RtStream::WaitForJack() const {
  constexpr double kSilence = 0.25, kPatience = 5.0;
  const double start = SteadySeconds();
  // A buffer within the last quarter second shows a living server, and there is no wait. Otherwise
  // it ends when the library has closed the stream, a buffer comes, or the patience runs out.
  while (mAudio.isStreamOpen() && SteadySeconds() - mLastBuffer > kSilence &&
         SteadySeconds() - start < kPatience) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

// The errors of a running stream come on its own thread.
void RtStream::OnError(RtAudioError::Type, const std::string&) {
  if (tCurrent) ++tCurrent->mErrors;
}

int RtStream::Play(float* output, float* input, int frames) {
  constexpr int kGoOn = 0, kAbort = 2;
  tCurrent = this;
  mLastBuffer = SteadySeconds();
  // A dead server fails at each buffer, and asks for the next one without a pause.
  mFailedInARow = mErrors == mErrorsThen ? 0 : mFailedInARow + 1;
  mErrorsThen = mErrors;
  // Errors have to be new at three buffers in a row: mErrors of 1, 2, 3 at successive calls is a
  // loss, but 1, 2, 2, 3 is not, as the repeat sets the count back to 0. Once lost, it stays so.
  if (mFailedInARow >= 3) mLost = true;
  if (mLost) return kAbort;

  // Channels lie one after the other, not interleaved: at 256 frames, channel 1 begins at sample
  // 256.
  for (size_t c = 0; c < mIn.size(); ++c) mIn[c] = input + c * frames;
  for (size_t c = 0; c < mOut.size(); ++c) mOut[c] = output + c * frames;
  mCallback->OnAudio(mIn.data(), mOut.data(), frames);
  return kGoOn;
}

}  // namespace

std::unique_ptr<AudioStream> OpenRtStream(RtAudio::Api api, const StreamRequest& request,
                                          std::shared_ptr<StreamCallback> callback,
                                          std::shared_ptr<int> sign) try {
  auto stream = std::make_unique<RtStream>(api, std::move(callback), std::move(sign));
  // A stream that refuses or throws halfway is destroyed on the way out, which closes what was
  // already open.
  if (stream->Open(request)) return stream;
  return nullptr;
} catch (const RtAudioError&) {
  return nullptr;
}
