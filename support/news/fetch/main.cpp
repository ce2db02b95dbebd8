// Gets one file from a web server, for Velmora. The wish comes through the standard input, since other users
// can read what a program is started with. The answer goes to the standard output, which is a file.

#include <httplib.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>
#include <iostream>

#include "support/news/fetch/address.h"
#include "support/news/fetch/wish.h"

namespace {

constexpr int32_t kGoesOn = -2;

bool Write(const char* bytes, size_t size) {
  while (size > 0) {
    const ssize_t written = write(STDOUT_FILENO, bytes, size);
    if (written <= 0) return false;
    bytes += written;
    size -= static_cast<size_t>(written);
  }
  return true;
}

// The library hands out headers with their special characters decoded.
std::string Encoded(const std::string& text) {
  std::string encoded;
  for (const unsigned char c : text) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    if (c > ' ' && c < 0x7F) {
      encoded += static_cast<char>(c);
    } else {
      encoded.append({'%', kDigits[c >> 4], kDigits[c & 15]});
    }
  }
  return encoded;
}

// One answer. Where it sends on, `address` is the new one.
int32_t Ask(const FetchWish& wish, std::string& address) {
  const size_t path = std::min(address.find_first_of("/?#", address.find("://") + 3), address.size());
  std::string place = address.substr(path, address.find('#', path) - path);
  if (place.empty() || place[0] != '/') place = '/' + place;

  httplib::Client client(address.substr(0, path));
  if (!client.is_valid()) return kFetchFailed;
  client.set_url_encode(false);  // it is already
  client.set_connection_timeout(wish.seconds);
  client.set_read_timeout(wish.seconds);
  int64_t size = 0;
  bool goesOn = false;
  const auto look = [&](const httplib::Response& head) {
    goesOn = head.status >= 300 && head.status < 400 && head.has_header("Location");
    if (goesOn) address = AddressFrom(address, Encoded(head.get_header_value("Location")));
    size = static_cast<int64_t>(head.get_header_value<uint64_t>("Content-Length"));
    if (size <= wish.mostBytes) size = 0;
    return !goesOn && size == 0;
  };
  const auto take = [&](const char* bytes, size_t count) {
    size += static_cast<int64_t>(count);
    return size <= wish.mostBytes && Write(bytes, count);
  };
  const httplib::Headers headers{{"Accept", wish.accept}, {"User-Agent", wish.agent}};
  const httplib::Result result = client.Get(place.c_str(), headers, look, take);
  if (goesOn) return kGoesOn;
  if (size > wish.mostBytes) return kFetchTooLarge;
  return result ? result->status : kFetchFailed;
}

int32_t Get(const FetchWish& wish) {
  constexpr int kMostSteps = 10;
  std::string address = wish.address;
  for (int i = 0; i < kMostSteps && IsWebAddress(address); ++i) {
    const int32_t state = Ask(wish, address);
    if (state != kGoesOn) return state;
  }
  return kFetchFailed;
}

}  // namespace

int main() {
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);  // the alarm has to arrive
  signal(SIGALRM, SIG_DFL);
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // nobody waits any more
  close_range(3, ~0u, 0);            // what the other program has open
  FetchWish wish;
  std::cin >> wish.seconds >> wish.mostBytes >> std::ws;
  std::getline(std::cin, wish.accept);
  std::getline(std::cin, wish.agent);
  std::getline(std::cin, wish.address);
  alarm(static_cast<unsigned>(wish.seconds));

  int32_t state = kFetchFailed;
  Write(reinterpret_cast<const char*>(&state), sizeof(state));
  state = Get(wish);
  return pwrite(STDOUT_FILENO, &state, sizeof(state), 0) == sizeof(state) ? 0 : 1;
}
