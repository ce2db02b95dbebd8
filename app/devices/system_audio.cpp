#include "app/devices/system_audio.h"

#include <array>
#include <atomic>
#include <chrono>
#include <thread>

#include "app/devices/alsa_audio.h"
#include "app/devices/foremost.h"
#include "app/devices/jack_audio.h"
#include "app/devices/patiently.h"
#include "app/devices/pulse_audio.h"
#include "app/devices/quiet_libraries.h"

namespace {

constexpr double kLongestList = 3.0, kLongestOpen = 5.0;  // seconds

using Devices = std::optional<std::vector<AudioDevice>>;

enum Place { kJack, kPulse, kAlsa, kServers };
constexpr const char* kNames[kServers] = {"JACK", "PulseAudio", "ALSA"};

// What calls need that may outlive the driver.
struct Servers {
  JackAudio jack;
  // A call hasn't come back: asking again could hang as well.
  std::array<std::atomic<bool>, kServers> busy{};

  // Nothing when the server isn't there. PulseAudio counts without devices too: what ALSA lists then leads to
  // it again.
  Devices List(int place) {
    auto list = place == kJack ? jack.List() : place == kPulse ? ListPulseDevices() : ListAlsaDevices();
    if (!list || (list->empty() && place != kPulse)) return std::nullopt;
    // Ids begin with the place of their server. The rest is what the server knows a device by.
    for (AudioDevice& device : *list) device.id = std::to_string(place) + device.id;
    return list;
  }

  std::unique_ptr<AudioStream> Open(int place, const StreamRequest& request,
                                    std::shared_ptr<StreamCallback> callback, std::shared_ptr<int> sign) {
    if (place == kJack) return jack.Open(request, std::move(callback));
    if (place == kPulse) return OpenPulseStream(request, std::move(callback), std::to_string(kPulse));
    return OpenAlsaStream(request, std::move(callback), std::move(sign));
  }
};

std::string NameOf(const std::string& id) {
  return id.empty() ? id : id.substr(1);
}

class SystemAudio final : public AudioDriver {
 public:
  AudioDevices List() override {
    for (int place = 0; place < kServers; ++place) {
      Devices list = Ask<Devices>(place, kLongestList, [place](Servers& servers) {
                       return servers.List(place);
                     }).value_or(std::nullopt);
      if (place == kAlsa) list = WithOwn(list.value_or(std::vector<AudioDevice>()));
      if (!list) continue;
      mListed = *list;
      return {kNames[place], mListed};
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
    const int place = id[0] - '0';
    auto stream = Ask<std::unique_ptr<AudioStream>>(place, kLongestOpen, [=](Servers& servers) {
      return servers.Open(place, named, Foremost(callback), sign);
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
  std::optional<T> Ask(int place, double seconds, std::function<T(Servers&)> question) {
    if (mServers->busy[place].exchange(true)) return {};
    return Patiently<T>(seconds, [servers = mServers, place, question = std::move(question)] {
      T answer = question(*servers);
      servers->busy[place] = false;
      return answer;
    });
  }

  std::vector<AudioDevice> mListed;
  std::vector<Own> mOwn;
  const std::shared_ptr<Servers> mServers = std::make_shared<Servers>();
};

}  // namespace

std::shared_ptr<AudioDriver> MakeSystemAudio() {
  SilenceSoundLibraries();
  return std::make_shared<SystemAudio>();
}
