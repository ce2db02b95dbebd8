/*
 * Tests reading and writing of files against a real file system, mostly where things go wrong: a
 * full disk, a killed process, two writers, odd names and things that are no regular files. The
 * rule behind most of it is that a target holds either its old or its new content, whole, and that
 * no helper files pile up beside it. Each test works in a temporary folder of its own and counts
 * what is left there.
 */
#include "support/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "support/full_disk.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

std::string Read(const fs::path& path) {
  std::string bytes, error;
  EXPECT_TRUE(ReadFile(path, 1 << 24, bytes, &error)) << error;
  return bytes;
}

}  // namespace

TEST(SafeFile, AFullDiskLeavesTheOlderFileWhole) {
  const TemporaryFolder folder;
  const fs::path target = folder / "song.velmora";
  ASSERT_TRUE(WriteFile(target, "old"));
  const std::string large(300000, 'x');
  // 299999 is one byte too few for the 300000 to be written, so even a failure at the very end
  // must be noticed.
  for (const rlim_t room : {0, 1, 65536, 299999}) {
    const FullDisk disk(room);
    std::string error;
    EXPECT_FALSE(WriteFile(target, large, &error));
    EXPECT_NE(error.find("song.velmora"), std::string::npos) << error;
    // In small pieces the failure shows late, maybe not before the end.
    SafeFile file;
    ASSERT_TRUE(file.Open(target));
    // The results of Write are ignored on purpose: Commit has to report what failed earlier.
    for (int i = 0; i < 3000; ++i) file.Write(large.data(), 100);
    EXPECT_FALSE(file.Commit());
  }
  EXPECT_EQ(Read(target), "old");
  // Only the target: the failed attempts took their unfinished files with them.
  EXPECT_EQ(folder.Count(), 1);
  EXPECT_TRUE(WriteFile(target, large));
  EXPECT_EQ(Read(target), large);
}

TEST(SafeFile, AKilledWriterLeavesOneOfTheTwoVersions) {
  const TemporaryFolder folder;
  const fs::path target = folder / "autosave.preset";
  const std::string versions[] = {std::string(200000, 'a'), std::string(150000, 'b')};
  ASSERT_TRUE(WriteFile(target, versions[0]));
  for (int i = 0; i < 30; ++i) {
    const pid_t child = fork();
    if (child == 0) {
      // The child never leaves this loop; only the signal ends it.
      for (int n = 0;; ++n) WriteFile(target, versions[n % 2]);
    }
    // From 0.5 to about 7.4 ms, so that the signal strikes at different moments of writing.
    usleep(500 + i * 237);
    kill(child, SIGKILL);
    // Waits until the child is really gone, so nothing changes the file while it is read.
    waitpid(child, nullptr, 0);
    const std::string bytes = Read(target);
    // The versions differ in length and letter, so a cut or mixed file equals neither.
    ASSERT_TRUE(bytes == versions[0] || bytes == versions[1]) << bytes.size();
  }
  // The target and at most one unfinished file, although 30 writers were killed.
  EXPECT_LE(folder.Count(), 2) << "remains must not pile up";
  EXPECT_TRUE(WriteFile(target, "next"));
  EXPECT_EQ(folder.Count(), 1) << "the next writer takes over what is left";
}

TEST(SafeFile, TwoWritersOfOneFileDontMix) {
  const TemporaryFolder folder;
  SafeFile first, second;
  ASSERT_TRUE(first.Open(folder / "a"));
  ASSERT_TRUE(second.Open(folder / "a"));
  first.Write("first");
  second.Write("second, longer");
  // Each writer has its own unfinished file, and Commit puts it in place whole. The last to commit
  // wins, whichever opened first.
  EXPECT_TRUE(second.Commit());
  EXPECT_EQ(Read(folder / "a"), "second, longer");
  EXPECT_TRUE(first.Commit());
  EXPECT_EQ(Read(folder / "a"), "first");
  EXPECT_EQ(folder.Count(), 1);
}

TEST(SafeFile, WritesWhatIsKnownLastAtItsPlace) {
  const TemporaryFolder folder;
  SafeFile file;
  // Neither of the two folders exists yet; Open has to make them.
  ASSERT_TRUE(file.Open(folder / "new/folder/a.bin"));
  file.Write("size....");
  file.Write(std::string(100000, '-'));
  file.WriteAt(4, "1234", 4);
  file.Write("end");
  // 8 + 100000 + 3: WriteAt replaces bytes inside and moves neither the end nor the size.
  EXPECT_EQ(file.Size(), 100011u);
  ASSERT_TRUE(file.Commit());
  EXPECT_EQ(Read(folder / "new/folder/a.bin"), "size1234" + std::string(100000, '-') + "end");
}

TEST(SafeFile, ZerosTakeNoRoomAndComeBack) {
  const TemporaryFolder folder;
  std::string bytes(1000000, 0);
  for (const size_t at : {size_t{0}, size_t{70000}, size_t{500123}}) bytes[at] = 'x';
  // 999 makes pieces that fit no block, the last writes everything at once; the file must come out
  // equally small.
  for (const size_t piece : {size_t{999}, size_t{65536}, bytes.size()}) {
    SafeFile file;
    ASSERT_TRUE(file.Open(folder / "matrix"));
    for (size_t at = 0; at < bytes.size(); at += piece) file.Write(std::string_view(bytes).substr(at, piece));
    // Lands in the middle of zeros that were skipped, so a place left empty must still take data.
    file.WriteAt(200000, "late", 4);
    ASSERT_TRUE(file.Commit());
    std::string wanted = bytes;
    wanted.replace(200000, 4, "late");
    EXPECT_TRUE(Read(folder / "matrix") == wanted) << piece;
    struct stat status {};
    ASSERT_EQ(stat((folder / "matrix").c_str(), &status), 0);
    // st_blocks counts units of 512 bytes. A million bytes in less than 100000 on disk means that
    // the zeros were left out as holes.
    EXPECT_LT(status.st_blocks * 512, 100000) << piece;
  }
}

