#pragma once

#include <string>

#include "support/helper.h"
#include "support/news/fetch/wish.h"

// One road to the net. A program of its own asks the server, since a request can't be stopped otherwise, and
// what it needs must not be loaded into other people's programs. So nobody ever waits here. [UI thread]
class Fetch {
 public:
  explicit Fetch(const FetchWish& wish);  // what is still on its way ends with this

  // To be asked now and then, until it is true.
  bool HasEnded();
  // Then: what the server says, or another FetchState, and what it sent.
  int State() const { return mState; }
  const std::string& Body() const { return mBody; }

 private:
  void ReadAnswer();

  Helper mProgram{"velmora_fetch"};
  bool mIsAsked = false;
  int mState = kFetchFailed;
  std::string mBody;
};
