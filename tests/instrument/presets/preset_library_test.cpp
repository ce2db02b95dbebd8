#include "instrument/presets/preset_library.h"

#include <gtest/gtest.h>

#include "support/files.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

// Its sound is a text. One that says "bad" can't be played.
struct Product : PresetLibrary::Owner {
  bool GiveSound(iplug::IByteChunk& chunk) override { return chunk.PutStr(sound) > 0; }
  std::string TakeSound(const iplug::IByteChunk& chunk) override {
    std::string taken;
    chunk.GetStr(taken, 0);
    if (taken == "bad") return "It is bad.";
    sound = taken;
    return "";
  }
  void BeginAnew() override { sound = "new"; }
  void Tell(const std::string&, const std::string& problem) override { told.push_back(problem); }
  void OnCurrent(const std::string& path) override { current = path; }
  std::string sound = "new", current;
  std::vector<std::string> told;
};

class Library : public testing::Test {
 protected:
  std::string Save(const std::string& name, const std::string& sound) {
    product.sound = sound;
    EXPECT_TRUE(library.SavePreset(name));
    return library.GetCurrentPresetPath();
  }
  TemporaryFolder folder;
  Product product;
  PresetLibrary library{product, folder.Path() / "presets"};
};

TEST_F(Library, StepsThroughWhatCanBeLoaded) {
  const std::string b = Save("b", "second"), upper = Save("C", "first");
  Save("bad one", "bad");
  library.LoadInitPreset();
  EXPECT_EQ(library.GetCurrentBankName(), "Init");
  EXPECT_TRUE(library.LoadNextPreset());
  EXPECT_EQ(library.GetCurrentPresetPath(), upper);  // capitals come first
  EXPECT_TRUE(library.LoadNextPreset());
  EXPECT_EQ(product.sound, "second");
  EXPECT_FALSE(library.LoadNextPreset());
  EXPECT_EQ(product.told, std::vector<std::string>{"It is bad."});
  EXPECT_EQ(library.GetCurrentPresetPath(), b);
  EXPECT_TRUE(library.LoadPrevPreset());
  EXPECT_EQ(product.sound, "first");
}

TEST_F(Library, AFileThatIsNoPresetChangesNothing) {
  const std::string good = Save("Good", "good");
  const fs::path file = folder.Path() / "presets/user presets/Half.fxp";
  std::string bytes;
  ASSERT_TRUE(ReadFile(good, 1000, bytes));
  WriteFile(file, bytes.substr(0, bytes.size() - 1));
  EXPECT_FALSE(library.LoadPreset(file));
  EXPECT_FALSE(library.ImportPreset(file));
  EXPECT_EQ(product.sound, "good");
  EXPECT_EQ(library.GetCurrentPresetPath(), good);
  EXPECT_EQ(product.told.size(), 2u);
}

TEST_F(Library, ImportedPresetsReplaceNoOthers) {
  const std::string bass = Save("Bass", "one"), other = (folder.Path() / "Bass.fxp").string();
  fs::copy(bass, other);
  EXPECT_TRUE(library.ImportPreset(other));
  Save("Bass", "two");
  fs::copy(bass, other, fs::copy_options::overwrite_existing);
  EXPECT_TRUE(library.ImportPreset(other));
  EXPECT_EQ(library.GetCurrentPresetName(), "Bass 2");
  EXPECT_EQ(library.GetCurrentBankName(), "imported");
  EXPECT_TRUE(library.ImportPreset(bass));
  EXPECT_EQ(library.GetCurrentPresetPath(), bass) << "it is one of them already";
  EXPECT_TRUE(library.LoadPreset((folder.Path() / "presets/imported/Bass.fxp").string()));
  EXPECT_EQ(product.sound, "one");
}

TEST_F(Library, AfterTheCurrentOneItsNeighbourPlays) {
  Save("a", "A");
  Save("c", "C");
  const std::string b = Save("b", "B");
  EXPECT_TRUE(library.DeletePreset(b));
  EXPECT_EQ(product.sound, "C");
  EXPECT_TRUE(library.RenamePreset(library.GetCurrentPresetPath(), "My/Patch?"));
  EXPECT_EQ(library.GetCurrentPresetName(), "MyPatch");
  EXPECT_TRUE(library.DeletePreset(library.GetCurrentPresetPath()));
  EXPECT_EQ(product.sound, "A");
  EXPECT_TRUE(library.DeletePreset(library.GetCurrentPresetPath()));
  EXPECT_EQ(library.GetCurrentPresetPath(), "");
}

}  // namespace
