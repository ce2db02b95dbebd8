#include "app/devices/rt_audio_driver.h"

#include <pthread.h>
#include <rtaudio/RtAudio.h>
#include <sched.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <thread>

#include "app/devices/quiet_alsa.h"
#include "app/devices/stream_plan.h"

namespace {

constexpr int kBuffers = 2;  // few: each one more delays what is played
constexpr char kMonitor[] = "Monitor of ";

struct Server {
  RtAudio::Api api;
  const char* name;
};
constexpr Server kServers[] = {
    {RtAudio::UNIX_JACK, "JACK"}, {RtAudio::LINUX_PULSE, "PulseAudio"}, {RtAudio::LINUX_ALSA, "ALSA"}};

// A device of the library, which knows no more than its name. "in" and "out" where the two directions can't
// share a stream.
struct Known {
  RtAudio::Api api;
  std::string name;
};

// Without priority, a busy window can starve the sound. The libraries' threads inherit what the thread has
// that makes them; most systems grant it only to some users, and the rest plays without.
class RealTimePriority {
 public:
  RealTimePriority() {
    pthread_getschedparam(pthread_self(), &mPolicy, &mParameters);
    sched_param raised{};
    raised.sched_priority = 10;
    pthread_setschedparam(pthread_self(), SCHED_RR, &raised);
  }
  ~RealTimePriority() { pthread_setschedparam(pthread_self(), mPolicy, &mParameters); }
  RealTimePriority(const RealTimePriority&) = delete;
  RealTimePriority& operator=(const RealTimePriority&) = delete;

 private:
  int mPolicy = 0;
  sched_param mParameters{};
};

class RtStream final : public AudioStream {
 public:
  RtStream(RtAudio::Api api, std::shared_ptr<StreamCallback> callback)
      : mApi(api), mAudio(api), mCallback(std::move(callback)) {
    mAudio.showWarnings(false);
  }
  ~RtStream() override {
    // JACK closes the streams of a server that ends by itself.
    if (mAudio.isStreamOpen()) mAudio.closeStream();
  }

  bool Open(const StreamRequest& request, const std::string& output, const std::string& input) {
    RtAudio::StreamParameters out, in;
    out.nChannels = static_cast<unsigned>(request.outputChannels);
    in.nChannels = static_cast<unsigned>(request.inputChannels);
    if (!FindDevice(output, out) || !FindDevice(input, in)) return false;
    Prepare(mOut, request.outputChannels, request.frames);
    RtAudio::StreamOptions options;
    options.numberOfBuffers = kBuffers;
    options.streamName = "Velmora";
    auto frames = static_cast<unsigned>(request.frames);
    const RealTimePriority priority;
    // Interleaved, because the library loses memory when it has to sort the channels for PulseAudio.
    mAudio.openStream(output.empty() ? nullptr : &out, input.empty() ? nullptr : &in, RTAUDIO_FLOAT32,
                      static_cast<unsigned>(request.rate), &frames, OnBuffer, this, &options, OnError);
    if (!mAudio.isStreamOpen()) return false;
    mFrames = static_cast<int>(frames);
    mLatency = static_cast<int>(std::max(mAudio.getStreamLatency(), static_cast<long>(kBuffers * mFrames)));
    Prepare(mOut, request.outputChannels, mFrames);
    Prepare(mIn, request.inputChannels, mFrames);
    mAudio.startStream();
    return mAudio.isStreamRunning();
  }

  int Frames() const override { return mFrames; }
  int LatencyFrames() const override { return mLatency; }
  bool IsLost() const override { return mLost || !mAudio.isStreamOpen(); }
  // While another program exports a song, JACK runs as fast as it can.
  bool RunsInRealTime() const override { return mApi != RtAudio::UNIX_JACK; }

 private:
  struct Channels {
    std::vector<std::vector<float>> samples;
    std::vector<float*> pointers;
  };
  static void Prepare(Channels& channels, int count, int frames) {
    channels.samples.assign(count, std::vector<float>(frames));
    channels.pointers.clear();
    for (auto& samples : channels.samples) channels.pointers.push_back(samples.data());
  }

  bool FindDevice(const std::string& name, RtAudio::StreamParameters& parameters) {
    if (name.empty()) return true;
    const unsigned count = mAudio.getDeviceCount();
    for (unsigned i = 0; i < count; ++i) {
      parameters.deviceId = i;
      if (mAudio.getDeviceInfo(i).name == name) return true;
    }
    return false;
  }

  // [audio thread]
  static int OnBuffer(void* output, void* input, unsigned frames, double, RtAudioStreamStatus, void* stream) {
    return static_cast<RtStream*>(stream)->Play(static_cast<float*>(output), static_cast<float*>(input),
                                                static_cast<int>(frames));
  }
  int Play(float* output, const float* input, int frames);
  static void OnError(RtAudioError::Type, const std::string&);

