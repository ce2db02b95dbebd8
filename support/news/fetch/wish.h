#pragma once

#include <cstdint>
#include <string>

// What one program asks another to get from a web server, as lines of text.
struct FetchWish {
  std::string address;  // http or https
  std::string accept = "*/*";
  std::string agent = "Velmora";
  int64_t mostBytes = 1 << 20;
  int seconds = 10;  // for all of it
};

// How it went, in front of what was got. Written last.
enum FetchState : int32_t {
  kFetchFailed = 0,  // and above: what the server says, as 200 or 404
  kFetchTooLarge = -1
};
