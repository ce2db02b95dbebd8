/*
 * Takes the preset manager through the life of preset files on a real disk: install, step, save,
 * load, rename, delete and import, with damaged files and a full disk among them. Presets are told
 * apart by their tuning, so a test hears which one was loaded by reading one number. Files put
 * down by PutPreset are unknown to the list until ScanPresets runs, while saves, renames,
 * deletions and imports go through the manager itself. Messages() hands out the collected dialogs
 * and empties them, so each look covers what happened since the last.
 */
#include "instrument/core/presets/preset_manager.h"

#include <gtest/gtest.h>

#include "instrument/core/preset_fixture.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/core/state/state_format.h"
#include "support/full_disk.h"
#include "support/preset_file.h"

namespace fs = std::filesystem;

namespace {

using iplug::IByteChunk;

// Wraps the bytes of a state into a whole preset file, with no name inside.
std::string Framed(const IByteChunk& chunk) {
  return MakePresetFile({reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())},
                        "")
      .value();
}

// What the effect stores looks like a sound from before there was a header, until its chain comes.
IByteChunk EffectSound() {
  // The sections follow each other without gaps, so one wrong size would shift all that come after
  // it. The layers, for example, take 8 * (5 * 4 + 12 * 201 * 8) = 154528 bytes.
  constexpr int kLayerParams = 201, kEffectParams = 150;
  IByteChunk chunk;
  // Resize fills the bytes it adds with zeros, so growing the chunk is enough to write an empty
  // section.
  const auto zeros = [&chunk](int bytes) { chunk.Resize(chunk.Size() + bytes); };
  zeros(2350 * 8);
  chunk.Put(int32_t{8});
  for (int layer = 0; layer < 8; ++layer) zeros(5 * 4 + 12 * kLayerParams * 8);
  chunk.Put(int32_t{0x1337});
  zeros(16 + 8 * kLayerParams * 5 * 8);
  zeros(8 * 4);                               // names of the macros
  zeros((4 + 3) * 12 * (8 + kEffectParams));  // links of LFOs and arpeggiators
  zeros((8 + 5) * kEffectParams * 8);         // of macros and hands
  chunk.Put(int32_t{0x2D4659});
  chunk.Put(int32_t{0});
  return chunk;
}

class PresetLibrary : public PresetsTest {
 protected:
  // A preset with a tuning of its own.
  void PutPreset(const fs::path& path, double hz) {
    // The file is made from the playing instrument: everything but the tuning is what plays now.
    // The tuning is put back, so the next preset starts from the same sound.
    const double before = Tuning();
    Tune(hz);
    Put(path, Framed(Saved(*mVelmora)));
    Tune(before);
  }
};

TEST_F(PresetLibrary, PlaysTheFirstFactorySoundAtOnceAndThenAllOthers) {
  const fs::path factory = mBase / "factory/Factory Presets";
  const char* names[] = {"Arps/Rain 2", "Arps/Rain 10", "Bass/Deep", "Pads/Air"};
  double hz = 430;
  // Counts up before use, so the four files get 431 to 434 in the order in which they should play.
  // "Rain 2" comes before "Rain 10": numbers are sorted by value, not by letters.
  for (const char* name : names) PutPreset(factory / (std::string(name) + ".fxp"), ++hz);
  // Lies between two good ones in the order. Stepping has to pass over it without a message.
  Put(factory / "Arps/Rain 3.fxp", "damaged");
  ASSERT_EQ(FactoryContent(mFolders.root).Install(factory.parent_path()), "");
  Presets().ScanPresets();

  // There is nothing before the first preset, so the start sound stays and no path is set.
  Presets().LoadPrevPreset();
  EXPECT_EQ(Presets().GetCurrentPresetPath(), "");
  for (int i = 0; i < 4; ++i) {
    Presets().LoadNextPreset();
    EXPECT_EQ(Tuning(), 431 + i) << names[i];
    EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.presets / (std::string(names[i]) + ".fxp"));
  }
  Presets().LoadNextPreset();
  EXPECT_EQ(Tuning(), 434) << "the last one stays";
  // Three steps lead from the fourth to the first; the other two have nowhere to go and leave it
  // playing.
  for (int i = 0; i < 5; ++i) Presets().LoadPrevPreset();
  EXPECT_EQ(Tuning(), 431);
  EXPECT_EQ(Messages(), "") << "nobody is stopped on the way";
}

