// Plays the built plug-in as a host does: 48 kHz, buffers of 64 frames, one core. Give it the module's
// bundle.
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <fstream>
#include <memory>
#include <string>

#include "tests/vst3_host/host.h"

namespace {

// Of this thread alone: others may be busy.
double Seconds() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

double MegaBytes() {
  malloc_trim(0);  // what the host has given back
  std::ifstream statm("/proc/self/statm");
  double all = 0, resident = 0;
  statm >> all >> resident;
  return resident * 4096 / 1e6;
}

host::Sound Noise(double seconds) {
  host::Sound sound(static_cast<size_t>(48000 * seconds));
  uint32_t random = 1;
  for (int i = 0; i < sound.Frames(); ++i) {
    random = random * 1664525 + 1013904223;
    sound.left[i] = sound.right[i] = static_cast<float>(random) / 1e10f;
  }
  return sound;
}

// Parts of real time, the best of some rounds.
double Cost(host::Instance& plug, const host::Sound& sound, int rounds = 5) {
  double best = 1e9;
  for (int i = 0; i < rounds; ++i) {
    host::Sound played = sound;  // fresh memory is the host's affair
    const double start = Seconds();
    played = plug.Play(std::move(played), 64);
    best = std::min(best, Seconds() - start);
  }
  return best * 48000 / sound.Frames();
}

}  // namespace

int main() {
  host::Module module(PLUGINS "/VelmoraFX.vst3");
  if (!module.Factory()) return std::fprintf(stderr, "%s\n", module.Failure().c_str()), 1;
  { const host::Instance first(module); }

  const double before = MegaBytes(), start = Seconds();
  host::Instance plug(module);
  std::printf("new instance: %.1f ms\n", (Seconds() - start) * 1000);
  plug.Start();
  plug.Play(host::Sound(48000), 64);
  std::printf("memory at rest: %.1f MB\n", MegaBytes() - before);
  std::printf("silent track: %.2f us a buffer\n", Cost(plug, host::Sound(480000)) * 64 / 48000 * 1e6);

  const host::Bytes fresh = plug.Save();
  constexpr int kMixes[] = {2218, 2224, 2229, 2234, 2238, 2242, 2247, 2252, 2256, 2261};
  for (const int mix : kMixes) plug.Set(static_cast<uint32_t>(mix), 1);
  const double five = Cost(plug, Noise(2));
  std::printf("default pedals at 100 %%: %.2f %% of a core, 20 instances %.0f %%\n", five * 100, five * 2000);
  const host::Bytes state = plug.Save();
  double loading = 1e9;
  for (int i = 0; i < 10; ++i) {
    plug.Load(fresh);
    const double begin = Seconds();
    plug.Load(state);
    loading = std::min(loading, Seconds() - begin);
  }
  std::printf("restoring a state: %.1f ms\n", loading * 1000);

  // The ten effects, each in its row: a sound as an older version saved it, with a plain list at its end.
  host::Bytes ten = state;
  const int32_t rows[] = {0x2D4659, 10, 1, 0, 1, 1, 1, 2, 1, 3, 1, 4, 1, 5, 1, 6, 1, 7, 1, 8, 1, 9};
  const int32_t marker = 0x2D4659;
  const auto at = std::find_end(ten.begin(), ten.end(), reinterpret_cast<const uint8_t*>(&marker),
                                reinterpret_cast<const uint8_t*>(&marker + 1));
  const auto size = static_cast<size_t>(at - ten.begin());
  ten.resize(size + sizeof(rows));
  std::memcpy(ten.data() + size, rows, sizeof(rows));
  if (!plug.Load(ten)) return 1;
  std::printf("ten effects at 100 %%: %.0f x real time\n", 1 / Cost(plug, Noise(2)));
  std::printf("memory while they ring: %.1f MB\n", MegaBytes() - before);
}
