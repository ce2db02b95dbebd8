/*
 * Tests that the last ending, in capitals or not, makes a sound name, while bare words and folder
 * names don't.
 */
#include "support/sound_names.h"

#include <gtest/gtest.h>

namespace {

TEST(SoundNames, AreKnownByTheirEnding) {
  for (const char* name : {"a.wav", "/music/Choir.OPUS", "take 2.caf", "x.oga", "loop.v2.aifc"})
    EXPECT_TRUE(IsSoundName(name)) << name;
  for (const char* name : {"", "wav", "a.", "a.wa", "a.wav aif", "a.mp4", "mp3/readme"})
    EXPECT_FALSE(IsSoundName(name)) << name;
}

}  // namespace
