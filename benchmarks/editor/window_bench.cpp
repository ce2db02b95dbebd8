// How long the window takes for a frame while 16 voices sound in real time: bench_editor [SCALE...]

#include <sys/resource.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <thread>
#include <vector>

#include "editor/canvas/scroll_control.h"
#include "editor/layout/tables.h"
#include "editor/open_editor.h"
#include "framework/graphics/headless_window.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"

namespace {

using namespace iplug;
using namespace iplug::igraphics;
using editor::PluginScrollControl;
using Clock = std::chrono::steady_clock;

double MillisecondsSince(Clock::time_point start) {
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Of this thread's work alone: others may keep the machine busy.
double CpuMilliseconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) * 1e-6;
}

// Asks for the sound as a device does, and counts the buffers that came too late.
class Device {
 public:
  explicit Device(Velmora& velmora) : mThread([this, &velmora] { Run(velmora); }) {}
  ~Device() {
    mRuns = false;
    mThread.join();
  }
  std::atomic<int> buffers{0}, late{0};

 private:
  static constexpr int kFrames = 256, kRate = 48000;

  void Run(Velmora& velmora) {
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    const auto step = std::chrono::nanoseconds(1'000'000'000LL * kFrames / kRate);
    auto due = Clock::now() + step;
    while (mRuns) {
      velmora.AppProcess(in, out, kFrames);
      ++buffers;
      if (Clock::now() > due) {
        ++late;
        due = Clock::now();
      }
      std::this_thread::sleep_until(due);
      due += step;
    }
  }
  std::atomic<bool> mRuns{true};
  std::thread mThread;
};

// Frames follow each other at 60 a second; only the time that they take is counted.
void Measure(const char* name, Velmora& velmora, int frames, const std::function<void(int frame)>& act) {
  HeadlessWindow& window = HeadlessWindow::Of(*velmora.Graphics());
  std::vector<double> times;
  Device device(velmora);
  for (int i = 0; i < frames; ++i) {
    const auto start = Clock::now();
    const double cpu = CpuMilliseconds();
    act(i);
    if (i % 2 == 0) velmora.IdleTick();
    window.Advance(1.0 / 60);
    times.push_back(CpuMilliseconds() - cpu);
    std::this_thread::sleep_until(start + std::chrono::microseconds(16667));
  }
  std::sort(times.begin(), times.end());
  const size_t n = times.size();
  std::printf("  %-28s median %5.2f ms, slowest 1 %% %5.2f ms, worst %5.2f ms; late buffers %d of %d\n", name,
              times[n / 2], times[n - 1 - n / 100], times[n - 1], device.late.load(), device.buffers.load());
}

IControl* KnobOf(IGraphics& g, int param) {
  for (int i = 0; i < g.NControls(); ++i) {
    if (g.GetControl(i)->GetParamIdx() == param) return g.GetControl(i);
  }
  return nullptr;
}

void Run(float scale) {
  const auto start = Clock::now();
  Velmora velmora{InstanceInfo{}};
  editor::InstallEditor(velmora, [scale](Plugin* plugin) {
    return HeadlessWindow::MakeGraphics(plugin, {1740, 1154, scale, "resources"});
  });
  velmora.OpenWindow(nullptr);
  std::printf("scale %.2f: first picture after %.0f ms\n", static_cast<double>(scale),
              MillisecondsSince(start));

  velmora.SetSampleRate(48000);
  velmora.SetBlockSize(256);
  velmora.OnReset();
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  for (int b = 0; b < 8; ++b) velmora.SendParameterValueFromUI(BlockParamIndex(b, BlockParam::kOscOn), 1);
  for (int i = 0; i < 2; ++i) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(48 + 7 * i, 100));  // for 8 blocks

  auto& canvas = *static_cast<PluginScrollControl*>(g.GetControlWithTag(PluginScrollControl::kTag));
  Measure("scroll to OSC 8 and back", velmora, 240, [&](int i) {
    if (i % 60 == 0) canvas.NavigateAndFocusOsc(i / 60 % 2 == 0 ? 7 : 0);
  });
  Measure("scroll by wheel", velmora, 240,
          [&](int i) { window.Wheel(400, 400, i % 120 < 60 ? -1.f : 1.f, {.S = true}); });

  int knobs = 0;
  for (int i = 0; i < g.NControls(); ++i) {
    const int param = g.GetControl(i)->GetParamIdx();
    if (!g.GetControl(i)->IsHidden() && param >= 0 && ++knobs % 3 == 0)
      velmora.SetLink(LinkSource::Lfo(std::max(BlockOfParam(param), 0), knobs / 3 % 4), param, 0.5);
  }
  const IRECT cut = KnobOf(g, BlockParamIndex(0, BlockParam::kCutoff))->GetRECT();
  window.Press(cut.MidX(), cut.T + 48);
  Measure("turn Cut, a third modulated", velmora, 240,
          [&](int i) { window.MoveTo(cut.MidX(), cut.T + 48 + 150 * std::sin(static_cast<float>(i) / 20)); });
  window.Release();
  Measure("scroll, a third modulated", velmora, 240, [&](int i) {
    if (i % 60 == 0) canvas.NavigateAndFocusOsc(i / 60 % 2 == 0 ? 7 : 0);
  });
  velmora.CloseWindow();
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  std::printf("  memory %ld MB\n", usage.ru_maxrss / 1024);
}

}  // namespace

int main(int argc, char** argv) {
  std::string folder = (std::filesystem::temp_directory_path() / "velmora-bench-XXXXXX").string();
  setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
  std::vector<float> scales;
  for (int i = 1; i < argc; ++i) scales.push_back(std::strtof(argv[i], nullptr));
  if (scales.empty()) scales = {1, 1.5f};
  for (const float scale : scales) Run(scale);
  std::filesystem::remove_all(folder);
}
