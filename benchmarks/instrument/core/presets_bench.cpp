/*
 * Times what a user's preset library asks for: saving, listing, loading and importing. One saved
 * preset supplies the bytes for the files in the user's folder and for the pack, so the steps
 * depend on their order. The pack is written under the data root before the clock for the import
 * starts.
 */
#include "instrument/core/presets_bench.h"

#include <cstdio>
#include <fstream>
#include <string>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/measure.h"
#include "support/random.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

fs::path MakePack(const fs::path& folder, const std::string& preset) {
  // 10 presets with 10 samples of 5 MB each make the 500 MB.
  constexpr int kPresets = 10, kSamples = 10, kBytes = 5'000'000;
  Random random(1);
  std::string noise(kBytes, 0);
  // Random bytes hardly compress, so the pack keeps its size. The fixed seed makes it the same on
  // each run.
  for (char& c : noise) c = static_cast<char>(random.Next());
  const fs::path path = folder / "Large.zip";
  ZipWriter zip;
  zip.Open(path);
  for (int p = 0; p < kPresets; ++p) {
    const std::string name = "Preset " + std::to_string(p);
    zip.Add(name + ".fxp", preset);
    for (int s = 0; s < kSamples; ++s) zip.Add("samples/" + name + "/" + std::to_string(s) + ".wav", noise);
  }
  if (!zip.Close()) std::printf("%s\n", zip.Error().c_str());
  return path;
}

}  // namespace

// Lists 5,000 presets and imports a pack of 500 MB.
void BenchmarkPresets() {
  const auto velmora = MakePlug({});
  PresetManager& presets = velmora->Presets();
  // Gives the read below a file to copy from; the timed save then writes the same name again.
  presets.SavePreset("First");
  std::string preset;
  ReadFile(presets.GetCurrentPresetPath(), 1 << 24, preset);
  std::printf("\nsave a preset:          %8.2f ms\n", Measure([&] { presets.SavePreset("First"); }) * 1e3);

  const fs::path user = presets.GetUserPresetsPath();
  for (int i = 0; i < 5000; ++i) {
    // 50 folders of 100 presets. Only the first 100 files, two in each folder, have content; the
    // rest are empty and just add to the list.
    const fs::path place = user / ("Folder " + std::to_string(i % 50));
    fs::create_directory(place);
    std::ofstream(place / ("Preset " + std::to_string(i) + ".fxp")) << (i < 100 ? preset : "");
  }
  std::printf("list 5,000 presets:     %8.2f ms\n", Measure([&] { presets.ScanPresets(); }) * 1e3);
  std::printf("load a preset:          %8.2f ms\n",
              Measure([&] { presets.LoadPreset(presets.GetCurrentPresetPath()); }) * 1e3);

  const fs::path pack = MakePack(getenv("VELMORA_DATA_ROOT"), preset);
  // The first call drops the peak reached so far, so the second gives the level from which the
  // import's growth is counted.
  TakePeakMegabytes();
  const double before = TakePeakMegabytes();
  const double start = SteadySeconds();
  presets.ImportZipPreset(pack);
  // The import goes on after the call that starts it, so the clock is read only once Finish has
  // returned.
  const bool imported = presets.GetTransfers().Finish().isDone;
  const double seconds = SteadySeconds() - start;
  std::printf("import a 500 MB pack:   %8.2f s, %.0f MB more memory%s\n", seconds,
              TakePeakMegabytes() - before, imported ? "" : ", failed");
}
