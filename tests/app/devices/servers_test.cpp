#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "program.h"
#include "sound_servers.h"

namespace {

// A server that can't start is a fault where all tests must run.
#define NEEDS_SERVER(started)                                                     \
  if (!(started)) {                                                               \
    if (std::getenv("CI")) FAIL() << "The sound server doesn't start: " #started; \
    GTEST_SKIP() << "The sound server doesn't start: " #started;                  \
  }

std::string ReadText(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST(SoundServers, ARemovedOutputIsReplacedAndUsedAgainAtTheNextStart) {
  SoundServers servers;
  NEEDS_SERVER(servers.StartPulse({"Stage", "Home"}));
  std::filesystem::create_directories(Program::settings.parent_path());
  std::ofstream(Program::settings) << "[audio]\noutdev=Stage\n";
  const auto listener = MakeRtAudioDriver();
  const auto home = std::make_shared<Recorder>();
  const auto stream = Record(*listener, "Monitor of Home", home);
  ASSERT_TRUE(stream);
  {
    Program program;
    ASSERT_TRUE(program.Plays("Stage"));
    EXPECT_FALSE(home->HearsSomething());
    servers.RemoveOutput("Stage");
    EXPECT_TRUE(Eventually([&] {
      program.host->OnIdle();
      return home->HearsSomething();
    }));
    EXPECT_TRUE(program.Plays());
    program.host->UpdateINI();
  }
  EXPECT_NE(ReadText(Program::settings).find("outdev=Stage"), std::string::npos);
  servers.AddOutput("Stage");
  Program program;
  EXPECT_TRUE(program.Plays("Stage")) << program.lines;
}

TEST(SoundServers, TheSoundEndsWithoutAClick) {
  SoundServers servers;
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  const auto listener = MakeRtAudioDriver();
  const auto recorder = std::make_shared<Recorder>();
  const auto stream = Record(*listener, "Monitor of Home", recorder);
  ASSERT_TRUE(stream);
  {
    Program program(100);
    ASSERT_TRUE(program.Plays("Home"));
  }
  EXPECT_TRUE(Eventually([&] { return !recorder->HearsSomething(); }));
  const std::vector<float> all = recorder->Last(1 << 30);
  const auto loud = [](float x) { return std::abs(x) > 0.01f; };
  const auto last = std::find_if(all.rbegin(), all.rend(), loud);
  ASSERT_NE(last, all.rend());
  // Within the last 20 ms the tone fades; its steepest step is 0.0065.
  float largest = 0;
  for (auto x = last - 10; x != last + 960; ++x) largest = std::max(largest, std::abs(*x - *(x + 1)));
  EXPECT_LT(largest, 0.01f);
}

TEST(SoundServers, ARestartedServerBringsTheSoundBack) {
  SoundServers servers;
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  Program program;
  ASSERT_TRUE(program.Plays("Home"));
  servers.StopPulse(SIGKILL);
  ASSERT_TRUE(Eventually([&] {
    program.host->OnIdle();
    return !program.host->Running() && !program.host->IsChangingAudio();
  }));
  ASSERT_TRUE(servers.StartPulse({"Home"}));
  EXPECT_TRUE(program.Plays("Home")) << program.lines;
}

TEST(SoundServers, WhenJackStopsPulseAudioTakesOver) {
  SoundServers servers;
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  NEEDS_SERVER(servers.StartJack());
  Program program;
  ASSERT_TRUE(program.Plays("system")) << program.lines;
  EXPECT_EQ(program.host->Running()->server, "JACK");
  servers.StopJack(SIGTERM);
  EXPECT_TRUE(program.Plays("Home")) << program.lines;
}

}  // namespace
