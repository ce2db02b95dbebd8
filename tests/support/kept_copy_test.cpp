/*
 * Checks that KeepCopy never overwrites: a different file of the same name makes it choose a
 * numbered name, an equal copy is found again instead of doubled, and a missing source gives an
 * error text.
 */
#include "support/kept_copy.h"

#include <gtest/gtest.h>

#include "support/files.h"
#include "support/temporary_folder.h"

namespace {

TEST(KeptCopy, AFileOfTheSameNameStaysAsItIs) {
  const TemporaryFolder mine, kept;
  ASSERT_TRUE(WriteFile(mine / "Kick.wav", "new"));
  ASSERT_TRUE(WriteFile(kept / "Kick.wav", "old"));
  const auto copy = KeepCopy(mine / "Kick.wav", kept.Path());
  EXPECT_EQ(copy, kept / "Kick 2.wav");
  EXPECT_EQ(KeepCopy(mine / "Kick.wav", kept.Path()), copy) << "the one that is there";
  EXPECT_EQ(kept.Count(), 2);
  std::string old;
  ASSERT_TRUE(ReadFile(kept / "Kick.wav", 100, old));
  EXPECT_EQ(old, "old");

  std::string error;
  EXPECT_FALSE(KeepCopy(mine / "None.wav", kept.Path(), &error));
  EXPECT_NE(error, "");
}

}  // namespace
