#pragma once

#include <functional>
#include <string>

#include "controls/control.h"

namespace iplug {
class Plugin;
}

namespace controls {

std::string VersionOf(const Plugin& plugin);  // "1.0.63"

// The name under its eight oscillators. With a version it has a last line, which begins with `motto`.
inline constexpr char kMotto[] = "Eight oscillators, one voice";
void DrawLogo(IGraphics& g, const IRECT& box, const std::string& version, const char* motto = kMotto);

// In the top panel. A click tells more.
class SynthLogoControl final : public Control {
 public:
  SynthLogoControl(Host& host, const IRECT& box, std::function<void()> press, const char* motto = kMotto);
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float, float, const IMouseMod&) override { mPress(); }
  void OnMouseOver(float, float, const IMouseMod&) override {}  // nothing changes, so nothing is redrawn
  void OnMouseOut() override {}

 private:
  std::function<void()> mPress;
  const char* const mMotto;
};

}  // namespace controls