TEST_F(PresetLibrary, BringsASavedSoundBack) {
  mVelmora->PutSound(RandomSound(1).Make());
  EXPECT_TRUE(Presets().SavePreset("First"));
  const fs::path first = mFolders.userPresets / "First.fxp";
  EXPECT_EQ(Presets().GetCurrentPresetPath(), first);
  EXPECT_EQ(Presets().GetCurrentPresetName(), "First");
  const IByteChunk saved = Saved(*mVelmora);

  // Another sound goes in between, so that loading the first one has real work to do.
  mVelmora->PutSound(RandomSound(2).Make());
  EXPECT_TRUE(Presets().SavePreset("Second"));
  EXPECT_TRUE(Presets().LoadPreset(first));
  // Difference gives -1 when both states are the same to the last byte.
  EXPECT_EQ(Difference(Saved(*mVelmora), saved), -1);
  EXPECT_EQ(Presets().GetCurrentPresetName(), "First");
  Presets().LoadInitPreset();
  EXPECT_EQ(Presets().GetCurrentPresetName(), "Default");
  // Both are in the list without a scan, because saving adds them.
  EXPECT_EQ(Presets().GetPresetCount(), 2);
}

// A factory sound that was changed and saved is the user's from then on.
TEST_F(PresetLibrary, GoesOnWithWhatWasSaved) {
  PutPreset(mBase / "factory/Factory Presets/Arps/Aurora.fxp", 431);
  ASSERT_EQ(FactoryContent(mFolders.root).Install(mBase / "factory"), "");
  Presets().ScanPresets();
  const fs::path aurora = mFolders.presets / "Arps/Aurora.fxp";
  EXPECT_TRUE(Presets().IsKept(aurora));
  ASSERT_TRUE(Presets().LoadPreset(aurora));
  Tune(432);
  EXPECT_TRUE(Presets().SavePreset("Aurora"));
  EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.userPresets / "Aurora.fxp");
  EXPECT_EQ(Presets().GetCurrentBankName(), "user presets");
  // The user's presets come before the factory's in the list, so the untouched original is the
  // next one and still has 431.
  Presets().LoadNextPreset();
  EXPECT_EQ(Tuning(), 431);
  Presets().LoadPrevPreset();
  EXPECT_EQ(Tuning(), 432);
  // Deleted, it is followed by another one of the user's.
  PutPreset(mFolders.userPresets / "Alone.fxp", 433);
  // Alone was written past the manager. Without a scan it couldn't be chosen as the follower.
  Presets().ScanPresets();
  EXPECT_TRUE(Presets().DeletePreset(mFolders.userPresets / "Aurora.fxp"));
  EXPECT_EQ(Presets().GetCurrentPresetName(), "Alone");
}

TEST_F(PresetLibrary, KeepsTheOlderFileWhenASaveFails) {
  ASSERT_TRUE(Presets().SavePreset("Lead"));
  const fs::path path = mFolders.userPresets / "Lead.fxp";
  const std::string older = Get(path);
  Tune(432);
  // The room on the disk ends at once, after one byte, on both sides of the end of the 60 byte
  // file header, further in, in the middle and one byte short of the whole.
  const size_t places[] = {0, 1, 59, 60, 70000, older.size() / 2, older.size() - 1};
  for (const size_t bytes : places) {
    // The disk is full for the length of one round. After the loop files can be written again.
    const FullDisk disk(bytes);
    EXPECT_FALSE(Presets().SavePreset("Lead")) << bytes;
    EXPECT_EQ(Presets().GetCurrentPresetName(), "Lead*");
  }
  EXPECT_EQ(Get(path), older);
  // A save that failed leaves no half-written file beside the old one either.
  EXPECT_EQ(FilesIn(mFolders.userPresets), "Lead.fxp, ");
  EXPECT_NE(Messages().find("Save Preset: Can't write"), std::string::npos);
  EXPECT_TRUE(Presets().SavePreset("Lead"));
  EXPECT_NE(Get(path), older);
}

