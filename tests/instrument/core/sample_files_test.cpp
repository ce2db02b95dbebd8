/*
 * Builds folders of tiny files on disk and checks how SampleShelf lists them: which files count as
 * samples, in what order, and which are marked as made from a film or a picture. Text turns the
 * resulting tree into one string, so that a single comparison covers names, nesting, order and
 * marks. The second test keeps one shelf across several listings, with changes on disk in between,
 * to catch anything outdated that it might remember.
 */
#include "instrument/core/state/sample_files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "instrument/core/state/data_folders.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

using Media = SampleFolder::Media;

// Folders come before files, both in the order of the listing, as in "Drums(snare.flac )". A film
// adds [V] and a picture [I].
std::string Text(const SampleFolder& folder) {
  std::string text = folder.name + "(";
  for (const SampleFolder& inner : folder.folders) text += Text(inner) + " ";
  for (const SampleFolder::File& file : folder.files) {
    text += fs::path(file.path).filename().string();
    text += file.media == Media::kFilm ? "[V] " : file.media == Media::kPicture ? "[I] " : " ";
  }
  return text + ")";
}

TEST(SampleLibrary, ListsWhatCanBePlayedWithWhatItWasMadeFrom) {
  const TemporaryFolder root;
  const DataFolders folders(root.Path());
  const auto make = [](const fs::path& file, int age = 0) {
    fs::create_directories(file.parent_path());
    std::ofstream(file) << "x";
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(age));
  };
  // Text, pictures and names starting with "._" are left out. Five folders down is still listed, a
  // sixth is not.
  for (const char* name :
       {"b.wav", "B.AIFF", "a.txt", "picture.png", "clip.MOV", "._b.wav", "Drums/snare.flac",
        "1/2/3/4/5/deep.wav", "1/2/3/4/5/6/too deep.wav", "Images/rain.wav"})
    make(folders.userSamples / name);
  // Recordings go by age, the newest first. By name, old.wav would come before young.wav.
  make(folders.recorded / "old.wav", 5);
  make(folders.recorded / "young.wav", 1);
  // This film shares its name with b.wav in another folder, which earns that sample its [V].
  make(folders.importedSamples / "Videos" / "b.mp4");
  make(folders.importedSamples / "Images" / "tree.png");
  make(folders.importedSamples / "Pack" / "tree.wav");
  make(folders.importedSamples / "Pack" / "cropped_tree.mp4");  // belongs to a sample
  // Only folders inside Render are listed, so this file does not show up.
  make(folders.root / "Render" / "loose.wav");
  make(folders.root / "Render" / "Song" / "1.wav");

  SampleShelf shelf(folders);
  const SampleLibrary library = shelf.List();
  std::string text;
  for (const SampleFolder& folder : library.folders) text += Text(folder) + "\n";
  EXPECT_EQ(text,
            "User Samples(1(2(3(4(5(deep.wav ) ) ) ) ) Drums(snare.flac ) Images(rain.wav ) B.AIFF b.wav[V] "
            "clip.MOV[V] )\n"
            "Recorded Samples(young.wav old.wav )\n"
            "Imported Samples(Pack(tree.wav[I] ) )\n");
  EXPECT_EQ(Text(library.renders), "Render(Song(1.wav ) )");
}

TEST(SampleLibrary, WhatComesAndGoesIsSeenInFoldersThatWereReadBefore) {
  const TemporaryFolder root;
  const DataFolders folders(root.Path());
  const auto make = [](const fs::path& file) {
    fs::create_directories(file.parent_path());
    std::ofstream(file) << "x";
  };
  // Creating a file renews the time of its folder, so this has to run after the files are made.
  // Without it the folders would look freshly changed at the first listing.
  const auto age = [&] {  // nobody has touched the folders for a while
    for (const auto& entry : fs::recursive_directory_iterator(folders.root)) {
      if (entry.is_directory())
        fs::last_write_time(entry, fs::file_time_type::clock::now() - std::chrono::hours(1));
    }
  };
  make(folders.userSamples / "Drums" / "kick.wav");
  make(folders.userSamples / "Keys" / "piano.wav");
  age();
  SampleShelf shelf(folders);
  const auto list = [&] {
    const SampleLibrary library = shelf.List();
    return library.folders.empty() ? "" : Text(library.folders.front());
  };
  EXPECT_EQ(list(), "User Samples(Drums(kick.wav ) Keys(piano.wav ) )");
  make(folders.userSamples / "Drums" / "snare.wav");
  // The mark on piano.wav has to change although its own folder was not touched.
  make(folders.importedSamples / "Videos" / "piano.mp4");
  EXPECT_EQ(list(), "User Samples(Drums(kick.wav snare.wav ) Keys(piano.wav[V] ) )");
  // Comes right after the last listing, so the time of the folder may hardly differ from what the
  // shelf saw then.
  make(folders.userSamples / "Drums" / "tom.wav");
  EXPECT_EQ(list(), "User Samples(Drums(kick.wav snare.wav tom.wav ) Keys(piano.wav[V] ) )");
  fs::remove_all(folders.userSamples / "Keys");
  fs::remove(folders.userSamples / "Drums" / "kick.wav");
  EXPECT_EQ(list(), "User Samples(Drums(snare.wav tom.wav ) )");
}

}  // namespace
