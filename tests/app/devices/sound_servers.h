#pragma once

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "../../jack_lock.h"
#include "../../patience.h"

// Sound servers of the test's own, in a folder of their own: whatever the developer listens to plays on.

class Server {
 public:
  explicit Server(std::vector<std::string> command, const std::filesystem::path& log) {
    std::vector<char*> words;
    for (std::string& word : command) words.push_back(word.data());
    words.push_back(nullptr);
    mProcess = fork();
    if (mProcess == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);  // also when the test crashes
      const int file = open(log.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
      dup2(file, 1);
      dup2(file, 2);
      execvp(words[0], words.data());
      _exit(127);
    }
  }
  ~Server() { Stop(SIGTERM); }
  Server(const Server&) = delete;
  Server& operator=(const Server&) = delete;

  bool IsRunning() { return mProcess > 0 && waitpid(mProcess, nullptr, WNOHANG) == 0; }
  void Signal(int signal) {
    if (mProcess > 0) kill(mProcess, signal);
  }
  void Stop(int signal) {
    if (mProcess <= 0) return;
    kill(mProcess, signal);
    if (!Eventually([&] { return !IsRunning(); })) {  // it stands still
      kill(mProcess, SIGKILL);
      waitpid(mProcess, nullptr, 0);
    }
    mProcess = -1;
  }

 private:
  pid_t mProcess = -1;
};

class SoundServers {
  static constexpr char kJackName[] = "velmora-test";

 public:
  SoundServers() {
    std::string pattern = std::filesystem::temp_directory_path() / "velmora-sound-XXXXXX";
    mFolder = mkdtemp(pattern.data());
    for (const char* name : {"HOME", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "PULSE_RUNTIME_PATH"}) {
      setenv(name, mFolder.c_str(), 1);
    }
    setenv("PULSE_SERVER", ("unix:" + (mFolder / "socket").string()).c_str(), 1);
    setenv("JACK_DEFAULT_SERVER", "velmora-none", 1);  // that of another test isn't seen
    setenv("JACK_NO_AUDIO_RESERVATION", "1", 1);
  }
  ~SoundServers() {
    mPulse.reset();
    StopJack(SIGTERM);
    std::error_code ignored;  // a client may still write there
    std::filesystem::remove_all(mFolder, ignored);
  }

  // Null outputs with these names; the last one is the default.
  bool StartPulse(const std::vector<std::string>& outputs) {
    std::filesystem::remove(mFolder / "socket");
    std::ofstream script(mFolder / "start.pa");
    for (const std::string& name : outputs)
      script << "load-module module-null-sink " << Arguments(name) << "\n";
    script << "load-module module-rescue-streams\n";  // as desktops do
    script << "set-default-sink " << outputs.back() << "\n";
    script << "load-module module-native-protocol-unix auth-anonymous=1 socket="
           << (mFolder / "socket").string() << "\n";
    script.close();
    mPulse = std::make_unique<Server>(
        std::vector<std::string>{"pulseaudio", "-n", "-F", mFolder / "start.pa", "--daemonize=no",
                                 "--exit-idle-time=-1", "--use-pid-file=no", "--disable-shm=yes"},
        mFolder / "pulse.log");
    return Eventually([&] { return !mPulse->IsRunning() || Pulse("info"); }) && mPulse->IsRunning();
  }
  void StopPulse(int signal) { mPulse->Stop(signal); }
  void SignalPulse(int signal) { mPulse->Signal(signal); }
  void AddOutput(const std::string& name) { Pulse("load-module module-null-sink " + Arguments(name)); }
  void RemoveOutput(const std::string& name) {
    Pulse("unload-module $(pactl list short modules | grep sink_name=" + name + " | cut -f1)");
  }
  bool Pulse(const std::string& command) {
    return std::system(("pactl " + command + " >/dev/null 2>&1").c_str()) == 0;
  }

  // With few ports, since it and each client write through the memory of all of them first. One at a time on
  // this computer: each name takes one of eight places for good, which the user's own JACK needs too.
  bool StartJack() {
    mJackLock = std::make_unique<JackLock>();
    // A client that ended while it made the database which all share has left it empty, and others wait for
    // it. One that is just making it needs a moment.
    const std::filesystem::path shared = "/dev/shm/jack_db-" + std::to_string(getuid());
    std::error_code none;
    const auto isEmpty = [&] { return std::filesystem::file_size(shared / "__db.001", none) == 0; };
    for (int i = 0; i < 100 && isEmpty(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(20));
    if (isEmpty()) std::filesystem::remove_all(shared, none);
    setenv("JACK_DEFAULT_SERVER", kJackName, 1);
    mJack = std::make_unique<Server>(
        std::vector<std::string>{"jackd", "--no-realtime", "--port-max", "64", "-n", kJackName, "-d", "dummy",
                                 "-r", "48000", "-p", "256"},
        mFolder / "jack.log");
    const auto answers = [] { return JackSays("jack_lsp >/dev/null 2>&1"); };
    return Eventually([&] { return !mJack->IsRunning() || answers(); }) && mJack->IsRunning();
  }
  // Another program that plays on them.
  std::unique_ptr<Server> StartBeside(std::vector<std::string> command) {
    return std::make_unique<Server>(std::move(command), mFolder / "other.log");
  }
  void StopJack(int signal) {
    if (!mJack) return;
    mJack->Stop(signal);
    mJack.reset();
    mJackLock.reset();
  }

 private:
  // Without rewinds a null output asks for its sound in small pieces, as a real one does.
  static std::string Arguments(const std::string& name) {
    return "sink_name=" + name + " sink_properties=device.description=" + name + " norewinds=1 rate=48000";
  }

  std::filesystem::path mFolder;
  std::unique_ptr<Server> mPulse, mJack;
  std::unique_ptr<JackLock> mJackLock;
};
