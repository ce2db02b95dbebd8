#include <gtest/gtest.h>

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <thread>

#include "jack_lock.h"
#include "patience.h"
#include "support/files.h"
#include "tests/x_server/x_server.h"

extern "C" const char* __lsan_default_suppressions();  // what isn't ours, for the program too

namespace {

namespace fs = std::filesystem;

// The program that was built with the tests, or the one that VELMORA_PROGRAM names.
fs::path ProgramPath() {
  const char* named = std::getenv("VELMORA_PROGRAM");
  return named ? fs::path(named) : fs::read_symlink("/proc/self/exe").parent_path() / "velmora";
}

// The program itself, with a data folder of its own and no way to the user's sound server.
class Program {
 public:
  explicit Program(bool diskIsFull = false) {
    const fs::path program = ProgramPath();
    WriteFile(mFolder + "/leaks", __lsan_default_suppressions());
    // All clients of JACK share a database, which the first one makes. Half made, it would stop the others.
    if (diskIsFull) {
      mJackLock = std::make_unique<JackLock>();
      static_cast<void>(JackSays("env JACK_NO_START_SERVER=1 jack_lsp >/dev/null 2>&1"));
    }
    mProcess = fork();
    if (mProcess != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // also when the test crashes
    setenv("VELMORA_DATA_ROOT", mFolder.c_str(), 1);
    setenv("PULSE_SERVER", ("unix:" + mFolder + "/none").c_str(), 1);
    setenv("PIPEWIRE_REMOTE", "none", 1);
    setenv("JACK_NO_START_SERVER", "1", 1);
    setenv("LSAN_OPTIONS", ("print_suppressions=0:suppressions=" + mFolder + "/leaks").c_str(), 1);
    dup2(open((mFolder + "/said").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600), 1);
    if (diskIsFull) {
      signal(SIGXFSZ, SIG_IGN);
      const rlimit none{1000, 1000};
      setrlimit(RLIMIT_FSIZE, &none);
    }
    execl(program.c_str(), program.c_str(), nullptr);
    _exit(127);
  }
  ~Program() {
    if (!mEnded) {
      kill(mProcess, SIGKILL);
      waitpid(mProcess, nullptr, 0);
    }
    std::error_code ignored;  // what it started may outlive it for a moment
    fs::remove_all(mFolder, ignored);
  }
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

  // Its exit code, or -1 when it doesn't end, whatever happens meanwhile.
  int End(const std::function<void()>& meanwhile = [] {}) {
    int status = 0;
    mEnded = Eventually([&] { return waitpid(mProcess, &status, WNOHANG) == mProcess; }, meanwhile);
    return mEnded && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  std::string Said() const {
    std::string said;
    ReadFile(mFolder + "/said", 1 << 20, said);
    return said;
  }
  bool Says(const std::string& words) const {
    return Eventually([&] { return Said().find(words) != std::string::npos; });
  }
  bool HasSaved(const char* file) const { return fs::exists(fs::path(mFolder) / "Velmora" / file); }
  std::string Saved(const char* file) const {
    std::string bytes;
    ReadFile(mFolder + "/Velmora/" + file, 1 << 26, bytes);
    return bytes;
  }
  bool Runs() const {
    siginfo_t ended{};
    return waitid(P_PID, static_cast<id_t>(mProcess), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 &&
           ended.si_pid == 0;
  }
  void Terminate() const { kill(mProcess, SIGTERM); }

 private:
  static std::string MakeFolder() {
    std::string name = fs::temp_directory_path() / "velmora-program-XXXXXX";
    return mkdtemp(name.data());
  }
  const std::string mFolder = MakeFolder();
  std::unique_ptr<JackLock> mJackLock;
  pid_t mProcess = -1;
  bool mEnded = false;
};

TEST(Program, SavesAndEndsByCtrlQAndByItsCloseBox) {
  XServer x;
  if (!x.IsUp()) GTEST_SKIP() << "Xvfb did not start";
  const std::function<void()> ways[] = {[&] {
                                          x.FocusWindow(true);
                                          x.Key(0xffe3, true);  // Ctrl
                                          x.Key('q', true);
                                          x.Key('q', false);
                                          x.Key(0xffe3, false);
                                        },
                                        [&] { x.CloseWindow(); }};
  for (const auto& leave : ways) {
    Program program;
    ASSERT_TRUE(Eventually([&] { return x.FindWindow(); }));
    leave();
    EXPECT_EQ(program.End(), 0);
    EXPECT_TRUE(program.HasSaved("settings.ini"));
    EXPECT_TRUE(program.HasSaved("autosave.preset"));
    EXPECT_NE(program.Saved("autosave.preset").find("Aurora Steps"), std::string::npos)
        << "the first start plays the first sound of the list";
  }
}

TEST(Program, FindsItsLettersAndSounds) {
  XServer x;
  if (!x.IsUp()) GTEST_SKIP() << "Xvfb did not start";
  Program program;
  ASSERT_TRUE(Eventually([&] { return x.FindWindow(); }));
  x.CloseWindow();
  EXPECT_EQ(program.End(), 0);
  EXPECT_TRUE(program.Says("Bye"));
  EXPECT_EQ(program.Said().find("can't be found"), std::string::npos) << program.Said();
  EXPECT_TRUE(program.HasSaved("presets/Keys"));
}

TEST(Program, AsksBeforeItGivesUpWorkThatCantBeSaved) {
  XServer x;
  if (!x.IsUp()) GTEST_SKIP() << "Xvfb did not start";
  Program program(true);
  ASSERT_TRUE(Eventually([&] { return x.FindWindow(); }));
  for (int i = 0; i < 2; ++i) x.CloseWindow();           // a double click is no answer
  std::this_thread::sleep_for(std::chrono::seconds(1));  // it would have ended by now
  ASSERT_TRUE(program.Runs());
  // Once more is an answer as soon as the question is seen, and nobody here sees when that is.
  EXPECT_EQ(program.End([&] {
    std::this_thread::sleep_for(std::chrono::seconds(1));
    if (x.FindWindow()) x.CloseWindow();
  }),
            0);
}

TEST(Program, SaysThatThereIsNoScreen) {
  unsetenv("DISPLAY");
  unsetenv("WAYLAND_DISPLAY");
  unsetenv("SDL_VIDEODRIVER");
  Program program;
  EXPECT_TRUE(program.Says("no screen"));
  program.Terminate();
  EXPECT_EQ(program.End(), 0);
}

}  // namespace
