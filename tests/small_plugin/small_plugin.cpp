// The smallest plug-in that has everything: a gain with a knob, a list, a switch, a whole number, a place
// without a parameter, and a text that is typed.
#include "framework/graphics/controls/knob_control.h"
#include "framework/graphics/controls/simple_controls.h"
#include "framework/vst3/module.h"
#include "framework/x11/x11_window.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// Both handlers read the current value, add a step and hand the sum on, so every event starts from
// what the last one left.
class Knob : public IVKnobControl {
 public:
  using IVKnobControl::IVKnobControl;
  void OnMouseDrag(float, float, float, float dY, const IMouseMod&) override {
    // Screen y grows downwards, so dY is subtracted: dragging up by 20 adds 0.1, and a drag of 200
    // changes the value by 1.
    SetValueFromUserInput(GetValue() - static_cast<double>(dY) / 200);
  }
  void OnMouseWheel(float, float, const IMouseMod&, float delta) override {
    SetValueFromUserInput(GetValue() + static_cast<double>(delta) / 20);
  }
};

// Makes the editor wider.
class Corner : public IControl {
 public:
  using IControl::IControl;
  void Draw(IGraphics& g) override { g.FillRect(look::kAccent, mRECT); }
  void OnMouseDown(float, float, const IMouseMod&) override {
    Graphics()->Resize(Graphics()->Width() + 100, Graphics()->Height(), Graphics()->DrawScale());
  }
};

class SmallPlugin : public HostedPlugin {
 public:
  // kNothing is counted in kCount, and so in nParams, yet gets no Init call below. kCount must
  // stay last.
  enum { kGain, kShape, kMute, kOffset, kNothing, kCount };

  explicit SmallPlugin(IProjectHost& host) : HostedPlugin(host, MakeConfig()) {
    GetParam(kGain)->InitDouble("Gain", 1, 0, 2, 0.0001, "x");
    GetParam(kShape)->InitEnum("Shape", 0, {"As it is", "Turned over", "Rectified"});
    GetParam(kMute)->InitBool("Mute", false);
    GetParam(kOffset)->InitInt("Offset", 0, -4, 4);
    mMakeGraphicsFunc = [this] { return X11Window::MakeGraphics(this, {kWidth, kHeight, 1, "resources"}); };
    mLayoutFunc = [](IGraphics* g) {
      // The layout attaches nothing if controls exist, so running it again doesn't lay a second
      // set over the first.
      if (g->NControls() > 0) return;
      // Far larger than the 420 x 300 editor, so the background still covers it when Corner has
      // added 100 to the width many times.
      g->AttachControl(new IPanelControl({0, 0, 4000, 4000}, look::kPanel));
      g->AttachControl(new Knob({50, 50, 150, 170}, kGain, "Gain"));
      g->AttachControl(new ICaptionControl({50, 200, 150, 230}, kGain, {14}, look::kStrip));
      g->AttachControl(new ICaptionControl({200, 200, 350, 230}, kShape, {14}, look::kStrip));
      g->AttachControl(new Corner({400, 280, 420, 300}));
    };
  }
  // Closes the window while the SmallPlugin part still exists: the graphics were made with this
  // object as their delegate.
  ~SmallPlugin() override { CloseWindow(); }

  // The place without a parameter tells of it.
  void OnTurnedInHost(int) override { GetParam(kNothing)->Store(1); }

  void ProcessBlock(double** inputs, double** outputs, int nFrames) override {
    // Read once for the block, while offset and shape are read anew for each sample.
    const double gain = GetParam(kMute)->Bool() ? 0 : GetParam(kGain)->Value();
    for (int c = 0; c < 2; ++c) {
      // A right channel that isn't connected takes the left input, so a mono source is heard on
      // both sides.
      const double* input = inputs[c < NChannelsConnected(ERoute::kInput) ? c : 0];
      for (int i = 0; i < nFrames; ++i) {
        const double x = input[i] * gain + GetParam(kOffset)->Value();
        // The offset comes before the shape: input 0.5 at gain 1 and offset -1 gives x = -0.5,
        // which leaves as -0.5, 0.5 or 0.5.
        outputs[c][i] = GetParam(kShape)->Int() == 0 ? x : GetParam(kShape)->Int() == 1 ? -x : std::abs(x);
      }
    }
  }

 private:
  static constexpr int kWidth = 420, kHeight = 300;

  // Static because it runs as an argument of the base constructor, before there is an object.
  static Config MakeConfig() {
    Config config;
    config.nParams = kCount;
    config.pluginName = "Small Plug-in";
    config.editorWidth = kWidth;
    config.editorHeight = kHeight;
    return config;
  }
};

constexpr vst3::Module kModule{
    "Dovrane",
    "",
    "",
    {0x3C1F0A55, 0x90D84B1E, 'D' << 24 | 'v' << 16 | 'r' << 8 | 'n', 'S' << 24 | 'm' << 16 | 'P' << 8 | 'l'},
    "Small Plug-in",
    "1.0.0",
    "Effect",
    [](IProjectHost& host) -> std::unique_ptr<HostedPlugin> { return std::make_unique<SmallPlugin>(host); }};

}  // namespace

extern "C" {
// A VST3 host on Linux looks these three functions up by name, so they need C linkage.
void* GetPluginFactory() {
  return vst3::PluginFactory(kModule);
}
bool ModuleEntry(void*) {
  return true;
}
bool ModuleExit() {
  return true;
}
}
