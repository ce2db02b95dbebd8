/*
 * Runs the program against real PulseAudio and JACK servers of the test's own, and takes devices
 * and whole servers away while it plays. Each test starts its servers, then a Program, and waits
 * with Eventually while the host does its idle work. What counts is where the sound goes next,
 * whether the same OpenAudio lives on, and what a recorder hears from an output's monitor.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "program.h"
#include "sound_servers.h"
#include "support/steady_clock.h"

namespace {

// A server that can't start is a fault where all tests must run.
#define NEEDS_SERVER(started)                                                     \
  if (!(started)) {                                                               \
    if (std::getenv("CI")) FAIL() << "The sound server doesn't start: " #started; \
    GTEST_SKIP() << "The sound server doesn't start: " #started;                  \
  }

// The servers are a member, so their folder and environment are in place before a test body makes
// its first client, and programs and streams in that body are gone before the servers stop.
class SoundServersTest : public testing::Test {
 protected:
#ifdef __SANITIZE_THREAD__
  void SetUp() override {
    GTEST_SKIP() << "The servers' libraries aren't built for this sanitizer.";
  }
#endif
  SoundServers servers;
};

std::string ReadText(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Home is the last name and so the default, where the sound goes once Stage is removed. The
// settings must still name Stage, or the second program wouldn't return to it. The block ends the
// first program before the file is read.
TEST_F(SoundServersTest, ARemovedOutputIsReplacedAndUsedAgainAtTheNextStart) {
  NEEDS_SERVER(servers.StartPulse({"Stage", "Home"}));
  std::ofstream(Program::Settings()) << "[audio]\noutdev=Stage\n";
  const auto listener = MakeSystemAudio();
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
  EXPECT_NE(ReadText(Program::Settings()).find("outdev=Stage"), std::string::npos);
  servers.AddOutput("Stage");
  Program program;
  EXPECT_TRUE(program.Plays("Stage")) << program.lines;
}

// The largest step within the last 20 ms of a sound.
float LargestStepAtTheEnd(const std::vector<float>& sound) {
  // Searches backwards for the last sample above 0.01, so in these iterators minus means later and
  // plus earlier.
  const auto last = std::find_if(sound.rbegin(), sound.rend(), [](float x) { return std::abs(x) > 0.01f; });
  // The loop needs 10 samples after that place and 961 before it. With too few it gives 1, which
  // no test accepts as clean.
  if (sound.rend() - last < 1000 || last - sound.rbegin() < 10) return 1;
  float largest = 0;
  // Starts 10 samples into the silence, so that the step down to it counts, and goes back 960
  // samples, which are 20 ms at 48000.
  for (auto x = last - 10; x != last + 960; ++x) largest = std::max(largest, std::abs(*x - *(x + 1)));
  return largest;
}

TEST_F(SoundServersTest, TheSoundEndsWithoutAClick) {
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  const auto listener = MakeSystemAudio();
  const auto recorder = std::make_shared<Recorder>();
  const auto stream = Record(*listener, "Monitor of Home", recorder);
  ASSERT_TRUE(stream);
  // A busy machine can tear a hole into any sound, so one clean end is enough.
  float smallest = 1;
  EXPECT_TRUE(Eventually([&] {
    {
      // A low tone, because its own steps must stay below the limit: at 440 Hz they would be 4.4
      // times as large, about 0.029, and hide a small click. The end of this block closes the
      // program and with it the sound.
      Program program(100);
      EXPECT_TRUE(program.Plays("Home"));
    }
    EXPECT_TRUE(Eventually([&] { return !recorder->HearsSomething(); }));
    // Asks for more than there can be and so gets the whole recording. The search from its end
    // finds the latest attempt.
    smallest = std::min(smallest, LargestStepAtTheEnd(recorder->Last(1 << 30)));
    return smallest < 0.01f;  // the tone's own steps are 0.0065
  })) << smallest;
}

// The kill gives the server no chance to say goodbye. The test waits until the host has given up
// the stream and isn't trying another, so that the sound afterwards can only come from the new
// server.
TEST_F(SoundServersTest, ARestartedServerBringsTheSoundBack) {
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

// Losing Stage moves the sound within the same OpenAudio. When Stage is back, the host stays on
// Home as long as the tone sounds and changes over only once the level is 0.
TEST_F(SoundServersTest, AnInterfaceThatComesBackPlaysAgainWhenTheMusicRests) {
  NEEDS_SERVER(servers.StartPulse({"Stage", "Home"}));
  std::ofstream(Program::Settings()) << "[audio]\noutdev=Stage\n";
  Program program;
  ASSERT_TRUE(program.Plays("Stage"));
  const OpenAudio* const running = program.host->Running();
  servers.RemoveOutput("Stage");
  EXPECT_TRUE(program.Plays("Home")) << program.lines;
  EXPECT_EQ(program.host->Running(), running);  // without a gap
  servers.AddOutput("Stage");
  EXPECT_TRUE(program.Plays("Home"));
  program.plug->mLevel = 0;
  EXPECT_TRUE(program.Plays("Stage")) << program.lines;
}

// The server would take its place with what the computer plays.
TEST_F(SoundServersTest, TheOnlyMicrophoneMayGoAndComeBackWhileTheMusicPlays) {
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  const auto add = [&](const char* name) {
    ASSERT_TRUE(servers.Pulse(std::string("load-module module-null-source source_name=") + name +
                              " description=" + name));
    ASSERT_TRUE(servers.Pulse(std::string("set-default-source ") + name));
  };
  // An empty name waits for a stream that runs without an input.
  const auto hears = [](Program& program, const std::string& name) {
    return Eventually([&] {
      program.host->OnIdle();
      return program.host->Running() && program.host->Running()->input.device == name;
    });
  };
  add("Voice");
  Program program;
  ASSERT_TRUE(program.Plays("Home"));
  ASSERT_TRUE(hears(program, "Voice")) << program.lines;
  // Keeps what the plug gets from here on. The null source is silent, so any other value than 0
  // would be the program's own tone coming back through Home.
  program.plug->mKeepsInput = true;
  servers.Pulse("unload-module module-null-source");
  EXPECT_TRUE(hears(program, "")) << program.lines;
  // Stops the collecting before the loop reads it.
  program.plug->mKeepsInput = false;
  for (const double x : program.plug->mLeft) ASSERT_EQ(x, 0) << "that is no voice";
  EXPECT_TRUE(program.Plays("Home"));
  add("Voice");
  EXPECT_TRUE(hears(program, "Voice")) << program.lines;

  add("Another");
  // Two sources are loaded now, and unloading by the module's name would take both. The number of
  // Voice is looked up instead.
  servers.Pulse("unload-module $(pactl list short modules | grep source_name=Voice | cut -f1)");
  EXPECT_TRUE(hears(program, "Another")) << program.lines;
}

// With no output left the host must come to rest, with nothing running and no change under way,
// and still notice an output that comes later under another name.
TEST_F(SoundServersTest, TheLastOutputMayGoAndAnotherCome) {
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  Program program;
  ASSERT_TRUE(program.Plays("Home"));
  servers.RemoveOutput("Home");
  EXPECT_TRUE(Eventually([&] {
    program.host->OnIdle();
    return !program.host->Running() && !program.host->IsChangingAudio();
  }));
  servers.AddOutput("Stage");
  EXPECT_TRUE(program.Plays("Stage")) << program.lines;
}

TEST_F(SoundServersTest, AHangingServerDoesNotHoldUpTheWindow) {
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  Program program;
  ASSERT_TRUE(program.Plays("Home"));
  // A busy machine can hold it up as well, so once without is enough. Closing alone would take for ever.
  double longest = 0;
  EXPECT_TRUE(Eventually([&] {
    // A stopped process keeps its connections open but answers nothing, so the host gets no error
    // and has to find out by itself.
    servers.SignalPulse(SIGSTOP);
    longest = 0;
    EXPECT_TRUE(Eventually([&] {
      // Times each OnIdle on its own: giving up the stream may take long, but no single call may
      // reach a second. Each attempt starts measuring anew.
      const double start = SteadySeconds();
      program.host->OnIdle();
      longest = std::max(longest, SteadySeconds() - start);
      return !program.host->Running();
    }));
    servers.SignalPulse(SIGCONT);
    EXPECT_TRUE(program.Plays("Home")) << program.lines;
    return longest < 1.0;
  })) << longest;
}

TEST_F(SoundServersTest, OnJackItPlaysBesideOthersAndThroughANewBufferSize) {
  NEEDS_SERVER(servers.StartJack());
  const auto other = servers.StartBeside({"jack_metro", "--bpm", "60", "--name", "A player"});
  // The other player has to be there before the program starts, or the test wouldn't show that
  // they get on.
  ASSERT_TRUE(Eventually([] { return JackSays("jack_lsp | grep -q 'A player'"); }));
  Program program;
  ASSERT_TRUE(program.Plays("system")) << program.lines;
  const auto isConnected = [] { return JackSays("jack_lsp -c 'system:playback_2' | grep -q Velmora:out_2"); };
  EXPECT_TRUE(Eventually(isConnected));
  // The server starts with 256 frames. After the change to 1024 the same OpenAudio must report the
  // new size, and its second output must still be connected.
  const OpenAudio* const running = program.host->Running();
  ASSERT_TRUE(Eventually([] { return JackSays("jack_bufsize 1024 >/dev/null 2>&1"); }));
  EXPECT_TRUE(program.Plays("system"));
  EXPECT_EQ(program.host->Running(), running);  // nothing was opened anew
  EXPECT_EQ(running->stream->Frames(), 1024);
  EXPECT_TRUE(Eventually(isConnected));
}

// With both servers up the program picks JACK. Once that is back, the tone on Home keeps it there,
// and silence lets it return, as with an interface that is plugged in again.
TEST_F(SoundServersTest, WhenJackStopsPulseAudioTakesOverUntilItIsBackAndNothingSounds) {
  NEEDS_SERVER(servers.StartPulse({"Home"}));
  NEEDS_SERVER(servers.StartJack());
  Program program;
  ASSERT_TRUE(program.Plays("system")) << program.lines;
  EXPECT_EQ(program.host->Running()->server, "JACK");
  servers.StopJack(SIGTERM);
  EXPECT_TRUE(program.Plays("Home")) << program.lines;
  NEEDS_SERVER(servers.StartJack());
  program.plug->mLevel = 0;
  EXPECT_TRUE(program.Plays("system")) << program.lines;
}

}  // namespace
