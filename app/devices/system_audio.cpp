#include "app/devices/system_audio.h"

#include <pthread.h>
#include <rtaudio/RtAudio.h>
#include <sched.h>

#include <array>
#include <atomic>
#include <chrono>
#include <thread>

#include "app/devices/patiently.h"
#include "app/devices/pulse_audio.h"
#include "app/devices/quiet_libraries.h"
#include "app/devices/rt_stream.h"
#include "app/devices/stream_plan.h"

namespace {

constexpr double kLongestList = 3.0, kLongestOpen = 5.0;  // seconds
constexpr int kPriority = 10;

struct Server {
  RtAudio::Api api;
  const char* name;
  std::atomic<bool> busy{false};  // a call hasn't come back: asking again could hang as well
};

// Ids begin with the place of their server. The rest is what the server, or the library, knows a device by.
std::string MakeId(int server, const std::string& name) {
  return std::to_string(server) + name;
}
std::string NameOf(const std::string& id) {
  return id.empty() ? id : id.substr(1);
}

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

std::optional<std::vector<AudioDevice>> ListRtDevices(RtAudio::Api api) try {
  RtAudio audio(api);
  audio.showWarnings(false);
  std::vector<AudioDevice> list;
  const unsigned count = audio.getDeviceCount();
  for (unsigned i = 0; i < count; ++i) {
    AudioDevice device = Describe(audio.getDeviceInfo(i));
    const bool isOurs = device.name.rfind("Velmora", 0) == 0;  // a JACK client
    if (!device.name.empty() && !isOurs) list.push_back(std::move(device));
  }
  return list;
} catch (const RtAudioError&) {
  return std::nullopt;
}

// Nothing when the server isn't there. PulseAudio counts without devices too: what ALSA lists then leads to
// it again.
std::optional<std::vector<AudioDevice>> ListServer(int place, RtAudio::Api api) {
  auto list = api == RtAudio::LINUX_PULSE ? ListPulseDevices() : ListRtDevices(api);
  if (!list || (list->empty() && api != RtAudio::LINUX_PULSE)) return std::nullopt;
  for (AudioDevice& device : *list) device.id = MakeId(place, device.id);
  return list;
}

// Without priority, a busy window can starve the sound. Most systems grant it only to some users; the rest
// plays without.
void AskForPriority() {
  sched_param raised{};
  raised.sched_priority = kPriority;
  pthread_setschedparam(pthread_self(), SCHED_RR, &raised);
}

class SystemAudio final : public AudioDriver {
 public:
  AudioDevices List() override {
    for (size_t i = 0; i < mServers->size(); ++i) {
      const int place = static_cast<int>(i);
      Devices list = Ask<Devices>(place, kLongestList, [place](RtAudio::Api api) {
                       return ListServer(place, api);
                     }).value_or(std::nullopt);
      if ((*mServers)[i].api == RtAudio::LINUX_ALSA)
        list = WithOwn(list.value_or(std::vector<AudioDevice>()));
      if (!list) continue;
      mListed = *list;
      return {(*mServers)[i].name, mListed};
    }
    return {};
  }

  std::unique_ptr<AudioStream> Open(const StreamRequest& request,
                                    std::shared_ptr<StreamCallback> callback) override {
    const std::string& id = request.output.empty() ? request.input : request.output;
    const auto sign = std::make_shared<int>();
    StreamRequest named = request;
    named.output = NameOf(request.output);
    named.input = NameOf(request.input);
    auto stream = Ask<std::unique_ptr<AudioStream>>(id[0] - '0', kLongestOpen, [=](RtAudio::Api api) {
      AskForPriority();
      return api == RtAudio::LINUX_PULSE ? OpenPulseStream(named, callback)
                                         : OpenRtStream(api, named, callback, sign);
    });
    if (!stream || !*stream) return nullptr;
    std::erase_if(mOwn, [](const Own& own) { return own.sign.expired(); });
    for (const AudioDevice& device : mListed) {
      if (device.id == request.output || device.id == request.input) mOwn.push_back({device, sign});
    }
    return std::move(*stream);
  }

  void Wait(double seconds) override { std::this_thread::sleep_for(std::chrono::duration<double>(seconds)); }

 private:
  using Devices = std::optional<std::vector<AudioDevice>>;
  using Servers = std::array<Server, 3>;
  // A device that a stream of ours uses.
  struct Own {
    AudioDevice device;
    std::weak_ptr<int> sign;  // lives as long as the stream
  };

  // ALSA can't be asked about a device that is open, so it would miss those that we use ourselves.
  Devices WithOwn(std::vector<AudioDevice> list) const {
    for (const Own& own : mOwn) {
      if (own.sign.expired()) continue;
      std::erase_if(list, [&](const AudioDevice& device) { return device.id == own.device.id; });
      list.push_back(own.device);
    }
    return list.empty() ? std::nullopt : Devices(std::move(list));
  }

  template <class T>
  std::optional<T> Ask(int place, double seconds, std::function<T(RtAudio::Api)> question) {
    if ((*mServers)[place].busy.exchange(true)) return {};
    return Patiently<T>(seconds, [servers = mServers, place, question = std::move(question)] {
      Server& server = (*servers)[place];
      T answer = question(server.api);
      server.busy = false;
      return answer;
    });
  }

  std::vector<AudioDevice> mListed;
  std::vector<Own> mOwn;
  const std::shared_ptr<Servers> mServers{new Servers{
      {{RtAudio::UNIX_JACK, "JACK"}, {RtAudio::LINUX_PULSE, "PulseAudio"}, {RtAudio::LINUX_ALSA, "ALSA"}}}};
};

}  // namespace

std::shared_ptr<AudioDriver> MakeSystemAudio() {
  SilenceSoundLibraries();
  return std::make_shared<SystemAudio>();
}
