// factory_content FOLDER
//   writes the factory presets and samples, with equal bytes every time
// factory_content --listen FOLDER [TEXT...]
//   plays the presets, or those whose names hold one of the texts: a WAV of each, and what can be measured

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <set>
#include <thread>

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

// This order is also the order in which presets are played and listed.
std::vector<PresetFolder> Folders() {
  return {Arps(),  Basses(), Bells(),  Brass(), Drums(),   Films(),    Guitars(), Keys(),
          Leads(), Pads(),   Plucks(), Songs(), Strings(), Textures(), Voices()};
}

[[noreturn]] void Fail(const std::string& problem) {
  std::fprintf(stderr, "%s\n", problem.c_str());
  std::exit(1);
}

// A folder that holds what was written now, and nothing from an older build.
class Output {
 public:
  // Write all files first and call RemoveOthers last: it deletes each file below the folder that
  // wasn't passed to Write, whoever put it there. So the folder has to belong to this program
  // alone.
  explicit Output(fs::path folder) : mFolder(std::move(folder)) {}
  // A file that is there already keeps its time: so nobody copies it again.
  void Write(const fs::path& name, const std::string& bytes) {
    const fs::path file = mFolder / name;
    // Noted before the early return, since an unchanged file belongs to the output as well and
    // would otherwise be removed.
    mFiles.insert(file);
    std::string before;
    if (ReadFile(file, bytes.size(), before) && before == bytes) return;
    SafeFile out;
    if (!out.Open(file) || !out.Write(bytes) || !out.CommitWithoutFlush()) Fail(out.Error());
  }
  void RemoveOthers() const {
    // Collected first and removed afterwards, so the folder doesn't change while it is being
    // walked. Folders that become empty stay.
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
    // Only the file name is kept, so the temporary folder, which has another name in each run,
    // doesn't get into the bytes. Empty paths stay empty. Files have to differ in name, not just
    // in folder.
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

// Goes through Output instead of copying plainly, so equal files keep their time and old ones
// disappear. A sample may have up to 16 MiB, and the first that can't be read ends the program.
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
      // A new instrument for each preset, so no setting of the one before can slip in. LinkRows
      // comes after the preset has filled the patch and before the sound is written out.
      const auto velmora = MakePlug({});
      Patch patch(*velmora);
      preset.make(patch);
      patch.LinkRows();
      output.Write(fs::path(presets.name) / (std::string(preset.name) + ".fxp"),
                   PresetFile(*velmora, preset.name));
    }
  }
  output.RemoveOthers();
}

struct Heard {
  std::string folder, name;
  Impression impression;
  double level = 0;  // that the preset asks for
  SoundPicture picture;
};

