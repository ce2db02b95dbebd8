/*
 * A press starts a check for updates, and the answer stays on the label for five seconds. Face
 * builds the look from the manager's state and the last outcome, so nothing else has to be reset.
 */
#include "controls/news/update_button.h"

namespace controls {
namespace {

constexpr double kShown = 5;  // seconds: by then, the server may be asked again
constexpr FrameLooks kAvailable{{{255, 50, 200, 100}, {255, 80, 230, 120}, COLOR_WHITE},
                                {{255, 80, 220, 120}, {255, 120, 240, 255}, COLOR_WHITE}};

}  // namespace

bool UpdateButton::ShowsOutcome() const {
  // Before the first answer mSince lies far in the past, so this is false.
  return Graphics() && Graphics()->Now() - mSince < kShown;
}

ButtonFace UpdateButton::Face() const {
  ButtonFace face{.label = "UPDATE", .canPress = mNews.HasServer()};
  if (mNews.IsUpdateAvailable()) face.looks = kAvailable;
  // A running check comes before an old outcome.
  if (mNews.IsCheckingUpdates()) {
    face.label = "CHECKING";
  } else if (ShowsOutcome()) {
    face.label = mOutcome;
  }
  return face;
}

void UpdateButton::Press(const IMouseMod&) {
  // Presses are ignored during a check and while its outcome shows.
  if (mNews.IsCheckingUpdates() || ShowsOutcome()) return;
  mNews.CheckForUpdatesAsync(
      [this, there = std::weak_ptr(mIsThere)](bool ok, bool available, const std::string&) {
        // Tested first, as the button may be gone by now.
        if (there.expired()) return;
        mOutcome = !ok ? "FAILED" : available ? "UPDATE" : "CURRENT";
        mSince = Graphics()->Now();
        if (ok && available && mOnFound) mOnFound();
      });
}

std::string UpdateButton::HintAt(float, float) const {
  return mNews.HasServer() ? "UPDATE: Ask whether there is a newer version. Green: there is one."
                           : "UPDATE: This build has no server to ask for newer versions.";
}

}  // namespace controls
