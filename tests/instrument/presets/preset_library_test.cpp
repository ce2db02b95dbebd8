#include "instrument/presets/preset_library.h"

#include <gtest/gtest.h>

#include "support/files.h"
#include "support/preset_file.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

// A product whose sound is a text. One that says "bad" can't be played.
class Presets : public PresetLibrary {
 public:
  explicit Presets(fs::path root) : mRoot(std::move(root)) {}
  const std::string& GetCurrentPresetPath() const override { return mCurrent; }
  void LoadInitPreset() override { sound = "new", mCurrent = ""; }
  std::string sound = "new";
  std::vector<std::string> told;
  bool isHeld = true;  // by a file

 private:
  std::vector<PresetNode> FindPresets() override { return ScanPresetFolder(mRoot); }
  fs::path SaveFolder() const override { return mRoot / "user presets"; }
  // An unreadable file, a file without a chunk and an empty text all leave taken empty, so they
  // fail in the same place as "bad". The check comes before the first change, so a failed load
  // keeps the old sound and path.
  std::optional<Problem> Play(const std::string& path) override {
    std::string file, taken;
    iplug::IByteChunk chunk;
    if (ReadFile(path, 1000, file) && PresetChunk(file))
      chunk.PutBytes(PresetChunk(file)->data(), static_cast<int>(PresetChunk(file)->size()));
    chunk.GetStr(taken, 0);
    if (taken.empty() || taken == "bad") return Problem{"Load Preset", "It is bad."};
    sound = taken;
    mCurrent = path;
    isHeld = true;
    return std::nullopt;
  }
  void SetCurrent(const std::string& path) override { mCurrent = path; }
  bool GiveSound(iplug::IByteChunk& chunk) override { return chunk.PutStr(sound) > 0; }
  void OnSaved() override { isHeld = true; }
  void OnLost() override { isHeld = false; }
  void Say(const std::string&, const std::string& problem) override { told.push_back(problem); }

  const fs::path mRoot;
  std::string mCurrent;
};

class Library : public testing::Test {
 protected:
  // Saving makes the new file the current one, which is how its path is found here.
  std::string Save(const std::string& name, const std::string& sound) {
    library.sound = sound;
    EXPECT_TRUE(library.SavePreset(name));
    return library.GetCurrentPresetPath();
  }
  // The folder has to be declared before the library, which is built from its path and is
  // destroyed before it.
  TemporaryFolder folder;
  Presets library{folder.Path() / "presets"};
};

TEST_F(Library, StepsThroughWhatCanBeLoaded) {
  // Saved in the wrong order on purpose: stepping goes by name, so a, though saved last, has no
  // predecessor and c follows it.
  const std::string c = Save("c", "second"), a = Save("a", "first");
  EXPECT_FALSE(library.HasPrevPreset());
  EXPECT_TRUE(library.HasNextPreset());
  Save("no sound", "bad");
  EXPECT_FALSE(library.HasNextPreset());
  library.LoadInitPreset();
  EXPECT_EQ(library.GetCurrentBankName(), "Init");
  // With no current preset, the next one is the first of the list.
  EXPECT_TRUE(library.LoadNextPreset());
  EXPECT_EQ(library.GetCurrentPresetPath(), a);
  EXPECT_TRUE(library.LoadNextPreset());
  EXPECT_EQ(library.sound, "second");
  // The next file is "no sound", which Play refuses. It is reported once, and c stays current, so
  // that the step back leads to a.
  EXPECT_FALSE(library.LoadNextPreset());
  EXPECT_EQ(library.told, std::vector<std::string>{"It is bad."});
  EXPECT_EQ(library.GetCurrentPresetPath(), c);
  EXPECT_TRUE(library.LoadPrevPreset());
  EXPECT_EQ(library.sound, "first");
}

TEST_F(Library, KnowsWhenNoFileHoldsTheSoundAnyMore) {
  Save("Bass", "one");
  const std::string lead = Save("Lead", "two");
  // The renamed file replaces Lead.fxp, which now holds "one" while "two" is still playing. The
  // path stays the same, so only isHeld can tell.
  EXPECT_TRUE(library.RenamePreset((folder.Path() / "presets/user presets/Bass.fxp").string(), "Lead"));
  EXPECT_EQ(library.GetCurrentPresetPath(), lead);
  EXPECT_FALSE(library.isHeld) << "another sound has taken its place";
  EXPECT_TRUE(library.SavePreset("Lead"));
  EXPECT_TRUE(library.isHeld);
  EXPECT_TRUE(library.DeletePreset(lead));
  EXPECT_FALSE(library.isHeld);
  // The file is gone already, so this fails, and it is the one problem that was told.
  EXPECT_FALSE(library.DeletePreset(lead));
  EXPECT_EQ(library.told.size(), 1u);
}

TEST_F(Library, AfterTheCurrentOneItsNeighbourPlays) {
  Save("a", "A");
  Save("c", "C");
  const std::string b = Save("b", "B");
  // Of a and c, the one behind the deleted b is taken. Later MyPatch has nothing behind it, so a
  // plays, and after a there is nothing left and the path is empty.
  EXPECT_TRUE(library.DeletePreset(b));
  EXPECT_EQ(library.sound, "C");
  // Characters that don't suit a file name are dropped, and the current path follows the renamed
  // file.
  EXPECT_TRUE(library.RenamePreset(library.GetCurrentPresetPath(), "My/Patch?"));
  EXPECT_EQ(library.GetCurrentPresetName(), "MyPatch");
  EXPECT_TRUE(library.DeletePreset(library.GetCurrentPresetPath()));
  EXPECT_EQ(library.sound, "A");
  EXPECT_TRUE(library.DeletePreset(library.GetCurrentPresetPath()));
  EXPECT_EQ(library.GetCurrentPresetPath(), "");
}

// Files from elsewhere have names that can't be typed here: a save keeps to the file.
TEST_F(Library, SavesAForeignNameIntoItsOwnFile) {
  const fs::path own = folder.Path() / "presets/user presets", foreign = own / "Мой.fxp";
  // Renamed behind the library's back, so it has to be loaded under its new name before anything
  // else.
  fs::rename(Save("Lead", "one"), foreign);
  EXPECT_TRUE(library.LoadPreset(foreign.string()));
  library.sound = "two";
  EXPECT_TRUE(library.SavePreset(library.GetCurrentPresetName()));
  EXPECT_EQ(library.GetCurrentPresetPath(), foreign);
  // Nothing of this name can be kept, so a default name stands in.
  EXPECT_EQ(library.GetSaveTarget("Другой"), own / "Preset.fxp");

  const fs::path imported = folder.Path() / "presets/imported/Мой.fxp";
  fs::create_directories(imported.parent_path());
  fs::copy_file(foreign, imported);
  EXPECT_TRUE(library.LoadPreset(imported.string()));
  EXPECT_EQ(library.sound, "two");
  EXPECT_EQ(library.GetSaveTarget("Мой"), own / "Мой.fxp") << "a copy among the user's own";
  // This isn't the current preset's name, so it is cleaned like a typed one, and only the 2
  // remains.
  EXPECT_EQ(library.GetSaveTarget("Мой 2"), own / "2.fxp");
}

}  // namespace
