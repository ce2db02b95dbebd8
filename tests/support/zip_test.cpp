/*
 * Checks ZipWriter and ZipReader against each other and against the zip and unzip commands, which
 * have to be installed. Write and Read turn a map of names and contents into an archive and back,
 * so that most comparisons are between maps. Further tests let the writing fail, limit how much
 * may be unpacked and damage the bytes. The last one checks which entry names PathInside accepts
 * below a folder.
 */
#include "support/zip.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <map>

#include "support/full_disk.h"
#include "support/random.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

using Files = std::map<std::string, std::string>;

// 1 GiB, for reading where the limit isn't what is tested.
constexpr uint64_t kPlenty = 1 << 30;

// Noise that hardly packs, zeros that pack very well, an empty file, and a name with a space and a
// letter outside ASCII.
Files SomeFiles(int size = 200000) {
  Random random(1);
  std::string noise(size, '\0');
  for (char& c : noise) c = static_cast<char>(random.Next());
  return {{"Pad.fxp", "preset"},
          {"samples/Pad/Kick é.wav", noise},
          {"samples/Pad/zeros.wav", std::string(2 * size, '\0')},
          {"samples/Pad/empty", ""}};
}

fs::path Write(const fs::path& path, const Files& files) {
  ZipWriter writer;
  EXPECT_TRUE(writer.Open(path));
  for (const auto& [name, bytes] : files) EXPECT_TRUE(writer.Add(name, bytes));
  EXPECT_TRUE(writer.Close()) << writer.Error();
  return path;
}

// An entry that can't be read is left out of the map, so it shows as a missing name. Folders are
// skipped because zip -r adds entries for them that SomeFiles doesn't have. End is asked after
// Next has returned false, and tells whether that was the true end.
Files Read(const fs::path& path, ZipReader::Result end = ZipReader::Result::Done) {
  Files files;
  ZipReader reader;
  std::string error;
  EXPECT_TRUE(reader.Open(path, kPlenty, &error)) << error;
  while (reader.Next()) {
    std::string bytes;
    if (reader.IsFolder()) continue;
    if (reader.Read(kPlenty, bytes) == ZipReader::Result::Done) files[reader.Name()] = bytes;
  }
  EXPECT_EQ(reader.End(), end);
  return files;
}

// The assertion leaves this function but not the test that called it. The UTF-8 locale lets the
// commands keep the é in a name.
void Execute(const std::string& command) {
  ASSERT_EQ(std::system(("export LC_ALL=C.UTF-8; " + command).c_str()), 0) << command;
}

// Without printing megabytes when they differ.
void ExpectEqual(const Files& files, const Files& expected) {
  std::string names, expectedNames;
  for (const auto& [name, bytes] : files) names += name + "\n";
  for (const auto& [name, bytes] : expected) expectedNames += name + "\n";
  EXPECT_EQ(names, expectedNames);
  EXPECT_TRUE(files == expected) << "other contents";
}

}  // namespace

TEST(Zip, PacksComeBackAlsoWhenOthersRepackedThem) {
  const TemporaryFolder folder;
  const Files files = SomeFiles();
  const fs::path pack = Write(folder / "pack.zip", files);
  ExpectEqual(Read(pack), files);
  const std::string enter = "cd '" + folder.Path().string() + "' && ";
  // Three kinds of archive: deflated, stored, and written to a pipe, where zip can't go back to
  // fill in the sizes and puts them after the data.
  Execute(enter +
          "unzip -q pack.zip -d out && cd out && zip -qr ../deflated.zip . && zip -q0r ../stored.zip . && " +
          "zip -qr - . | cat > ../piped.zip");
  for (const char* name : {"deflated.zip", "stored.zip", "piped.zip"}) {
    SCOPED_TRACE(name);
    EXPECT_TRUE(ZipReader::IsZip(folder / name));
    ExpectEqual(Read(folder / name), files);
  }
  EXPECT_FALSE(ZipReader::IsZip(folder / "out/Pad.fxp"));
}

