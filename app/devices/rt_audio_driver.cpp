/*
 * Offers the devices of JACK, PulseAudio or ALSA through RtAudio, whichever of them first has any
 * to list. List and Open go through Ask, which gives each question a limited time and keeps a
 * server out of use while an earlier question to it is still running. Ids carry the place of the
 * server, so Open finds the same one again. List also remembers what it found, and Open takes the
 * descriptions of the devices it uses from there for later lists.
 */
#include "app/devices/rt_audio_driver.h"

#include <rtaudio/RtAudio.h>

#include <array>
#include <atomic>
#include <chrono>
#include <thread>

#include "app/devices/patiently.h"
#include "app/devices/pulse_probe.h"
#include "app/devices/quiet_libraries.h"
#include "app/devices/rt_stream.h"
#include "app/devices/stream_plan.h"

namespace {

constexpr double kLongestList = 3.0, kLongestOpen = 5.0;  // seconds

struct Server {
  RtAudio::Api api;
  const char* name;
  std::atomic<bool> busy{false};  // a call hasn't come back: asking again could hang as well
};

// Ids hold all that is needed to find a device again: the place of its server, the direction and the name.
// The library itself knows only names.
std::string MakeId(int server, char direction, const std::string& name) {
  // An output called Speakers on the second server becomes 1oSpeakers. NameOf cuts off two
  // characters and Open reads a single digit, so the place must stay below ten.
  return std::to_string(server) + direction + name;
}
std::string NameOf(const std::string& id) {
  return id.empty() ? id : id.substr(2);
}

AudioDevice Describe(const RtAudio::DeviceInfo& info) {
  AudioDevice device;
  device.name = info.name;
  device.inputs = static_cast<int>(info.inputChannels);
  device.outputs = static_cast<int>(info.outputChannels);
  device.preferredRate = device.currentRate = static_cast<int>(info.preferredSampleRate);
  for (const unsigned rate : info.sampleRates) AddUniqueRate(device.rates, static_cast<int>(rate));
  AddUniqueRate(device.rates, device.preferredRate);
  device.isDefaultInput = info.isDefaultInput;
  device.isDefaultOutput = info.isDefaultOutput;
  return device;
}

void AddPulseDevice(int server, AudioDevice device, std::vector<AudioDevice>& list) {
  // An output and an input of one name are listed as one device, but no stream can have both.
  if (device.outputs > 0) {
    AudioDevice output = device;
    output.id = MakeId(server, 'o', device.name);
    output.inputs = 0;
    list.push_back(output);
  }
  if (device.inputs > 0) {
    device.id = MakeId(server, 'i', device.name);
    device.outputs = 0;
    device.isMonitor = device.name.rfind("Monitor of ", 0) == 0;
    list.push_back(device);
  }
}

std::vector<AudioDevice> ListServer(int place, RtAudio::Api api) try {
  if (api == RtAudio::LINUX_PULSE && !PulseAnswers()) return {};
  RtAudio audio(api);
  audio.showWarnings(false);
  std::vector<AudioDevice> list;
  const unsigned count = audio.getDeviceCount();
  for (unsigned i = 0; i < count; ++i) {
    AudioDevice device = Describe(audio.getDeviceInfo(i));
    if (device.name.empty() || device.name.rfind("Velmora", 0) == 0) continue;  // a JACK client of our own
    if (api == RtAudio::LINUX_PULSE) {
      AddPulseDevice(place, device, list);
    } else {
      device.id = MakeId(place, '=', device.name);
      list.push_back(device);
    }
  }
  return list;
} catch (const RtAudioError&) {
  return {};
}

class RtDriver final : public AudioDriver {
 public:
  AudioDevices List() override {
    // The order of mServers is the order of preference. A server that is busy, too slow or without
    // devices is passed over for the next.
    for (size_t i = 0; i < mServers->size(); ++i) {
      const int place = static_cast<int>(i);
      auto list = Ask<std::vector<AudioDevice>>(place, kLongestList,
                                                [place](RtAudio::Api api) { return ListServer(place, api); });
      if (!list) continue;
      // Comes before the check for an empty list, so that ALSA still counts when its only devices
      // are those in use here.
      if ((*mServers)[i].api == RtAudio::LINUX_ALSA) AddOwn(*list);
      if (list->empty()) continue;
      mListed = *list;
      return {(*mServers)[i].name, *list};
    }
    return {};
  }

  std::unique_ptr<AudioStream> Open(const StreamRequest& request,
                                    std::shared_ptr<StreamCallback> callback) override {
    const std::string& id = request.output.empty() ? request.input : request.output;
    const auto sign = std::make_shared<int>();
    // The request is captured by value, since the call may go on after Open has given up.
    auto stream = Ask<std::unique_ptr<AudioStream>>(id[0] - '0', kLongestOpen, [=](RtAudio::Api api) {
      return OpenRtStream(api, request, NameOf(request.output), NameOf(request.input), callback, sign);
    });
    if (!stream || !*stream) return nullptr;
    std::erase_if(mOwn, [](const Own& own) { return own.sign.expired(); });
    // A stream with separate devices for output and input adds two entries under one sign, so both
    // expire together.
    for (const AudioDevice& device : mListed) {
      if (device.id == request.output || device.id == request.input) mOwn.push_back({device, sign});
    }
    return std::move(*stream);
  }

  void Wait(double seconds) override { std::this_thread::sleep_for(std::chrono::duration<double>(seconds)); }

 private:
  using Servers = std::array<Server, 3>;
  // A device that a stream of ours uses.
  struct Own {
    AudioDevice device;
    std::weak_ptr<int> sign;  // lives as long as the stream
  };

  // ALSA can't be asked about a device that is open, so it would miss those that we use ourselves.
  void AddOwn(std::vector<AudioDevice>& list) {
    for (const Own& own : mOwn) {
      if (own.sign.expired()) continue;
      // Removing first keeps a device from appearing twice when ALSA lists it after all.
      std::erase_if(list, [&](const AudioDevice& device) { return device.id == own.device.id; });
      list.push_back(own.device);
    }
  }

  template <class T>
  std::optional<T> Ask(int place, double seconds, std::function<T(RtAudio::Api)> question) {
    // The exchange reads and sets the flag in one step, so of two callers only one gets through.
    // The flag falls when the question returns, even if the wait for it has long ended. The
    // captured pointer keeps the servers alive until then, even without the driver.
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

std::shared_ptr<AudioDriver> MakeRtAudioDriver() {
  // Done before the driver exists, so that its first question to a server is already silent.
  SilenceSoundLibraries();
  return std::make_shared<RtDriver>();
}
