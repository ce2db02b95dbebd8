/*
 * Runs a small state machine from idle calls: wait some ticks, ask the server at most once, then
 * hold the answer until IsBusy finds nothing going on. The stored launch date decides whether to
 * ask.
 */
#include "editor/velmora/daily_news.h"

#include <ctime>

#include "framework/graphics/graphics.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"

namespace editor {
namespace {

constexpr int kFirstTicks = 10;  // about 200 ms

std::string Today() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  char text[32] = "";
  if (localtime_r(&now, &local)) std::strftime(text, sizeof text, "%Y-%m-%d", &local);
  return text;
}

bool IsBusy(const Velmora& velmora, const controls::CardStack& cards) {
  const iplug::igraphics::IGraphics& g = *velmora.Graphics();
  for (int id = 0; id < static_cast<int>(controls::CardId::kNone); ++id) {
    if (cards.IsOpen(static_cast<controls::CardId>(id))) return true;
  }
  return velmora.AreAnyKeysOrSequencerActive() || g.ControlIsCaptured() || g.IsMenuOpen() ||
         g.IsTextEntryActive() || g.IsDialogOpen();
}

}  // namespace

void DailyNews::OnIdle(Velmora& velmora, controls::CardStack& cards) {
  if (mState == kDone || mState == kAsked) return;
  if (mState == kWaits) {
    if (++mTicks < kFirstTicks) return;
    const bool asks = mNews.HasServer() && Today() != velmora.mSettings.lastLaunchDate;
    mState = asks ? kAsked : kDone;
    // The state is kAsked before the call, so an answer that comes at once counts, while one that
    // comes after Skip leaves it done.
    if (asks) mNews.FetchNewsAsync([this](bool ok) { mState = ok && mState == kAsked ? kReady : kDone; });
    return;
  }
  if (IsBusy(velmora, cards)) return;
  mState = kDone;
  // The date is stored only now, so a failed fetch is tried again on the next start.
  velmora.ChangeSettings([](Settings& settings) { settings.lastLaunchDate = Today(); });
  if (!mNews.NewsText().empty()) cards.Open(controls::CardId::kNews);
}

}  // namespace editor