  static thread_local RtStream* tCurrent;

  const RtAudio::Api mApi;
  RtAudio mAudio;
  const std::shared_ptr<StreamCallback> mCallback;
  Channels mIn, mOut;
  int mFrames = 0, mLatency = 0;
  int mErrors = 0, mErrorsThen = 0, mFailedInARow = 0;  // of the audio thread
  std::atomic<bool> mLost{false};
};

thread_local RtStream* RtStream::tCurrent = nullptr;

// The errors of a running stream come on its own thread.
void RtStream::OnError(RtAudioError::Type, const std::string&) {
  if (tCurrent) ++tCurrent->mErrors;
}

int RtStream::Play(float* output, const float* input, int frames) {
  constexpr int kGoOn = 0, kAbort = 2;
  tCurrent = this;
  // A dead server fails at each buffer, and asks for the next one without a pause.
  mFailedInARow = mErrors == mErrorsThen ? 0 : mFailedInARow + 1;
  mErrorsThen = mErrors;
  if (mFailedInARow >= 3) mLost = true;
  if (mLost) return kAbort;

  const int ins = static_cast<int>(mIn.pointers.size()), outs = static_cast<int>(mOut.pointers.size());
  for (int c = 0; c < ins; ++c) {
    for (int i = 0; i < frames; ++i) mIn.pointers[c][i] = input[i * ins + c];
  }
  mCallback->OnAudio(mIn.pointers.data(), mOut.pointers.data(), frames);
  for (int c = 0; c < outs; ++c) {
    for (int i = 0; i < frames; ++i) output[i * outs + c] = mOut.pointers[c][i];
  }
  return kGoOn;
}

class RtDriver final : public AudioDriver {
 public:
  AudioDevices List() override {
    for (const Server& server : kServers) {
      AudioDevices devices{server.name, {}};
      try {
        ListServer(server, devices.list);
      } catch (const RtAudioError&) {
        continue;
      }
      if (!devices.list.empty()) return devices;
    }
    return {};
  }

  std::unique_ptr<AudioStream> Open(const StreamRequest& request,
                                    std::shared_ptr<StreamCallback> callback) override {
    const Known output = mKnown[request.output], input = mKnown[request.input];
    try {
      auto stream =
          std::make_unique<RtStream>(request.output.empty() ? input.api : output.api, std::move(callback));
      if (stream->Open(request, output.name, input.name)) return stream;
    } catch (const RtAudioError&) {
    }
    return nullptr;
  }

  void Wait(double seconds) override { std::this_thread::sleep_for(std::chrono::duration<double>(seconds)); }

 private:
  void ListServer(const Server& server, std::vector<AudioDevice>& list);
  void Add(const Server& server, AudioDevice device, const char* mark, std::vector<AudioDevice>& list);

  std::map<std::string, Known> mKnown{{"", {}}};  // by id; grows only by devices that were really there
};

void RtDriver::Add(const Server& server, AudioDevice device, const char* mark,
                   std::vector<AudioDevice>& list) {
  device.id = std::string(server.name) + mark + device.name;
  mKnown[device.id] = {server.api, device.name};
  list.push_back(std::move(device));
}

void RtDriver::ListServer(const Server& server, std::vector<AudioDevice>& list) {
  RtAudio audio(server.api);
  audio.showWarnings(false);
  const unsigned count = audio.getDeviceCount();
  for (unsigned i = 0; i < count; ++i) {
    const RtAudio::DeviceInfo info = audio.getDeviceInfo(i);
    if (info.name.empty() || info.name.rfind("Velmora", 0) == 0) continue;  // a JACK client of our own
    AudioDevice device;
    device.name = info.name;
    device.inputs = static_cast<int>(info.inputChannels);
    device.outputs = static_cast<int>(info.outputChannels);
    device.preferredRate = device.currentRate = static_cast<int>(info.preferredSampleRate);
    for (const unsigned rate : info.sampleRates) AddUniqueRate(device.rates, static_cast<int>(rate));
    AddUniqueRate(device.rates, device.preferredRate);
    device.isDefaultInput = info.isDefaultInput;
    device.isDefaultOutput = info.isDefaultOutput;
    device.isMonitor = server.api == RtAudio::LINUX_PULSE && info.name.rfind(kMonitor, 0) == 0;
    if (server.api != RtAudio::LINUX_PULSE) {
      Add(server, device, ":", list);
      continue;
    }
    // An output and an input of one name are listed as one device, but a stream has only one direction.
    if (device.outputs > 0) {
      AudioDevice output = device;
      output.inputs = 0;
      Add(server, output, " out:", list);
    }
    if (device.inputs > 0) {
      device.outputs = 0;
      Add(server, device, " in:", list);
    }
  }
}

}  // namespace

std::shared_ptr<AudioDriver> MakeRtAudioDriver() {
  SilenceAlsa();
  return std::make_shared<RtDriver>();
}
