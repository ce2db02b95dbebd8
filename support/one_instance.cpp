/*
 * The first program in a folder holds a lock and listens at a socket there; later ones hand it
 * their words and get one byte back. IsFirst can be asked again, and takes over lock and socket
 * once the holder has gone. Take never blocks: it serves one guest at a time and keeps what was
 * heard from call to call. HandOver does wait, within its time limit for each step.
 */
#include "support/one_instance.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "support/steady_clock.h"

namespace {

constexpr size_t kMostBytes = 1 << 20;  // paths of a thousand files
constexpr char kDoor[] = "running.socket";
constexpr int64_t kPatience = 1'000'000'000;  // nanoseconds, with somebody who says nothing

// Addresses are short and folders needn't be: this one leads there through an open folder.
struct Address {
  explicit Address(const std::filesystem::path& folder)
      : open(::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
    name.sun_family = AF_UNIX;
    std::snprintf(name.sun_path, sizeof name.sun_path, "/proc/self/fd/%d/%s", open, kDoor);
  }
  ~Address() {
    if (open >= 0) close(open);
  }
  Address(const Address&) = delete;
  Address& operator=(const Address&) = delete;

  const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&name); }

  // Must stay open until bind() or connect() has followed the path, so the Address has to outlive
  // that call.
  int open;
  sockaddr_un name{};
};

bool IsSameUser(int connection) {
  ucred other{};
  socklen_t size = sizeof other;
  // The kernel fills this in for the other end, so it doesn't rest on anything the guest sends.
  return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &other, &size) == 0 && other.uid == geteuid();
}

}  // namespace

OneInstance::OneInstance(const std::filesystem::path& folder) : mFolder(folder) {
  std::error_code ignored;
  std::filesystem::create_directories(folder, ignored);
  mLock = open((folder / "running.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  IsFirst();
}

bool OneInstance::IsFirst() {
  if (mIsFirst) return true;
  // Only EWOULDBLOCK shows that somebody else holds the lock. Without a lock file, or where
  // locking fails otherwise, this one counts as first, but listens only if the file is open. The
  // kernel drops the lock when its holder ends, even a killed one.
  mIsFirst = mLock < 0 || flock(mLock, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
  if (mIsFirst && mLock >= 0) Listen();
  return mIsFirst;
}

OneInstance::~OneInstance() {
  HangUp();
  // The socket's name goes before the lock does. The other way round, a successor could have made
  // its own by then, and this would delete it.
  if (mDoor >= 0) {
    close(mDoor);
    std::error_code ignored;
    std::filesystem::remove(mFolder / kDoor, ignored);
  }
  if (mLock >= 0) close(mLock);  // the file stays: another one may have opened it already
}

void OneInstance::Listen() {
  std::error_code ignored;
  // bind() fails on a name that exists. The lock is held here, so no other holder is listening
  // under it.
  std::filesystem::remove(mFolder / kDoor, ignored);  // of a program that was killed
  mDoor = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  const Address address(mFolder);
  // Gives the socket mode 0600 from its first moment. The mask holds for the whole process, so it
  // is put back at once.
  const mode_t old = umask(0177);
  const bool open =
      mDoor >= 0 && bind(mDoor, address.Get(), sizeof address.name) == 0 && listen(mDoor, 4) == 0;
  umask(old);
  if (open || mDoor < 0) return;
  close(mDoor);
  mDoor = -1;
}

void OneInstance::HangUp() {
  if (mGuest >= 0) close(mGuest);
  mGuest = -1;
  mHeard.clear();
}

// Each word ends with a zero. One byte says that they have been heard.
std::optional<std::vector<std::string>> OneInstance::Take() {
  if (mDoor < 0) return {};
  if (mGuest < 0) {
    mGuest = accept4(mDoor, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    mGuestCame = SteadyNanoseconds();
  }
  if (mGuest < 0) return {};
  if (!IsSameUser(mGuest)) {
    HangUp();
    return {};
  }
  char piece[4096];
  ssize_t size = 0;
  while ((size = read(mGuest, piece, sizeof piece)) > 0 && mHeard.size() < kMostBytes)
    mHeard.append(piece, static_cast<size_t>(size));
  // Nothing more for now: the guest and its words are kept for the next call.
  if (size < 0 && (errno == EAGAIN || errno == EINTR)) {
    if (SteadyNanoseconds() - mGuestCame > kPatience) HangUp();  // others wait behind it
    return {};
  }
  std::optional<std::vector<std::string>> words;
  // Zero means that the guest has finished sending. Too many bytes or another error end in HangUp
  // without words.
  if (size == 0) {
    words.emplace();
    // "a", zero, "b", zero gives two words; a rest without its zero is dropped.
    for (size_t at = 0, end = 0; (end = mHeard.find('\0', at)) != std::string::npos; at = end + 1)
      words->push_back(mHeard.substr(at, end - at));
    // The byte is the zero that ends the empty literal. MSG_NOSIGNAL keeps a guest who has left
    // from ending this program by SIGPIPE.
    send(mGuest, "", 1, MSG_NOSIGNAL);
  }
  HangUp();
  return words;
}

bool OneInstance::HandOver(const std::vector<std::string>& words, int milliseconds) const {
  const int connection = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (connection < 0) return false;
  const Address address(mFolder);
  std::string text;
  for (const std::string& word : words) text.append(word).push_back('\0');
  // 1500 milliseconds become 1 second and 500000 microseconds.
  const timeval limit{milliseconds / 1000, milliseconds % 1000 * 1000};
  setsockopt(connection, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
  setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
  char heard = 1;
  // Connecting and sending can succeed before anybody calls Take, so only the byte that comes back
  // proves that the words were heard. SHUT_WR marks their end and leaves the way back open for it.
  const bool done =
      connect(connection, address.Get(), sizeof address.name) == 0 &&
      send(connection, text.data(), text.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(text.size()) &&
      shutdown(connection, SHUT_WR) == 0 && recv(connection, &heard, 1, 0) == 1;
  close(connection);
  return done;
}