// Each sound in a process of its own, and several of them at a time.
void ListenToAll(const fs::path& folder, std::vector<std::pair<std::string, Preset>> presets,
                 std::vector<Heard>& all) {
  // Goes through a pipe as raw bytes, so it may hold plain numbers only: a string or vector would
  // arrive as a pointer into another process. That is why pictures travel as WAV files.
  struct Answer {
    Impression impression;
    double level;
  };
  // Runs in the child process. The function handed to Listen counts its instruments in `made`, so
  // it has to be passed on by reference: copies would count separately and use the same folder
  // twice.
  const auto listen = [&](const std::string& group, const Preset& preset) {
    const std::string file = group + " - " + preset.name + ".wav";
    Answer answer;
    answer.impression = Listen(
        [&, made = 0]() mutable {
          // Each in a place of its own, or it would go on with the sound of the one before.
          const fs::path data = getenv("VELMORA_DATA_ROOT"),
                         root = data.parent_path() / "instruments" / preset.name / std::to_string(made++);
          fs::create_directories(root / "Velmora");
          fs::create_directory_symlink(data / "Velmora/Samples", root / "Velmora/Samples");
          // The variable points to the new folder only while the instrument is being made. It is
          // then set back, because the next call reads it to find the shared samples. It belongs
          // to the whole process, which is one reason not to use threads here.
          setenv("VELMORA_DATA_ROOT", root.c_str(), 1);
          auto velmora = MakePlug({});
          setenv("VELMORA_DATA_ROOT", data.c_str(), 1);
          // Has to be the rate that the listening code counts with.
          velmora->SetSampleRate(48000);
          velmora->OnReset();
          Patch patch(*velmora);
          preset.make(patch);
          answer.level = patch.LastLevel();
          return velmora;
        },
        group, folder / file, folder / "All the same" / file);
    return answer;
  };
  // Half of the cores, so that the measured load suffers less from the neighbours. The number of
  // cores may be given as 0 when it is unknown, and then one process runs at a time.
  const size_t most = std::max(std::thread::hardware_concurrency() / 2, 1u);
  std::vector<int> answers;
  for (size_t next = 0; all.size() < presets.size();) {
    // `next` counts the sounds that were started, `all` those that are done. With `most` at 4,
    // sounds 0 to 3 start at once, and the fifth starts when the first has answered. Answers are
    // taken in the order of the presets, even if a later one is ready.
    for (; next < presets.size() && next < all.size() + most; ++next) {
      int ends[2];
      if (pipe(ends) != 0) Fail("There are no pipes left.");
      const pid_t process = fork();
      if (process < 0) Fail("There is no room for another process.");
      if (process == 0) {
        const Answer answer = listen(presets[next].first, presets[next].second);
        // Leaves without the cleanup of a normal exit, which would write out text that the parent
        // still has in its buffers a second time. The answer is small enough for the pipe to take
        // it at once, so a child needn't wait until it is read.
        _exit(write(ends[1], &answer, sizeof answer) == sizeof answer ? 0 : 1);
      }
      // The parent must close its writing end: only then does the read below come to an end if the
      // child dies without an answer, instead of waiting forever.
      close(ends[1]);
      answers.push_back(ends[0]);
    }
    const auto& [group, preset] = presets[all.size()];
    Answer answer;
    if (read(answers[all.size()], &answer, sizeof answer) != sizeof answer)
      Fail(std::string(preset.name) + " can't be heard.");
    close(answers[all.size()]);
    const std::string name = group + " - " + preset.name;
    // The WAV is complete by now, since the child sends its answer after Listen has returned.
    all.push_back(
        {group, name, answer.impression, answer.level, PictureOf(folder / "All the same" / (name + ".wav"))});
  }
  while (wait(nullptr) > 0) {
  }
}

// Ears tell these by the second note.
bool AnswersTouch(const std::string& folder) {
  return std::set<std::string>{"Keys", "Guitars", "Bells & Mallets", "Plucks"}.contains(folder);
}

// Says what can be measured, and what a player wouldn't like. Gives whether all is well.
bool Judge(const std::vector<Heard>& all) {
  constexpr double kLoudness = -18.7;  // LUFS, of all sounds
  bool good = true;
  std::printf("%-34s %5s %5s %6s %5s %7s %5s %6s %6s %6s  %s\n", "", "peak", "chord", "LUFS", "Level",
              "silence", "load", "softer", "darker", "pedal",
              "macros, wheel: dB away, LU louder; nearest sound");
  for (const Heard& sound : all) {
    const Impression& heard = sound.impression;
    const bool drums = sound.folder == "Drums", song = sound.folder == "Songs";
    // Above 0 means too soft. The Level column is the preset's own level moved by this: with -6
    // asked for and -21 LUFS heard, 2.3 are missing and -3.7 is printed. For drums the goal is
    // -19.7.
    const double off = kLoudness - (drums ? 1 : 0) - heard.loudness;  // they have more peaks
    std::printf("%-34s %5.2f %5.2f %6.1f %+5.1f %5.1f s %4.1f%% %6.1f %6.1f %6.1f ", sound.name.c_str(),
                heard.peak, heard.chordPeak, heard.loudness, sound.level + off, heard.silence,
                100 * heard.load, heard.softer, heard.darker, heard.held);
    for (const Move& move : heard.macros) std::printf(" %4.1f%+3.0f", move.distance, move.louder);
    std::printf(" | %4.1f%+3.0f", heard.wheel.distance, heard.wheel.louder);
    const Heard* nearest = nullptr;
    double distance = 1000;
    for (const Heard& other : all) {
      // For the sound itself this gives the best distance so far, which is never less than itself,
      // so no sound is its own nearest.
      const double far = &other == &sound ? distance : Distance(sound.picture, other.picture);
      if (far < distance) distance = far, nearest = &other;
    }
    if (nearest) std::printf("  %.1f %s", distance, nearest->name.c_str());
    std::printf("\n");

    // Prints only what is wrong, but goes on, so one run shows all complaints about a sound. One
    // of them is enough to make the final result false.
    const auto blame = [&](bool wrong, const std::string& what) {
      if (wrong) std::printf("    %s\n", what.c_str());
      good &= !wrong;
    };
    const auto number = [](double x) {
      char text[32];
      std::snprintf(text, sizeof text, "%.1f", x);
      return std::string(text);
    };
    blame(std::fabs(off) > (drums ? 1.25 : 0.75),
          "is " + number(std::fabs(off)) + " LU too " + (off > 0 ? "soft" : "loud"));
    blame(heard.chordPeak >= 0.9, "four notes are too loud");
    blame(heard.load > 0.15, "eight notes take too long");
    // A single sound has no nearest, and its distance stays 1000. The text is put together even
    // then, so the pointer has to be checked.
    blame(distance < 5, "sounds like " + (nearest ? nearest->name : ""));
    // Sounds that hardly get softer with velocity aren't asked to get darker either.
    const bool isEven = heard.softer < 8;  // organs and harpsichords
    blame(AnswersTouch(sound.folder) && !isEven && heard.darker < 10, "soft keys are as bright as hard ones");
    blame(sound.folder == "Keys" && heard.held < -3, "loses the first note under the pedal");
    for (int macro = 0; macro < 8; ++macro) {
      const Move& move = heard.macros[macro];
      blame(move.distance < 2, "macro " + std::to_string(macro + 1) + " does nothing");
      blame(move.louder > 3, "macro " + std::to_string(macro + 1) + " is loud");
    }
    blame(!song && heard.wheel.distance < 2, "the wheel does nothing");
  }
  std::printf(good ? "All is as it should be.\n" : "Some are not as they should be.\n");
  return good;
}

