// What the instrument costs as a whole, on one core. Shares are parts of real time at 48 kHz. With "films"
// and a folder, how long songs take that are written there as films; with "playing", only how fast it plays.

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "instrument/core/film_bench.h"
#include "instrument/core/playing_bench.h"
#include "instrument/core/presets_bench.h"
#include "instrument/core/render_bench.h"
#include "instrument/core/restore_bench.h"
#include "instrument/core/song_bench.h"
#include "instrument/core/velmora.h"
#include "support/steady_clock.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

constexpr double kRate = 48000;
// Also the length of Device's buffers, so Play must not be asked for more frames.
constexpr int kMostFrames = 512;

double ResidentMegabytes() {
  long total = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> total >> resident;
  // The second number in statm counts pages: 25,600 pages of 4096 bytes are 100 MB.
  return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

template <class F>
double Milliseconds(F&& call) {
  const double start = SteadySeconds();
  call();
  return (SteadySeconds() - start) * 1e3;
}

// Drives the instrument as a host would. It keeps a reference only, so nothing may be played
// through it once main has released the instrument.
class Device {
 public:
  explicit Device(Velmora& velmora) : mVelmora(velmora) {
    velmora.SetSampleRate(kRate);
    velmora.SetBlockSize(kMostFrames);
    velmora.OnReset();
  }
  void Play(int frames) {
    // Two null channels: there is no input to hear.
    double* inputs[2] = {};
    double* outputs[2] = {mLeft.data(), mRight.data()};
    mVelmora.ProcessBlock(inputs, outputs, frames);
  }
  // The best of several runs: others use this machine too.
  void PrintShare(const char* name) {
    for (const int frames : {64, 512}) {
      double best = 1e9;
      for (int run = 0; run < 7; ++run) {
        // About half a second of sound: 375 buffers of 64 frames, or 46 of 512, as 46.875 is cut
        // off. The division below uses the frames really played, so the rounding does not bend the
        // share.
        const int buffers = static_cast<int>(kRate / 2 / frames);
        best = std::min(best, Milliseconds([&] {
                                for (int i = 0; i < buffers; ++i) Play(frames);
                              }) / (buffers * frames / kRate * 1e3));
      }
      std::printf("%-34s %4d frames: %7.3f %%  (%.0f times real time)\n", name, frames, best * 100, 1 / best);
    }
  }

 private:
  Velmora& mVelmora;
  std::vector<double> mLeft = std::vector<double>(kMostFrames), mRight = mLeft;
};

}  // namespace

int main(int argc, char** argv) {
  std::string folder = std::filesystem::temp_directory_path() / "velmora-bench-XXXXXX";
  // mkdtemp writes the final name into folder itself, which is why remove_all can use it later.
  // The variable is set before any instrument is built, and other benchmarks read it for their own
  // files.
  setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
  // Needs the folder as well; the word alone leads on to the full run.
  if (argc > 2 && std::string_view(argv[1]) == "films") {
    BenchmarkFilms(argv[2]);
    std::filesystem::remove_all(folder);
    return 0;
  }

  if (argc > 1 && std::string_view(argv[1]) == "playing") {
    BenchmarkPlaying();
    std::filesystem::remove_all(folder);
    return 0;
  }

  std::unique_ptr<Velmora> velmora;
  const double before = ResidentMegabytes();
  std::printf("construct, first start: %8.2f ms\n", Milliseconds([&] { velmora = MakePlug({}); }));
  // Released first, so that the second construction is timed without another instrument alive and
  // shows the cost without what is done once in a process.
  velmora.reset();
  std::printf("construct, next start:  %8.2f ms\n", Milliseconds([&] { velmora = MakePlug({}); }));
  Device device(*velmora);
  std::printf("memory:                 %8.1f MB\n\n", ResidentMegabytes() - before);

  const auto set = [&](int param, double value) {
    // The call takes a normalized value, so plain ones such as 1200 for the cutoff are converted
    // by the parameter itself.
    velmora->SendParameterValueFromUI(param, velmora->GetParam(param)->ToNormalized(value));
  };
  device.PrintShare("idle");
  velmora->ProcessMidiMsg(IMidiMsg::NoteOn(60, 100));
  device.PrintShare("one note");
  for (int b = 0; b < kNumBlocks; ++b) {
    set(BlockParamIndex(b, P::kOscOn), 1);
    set(BlockParamIndex(b, P::kWaveform), 2);
    set(BlockParamIndex(b, P::kFilterType), 1);
    set(BlockParamIndex(b, P::kCutoff), 1200);
  }
  // Keys 40, 45 and so on up to 75. Key 60, held since the test with one note, is among them and
  // is struck again.
  for (int i = 0; i < 8; ++i) velmora->ProcessMidiMsg(IMidiMsg::NoteOn(40 + 5 * i, 100));
  device.PrintShare("eight blocks with eight voices");
  velmora->Panic();
  device.Play(64);
  // The result is dropped, so that the hold printed below covers only the changes that follow.
  velmora->mStateLock.TakeLongestHold();

  // Two whole sounds in turn; what the next buffer then costs more than an empty one.
  double changes = 1e9, arrival = 1e9, empty = 1e9;
  for (int run = 0; run < 40; ++run) {
    // Runs alternate between 0.4 and 0.3, so each one really changes the values. The state object
    // ends inside the timed call, and its release counts too.
    changes = std::min(changes, Milliseconds([&] {
                         const Velmora::WholeState state(*velmora);
                         for (int i = 0; i < velmora->ParamCount(); ++i) {
                           velmora->GetParam(i)->SetNormalized(run % 2 ? 0.3 : 0.4);
                         }
                       }));
    arrival = std::min(arrival, Milliseconds([&] { device.Play(64); }));
    // The same buffer with nothing new to take in. Subtracting it from the one before leaves what
    // the change itself costs.
    empty = std::min(empty, Milliseconds([&] { device.Play(64); }));
    velmora->IdleTick();
  }
  std::printf("\nset all parameters:     %8.3f ms, and %.3f ms in the next buffer\n", changes,
              arrival - empty);
  std::printf("longest hold of the lock: %.4f ms\n", velmora->mStateLock.TakeLongestHold() * 1e3);
  // The benchmarks below build instruments of their own, so this one goes first.
  velmora.reset();
  BenchmarkPlaying();
  BenchmarkRestore();
  BenchmarkSongs();
  BenchmarkPresets();
  BenchmarkRender();
  std::filesystem::remove_all(folder);
}
