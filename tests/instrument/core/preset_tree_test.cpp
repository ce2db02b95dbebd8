/*
 * Checks how the preset manager sees files: which ones its tree lists, which count as factory
 * presets, what bank and name are shown, and where a save would go. The files hold a single byte
 * where just their place matters. The tree is read from disk by ScanPresets, so files have to be
 * put there first; names and save targets follow from presetPath, which the tests set directly.
 */
#include <gtest/gtest.h>

#include "instrument/core/preset_fixture.h"
#include "instrument/core/state/factory_content.h"

namespace fs = std::filesystem;

namespace {

using PresetTree = PresetsTest;

TEST_F(PresetTree, HoldsTheUsersPresetsAndThoseOfTheSystem) {
  // The system's lie beside the working folder's resources.
  const fs::path before = fs::current_path(), system = mBase / "resources/presets";
  // The scan finds the system's presets from the working folder. That folder belongs to the whole
  // process, so it is set back right after the scan.
  fs::current_path(mBase);
  for (const char* name : {"Warm Pad.fxp", "Bass/Deep.fxp"}) Put(system / name);
  for (const char* name : {"warm pad.fxp", "user presets/Warm Pad.fxp", "Pad.fxp", "Keys/Grand.fxp",
                           "imported samples/not a preset.fxp"}) {
    Put(mFolders.presets / name);
  }
  Presets().ScanPresets();
  fs::current_path(before);

  std::string names;
  for (const PresetNode& node : Presets().GetPresets()) names += node.name + ", ";
  // The instrument's own folder comes first, then what the system adds. "warm pad" and "Warm Pad"
  // differ in case alone and lie at the same place, so one is listed; the one in "user presets" is
  // another preset. The folder of samples is left out.
  EXPECT_EQ(names, "user presets, imported, Keys, Pad, Bass, Warm Pad, ");
  EXPECT_EQ(Presets().GetPresetCount(), 5);

  // "presets 2" starts with the same letters as the system's folder but isn't in it, so comparing
  // the text alone would be wrong.
  const std::pair<fs::path, bool> factory[] = {
      {system / "Warm Pad.fxp", true},
      {system / "Bass/Deep.fxp", true},
      {mFolders.presets / "Pad.fxp", true},
      {mFolders.presets / "Keys/Grand.fxp", false},
      {mFolders.userPresets / "x.fxp", false},
      {mBase / "resources/presets 2/x.fxp", false},
      {"", false},
  };
  for (const auto& [path, is] : factory) EXPECT_EQ(Presets().IsFactoryPresetPath(path), is) << path;
}

TEST_F(PresetTree, NamesWhatPlays) {
  const std::tuple<fs::path, std::string, std::string> names[] = {
      {"", "Init", "Default"},
      {mFolders.presets / "Pad.fxp", "Factory", "Pad"},
      {mFolders.presets / "Bass/Deep Sub.fxp", "Bass", "Deep Sub"},
      {mFolders.userPresets / "v1.2.fxp", "user presets", "v1.2"},
      {"Pad.fxp", "Default", "Pad"},
  };
  for (const auto& [path, bank, name] : names) {
    mVelmora->mDetails->presetPath = path;
    EXPECT_EQ(Presets().GetCurrentBankName(), bank);
    mVelmora->mPresetModified = false;
    EXPECT_EQ(Presets().GetCurrentPresetName(), name);
    mVelmora->mPresetModified = true;
    // The star is for the eye. A render gets the name without it, changed or not.
    EXPECT_EQ(Presets().GetCurrentPresetName(), name + "*");
    EXPECT_EQ(mVelmora->GetRenderPresetName(), name);
  }
}

// Whoever asks before a file is replaced has to know which one it will be.
TEST_F(PresetTree, TellsWhereASaveWillGo) {
  const fs::path own = mFolders.userPresets, pack = mFolders.importedPresets / "Pack";
  Put(own / "Bass/Deep.fxp");
  Put(own / "Ünï.fxp");
  Put(mBase / "factory/Factory Presets/Arps/Rain.fxp");
  ASSERT_EQ(FactoryContent(mFolders.root).Install(mBase / "factory"), "");
  Put(pack / "Lead.fxp");
  Presets().ScanPresets();
  // A save goes below the user's folder whatever plays. It stays in the subfolder of a preset that
  // is already the user's, as "Deep 2" does in Bass; from elsewhere it goes to the top. Characters
  // that don't suit a file name are dropped: "Lead!" becomes "Lead".
  const std::tuple<fs::path, std::string, fs::path> targets[] = {
      {"", "Lead!", own / "Lead.fxp"},
      {pack / "Lead.fxp", "Lead", own / "Lead.fxp"},  // or it would go with the pack
      {pack / "Lead.fxp", "Lead 2", own / "Lead 2.fxp"},
      {own / "Ünï.fxp", "Ünï", own / "Ünï.fxp"},
      {own / "Bass/Deep.fxp", "Deep 2", own / "Bass/Deep 2.fxp"},
      {mFolders.presets / "Arps/Rain.fxp", "Rain", own / "Rain.fxp"},
      {mFolders.presets / "Top.fxp", "Top", own / "Top.fxp"},
      {mBase / "gone/Lead.fxp", "Lead", own / "Lead.fxp"},
      {pack / "autosave.preset", "Lead", own / "Lead.fxp"},
  };
  for (const auto& [current, name, target] : targets) {
    mVelmora->mDetails->presetPath = current;
    EXPECT_EQ(Presets().GetSaveTarget(name), target) << current;
  }
}

}  // namespace