TEST_F(PresetLibrary, ChangesNothingForAPresetThatItRefuses) {
  ASSERT_TRUE(Presets().SavePreset("Mine"));
  Tune(433);
  const IByteChunk before = Saved(*mVelmora);
  std::string cut = Framed(before), newer = cut;
  cut.resize(cut.size() - 1);
  // The state starts behind the 60 bytes of the file header, so this is its fifth byte. The copy
  // was taken before cut lost its last byte, so nothing else is wrong with it.
  newer[60 + 4] = 2;  // the version of the header
  const std::tuple<std::string, std::string, std::string> refused[] = {
      {"cut", cut, "a part of it is missing"},
      {"newer", newer, "newer incompatible version"},
      {"effect", Framed(EffectSound()), "VelmoraFX, the effect"},
      {"text", "no preset at all", "is no preset"},
  };
  for (const auto& [name, bytes, reason] : refused) {
    SCOPED_TRACE(name);
    const fs::path path = mBase / (name + ".fxp");
    Put(path, bytes);
    EXPECT_FALSE(Presets().LoadPreset(path));
    EXPECT_NE(Messages().find(reason), std::string::npos);
    // Loading and importing are two ways in, and both have to refuse with the same reason.
    // Messages() was emptied just before, so this reason is the import's own.
    EXPECT_FALSE(Done(Presets().ImportPreset(path)));
    EXPECT_NE(Messages().find(reason), std::string::npos);
    // The star has to survive too: the user's unsaved change is still there.
    EXPECT_EQ(Presets().GetCurrentPresetName(), "Mine*");
    EXPECT_EQ(Difference(Saved(*mVelmora), before), -1);
  }
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "");
  EXPECT_FALSE(Presets().LoadPreset(mBase / "missing.fxp"));
}

// Else the next save would replace what couldn't be read.
TEST_F(PresetLibrary, DoesNotCallAPartlyReadPresetTheCurrentOne) {
  const fs::path path = mFolders.userPresets / "B.fxp";
  PutPreset(mFolders.userPresets / "A.fxp", 431);
  PutPreset(mFolders.userPresets / "C.fxp", 433);
  Tune(432);
  IByteChunk chunk = Saved(*mVelmora);
  // Here the state is cut before it is framed, so the file itself is whole and just the end of the
  // sound is missing. That is read as far as it goes, unlike the cut file above, which is refused.
  chunk.Resize(chunk.Size() - 1000);
  Put(path, Framed(chunk));
  Presets().ScanPresets();
  EXPECT_TRUE(Presets().LoadPreset(path));
  EXPECT_EQ(Tuning(), 432);
  EXPECT_EQ(Presets().GetCurrentPresetPath(), "");
  EXPECT_NE(Messages().find("Incomplete Preset"), std::string::npos);
  Presets().LoadNextPreset();
  // The empty path doesn't lose the place in the list: after B comes C.
  EXPECT_EQ(Tuning(), 433) << "the next one follows it all the same";
}

TEST_F(PresetLibrary, Renames) {
  PutPreset(mFolders.userPresets / "Lead.fxp", 431);
  PutPreset(mFolders.userPresets / "Pad.fxp", 432);
  ASSERT_TRUE(Presets().LoadPreset(mFolders.userPresets / "Lead.fxp"));
  // The slash is dropped, or the name would lead into a folder "Lead". The preset that plays moves
  // along with its file.
  EXPECT_TRUE(Presets().RenamePreset(mFolders.userPresets / "Lead.fxp", "Lead/2"));
  EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.userPresets / "Lead2.fxp");
  EXPECT_FALSE(Presets().RenamePreset(mFolders.userPresets / "Lead2.fxp", ""));
  // The old path is gone since the first rename, so there is nothing to rename.
  EXPECT_FALSE(Presets().RenamePreset(mFolders.userPresets / "Lead.fxp", "x"));
  // Renaming onto an existing name replaces that file. What plays is still the sound of the old
  // Lead2, which now has no file of its own, hence the star.
  EXPECT_TRUE(Presets().RenamePreset(mFolders.userPresets / "Pad.fxp", "Lead2"));
  EXPECT_EQ(Presets().GetCurrentPresetName(), "Lead2*") << "its file holds another sound now";
  EXPECT_EQ(FilesIn(mFolders.userPresets), "Lead2.fxp, ");
}

