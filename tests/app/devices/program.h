/*
 * Runs the host on the real system audio, with a plug that plays a tone, and records from an input
 * to check what arrives. Program starts the audio in its constructor, and Plays keeps calling
 * OnIdle while it waits. Recorder collects samples on the audio thread and hands out copies under
 * its lock.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "app/devices/device_host.h"
#include "app/devices/system_audio.h"
#include "sound_servers.h"
#include "tone_plug.h"

// The program as it runs, with a tone in place of the instrument.
struct Program {
  explicit Program(double hertz = 440) {
    IPlugAPPHost::Parts parts;
    parts.makePlug = [&](const iplug::InstanceInfo& info) {
      auto made = std::make_unique<TonePlug>(info, hertz);
      plug = made.get();
      return made;
    };
    parts.audio = MakeSystemAudio();
    parts.settings = Settings();
    parts.say = [this](const std::string& line) { lines += line + "\n"; };
    host = std::make_unique<IPlugAPPHost>(std::move(parts));
    host->Init();
    host->TryToChangeAudio();
  }

  // Sound reaches a device, at its proper speed.
  bool Plays(const std::string& device = "") {
    // Each try lets the host do its idle work, through which it gets to another device. An empty
    // name accepts any device.
    const auto plays = [&] {
      host->OnIdle();
      return host->Running() && (device.empty() || host->Running()->device == device);
    };
    if (!Eventually(plays)) return false;
    // A running stream isn't enough: the plug must also get 12000 frames further, a quarter of a
    // second at 48000, before the patience ends.
    const int64_t before = plug->mFrame;
    return Eventually([&] { return plays() && plug->mFrame > before + 12000; });
  }

  // In the folder of the servers, which the test removes.
  static std::filesystem::path Settings() {
    return std::filesystem::path(std::getenv("HOME")) / "settings.ini";
  }
  std::string lines;
  TonePlug* plug = nullptr;
  // Declared last, so it is destroyed first: what the host still says while it closes finds lines
  // alive.
  std::unique_ptr<IPlugAPPHost> host;
};

// What an input hears.
struct Recorder final : StreamCallback {
  void OnAudio(const float* const* inputs, float* const*, int frames) override {
    std::lock_guard lock(mutex);
    samples.insert(samples.end(), inputs[0], inputs[0] + frames);
  }
  // Gives fewer samples when fewer have come, so any count will do.
  std::vector<float> Last(size_t count) {
    std::lock_guard lock(mutex);
    return {samples.end() - static_cast<long>(std::min(count, samples.size())), samples.end()};
  }
  // Looks at the last 4800 samples, a tenth of a second at the 48000 that Record asks for.
  bool HearsSomething() {
    const auto last = Last(4800);
    return std::any_of(last.begin(), last.end(), [](float x) { return std::abs(x) > 0.1f; });
  }
  std::mutex mutex;
  std::vector<float> samples;
};

// Takes the first device with exactly this name, or gives null. One channel is enough, as the
// recorder reads only the first.
inline std::unique_ptr<AudioStream> Record(AudioDriver& driver, const std::string& name,
                                           std::shared_ptr<Recorder> recorder) {
  for (const AudioDevice& device : driver.List().list) {
    if (device.name != name) continue;
    StreamRequest request;
    request.input = device.id;
    request.inputChannels = 1;
    request.rate = 48000;
    request.frames = 480;
    return driver.Open(request, std::move(recorder));
  }
  return nullptr;
}
