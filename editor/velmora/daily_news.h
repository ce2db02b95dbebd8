#pragma once

#include "controls/card_stack.h"
#include "support/news/announcer_manager.h"

class Velmora;

namespace editor {

// On the first start of a day, the news come by themselves: asked for soon after the window has opened, and
// shown when there are some and nobody is in the middle of something. [UI thread]
class DailyNews {
 public:
  explicit DailyNews(AnnouncerManager& news) : mNews(news) {}
  void OnIdle(Velmora& velmora, controls::CardStack& cards);
  void Skip() { mState = kDone; }  // who came with a file wants to work on it; another start will do

 private:
  enum State { kWaits, kAsked, kReady, kDone };

  AnnouncerManager& mNews;
  State mState = kWaits;
  int mTicks = 0;
};

}  // namespace editor