TEST_F(PresetLibrary, PlaysANeighbourOfADeletedPreset) {
  const fs::path own = mFolders.userPresets;
  PutPreset(own / "A.fxp", 431);
  PutPreset(own / "B.fxp", 432);
  PutPreset(own / "C.fxp", 433);
  PutPreset(mFolders.presets / "Factory.fxp", 434);
  Presets().ScanPresets();
  // Loads a preset, deletes it and tells what plays instead. The follower is the next one of the
  // user's, then one before it, and the factory's when none is left.
  const auto deleteCurrent = [&](const char* name) {
    EXPECT_TRUE(Presets().LoadPreset(own / name));
    EXPECT_TRUE(Presets().DeletePreset(own / name));
    return Presets().GetCurrentPresetName();
  };
  EXPECT_EQ(deleteCurrent("B.fxp"), "C");
  EXPECT_EQ(deleteCurrent("C.fxp"), "A") << "rather than the factory's";
  EXPECT_EQ(deleteCurrent("A.fxp"), "Factory");
  EXPECT_FALSE(Presets().DeletePreset(own / "A.fxp"));
  // A folder isn't a preset, so it is refused here; DeletePresetsInFolder is the way for that.
  EXPECT_FALSE(Presets().DeletePreset(own));
  PutPreset(own / "A.fxp", 435);
  EXPECT_TRUE(Presets().DeletePreset(own / "A.fxp"));
  EXPECT_EQ(Tuning(), 434) << "it didn't play";
}

TEST_F(PresetLibrary, DeletesAllOfAFolderOrPack) {
  const fs::path own = mFolders.userPresets, imported = mFolders.importedPresets;
  for (const fs::path& path : {own / "A.fxp", own / "B.FXP", own / "Sub/C.fxp", imported / "D.fxp",
                               imported / "Pack/E.fxp", imported / "Pack/Sub/F.fxp"}) {
    PutPreset(path, 440);
  }
  Put(own / "notes.txt");
  Put(imported / "Pack/notes.txt");
  const auto folderFor = [&](const fs::path& path) { return Presets().GetPresetDeleteAllFolder(path); };
  // A preset right in one of the two main folders gives that folder. One inside a pack gives the
  // top of the pack, however deep it lies.
  EXPECT_EQ(folderFor(own / "A.fxp"), own);
  EXPECT_EQ(folderFor(imported / "D.fxp"), imported);
  EXPECT_EQ(folderFor(imported / "Pack/Sub/F.fxp"), imported / "Pack");
  EXPECT_EQ(folderFor(""), "");

  Presets().ScanPresets();
  ASSERT_TRUE(Presets().LoadPreset(own / "Sub/C.fxp"));
  EXPECT_FALSE(Presets().DeletesCurrent(own)) << "folders in it stay";
  ASSERT_TRUE(Presets().LoadPreset(imported / "Pack/E.fxp"));
  EXPECT_FALSE(Presets().DeletesCurrent(own));
  EXPECT_TRUE(Presets().DeletesCurrent(imported / "Pack"));
  // A pack goes as a whole, with its subfolders and notes.txt; the number counts presets, here E
  // and F.
  EXPECT_EQ(Presets().DeletePresetsInFolder(imported / "Pack"), 2);
  EXPECT_EQ(FilesIn(imported), "D.fxp, ");
  EXPECT_EQ(Presets().GetCurrentPresetName(), "D") << "the first one behind it";
  // In the user's folder just the presets directly in it go, B.FXP too, as the case of the ending
  // doesn't matter. Sub and the notes stay.
  EXPECT_EQ(Presets().DeletePresetsInFolder(own), 2);
  EXPECT_EQ(FilesIn(own), "Sub/C.fxp, notes.txt, ");
  // The factory's folder and an empty path are refused: nothing is deleted.
  EXPECT_EQ(Presets().DeletePresetsInFolder(mFolders.presets), 0);
  EXPECT_EQ(Presets().DeletePresetsInFolder(""), 0);
  EXPECT_EQ(Presets().DeletePresetsInFolder(imported), 1);
  EXPECT_TRUE(fs::is_directory(imported));
  // No imported preset is left, so the last one of the user's follows, and once that is gone as
  // well the start sound.
  EXPECT_EQ(Presets().GetCurrentPresetName(), "C");
  EXPECT_EQ(Presets().DeletePresetsInFolder(own / "Sub"), 1);
  EXPECT_EQ(Presets().GetCurrentBankName(), "Init");
}