TEST(Zip, EntriesCanBeWrittenInPieces) {
  const TemporaryFolder folder;
  ASSERT_TRUE(WriteFile(folder / "source.wav", std::string(500000, 'w')));
  ZipWriter writer;
  ASSERT_TRUE(writer.Open(folder / "a.zip"));
  EXPECT_TRUE(writer.AddFile("file.wav", folder / "source.wav"));
  EXPECT_TRUE(writer.Begin("pieces"));
  // Pieces go to the entry that Begin has opened.
  for (const char* piece : {"one ", "two ", "three"}) EXPECT_TRUE(writer.Write(piece));
  ASSERT_TRUE(writer.Close()) << "ends the last entry too";
  EXPECT_EQ(Read(folder / "a.zip"),
            (Files{{"file.wav", std::string(500000, 'w')}, {"pieces", "one two three"}}));
  Execute("unzip -tq '" + (folder / "a.zip").string() + "' > /dev/null");
}

TEST(Zip, AFailedArchiveLeavesTheOlderOne) {
  const TemporaryFolder folder;
  const fs::path pack = Write(folder / "pack.zip", {{"old", "1"}});
  ZipWriter writer;
  ASSERT_TRUE(writer.Open(pack));
  // The first failure sticks: the next Add fails although nothing is wrong with it, Close fails
  // too, and the error still names the missing file.
  EXPECT_FALSE(writer.AddFile("a", folder / "missing"));
  EXPECT_FALSE(writer.Add("b", "2"));
  EXPECT_FALSE(writer.Close());
  EXPECT_NE(writer.Error().find("missing"), std::string::npos);
  {
    const FullDisk disk(250000);
    // The same writer can be opened again after a failure.
    ASSERT_TRUE(writer.Open(pack));
    // The results of the single calls are left alone here, since it's Close that has to report the
    // full disk.
    for (const auto& [name, bytes] : SomeFiles()) writer.Add(name, bytes);
    EXPECT_FALSE(writer.Close());
  }
  ExpectEqual(Read(pack), {{"old", "1"}});
  // The pack alone: nothing half written stays beside it.
  EXPECT_EQ(folder.Count(), 1);
  EXPECT_TRUE(ZipWriter::Fits(2, 100, 4000000000));
  // Sizes and offsets in a plain zip have 32 bits and must cover the headers as well, so 200 spare
  // bytes don't do for two entries. The number of entries has 16 bits and ends at 65535.
  EXPECT_FALSE(ZipWriter::Fits(2, 100, UINT32_MAX - 200));
  EXPECT_FALSE(ZipWriter::Fits(65536, 0, 0));
}

TEST(Zip, NothingUnpacksToMoreThanAllowed) {
  const TemporaryFolder folder;
  ASSERT_TRUE(WriteFile(folder / "zeros", std::string(5 << 20, '\0')));
  ASSERT_TRUE(WriteFile(folder / "small", "small"));
  const std::string enter = "cd '" + folder.Path().string() + "' && ";
  // The header before the data tells the size in sized.zip but not in piped.zip, so there the
  // limit has to hold while unpacking.
  Execute(enter + "zip -q sized.zip zeros small && zip -q - zeros small | cat > piped.zip");
  for (const char* name : {"sized.zip", "piped.zip"}) {
    SCOPED_TRACE(name);
    std::string bytes;
    ZipReader reader;
    ASSERT_TRUE(reader.Open(folder / name, kPlenty));
    ASSERT_TRUE(reader.Next());
    EXPECT_EQ(reader.Read(1000, bytes), ZipReader::Result::TooLarge);
    EXPECT_LE(bytes.size(), 1000u);
    ASSERT_TRUE(reader.Next()) << "the next entry is still found";
    EXPECT_EQ(reader.Read(1000, bytes), ZipReader::Result::Done);
    EXPECT_EQ(bytes, "small");

    // This limit is for the whole archive. Going over it ends the reading, while going over the
    // limit of one Read leaves the next entry within reach.
    ASSERT_TRUE(reader.Open(folder / name, 1 << 20));
    ASSERT_TRUE(reader.Next());
    EXPECT_EQ(reader.Read(kPlenty, bytes), ZipReader::Result::TooLarge);
    EXPECT_LE(bytes.size(), 1u << 20);
    EXPECT_FALSE(reader.Next());
    EXPECT_EQ(reader.End(), ZipReader::Result::TooLarge);
  }
}

