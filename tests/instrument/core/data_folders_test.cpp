/*
 * Checks on real files how the instrument prepares its data folders and how factory content is
 * installed and renewed beside the user's own files. Each test writes small texts in place of
 * presets and samples, starts the instrument or runs an install, and compares the texts
 * afterwards. Installs read "Factory Presets" and "Factory Samples" in a source folder and fill
 * "presets" and "samples". What was installed before must be told from what the user made or
 * changed, as only the former may be replaced or removed.
 */
#include "instrument/core/state/data_folders.h"
#include "instrument/core/settings.h"

#include <gtest/gtest.h>

#include <fstream>

#include "instrument/core/state/factory_content.h"
#include "instrument/core/velmora.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

// Replaces the whole file. The stream is closed at the end of its statement, so a write time that
// is set afterwards stays.
void Put(const fs::path& file, const std::string& text) {
  fs::create_directories(file.parent_path());
  std::ofstream(file) << text;
}
// A missing file reads as an empty text, so a comparison with any other text also proves that the
// file exists.
std::string Get(const fs::path& file) {
  std::ifstream stream(file);
  return {std::istreambuf_iterator<char>(stream), {}};
}

class UserFolders : public ::testing::Test {
 protected:
  // Deletes everything below VELMORA_DATA_ROOT, so the variable must be set and must point to a
  // folder that can be lost.
  void SetUp() override {
    mBase = fs::path(getenv("VELMORA_DATA_ROOT"));
    fs::remove_all(mBase);
  }

  fs::path mBase;
  DataFolders mFolders{fs::path(getenv("VELMORA_DATA_ROOT")) / "Velmora"};
};

TEST_F(UserFolders, AppearOnFirstStart) {
  MakePlug({});
  for (const auto& folder : {mFolders.userPresets, mFolders.importedPresets, mFolders.importedSamples,
                             mFolders.recorded, mFolders.samples, mFolders.userSamples}) {
    EXPECT_TRUE(fs::is_directory(folder)) << folder;
  }
  EXPECT_TRUE(fs::is_regular_file(mFolders.root / "settings.ini"));
}

TEST_F(UserFolders, ThatCantBeMadeDontStopTheInstrument) {
  Put(mBase, "a file is in the way");
  // With a file where the base folder should be, no folder can be made below it. The instrument
  // still starts, with default settings, and reports that it can't save.
  const auto velmora = MakePlug({});
  EXPECT_FALSE(velmora->SaveSettings());
  EXPECT_EQ(velmora->mSettings.hintDelay, 1000);
  fs::remove(mBase);  // the next test needs the place
}

TEST_F(UserFolders, GetOldRecordingsBackWithoutLosingOne) {
  // Files right in the samples folder whose names begin like a recording's are moved.
  // "my_record.wav" and the one inside Kicks are the user's and stay.
  Put(mFolders.samples / "record_001.wav", "old");
  Put(mFolders.samples / "sample_key_60.wav", "key");
  Put(mFolders.samples / "my_record.wav", "mine");
  Put(mFolders.samples / "Kicks/record_9.wav", "kick");
  Put(mFolders.recorded / "record_001.wav", "new");
  MakePlug({});
  EXPECT_EQ(Get(mFolders.recorded / "record_001.wav"), "new");
  // The name was taken by a newer recording, so the old one gets a number and neither is lost.
  EXPECT_EQ(Get(mFolders.recorded / "record_001 2.wav"), "old");
  EXPECT_EQ(Get(mFolders.recorded / "sample_key_60.wav"), "key");
  EXPECT_EQ(Get(mFolders.samples / "my_record.wav"), "mine");
  EXPECT_EQ(Get(mFolders.samples / "Kicks/record_9.wav"), "kick");
}

TEST_F(UserFolders, GetFactoryContentThatNeverReplacesTheUsersWork) {
  const fs::path source = mBase / "factory";
  const fs::path kept = mFolders.presets / "Bass/Deep/Kept.fxp", edited = mFolders.presets / "Edited.fxp",
                 own = mFolders.samples / "Own.wav";
  Put(source / "Factory Presets/Bass/Deep/Kept.fxp", "1");
  Put(source / "Factory Presets/Edited.fxp", "1");
  Put(source / "Factory Samples/Own.wav", "1");
  Put(own, "the user's, under the same name");
  EXPECT_EQ(FactoryContent(mFolders.root).Install(source), "");
  fs::remove(mFolders.root / "factory.list");  // as if the program had been killed before it was written
  // Without the list, files equal to the source must be recognised as installed ones. Otherwise
  // Kept.fxp would count as the user's below and miss its update.
  EXPECT_EQ(FactoryContent(mFolders.root).Install(source), "");
  EXPECT_EQ(Get(kept), "1");
  EXPECT_EQ(Get(edited), "1");
  const FactoryContent content(fs::absolute(mFolders.root));
  EXPECT_TRUE(content.HasFolder(fs::absolute(mFolders.presets) / "Bass"));
  EXPECT_FALSE(content.HasFolder("")) << "the folder of a sound without a file";

  // A new version comes. One file was changed meanwhile, with the same size.
  Put(edited, "E");
  // Set by hand, since two writes in quick succession might carry the same time.
  fs::last_write_time(edited, fs::last_write_time(edited) + 1s);
  for (const char* name :
       {"Factory Presets/Bass/Deep/Kept.fxp", "Factory Presets/Edited.fxp", "Factory Samples/Own.wav"}) {
    Put(source / name, "2");
    // Clearly newer than the installed copies, which makes it an update.
    fs::last_write_time(source / name, fs::last_write_time(source / name) + 10s);
  }
  EXPECT_EQ(FactoryContent(mFolders.root).Install(source), "");
  EXPECT_EQ(Get(kept), "2");
  EXPECT_EQ(Get(edited), "E");
  EXPECT_EQ(Get(own), "the user's, under the same name");

  // An older one changes nothing.
  Put(source / "Factory Presets/Bass/Deep/Kept.fxp", "0");
  // One hour older than the installed file, so the "0" must not get in.
  fs::last_write_time(source / "Factory Presets/Bass/Deep/Kept.fxp", fs::last_write_time(kept) - 3600s);
  FactoryContent(mFolders.root).Install(source);
  EXPECT_EQ(Get(kept), "2");
}

