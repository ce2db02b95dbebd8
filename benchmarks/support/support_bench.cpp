/*
 * Times the support code by itself and prints one line for each case: Fourier transforms, the
 * audio thread's capture and spectrum buffers, waveform peaks, WAV writing, zip reading and the
 * preset scan. Each case builds its input first and hands only the work itself to Measure, which
 * calls it once untimed and then repeats it for about a quarter of a second. The cases that need
 * files share one temporary folder, which main makes before them and deletes after them.
 */
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "support/audio_fifo.h"
#include "support/dsp/fft.h"
#include "support/measure.h"
#include "support/preset_tree.h"
#include "support/random.h"
#include "support/spectral_ring.h"
#include "support/wav_writer.h"
#include "support/waveform_peaks.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

constexpr double kRate = 48000;

std::vector<float> Noise(int count) {
  Random random(1);
  std::vector<float> samples(count);
  for (float& x : samples) x = static_cast<float>(random.Bipolar());
  return samples;
}

template <class T>
void Transforms(const char* type) {
  // The same noise feeds both transforms at each size, so their times can be compared.
  for (const int size : {512, 4096, 8192}) {
    const std::vector<float> noise = Noise(size);
    const std::vector<T> signal(noise.begin(), noise.end());
    std::vector<T> re(size + 1), im(size + 1);
    const Fft<T> complex(size);
    const RealFft<T> real(size);
    const double complexTime = Measure([&] {
      // The complex transform overwrites its input, so each call copies the signal in anew;
      // otherwise the values would grow from call to call. The copies count in its time, while the
      // real transform reads the signal directly.
      std::copy(signal.begin(), signal.end(), re.begin());
      std::copy(signal.begin(), signal.end(), im.begin());
      complex.Forward(re.data(), im.data());
    });
    const double realTime = Measure([&] { real.Forward(signal.data(), re.data(), im.data()); });
    std::printf("transform of %d %s: %.2f us complex, %.2f us real\n", size, type, complexTime * 1e6,
                realTime * 1e6);
  }
}

void AudioThread() {
  std::vector<double> left(64, 0.5), right(64, 0.25);
  double* channels[] = {left.data(), right.data()};
  AudioFIFO fifo;
  fifo.Init(480000);
  SpectralAudioRingBuffer ring;
  ring.Enable();
  // The time that the audio thread has for 64 frames, about 1.33 ms. A push of 1.33 microseconds
  // would print as 0.1 %.
  const double buffer = 64 / kRate;
  const double push = Measure([&] { fifo.TryPush(left.data(), right.data(), 64); });
  const double write = Measure([&] { ring.Write(channels, 2, 64); });
  std::printf("of a 64-frame buffer: live capture %.3f %%, spectrum %.3f %%\n", push / buffer * 100,
              write / buffer * 100);
}

void Samples(const fs::path& folder) {
  const int frames = static_cast<int>(kRate) * 60;
  const std::vector<float> samples = Noise(frames);
  WaveformPeaks peaks;
  std::printf("peaks of a minute: %.1f ms\n", Measure([&] { peaks.Build(samples); }) * 1e3);
  double start = 0;
  // The start moves on a little with each call, so no two calls ask for the same view and the work
  // is done each time.
  const double envelope = Measure([&] { peaks.GetEnvelope(samples, 1700, start += 1e-6, 1, 0.5, false, 4); });
  std::printf("envelope of 1700 columns: %.2f ms\n", envelope * 1e3);
  const double wav =
      Measure([&] { WriteWav(folder / "a.wav", WavFormat::Pcm16, 1, kRate, samples.data(), frames); });
  // The samples last 60 seconds. If writing them took 0.1 s, this would print 600.
  std::printf("WAV writing: %.0f times real time\n", 60 / wav);
}

void Packs(const fs::path& folder) {
  // 20 << 20 bytes are 20 MB, counted in powers of two. The five entries hold 100 MB unpacked,
  // which is the 100 in the speed below.
  const std::string sample(20 << 20, 's');
  ZipWriter writer;
  writer.Open(folder / "pack.zip");
  for (int i = 0; i < 5; ++i) writer.Add(std::to_string(i), sample);
  // A zip file's directory comes at its end, so the pack has to be closed before a reader can open
  // it.
  writer.Close();
  const double read = Measure([&] {
    ZipReader reader;
    reader.Open(folder / "pack.zip", UINT64_MAX);
    while (reader.Next()) reader.Read(UINT64_MAX, [](std::string_view) { return true; });
  });
  std::printf("pack reading: %.0f MB/s\n", 100 / read);

  // The names go round 20 banks, so each gets 250 presets. The files are empty: the scan is timed
  // for finding them, not for reading what they hold.
  for (int i = 0; i < 5000; ++i) {
    const fs::path bank = folder / "presets" / ("Bank " + std::to_string(i % 20));
    fs::create_directories(bank);
    std::ofstream(bank / ("Lead " + std::to_string(i) + ".fxp"));
  }
  std::printf("scan of 5000 presets: %.1f ms\n",
              Measure([&] { ScanPresetFolder(folder / "presets"); }) * 1e3);
}

}  // namespace

int main() {
  const fs::path folder = fs::temp_directory_path() / "velmora-bench-support";
  fs::create_directories(folder);
  Transforms<float>("floats");
  Transforms<double>("doubles");
  AudioThread();
  Samples(folder);
  Packs(folder);
  // Deletes the folder with all that is in it, so nothing worth keeping may be written there.
  fs::remove_all(folder);
}
