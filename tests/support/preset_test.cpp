/*
 * Tests presets from their bytes to their place in a list. A chunk is framed as a file and found
 * again, names are cleaned for use as file names, and folders are scanned into a tree that is then
 * flattened to paths. The folder tests build real directories with links in circles, since a scan
 * has to end there as well.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "support/preset_file.h"
#include "support/preset_tree.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;
using namespace std::string_literals;

TEST(PresetFile, FramesAChunkAndFindsItAgain) {
  const std::string chunk = "VLST\0state"s;
  const std::string file = MakePresetFile(chunk, "A name of more than 27 letters").value();
  // The sizes are big-endian: 0x3e is 62, the bytes after the first eight, and 0x0a is the chunk's
  // 10. The name has 28 bytes, 27 letters and a zero. The literal is split after \x3e because the
  // F that follows would be read as another hex digit.
  EXPECT_EQ(file,
            "CcnK\0\0\0\x3e"
            "FPCh\0\0\0\1Qrvn\0\0\0\1\0\0\0\0A name of more than 27 lett\0\0\0\0\x0aVLST\0state"s);
  EXPECT_EQ(PresetChunk(file), chunk);
  EXPECT_EQ(PresetChunk(file + "more"), chunk);
  // Each shorter beginning, from nothing to one byte too few, must be refused, while extra bytes
  // at the end are ignored.
  for (size_t size = 0; size < file.size(); ++size) EXPECT_FALSE(PresetChunk(file.substr(0, size)));
  EXPECT_FALSE(PresetChunk("PK\3\4" + file.substr(4)));

  // The limit itself is still allowed; one byte more is not, and neither is an empty chunk.
  std::string largest(kLargestPresetChunk, 'x');
  EXPECT_TRUE(PresetChunk(MakePresetFile(largest, "").value()));
  EXPECT_FALSE(MakePresetFile(largest + "x", ""));
  EXPECT_FALSE(MakePresetFile("", ""));
}

TEST(CleanPresetName, KeepsWhatAFileCanBeCalled) {
  // The long row of marks before abc gives "Preset", so the cut to 30 comes before the cleaning;
  // the other way round would leave "abc".
  const std::pair<std::string, std::string> names[] = {
      {"My Preset!!", "My Preset"},
      {"Ünïcode", "ncode"},
      {"!!!", "Preset"},
      {"", "Preset"},
      {"  ", "Preset"},
      {"../../etc/passwd", "etcpasswd"},
      {"!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!abc", "Preset"},
      {std::string(31, 'a'), std::string(30, 'a')},
  };
  for (const auto& [name, clean] : names) EXPECT_EQ(CleanPresetName(name), clean);
}

TEST(PresetTree, ShowsFoldersFirstAndCountsLikePeople) {
  const TemporaryFolder folder;
  for (const char* name :
       {"user presets", "imported", "Keys", "Bass", ".cache", "imported samples", "Pack v1.2"}) {
    fs::create_directory(folder / name);
  }
  for (const char* name : {"Pad 10.fxp", "Init.fxp", "pad 2.fxp", "A.FXP", "notes.txt", ".hidden.fxp",
                           "Bass/Deep Sub.fxp", "user presets/Mine.fxp"}) {
    std::ofstream(folder / name) << "x";
  }
  // Of these five links only Keys/other adds a preset. The ones named up, everything and above
  // lead to the scanned folder or one that holds it, and round leads through Keys back to Bass.
  fs::create_directory_symlink("..", folder / "Bass/up");
  fs::create_directory_symlink("../Bass", folder / "Keys/other");
  fs::create_directory_symlink("../Keys", folder / "Bass/round");
  fs::create_directory_symlink("/", folder / "Keys/everything");
  fs::create_directory_symlink(folder.Path().parent_path(), folder / "Bass/above");

  const std::vector<PresetNode> tree = ScanPresetFolder(folder.Path(), "imported samples");
  std::string names;
  for (const PresetNode& node : tree) names += node.name + ", ";
  // The two folders named first here come before the alphabet. Hidden entries, the folder passed
  // as second argument, notes.txt and A.FXP with its capital ending are left out.
  EXPECT_EQ(names, "user presets, imported, Bass, Keys, Pack v1.2, Init, pad 2, Pad 10, ");
  std::vector<std::string> paths;
  FlattenPresets(tree, paths);
  std::string order;
  for (const std::string& path : paths)
    order += fs::path(path).lexically_relative(folder.Path()).string() + ", ";
  EXPECT_EQ(
      order,
      "user presets/Mine.fxp, Bass/Deep Sub.fxp, Keys/other/Deep Sub.fxp, Init.fxp, pad 2.fxp, Pad 10.fxp, ");
  EXPECT_TRUE(ScanPresetFolder(folder / "missing").empty());
}

// Each leads to all others: to follow every way would take years.
TEST(PresetTree, EndsWhereFoldersLinkToEachOther) {
  const TemporaryFolder folder;
  constexpr int kFolders = 14;
  for (int i = 0; i < kFolders; ++i) {
    const fs::path each = folder / std::to_string(i);
    fs::create_directory(each);
    std::ofstream(each / "Sound.fxp") << "x";
    for (int k = 0; k < kFolders; ++k)
      if (k != i) fs::create_directory_symlink("../" + std::to_string(k), each / ("to " + std::to_string(k)));
  }
  std::vector<std::string> paths;
  FlattenPresets(ScanPresetFolder(folder.Path()), paths);
  // Each of the 14 folders gives its own sound and one for each of the 13 others: 14 * 14 = 196.
  EXPECT_EQ(paths.size(), size_t{kFolders * kFolders});
}