// An archive keeps no more than the seconds of a file's time, and a copy gets a new one.
TEST_F(UserFolders, ThatWereMovedGetTheSoundsOfTheNextVersion) {
  const fs::path source = mBase / "factory", bass = source / "Factory Presets/Bass";
  for (const char* name : {"Kept.fxp", "Moved.fxp", "Edited.fxp"}) Put(bass / name, "1");
  EXPECT_EQ(FactoryContent(mFolders.root).Install(source), "");
  const fs::path moved = mBase / "moved", presets = moved / "presets";
  fs::copy(mFolders.root, moved, fs::copy_options::recursive);
  // The times no longer match those of the install, so they can't show which files are untouched.
  for (const char* name : {"Kept.fxp", "Moved.fxp", "Edited.fxp"})
    fs::last_write_time(presets / "Bass" / name, fs::file_time_type::clock::now() + 1h);
  // Again one byte long: neither size nor time gives this edit away, the content has to.
  Put(presets / "Bass/Edited.fxp", "E");

  fs::create_directories(source / "Factory Presets/Basses");
  fs::rename(bass / "Moved.fxp", source / "Factory Presets/Basses/Moved.fxp");
  for (const char* name : {"Kept.fxp", "Edited.fxp"}) {
    Put(bass / name, "2");
    fs::last_write_time(bass / name, fs::last_write_time(bass / name) + 10s);
  }
  FactoryContent content(moved);
  EXPECT_EQ(content.Install(source), "");
  // Comes after the install and on the same object. Moved.fxp now lies in Basses, so its untouched
  // copy in Bass goes.
  content.RemoveFormerPresets();
  EXPECT_EQ(Get(presets / "Bass/Kept.fxp"), "2");
  EXPECT_EQ(Get(presets / "Bass/Edited.fxp"), "E");
  EXPECT_FALSE(fs::exists(presets / "Bass/Moved.fxp"));
  EXPECT_TRUE(fs::exists(presets / "Basses/Moved.fxp"));
}

TEST_F(UserFolders, HaveAFactorySoundOnceThatMovedToAnotherFolder) {
  const fs::path source = mBase / "factory", other = mBase / "other", empty = mBase / "empty";
  // Former presets are removed once, after all sources. Done after the first one, it would find
  // Wide.fxp missing there, although the second source still brings it.
  const auto install = [&](std::initializer_list<fs::path> sources) {
    FactoryContent content(mFolders.root);
    for (const fs::path& folder : sources) EXPECT_EQ(content.Install(folder), "");
    content.RemoveFormerPresets();
  };
  const fs::path old = source / "Factory Presets/Bass";
  for (const char* name : {"Moved.fxp", "Edited.fxp"}) Put(old / name, name);
  Put(source / "Factory Samples/Old.wav", "old");
  Put(other / "Factory Presets/Pads/Wide.fxp", "wide");
  install({source, other});
  const fs::path bass = mFolders.presets / "Bass";
  Put(bass / "Edited.fxp", "by the user");

  fs::rename(old, source / "Factory Presets/Basses");
  fs::remove(source / "Factory Samples/Old.wav");
  // This folder doesn't exist at all. That is no error, and it is no sign that the sounds were
  // withdrawn.
  install({empty});
  EXPECT_EQ(Get(bass / "Moved.fxp"), "Moved.fxp") << "a program without its resources takes nothing away";
  install({source, other});
  EXPECT_FALSE(fs::exists(bass / "Moved.fxp"));
  EXPECT_EQ(Get(mFolders.presets / "Basses/Moved.fxp"), "Moved.fxp");
  // Moved in the source as well, but changed by the user, so the old place keeps it.
  EXPECT_EQ(Get(bass / "Edited.fxp"), "by the user");
  EXPECT_EQ(Get(mFolders.presets / "Pads/Wide.fxp"), "wide");
  // Gone from the source but still installed: presets are cleared away, samples are not.
  EXPECT_EQ(Get(mFolders.samples / "Old.wav"), "old");

  // The folder above it remains, so this source still has content and the missing preset counts as
  // withdrawn.
  fs::remove_all(other / "Factory Presets/Pads");
  install({source, other});
  EXPECT_FALSE(fs::exists(mFolders.presets / "Pads")) << "an empty folder";
}

}  // namespace