// A text is looked for in "Folder - Name" with its exact case, so it can pick a whole folder or
// one preset. The nearest sound is then searched only among those picked.
bool ListenTo(const fs::path& folder, const std::vector<std::string>& texts) {
  fs::create_directories(folder / "All the same");
  std::vector<std::pair<std::string, Preset>> presets;
  for (const PresetFolder& group : Folders()) {
    for (const Preset& preset : group.presets) {
      const std::string name = std::string(group.name) + " - " + preset.name;
      const auto isIn = [&](const std::string& text) { return name.find(text) != std::string::npos; };
      if (texts.empty() || std::any_of(texts.begin(), texts.end(), isIn))
        presets.emplace_back(group.name, preset);
    }
  }
  std::vector<Heard> all;
  ListenToAll(folder, std::move(presets), all);
  return Judge(all);
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  const bool listens = !arguments.empty() && arguments[0] == "--listen";
  // The count is checked first, so arguments[0] is read only when there is one. Any other option
  // ends here too, instead of being taken for a folder.
  if (arguments.size() < (listens ? 2 : 1) || (!listens && arguments[0].starts_with("-"))) {
    std::fprintf(stderr,
                 "factory_content FOLDER: writes the factory presets and samples\n"
                 "factory_content --listen FOLDER [TEXT...]: plays them into WAV files, or those with TEXT "
                 "in their names\n");
    return 2;
  }
  // The instruments in here keep their things to themselves, and find the samples where a user's would.
  std::string data = fs::temp_directory_path() / "velmora-factory-XXXXXX";
  // Replaces the six X in the string itself, so `data` names the real folder from here on.
  if (!mkdtemp(data.data())) Fail("There is no place for temporary files.");
  const fs::path root = fs::path(data) / "first";
  // Set before the first instrument is made. The folders for single instruments are put next to
  // "first", so they disappear with the rest at the end.
  setenv("VELMORA_DATA_ROOT", root.c_str(), 1);
  const fs::path samples = root / "Velmora/Samples";
  WriteSamples(samples);
  bool good = true;
  if (listens) {
    good = ListenTo(arguments[1], {arguments.begin() + 2, arguments.end()});
  } else {
    CopySamples(samples, fs::path(arguments[0]) / "Factory Samples");
    WritePresets(fs::path(arguments[0]) / "Factory Presets");
  }
  // By now no child is left that could still use these files, as ListenToAll waits for all of
  // them.
  fs::remove_all(data);
  return good ? 0 : 1;
}
