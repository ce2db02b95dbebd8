/*
 * Puts controls into a simulated window without a real plug-in around them. The constructor
 * prepares the parameters and the way to make graphics, Open attaches the controls, and after that
 * Window takes the clicks and keys. Questions about links get fixed answers or the list that a
 * test fills.
 */
#pragma once

#include "controls/host.h"
#include "framework/graphics/headless_window.h"
#include "framework/plugin/plugin.h"

namespace controls {

// A plug-in with eight blocks of ten parameters from 0 to 1, as a control's host.
class TestHost : public Plugin, public Host {
 public:
  static constexpr int kBlockParams = 10;

  explicit TestHost(int params = 8 * kBlockParams) : Plugin(InstanceInfo{}, TestConfig(params)) {
    for (int i = 0; i < ParamCount(); ++i) GetParam(i)->InitDouble("Value", 0.25, 0, 1, 0.001);
    mMakeGraphicsFunc = [this] { return HeadlessWindow::MakeGraphics(this, {800, 600, 1, "resources"}); };
  }
  // Opens the window with these controls.
  template <class... Controls>
  void Open(Controls*... controls) {
    mLayoutFunc = [=](IGraphics* g) {
      // The layout may run again for the same graphics; without this check the same controls would
      // be attached twice.
      if (g->NControls() == 0) (g->AttachControl(controls), ...);
    };
    OpenWindow(nullptr);
  }
  HeadlessWindow& Window() { return HeadlessWindow::Of(*Graphics()); }
  double Value(int param) const { return GetParam(param)->Value(); }

  const ParamMap& Params() const override {
    static constexpr ParamMap kParams(kBlockParams);
    return kParams;
  }
  const std::vector<Link>& Links() const override { return links; }
  // Gives the whole list whatever the parameter, so a test has to fill links with what fits the
  // control it looks at.
  const std::vector<Link>& LinksTo(int) const override { return links; }
  double LiveValue(const LinkSource&, int) const override { return 0; }
  double ReachOf(const Link&) const override { return 0.5; }
  bool IsOpenGround(float, float) const override { return true; }
  // Only adds up the wheel's movement, for tests to read from turned.
  void TurnWheel(float, float, const IMouseMod&, float d) override { turned += d; }
  void PanCanvas(float, float) override {}
  void ToggleZoom(int) override {}

  std::vector<Link> links;
  float turned = 0;

 private:
  static Config TestConfig(int params) {
    Config config;
    config.nParams = params;
    return config;
  }
};

}  // namespace controls
