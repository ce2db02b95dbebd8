/*
 * Checks how TimeFirst turns a time inside a file name into readable text, and that names without
 * a valid time come back unchanged.
 */
#include "support/names_by_time.h"

#include <gtest/gtest.h>

#include <utility>

TEST(NamesByTime, AreReadWithTheMomentFirst) {
  const std::pair<std::string, std::string> names[] = {
      {"record_20270101_170533.wav", "1 Jan 2027, 17:05:33 (record.wav)"},
      {"sampled_video_20271231_000001 2.mp4", "31 Dec 2027, 00:00:01 (sampled video 2.mp4)"},
      {"kick_20270101.wav", "kick_20270101.wav"},
      {"code_20279901_000000.wav", "code_20279901_000000.wav"},
      {"", ""},
  };
  for (const auto& [name, read] : names) EXPECT_EQ(TimeFirst(name), read);
  // Where it is this time depends on the place.
  const std::string take = TimeFirst("Mic_SC_1798808733109223_4.wav");
  // The long number counts microseconds since 1970. Time zones change the hour and minute, but the
  // seconds remain 33.
  EXPECT_TRUE(take.find(" Jan 2027, ") != std::string::npos && take.ends_with(":33 (Mic SC 4.wav)")) << take;
  EXPECT_EQ(TimeFirst("Mic_SC_1_0.wav"), "Mic_SC_1_0.wav");
  EXPECT_TRUE(TimeFirst(NameByTime("record_", ".wav")).ends_with(" (record.wav)"));
}