// Cut anywhere and with random bytes: every entry that counts as read is the true one.
TEST(Zip, DamageIsNoticed) {
  const TemporaryFolder folder;
  const Files files = SomeFiles(5000);
  Write(folder / "pack.zip", files);
  Execute("cd '" + folder.Path().string() +
          "' && unzip -q pack.zip -d out && cd out && zip -qr - . | cat > ../piped.zip");
  Random random(2);
  for (const char* name : {"pack.zip", "piped.zip"}) {
    std::string whole;
    ASSERT_TRUE(ReadFile(folder / name, 1 << 20, whole));
    for (int i = 0; i < 100; ++i) {
      std::string bytes = whole;
      // Odd rounds cut the file, possibly down to nothing. Even rounds flip up to ten bits; one
      // that is hit twice is back as it was.
      if (i % 2) {
        bytes.resize(random.Below(static_cast<int>(whole.size())));
      } else {
        for (int n = 0; n < 10; ++n)
          bytes[random.Below(static_cast<int>(whole.size()))] ^= 1 << random.Below(8);
      }
      // The temporary stream is closed at the end of this statement, so the bytes are in the file
      // before the reader opens it.
      std::ofstream(folder / "damaged.zip", std::ios::binary) << bytes;
      ZipReader reader;
      // Opening has to work even on a file cut to nothing; damage shows later, with Next, Read or
      // End.
      ASSERT_TRUE(reader.Open(folder / "damaged.zip", kPlenty));
      int entries = 0;
      while (reader.Next()) {
        // Damage must not send the reader round in circles.
        ASSERT_LT(++entries, 100);
        std::string data;
        if (reader.Read(kPlenty, data) != ZipReader::Result::Done || data.empty()) continue;
        // The name may be damaged too, and then there is nothing to compare the contents with.
        const auto found = files.find(reader.Name());
        EXPECT_TRUE(found == files.end() || data == found->second) << reader.Name();
      }
    }
  }
}

TEST(PathInside, KeepsHostileNamesInTheirFolder) {
  const fs::path folder = "/data/imported";
  EXPECT_EQ(PathInside(folder, "Bass/Deep Sub.fxp"), "/data/imported/Bass/Deep Sub.fxp");
  // Going up is fine as long as the path stays inside.
  EXPECT_EQ(PathInside(folder, "a/../b.fxp"), "/data/imported/b.fxp");
  EXPECT_EQ(PathInside(folder, "..fxp"), "/data/imported/..fxp");
  // Names that leave the folder are refused even if they come back into it, and so are those that
  // stand for a folder and not a file. The length of 3 keeps the zero byte inside the string, and
  // 256 characters are one more than Linux file systems usually take.
  const std::string hostile[] = {"",
                                 ".",
                                 "..",
                                 "../x.fxp",
                                 "a/../../x.fxp",
                                 "/tmp/x.fxp",
                                 "a/b/",
                                 "a/..",
                                 "//x",
                                 {"a\0b", 3},
                                 std::string(256, 'x'),
                                 "./",
                                 "../imported/x.fxp",
                                 "a/../../imported/x"};
  for (const std::string& name : hostile) EXPECT_FALSE(PathInside(folder, name)) << name;
  std::string deep;
  // The parts are short, but together they make 4001 characters.
  for (int i = 0; i < 2000; ++i) deep += "a/";
  EXPECT_FALSE(PathInside(folder, deep + "x"));
}
