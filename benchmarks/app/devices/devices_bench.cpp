// How long devices take, measured with sound servers of its own.

#include <cstdio>

#include "../../../tests/app/devices/program.h"
#include "support/steady_clock.h"

namespace {

double Measure(const std::function<void()>& work) {
  const double start = SteadySeconds();
  work();
  return SteadySeconds() - start;
}

// From the end of the old sound to the first of the new.
double Recovery(Program& program) {
  // The host does its work in OnIdle, so both waits have to call it. The first ends when the old
  // sound is gone. The frame count is read after that, so that frames played before the loss don't
  // pass for the new sound.
  return Measure([&] {
    Eventually([&] {
      program.host->OnIdle();
      return !program.host->Running();
    });
    const int64_t before = program.plug->mFrame;
    Eventually([&] {
      program.host->OnIdle();
      return program.host->Running() && program.plug->mFrame > before;
    });
  });
}

void PlayFrom(SoundServers& servers, const char* input, double seconds) {
  // The stream is a temporary and closes at the end of this statement, so the file is whole before
  // Program is made.
  std::ofstream(Program::Settings()) << "[audio]\noutdev=Home\nindev=" << input << "\n";
  Program program;
  program.Plays("Home");
  const double end = SteadySeconds() + seconds;
  double shortest = 1, longest = 0;
  int holes = 0;
  while (SteadySeconds() < end) {
    program.host->OnIdle();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const OpenAudio* audio = program.host->Running();
    // Looks at the second half alone, so the start doesn't count: of 20 s the last 10 are
    // measured.
    if (!audio || !audio->input.sound || SteadySeconds() < end - seconds / 2) continue;
    shortest = std::min(shortest, audio->input.sound->Delay());
    longest = std::max(longest, audio->input.sound->Delay());
    holes = audio->input.sound->Holes();
  }
  std::printf("separate input, %d frames a buffer: %.1f to %.1f ms late, %d holes in %.0f s\n",
              program.host->State().mBufferFrames, shortest * 1e3, longest * 1e3, holes, seconds);
}

}  // namespace

int main() {
  SoundServers servers;
  if (!servers.StartPulse({"Stage", "Home"})) return std::puts("PulseAudio doesn't start"), 1;
  const auto driver = MakeSystemAudio();
  std::printf("list all devices, PulseAudio: %.0f ms\n", 1e3 * Measure([&] { driver->List(); }));
  PlayFrom(servers, "Monitor of Stage", 20);
  {
    Program program;
    program.Plays("Home");
    servers.StopPulse(SIGKILL);
    servers.StartPulse({"Stage", "Home"});
    std::printf("from the loss of a server to the sound of the next: %.2f s\n", Recovery(program));
  }
  if (!servers.StartJack()) return std::puts("JACK doesn't start"), 1;
  std::printf("list all devices, JACK: %.0f ms\n", 1e3 * Measure([&] { driver->List(); }));
  Program program;
  program.Plays("system");
  // In a thread, so that Recovery can keep the host idling while the server ends. PulseAudio still
  // runs from before, which gives the host somewhere to go. The thread has to be joined, or its
  // destructor would end the program.
  std::thread stop([&] { servers.StopJack(SIGTERM); });
  std::printf("from JACK to PulseAudio: %.2f s\n", Recovery(program));
  stop.join();
}