// Two friends each send a "Lead".
TEST_F(PresetLibrary, KeepsBothImportsOfOneName) {
  PutPreset(mBase / "a/Lead.fxp", 431);
  PutPreset(mBase / "b/Lead.fxp", 432);
  const std::string id = "3f2504e0-4f89-41d3-9a0c-0305e82c3301";
  const IByteChunk chunk = Saved(*mVelmora);
  // The file's name is a mere id, so the import takes the name from inside it, "Warm Pad".
  Put(mBase / (id + ".fxp"),
      MakePresetFile({reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())},
                     "Warm Pad")
          .value());
  // The second round imports the same files again. They have to be recognised by what they hold,
  // or there would be a "Lead 3".
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(Done(Presets().ImportPreset(mBase / "a/Lead.fxp")));
    EXPECT_EQ(Tuning(), 431);
    // The path comes in single quotes, which have to be taken off before the file can be found.
    EXPECT_TRUE(mVelmora->ImportPresetFile("'" + (mBase / "b/Lead.fxp").string() + "'"));
    EXPECT_EQ(Tuning(), 432);
    EXPECT_EQ(Presets().GetCurrentPresetName(), "Lead 2");
    EXPECT_TRUE(Done(Presets().ImportPreset(mBase / (id + ".fxp"))));
  }
  EXPECT_TRUE(Done(Presets().ImportPreset(mFolders.importedPresets / "Lead 2.fxp"))) << "plays where it is";
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "Lead 2.fxp, Lead.fxp, Warm Pad.fxp, ");

  PutPreset(mBase / "b/More/Bass.fxp", 433);
  Put(mBase / "b/damaged.fxp");
  // Three files are found. Lead is there already as "Lead 2" and counts as arrived, Bass is
  // copied, and the damaged one is the 1 of 3 in the message.
  EXPECT_EQ(Arrived(Presets().ImportFolder(mBase / "b")), 2u);
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "Bass.fxp, Lead 2.fxp, Lead.fxp, Warm Pad.fxp, ");
  EXPECT_NE(Messages().find("1 of 3 presets"), std::string::npos);
  EXPECT_EQ(Arrived(Presets().ImportFolder(mBase / "missing")), 0u);
}

// From the file manager, say, which may know the folder by another name.
TEST_F(PresetLibrary, APresetThatIsThereAlreadyIsLoadedWhereItIs) {
  const fs::path mine = mFolders.userPresets / "Set/Mine.fxp";
  PutPreset(mine, 434);
  fs::create_directory_symlink(mFolders.root, mBase / "link");
  const fs::path byLink = mBase / "link" / mine.lexically_relative(mFolders.root);
  for (const fs::path& path : {mine, byLink}) {
    // Starts from the plain sound, so a tuning of 434 can come from this import alone.
    Presets().LoadInitPreset();
    EXPECT_TRUE(Done(Presets().ImportPreset(path)));
    EXPECT_EQ(Tuning(), 434);
    // Through the link too, the current path is the one inside the instrument's folder. Otherwise
    // the preset would not be found in the list.
    EXPECT_EQ(Presets().GetCurrentPresetPath(), mine);
  }
  // Importing the user's own folder finds its preset but makes no copy of it.
  EXPECT_EQ(Arrived(Presets().ImportFolder(mFolders.userPresets)), 1u);
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "");
}

}  // namespace
