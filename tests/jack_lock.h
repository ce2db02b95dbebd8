#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// While it lives, no other test starts or ends a JACK server: all servers and clients of this computer share
// a database, which a server that ends takes away.
class JackLock {
 public:
  JackLock()
      : mFile(open((std::filesystem::temp_directory_path() / "velmora-jack.lock").c_str(),
                   O_CREAT | O_RDWR | O_CLOEXEC, 0666)) {
    flock(mFile, LOCK_EX);
  }
  ~JackLock() { close(mFile); }
  JackLock(const JackLock&) = delete;
  JackLock& operator=(const JackLock&) = delete;

 private:
  const int mFile;
};

// Whether one of JACK's tools says so. Its library now and then lets a client stand still for ever while it
// closes: that is no answer, and may be asked again.
inline bool JackSays(const std::string& command) {
  return std::system(("timeout -k 1 20 " + command).c_str()) == 0;
}
