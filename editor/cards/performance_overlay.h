#pragma once

#include <functional>
#include <vector>

#include "controls/cards/strip_card.h"

namespace editor {

using namespace controls;

// Above the piano: the sources of modulation for which the strip over its keys has no room.
class PerformanceOverlay final : public StripCard {
 public:
  struct Pill {
    const char* caption;
    int source, tag;  // as the links number it
    float width;      // at most
  };
  PerformanceOverlay(Host& host, std::vector<Pill> pills, std::function<void()> openLinks)
      : StripCard(host), mPills(std::move(pills)), mOpenLinks(std::move(openLinks)) {}

  // For so many things in it; without any there is no strip.
  static float HeightFor(float width, int count);
  // Bit by bit, the pills that are missing elsewhere, and behind them "LINK MATRIX". Before it is placed.
  void List(uint32_t missing) { mMissing = missing; }

  std::string HintAt(float x, float y) const override;
  void OnAttached() override;
  void OnResize() override;
  void Hide(bool hide) override;

 private:
  const std::vector<Pill> mPills;
  const std::function<void()> mOpenLinks;
  std::vector<IControl*> mParts;  // the pills, and the button
  uint32_t mMissing = 0;
};

}  // namespace editor
