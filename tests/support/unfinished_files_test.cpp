/*
 * Tests that the partial file of a program that ended midway is removed at the next start, even in
 * another folder, while one still being written stays untouched.
 */
#include "support/unfinished_files.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "support/files.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

TEST(UnfinishedFiles, OfAKilledProgramGoWithTheNextStartWhereverTheyLie) {
  const TemporaryFolder own, stick;
  NoteUnfinishedFilesIn(own.Path());
  const std::string piece(200'000, 'x');
  SafeFile alive;
  ASSERT_TRUE(alive.Open(stick / "alive.mp4") && alive.Write(piece) && alive.Write(piece));
  // The child leaves by _exit, which runs no destructors, so its partial file stays behind as
  // after a kill.
  const pid_t child = fork();
  if (child == 0) {
    SafeFile killed;
    const bool isWritten = killed.Open(stick / "killed.mp4") && killed.Write(piece) && killed.Write(piece);
    _exit(isWritten ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  ASSERT_EQ(status, 0);
  EXPECT_TRUE(fs::exists(stick / ".killed.mp4.part"));
  RemoveUnfinishedFiles(own.Path());
  EXPECT_FALSE(fs::exists(stick / ".killed.mp4.part"));
  EXPECT_TRUE(alive.Write(piece) && alive.Commit());
  EXPECT_EQ(fs::file_size(stick / "alive.mp4"), 3 * piece.size());
  EXPECT_TRUE(fs::is_empty(own.Path()));
  // The noted folder is a setting that outlives this test, so it is cleared before the folder
  // goes.
  NoteUnfinishedFilesIn({});
}
