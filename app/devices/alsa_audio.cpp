/*
 * Lists ALSA's devices and runs streams on them through RtAudio. A device is known by its name
 * alone, and each stream owns an RtAudio object, so opening looks the name up again to get that
 * object's device number. RtAudio's thread then enters through a plain function that leads to the
 * StreamCallback; its errors carry no stream pointer and are matched by thread. Exceptions of the
 * library end here, as an empty optional or a null pointer.
 */
#include "app/devices/alsa_audio.h"

#include <rtaudio/RtAudio.h>

#include <algorithm>
#include <atomic>
#include <string>

#include "app/devices/stream_plan.h"

namespace {

constexpr int kBuffers = 2;  // few: each one more delays what is played

AudioDevice Describe(const RtAudio::DeviceInfo& info) {
  AudioDevice device;
  device.id = device.name = info.name;
  device.inputs = static_cast<int>(info.inputChannels);
  device.outputs = static_cast<int>(info.outputChannels);
  device.preferredRate = device.currentRate = static_cast<int>(info.preferredSampleRate);
  for (const unsigned rate : info.sampleRates) AddUniqueRate(device.rates, static_cast<int>(rate));
  device.isDefaultInput = info.isDefaultInput;
  device.isDefaultOutput = info.isDefaultOutput;
  return device;
}

class RtStream final : public AudioStream {
 public:
  RtStream(std::shared_ptr<StreamCallback> callback, std::shared_ptr<int> sign)
      : mSign(std::move(sign)), mCallback(std::move(callback)) {
    mAudio.showWarnings(false);
  }
  ~RtStream() override {
    if (mAudio.isStreamOpen()) mAudio.closeStream();
  }

  bool Open(const StreamRequest& request);

  int Frames() const override { return mFrames; }
  int LatencyFrames() const override { return mOut.empty() ? 0 : mLatency; }
  // A buffer is handed over once it is full, so its first frame is already a buffer old.
  int InputLatencyFrames() const override { return mIn.empty() ? 0 : mFrames; }
  bool IsLost() const override { return mLost || !mAudio.isStreamOpen(); }

 private:
  bool FindDevice(const std::string& name, RtAudio::StreamParameters& parameters);

  // [audio thread]
  int Play(float* output, float* input, int frames);
  static void OnError(RtAudioError::Type, const std::string&);
  // Set by Play on the audio thread, so that OnError, which gets no user pointer, can find its
  // stream.
  static thread_local RtStream* tCurrent;

  const std::shared_ptr<int> mSign;  // goes after the stream is closed
  RtAudio mAudio{RtAudio::LINUX_ALSA};
  const std::shared_ptr<StreamCallback> mCallback;
  std::vector<float*> mIn, mOut;
  int mFrames = 0, mLatency = 0;
  int mErrors = 0, mErrorsThen = 0, mFailedInARow = 0;  // of the audio thread
  std::atomic<bool> mLost{false};
};

thread_local RtStream* RtStream::tCurrent = nullptr;

// Writes each index into the parameters as it searches, so deviceId means something only after
// true. Of two devices with the same name the first is taken.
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
  if ((!output.empty() && !FindDevice(output, out)) || (!input.empty() && !FindDevice(input, in)))
    return false;

  RtAudio::StreamOptions options;
  options.flags = RTAUDIO_NONINTERLEAVED;
  options.numberOfBuffers = kBuffers;
  options.streamName = "Velmora";
  auto frames = static_cast<unsigned>(request.frames);
  const auto onBuffer = [](void* output, void* input, unsigned frames, double, RtAudioStreamStatus,
                           void* stream) {
    return static_cast<RtStream*>(stream)->Play(static_cast<float*>(output), static_cast<float*>(input),
                                                static_cast<int>(frames));
  };
  mAudio.openStream(output.empty() ? nullptr : &out, input.empty() ? nullptr : &in, RTAUDIO_FLOAT32,
                    static_cast<unsigned>(request.rate), &frames, onBuffer, this, &options, OnError);
  if (!mAudio.isStreamOpen()) return false;
  mFrames = static_cast<int>(frames);
  // The library's figure may be smaller than what the buffers hold: with 256 frames granted the
  // latency is at least 2 * 256 = 512.
  mLatency = static_cast<int>(std::max<long>(mAudio.getStreamLatency(), kBuffers * mFrames));
  // Sized before the start, because Play reads both on the audio thread from the first buffer on.
  mOut.resize(request.outputChannels);
  mIn.resize(request.inputChannels);
  mAudio.startStream();
  // startStream may report through OnError instead of throwing, so the state decides.
  return mAudio.isStreamRunning();
}

// The errors of a running stream come on its own thread.
void RtStream::OnError(RtAudioError::Type, const std::string&) {
  if (tCurrent) ++tCurrent->mErrors;
}

// Errors since the previous call make this a failed buffer; a clean one sets the count back to 0.
// Errors before each of three calls in a row count 1, 2, 3, and the third marks the stream lost
// and aborts it. Only mLost is atomic, since other threads read it.
int RtStream::Play(float* output, float* input, int frames) {
  constexpr int kGoOn = 0, kAbort = 2;
  tCurrent = this;
  // A dead server fails at each buffer, and asks for the next one without a pause.
  mFailedInARow = mErrors == mErrorsThen ? 0 : mFailedInARow + 1;
  mErrorsThen = mErrors;
  if (mFailedInARow >= 3) mLost = true;
  if (mLost) return kAbort;

  // Without interleaving the channels lie one after another: with 256 frames channel 1 starts at
  // sample 256. A direction that isn't open has no channels here, so its buffer isn't touched.
  for (size_t c = 0; c < mIn.size(); ++c) mIn[c] = input + c * frames;
  for (size_t c = 0; c < mOut.size(); ++c) mOut[c] = output + c * frames;
  mCallback->OnAudio(mIn.data(), mOut.data(), frames);
  return kGoOn;
}

}  // namespace

std::optional<std::vector<AudioDevice>> ListAlsaDevices() try {
  RtAudio audio(RtAudio::LINUX_ALSA);
  audio.showWarnings(false);
  std::vector<AudioDevice> list;
  const unsigned count = audio.getDeviceCount();
  for (unsigned i = 0; i < count; ++i) {
    AudioDevice device = Describe(audio.getDeviceInfo(i));
    if (!device.name.empty()) list.push_back(std::move(device));
  }
  return list;
} catch (const RtAudioError&) {
  return std::nullopt;
}

std::unique_ptr<AudioStream> OpenAlsaStream(const StreamRequest& request,
                                            std::shared_ptr<StreamCallback> callback,
                                            std::shared_ptr<int> sign) try {
  auto stream = std::make_unique<RtStream>(std::move(callback), std::move(sign));
  if (stream->Open(request)) return stream;
  return nullptr;
} catch (const RtAudioError&) {
  return nullptr;
}
