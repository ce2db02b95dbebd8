// Gets one file from a web server, for Velmora. The wish comes through the standard input, since other users
// can read what a program is started with. The answer goes to the standard output, which is a file.

#include <httplib.h>
#include <unistd.h>

#include <exception>
#include <iostream>

#include "support/helper.h"
#include "support/news/fetch/address.h"
#include "support/news/fetch/wish.h"

namespace {

constexpr int32_t kGoesOn = -2;
constexpr uint64_t kMostMemory = 256 << 20;  // some servers send headers without end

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
    return size <= wish.mostBytes && Answer(bytes, count);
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
  BeginToHelp(kMostMemory);
  FetchWish wish;
  std::cin >> wish.seconds >> wish.mostBytes >> std::ws;
  std::getline(std::cin, wish.accept);
  std::getline(std::cin, wish.agent);
  std::getline(std::cin, wish.address);
  alarm(static_cast<unsigned>(wish.seconds));

  int32_t state = kFetchFailed;
  Answer(&state, sizeof(state));
  try {
    state = Get(wish);
  } catch (const std::exception&) {  // no memory is left, or an answer makes no sense
  }
  return pwrite(STDOUT_FILENO, &state, sizeof(state), 0) == sizeof(state) ? 0 : 1;
}
