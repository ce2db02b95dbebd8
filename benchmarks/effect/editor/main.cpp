// What the effect's window takes of the thread that it shares with the host: bench_effect_editor [SCALE...]
// Processor time of this thread alone, as others may keep the machine busy.

#include <time.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <vector>

#include "framework/x11/x11_window.h"
#include "tests/open_effect/open_effect.h"
#include "tests/x_server/x_server.h"

namespace {

using velmora_fx::OpenEffect;

// Measures the effect's window by the processor time of the calling thread. MeasureAll opens and
// closes the window repeatedly for time and memory, then leaves it open and runs ticks with
// nothing moving, with knobs turning and with pedals changing places. MeasureSending afterwards
// uses a second instance on an X server to time the transfer of a finished picture.
double Milliseconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) * 1e-6;
}

// The second number of statm is the resident size in pages, which are taken as 4096 bytes.
double MegaBytes() {
  std::ifstream statm("/proc/self/statm");
  double all = 0, resident = 0;
  statm >> all >> resident;
  return resident * 4096 / 1e6;
}

// Rounds follow each other without a pause, as waiting would not count in processor time anyway.
void Measure(const char* name, const std::function<void(int)>& act) {
  constexpr int kRounds = 200;
  std::vector<double> times;
  for (int i = 0; i < kRounds; ++i) {
    const double start = Milliseconds();
    act(i);
    times.push_back(Milliseconds() - start);
  }
  std::sort(times.begin(), times.end());
  std::printf("  %-28s median %.3f ms, slowest %.3f ms\n", name, times[kRounds / 2], times.back());
}

// On the way to the screen, beyond what painting takes.
void MeasureSending(float scale) {
  using namespace iplug::igraphics;
  // Declared first and so destroyed last: the plugin's window must be gone before its server is.
  const XServer x;
  iplug::IProjectHost host;
  velmora_fx::VelmoraFX plugin(host);
  InstallEditor(plugin, [scale](velmora_fx::VelmoraFX& its, const IGraphics::Setup& setup) {
    return X11Window::MakeGraphics(&its, {1740, 1154, scale, setup.resources});
  });
  if (!x.IsUp() || !plugin.OpenWindow(x.Root())) return;
  const Surface& picture = plugin.Graphics()->Picture();
  const PixelRect whole = picture.Bounds();
  Measure("sending the whole picture", [&](int) { plugin.Graphics()->Window().Show(picture, {&whole, 1}); });
  plugin.CloseWindow();
}

void MeasureAll(float scale) {
  std::printf("Scale %g\n", static_cast<double>(scale));
  OpenEffect effect({1740, 1154, scale, "resources"});
  // Closed before memory is read, so the difference printed below is what the open window adds.
  effect.plugin.CloseWindow();
  const double before = MegaBytes();
  std::vector<double> openings;
  for (int i = 0; i < 20; ++i) {
    const double start = Milliseconds();
    effect.plugin.OpenWindow(nullptr);
    openings.push_back(Milliseconds() - start);
    // The twentieth opening stays, as the measurements below need the window.
    if (i < 19) effect.plugin.CloseWindow();
  }
  std::sort(openings.begin(), openings.end());
  std::printf("  %-28s median %.1f ms, slowest %.1f ms\n", "opening", openings[10], openings.back());
  std::printf("  %-28s %.1f MB\n", "memory", MegaBytes() - before);
  effect.Run(1);

  const auto tick = [&] {
    effect.plugin.IdleTick();
    effect.Window().Advance(1.0 / 60);
  };
  Measure("nothing moves", [&](int) { tick(); });
  // 56 parameters shared by eight macros, seven each, so their knobs have links to draw.
  for (int param = 2214; param < 2270; ++param)
    effect.plugin.SetLink(LinkSource::Macro(param % 8), param, 0.5);
  Measure("all knobs move", [&](int frame) {
    // Climbs from 0.5 to 0.89 in 40 frames and jumps back, so the value differs from one frame to
    // the next.
    for (int param = 2203; param < 2270; ++param)
      effect.plugin.SetParameterFromHost(param, 0.5 + 0.01 * (frame % 40));
    tick();
  });
  Measure("all pedals slide", [&](int frame) {
    // The order is reversed every 20 frames, which leaves the pedals a third of a second to slide.
    if (frame % 20 == 0)
      effect.plugin.SetRows(frame % 40 == 0 ? FXStages{{9}, {8}, {7}, {1}, {0}}
                                            : FXStages{{0}, {1}, {7}, {8}, {9}});
    tick();
  });
  MeasureSending(scale);
}

}  // namespace

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) MeasureAll(std::strtof(argv[i], nullptr));
  if (argc == 1) {
    MeasureAll(1);
    MeasureAll(1.5f);
  }
  return 0;
}
