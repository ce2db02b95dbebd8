/*
 * Tests the settings file and the search for folders. Ini text is read, changed and written back
 * with foreign lines kept, first in memory and then on disk. The path tests change environment
 * variables and the working folder, which belong to the whole process, so both are put back
 * afterwards.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "support/files.h"
#include "support/ini_file.h"
#include "support/paths.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

// An environment variable for the length of a test.
class Variable {
 public:
  Variable(const char* name, const char* value) : mName(name) {
    // The value is copied before the change, as setenv may invalidate what getenv returned. An
    // empty mBefore means the variable wasn't set, which differs from set to nothing.
    if (const char* before = std::getenv(name)) mBefore = before;
    if (value) {
      setenv(name, value, 1);
    } else {
      unsetenv(name);
    }
  }
  ~Variable() {
    if (mBefore) {
      setenv(mName, mBefore->c_str(), 1);
    } else {
      unsetenv(mName);
    }
  }

 private:
  // Only the pointer is kept, so the name must outlive the object, as a literal does.
  const char* mName;
  std::optional<std::string> mBefore;
};

}  // namespace

TEST(IniFile, ChangesItsKeysAndNothingElse) {
  // Only the first equals sign divides key from value, and spaces around the value don't count.
  IniFile file = IniFile::FromText(
      "; my notes\r\n[audio]\noutdev = Scarlett = 2i2 \nsr=48000\n\n[midi]\noutdev=off\nsr=x");
  EXPECT_EQ(file.GetText("audio", "outdev"), "Scarlett = 2i2");
  EXPECT_EQ(file.GetText("midi", "outdev"), "off");
  EXPECT_EQ(file.GetInteger("audio", "sr"), 48000);
  EXPECT_FALSE(file.GetInteger("midi", "sr"));
  EXPECT_FALSE(file.GetText("Audio", "sr"));
  EXPECT_FALSE(file.GetText("", "sr"));

  file.SetInteger("audio", "sr", 96000);
  file.SetText("audio", "indev", "two\nlines");
  file.SetNumber("Window", "scale", 0.5);
  // A known key is changed on its own line, a new one goes behind the last of its section, and a
  // new section goes to the end. Carriage returns vanish, and the line break inside a value
  // becomes a space, or it would start a line of its own.
  EXPECT_EQ(file.ToText(),
            "; my notes\n[audio]\noutdev = Scarlett = 2i2 \nsr=96000\nindev=two lines\n\n"
            "[midi]\noutdev=off\nsr=x\n[Window]\nscale=0.5\n");
}

TEST(IniFile, TwoWritersShareOneFile) {
  const TemporaryFolder folder;
  const fs::path path = folder / "Velmora/settings.ini";
  // The folder Velmora doesn't exist yet, so the edit has to create it. The second edit must keep
  // what the first one wrote.
  EXPECT_TRUE(EditIniFile(path, [](IniFile& file) { file.SetInteger("audio", "sr", 48000); }));
  EXPECT_TRUE(EditIniFile(path, [](IniFile& file) { file.SetInteger("Window", "width", 1740); }));
  IniFile file;
  ASSERT_TRUE(ReadIniFile(path, file));
  EXPECT_EQ(file.ToText(), "[audio]\nsr=48000\n[Window]\nwidth=1740\n");

  // What can't be read isn't replaced by a nearly empty file.
  ASSERT_TRUE(WriteFile(path, std::string(5 << 20, '\n')));
  std::string error;
  // 5 << 20 newlines are 5 MiB, too much for the reader. The edit must then fail with a message
  // and leave the size as it was.
  EXPECT_FALSE(EditIniFile(
      path, [](IniFile& changed) { changed.SetInteger("audio", "sr", 1); }, &error));
  EXPECT_FALSE(error.empty());
  EXPECT_EQ(fs::file_size(path), 5u << 20);
}

TEST(Paths, OneVariableMovesEverythingOfBothProducts) {
  const TemporaryFolder folder;
  // A relative XDG_CACHE_HOME is ignored, so the cache falls back to .cache in HOME.
  const Variable home("HOME", "/home/x"), data("XDG_DATA_HOME", nullptr), cache("XDG_CACHE_HOME", "relative");
  {
    const Variable root("VELMORA_DATA_ROOT", nullptr);
    EXPECT_EQ(DataRoot("Velmora"), "/home/x/.local/share/Velmora");
    EXPECT_EQ(CacheRoot("VelmoraFX"), "/home/x/.cache/VelmoraFX");
    // Variables are restored in reverse order, so this inner one gives way to the outer setting
    // when the block ends.
    const Variable other("XDG_DATA_HOME", "/data");
    EXPECT_EQ(DataRoot("Velmora"), "/data/Velmora");
  }
  const Variable root("VELMORA_DATA_ROOT", folder.Path().c_str());
  EXPECT_EQ(DataRoot("VelmoraFX"), folder / "VelmoraFX");
  EXPECT_EQ(CacheRoot("Velmora").string().rfind(folder.Path().string(), 0), 0u);
}

TEST(Paths, ResourcesAreFoundFromTheWorkingFolder) {
  const TemporaryFolder folder;
  ASSERT_TRUE(WriteFile(folder / "resources/velmora-test/a.txt", "x"));
  fs::create_directory(folder / "sub");
  // The working folder is restored at the end, before the temporary folder is removed, so later
  // tests don't start in a deleted place.
  const fs::path before = fs::current_path();
  // From sub the resource lies one level up, so the search must climb to the parent.
  for (const fs::path& working : {folder.Path(), folder / "sub"}) {
    fs::current_path(working);
    EXPECT_EQ(FindResource("velmora-test/a.txt"), folder / "resources/velmora-test/a.txt");
    EXPECT_EQ(FindResource("velmora-test/b.txt"), "");
  }
  fs::current_path(before);
}