TEST(SafeFile, KeepsLinksAndRightsAndRefusesWhatIsNoFile) {
  const TemporaryFolder folder;
  ASSERT_TRUE(WriteFile(folder / "real", "1"));
  chmod((folder / "real").c_str(), 0640);
  fs::create_symlink("real", folder / "link");
  // Replacing the link itself would leave "real" with its old content. The target has to be
  // replaced and keep its rights.
  EXPECT_TRUE(WriteFile(folder / "link", "2"));
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
  EXPECT_EQ(Read(folder / "real"), "2");
  struct stat info {};
  stat((folder / "real").c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0640u);

  std::string error;
  EXPECT_FALSE(WriteFile(folder.Path(), "x", &error));
  EXPECT_FALSE(error.empty());
  EXPECT_FALSE(WriteFile("/dev/null", "x"));
  EXPECT_FALSE(WriteFile(folder / "real" / "below a file", "x"));
  // 250 + 5 = 255 bytes, the most a name can have on common Linux file systems, so the unfinished
  // file can't just add an ending to it.
  EXPECT_TRUE(WriteFile(folder / (std::string(250, 'n') + "\xff.fxp"), "x")) << "long names with odd bytes";
}

TEST(ScratchFile, LeavesNothingBehind) {
  const TemporaryFolder folder;
  ScratchFile file;
  ASSERT_TRUE(file.Open(folder.Path()));
  EXPECT_TRUE(file.Write("0123456789", 10));
  EXPECT_TRUE(file.Write("abc", 3));
  char text[4] = {};
  // Reads across the seam of the two writes: 13 bytes in all, and 8 to 10 are "89a". Three bytes
  // from 11 would need 14, so the next read fails.
  EXPECT_TRUE(file.ReadAt(8, text, 3));
  EXPECT_STREQ(text, "89a");
  EXPECT_FALSE(file.ReadAt(11, text, 3));
  // The file is still open and in use, yet has no name in the folder, so even a crash leaves
  // nothing.
  EXPECT_EQ(folder.Count(), 0);
  const FullDisk disk(100);
  EXPECT_FALSE(file.Write(std::string(200, 'x').data(), 200));
  EXPECT_FALSE(file.Open(folder / "missing"));
}

TEST(ReadFile, RefusesWhatIsTooLargeOrNoFile) {
  const TemporaryFolder folder;
  ASSERT_TRUE(WriteFile(folder / "a", std::string(1000, 'x')));
  std::string bytes = "before", error;
  EXPECT_FALSE(ReadFile(folder / "a", 999, bytes, &error));
  EXPECT_FALSE(ReadFile(folder / "missing", 999, bytes));
  EXPECT_FALSE(ReadFile(folder.Path(), 999, bytes));
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  EXPECT_FALSE(ReadFile(folder / "pipe", 999, bytes));  // and doesn't wait for a writer
  EXPECT_FALSE(ReadFile("/dev/zero", 999, bytes));
  // A failed read leaves the caller's text alone.
  EXPECT_EQ(bytes, "before");
  EXPECT_TRUE(ReadFile(folder / "a", 1000, bytes));
  EXPECT_EQ(bytes.size(), 1000u);
  // Files in /proc report a size of 0, so the reader must go on until the end and not trust the
  // size.
  EXPECT_TRUE(ReadFile("/proc/self/status", 1 << 20, bytes));  // says that it is empty
  EXPECT_GT(bytes.size(), 100u);
}

TEST(FreePath, NumbersNamesThatAreTaken) {
  const TemporaryFolder folder;
  EXPECT_EQ(FreePath(folder / "Lead.fxp"), folder / "Lead.fxp");
  WriteFile(folder / "Lead.fxp", "");
  EXPECT_EQ(FreePath(folder / "Lead.fxp"), folder / "Lead 2.fxp");
  // The link leads nowhere, so a check that follows links would call the name free.
  fs::create_symlink("nowhere", folder / "Lead 2.fxp");
  EXPECT_EQ(FreePath(folder / "Lead.fxp"), folder / "Lead 3.fxp");
  fs::create_directory(folder / "Pack v1.2");
  // For a folder, ".2" is part of the name and no extension, so the number goes to the very end.
  EXPECT_EQ(FreePath(folder / "Pack v1.2"), folder / "Pack v1.2 2");
  // The last letter takes two bytes: 249 + 2 + 4 = 255.
  const std::string longest = std::string(249, 'x') + "é";
  ASSERT_TRUE(WriteFile(folder / (longest + ".wav"), "")) << "255 bytes";
  // " 2" needs two bytes, so the last letter goes as a whole; half of it would leave broken UTF-8.
  EXPECT_EQ(FreePath(folder / (longest + ".wav")), folder / (std::string(249, 'x') + " 2.wav"));
}
