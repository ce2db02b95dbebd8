#pragma once

#include <sys/types.h>

#include <string>

#include "support/news/fetch/wish.h"

// One road to the net. A program of its own asks the server, since a request can't be stopped otherwise, and
// what it needs must not be loaded into other people's programs. So nobody ever waits here. [UI thread]
class Fetch {
 public:
  explicit Fetch(const FetchWish& wish);
  ~Fetch();  // ends what is still on its way
  Fetch(const Fetch&) = delete;
  Fetch& operator=(const Fetch&) = delete;

  // To be asked now and then, until it is true.
  bool HasEnded();
  // Then: what the server says, or another FetchState, and what it sent.
  int State() const { return mState; }
  const std::string& Body() const { return mBody; }

 private:
  bool Start(const FetchWish& wish);
  void ReadAnswer();

  pid_t mProgram = -1;
  int mAnswer = -1;
  int mState = kFetchFailed;
  std::string mBody;
};
