// factory_content FOLDER
//   writes the factory presets and samples, with equal bytes every time
// factory_content --listen FOLDER [TEXT]
//   plays the presets, or those whose name holds the text: a WAV of each, and what can be measured

#include <cstdio>
#include <cstdlib>
#include <set>

#include "instrument/core/state/sound_chunk.h"
#include "listening.h"
#include "media.h"
#include "patch.h"
#include "samples.h"
#include "support/files.h"
#include "support/preset_file.h"
#include "support/wav_writer.h"

namespace fs = std::filesystem;

namespace {

std::vector<PresetFolder> Folders() {
  return {Arps(), Bass(), Drums(), Keys(), Leads(), Pads(), Plucks(), Songs(), Textures()};
}

[[noreturn]] void Fail(const std::string& problem) {
  std::fprintf(stderr, "%s\n", problem.c_str());
  std::exit(1);
}

// A folder that holds what was written now, and nothing from an older build.
class Output {
 public:
  explicit Output(fs::path folder) : mFolder(std::move(folder)) {}
  // A file that is there already keeps its time: so nobody copies it again.
  void Write(const fs::path& name, const std::string& bytes) {
    const fs::path file = mFolder / name;
    mFiles.insert(file);
    std::string before;
    if (ReadFile(file, bytes.size(), before) && before == bytes) return;
    SafeFile out;
    if (!out.Open(file) || !out.Write(bytes) || !out.CommitWithoutFlush()) Fail(out.Error());
  }
  void RemoveOthers() const {
    std::vector<fs::path> others;
    for (const auto& entry : fs::recursive_directory_iterator(mFolder)) {
      if (!entry.is_directory() && !mFiles.contains(entry.path())) others.push_back(entry.path());
    }
    for (const fs::path& file : others) fs::remove(file);
  }

 private:
  const fs::path mFolder;
  std::set<fs::path> mFiles;
};

void WriteSamples(const fs::path& folder) {
  for (const FactorySample& sample : MakeFactorySamples()) {
    std::string problem;
    if (!WriteWav(folder / sample.name, WavFormat::Pcm16, 1, kFactorySampleRate, sample.samples.data(),
                  sample.samples.size(), &problem))
      Fail(problem);
  }
  if (const std::string problem = MakeFactoryMedia(folder); !problem.empty()) Fail(problem);
}

// Samples are named by their place among the factory's, wherever this was made.
std::string PresetFile(const Velmora& velmora, const char* name) {
  const auto sound = velmora.CurrentSound();
  for (SampleSource& sample : sound->samples) {
    for (std::string* path : {&sample.samplePath, &sample.videoPath, &sample.imagePath})
      if (!path->empty()) *path = "Factory Samples/" + fs::path(*path).filename().string();
  }
  iplug::IByteChunk chunk;
  WriteSound(*sound, chunk);
  const auto file = MakePresetFile(
      {reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())}, name);
  if (!file) Fail(std::string(name) + " is too large for a preset.");
  return *file;
}

void CopySamples(const fs::path& from, const fs::path& to) {
  Output output(to);
  for (const auto& sample : fs::directory_iterator(from)) {
    std::string bytes, problem;
    if (!ReadFile(sample.path(), 1 << 24, bytes, &problem)) Fail(problem);
    output.Write(sample.path().filename(), bytes);
  }
  output.RemoveOthers();
}

void WritePresets(const fs::path& folder) {
  Output output(folder);
  for (const PresetFolder& presets : Folders()) {
    for (const Preset& preset : presets.presets) {
      const auto velmora = MakePlug({});
      Patch patch(*velmora);
      preset.make(patch);
      output.Write(fs::path(presets.name) / (std::string(preset.name) + ".fxp"),
                   PresetFile(*velmora, preset.name));
    }
  }
  output.RemoveOthers();
}

// What keeps a player from reaching for the volume with every preset. Gives whether all is well.
class Evenness {
 public:
  void Add(const std::string& folder, const Impression& heard) {
    mChord = std::max(mChord, heard.chordPeak);
    Span& span = folder == "Drums" ? mDrums : mOthers;
    span.softest = std::min(span.softest, heard.loudness);
    span.loudest = std::max(span.loudest, heard.loudness);
  }
  bool Tell() const {
    const double all = std::max(mOthers.loudest, mDrums.loudest) - std::min(mOthers.softest, mDrums.softest);
    const double others = std::max(mOthers.loudest - mOthers.softest, 0.0);
    const bool even = mChord < 0.9 && others <= 1.5 && all <= 3;
    std::printf("Four notes reach %.2f, and loudness differs by %.1f LU, with drums by %.1f: %s.\n", mChord,
                others, all, even ? "as it should be" : "too much");
    return even;
  }

 private:
  struct Span {
    double softest = 0, loudest = -100;
  };
  double mChord = 0;
  Span mDrums, mOthers;
};

bool ListenToAll(const fs::path& folder, const std::string& text) {
  Evenness evenness;
  fs::create_directories(folder);
  std::printf("%-32s %6s %6s %25s %13s %7s %6s %8s %6s\n", "", "peak", "chord", "macros", "wheel", "LUFS",
              "cents", "silence", "load");
  for (const PresetFolder& presets : Folders()) {
    for (const Preset& preset : presets.presets) {
      const std::string name = std::string(presets.name) + " - " + preset.name;
      if (name.find(text) == std::string::npos) continue;
      const auto velmora = MakePlug({});
      velmora->SetSampleRate(48000);
      velmora->OnReset();
      Patch patch(*velmora);
      preset.make(patch);
      const Impression heard = Listen(*velmora, presets.name, folder / (name + ".wav"));
      std::printf(
          "%-32s %6.2f %6.2f %5.2f %4.1f %4.1f %4.1f %4.1f LU %5.2f %+4.1f LU %7.1f %6.1f %6.1f s %5.1f%%\n",
          name.c_str(), heard.peak, heard.chordPeak, heard.macroPeak, heard.macroRange[0],
          heard.macroRange[1], heard.macroRange[2], heard.macroRange[3], heard.wheelPeak, heard.wheelRange,
          heard.loudness, heard.cents, heard.silence, 100 * heard.load);
      std::fflush(stdout);
      evenness.Add(presets.name, heard);
    }
  }
  return evenness.Tell();
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  const bool listens = !arguments.empty() && arguments[0] == "--listen";
  if (arguments.size() < (listens ? 2 : 1)) {
    std::fprintf(stderr, "factory_content [--listen] FOLDER [TEXT]\n");
    return 2;
  }
  // The instruments in here keep their things to themselves, and find the samples where a user's would.
  std::string data = fs::temp_directory_path() / "velmora-factory-XXXXXX";
  if (!mkdtemp(data.data())) Fail("There is no place for temporary files.");
  setenv("VELMORA_DATA_ROOT", data.c_str(), 1);
  const fs::path samples = fs::path(data) / "Velmora/Samples";
  WriteSamples(samples);
  bool good = true;
  if (listens) {
    good = ListenToAll(arguments[1], arguments.size() > 2 ? arguments[2] : "");
  } else {
    CopySamples(samples, fs::path(arguments[0]) / "Factory Samples");
    WritePresets(fs::path(arguments[0]) / "Factory Presets");
  }
  fs::remove_all(data);
  return good ? 0 : 1;
}
