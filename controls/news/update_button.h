#pragma once

#include <memory>

#include "controls/button.h"
#include "support/news/announcer_manager.h"

namespace controls {

// Asks for the latest version, and shows for a moment what came of it. Green: there is a newer one.
class UpdateButton final : public FramedButton {
 public:
  UpdateButton(Host& host, AnnouncerManager& news, const IRECT& box, std::function<void()> onFound = nullptr)
      : FramedButton(host, box), mNews(news), mOnFound(std::move(onFound)) {}

  std::string HintAt(float x, float y) const override;

 private:
  ButtonFace Face() const override;
  void Press(const IMouseMod& mod) override;
  bool ShowsOutcome() const;

  AnnouncerManager& mNews;
  const std::function<void()> mOnFound;
  const std::shared_ptr<bool> mIsThere = std::make_shared<bool>(true);  // the answer may come later
  const char* mOutcome = "";
  double mSince = -1e9;
};

}  // namespace controls
