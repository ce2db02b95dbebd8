#pragma once

#include <string>

#include "controls/source_control.h"

namespace controls {

// What is played, or an arpeggiator plays, as a source: a pill with its name.
class PerformanceSourceControl final : public SourceControl {
 public:
  PerformanceSourceControl(Host& host, const IRECT& box, std::string caption, const LinkSource& source)
      : SourceControl(host, box, source), mCaption(std::move(caption)) {}
  void Paint(IGraphics& g, const IRECT& box) override;
  IRECT SourceHandle(const LinkSource& source) const override;

 private:
  static IRECT Handle(const IRECT& box);

  std::string mCaption;
};

// The "L" beside a macro's knob.
class MacroLinkButton final : public SourceControl {
 public:
  MacroLinkButton(Host& host, const IRECT& box, int macro)
      : SourceControl(host, box, LinkSource::Macro(macro)) {}
  void Paint(IGraphics& g, const IRECT& box) override;
};

// The handle itself: an "L" in the source's colour, white while the source is in hand.
void DrawSourceHandle(IGraphics& g, const IRECT& box, IColor color, bool lit, bool inHand);

}  // namespace controls
