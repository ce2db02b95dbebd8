#include <chrono>
#include <csignal>
#include <cstdio>
#include <string>
#include <thread>

#include "app/devices/device_host.h"
#include "app/devices/system_audio.h"
#include "app/devices/rt_midi_driver.h"
#include "instrument/core/velmora.h"
#include "support/paths.h"

namespace {

constexpr auto kTick = std::chrono::milliseconds(20);

volatile std::sig_atomic_t gQuit = 0;

void Say(const std::string& line) {
  std::printf("[Velmora] %s\n", line.c_str());
  std::fflush(stdout);
}

}  // namespace

int main() {
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, [](int) { gQuit = 1; });

  IPlugAPPHost::Parts parts;
  parts.makePlug = [](const iplug::InstanceInfo& info) { return MakePlug(info); };
  parts.audio = MakeSystemAudio();
  parts.midi = MakeRtMidiDriver();
  parts.settings = DataRoot("Velmora") / "settings.ini";
  parts.say = Say;
  {
    IPlugAPPHost host(std::move(parts));
    host.Init();
    host.TryToChangeAudio();
    Say("There is no window yet. Ctrl+C quits.");
    while (!gQuit) {
      host.OnIdle();
      std::this_thread::sleep_for(kTick);
    }
  }
  Say("Bye.");
  return 0;
}
