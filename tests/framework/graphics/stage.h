/*
 * Puts a plug-in with a real editor into a headless window and turns what happens there into short
 * lines of text that a test can compare. Stage opens the window while it is constructed, so
 * controls can be attached as soon as it exists, and it closes the window in its destructor.
 * Parameter traffic goes into the log inside Stage. A Listener writes its mouse, menu and text
 * events into a log that the test owns and passes in.
 */
#pragma once

#include <string>
#include <vector>

#include "framework/graphics/controls/simple_controls.h"
#include "framework/graphics/headless_window.h"

namespace iplug::igraphics {

// A plug-in with a few parameters that notes what its editor does to it, shown in a headless window.
//   0 "Cutoff" 0 to 100 in steps of 0.5   1 "Wave" of four   2 "On"   3 "Cutoff 2"
class Stage : public Plugin {
 public:
  explicit Stage(IGraphics::Setup setup = {800, 600, 1, "resources"},
                 std::function<void(IGraphics&)> layout = nullptr)
      : Plugin(InstanceInfo{}, StageConfig()) {
    GetParam(0)->InitDouble("Cutoff", 50, 0, 100, 0.5, "%");
    GetParam(1)->InitEnum("Wave", 0, {"Sine", "Saw", "Square", "Noise"});
    GetParam(2)->InitBool("On", false);
    GetParam(3)->InitDouble("Cutoff 2", 50, 0, 100, 0.5, "%");
    // Both functions must be set before OpenWindow() below. They hold setup and layout by value,
    // because they are kept after the constructor's arguments are gone.
    mMakeGraphicsFunc = [this, setup] { return HeadlessWindow::MakeGraphics(this, setup); };
    mLayoutFunc = [this, layout](IGraphics* g) {
      ++layouts;
      // A further call with controls still in place is counted, but does not attach a second set.
      if (layout && g->NControls() == 0) layout(*g);
    };
    OpenWindow(nullptr);
  }
  // Closing waits for no base destructor: by then calls would no longer reach the overrides here,
  // and log would be gone.
  ~Stage() override { CloseWindow(); }

  IGraphics& g() { return *Graphics(); }
  HeadlessWindow& hand() { return HeadlessWindow::Of(g()); }

  void OnParamChange(int param) override { Note("set", param); }
  void BeginInformHostOfParamChangeFromUI(int param) override { Note("begin", param); }
  void EndInformHostOfParamChangeFromUI(int param) override { Note("end", param); }
  void OnUIClose() override { log.push_back("close"); }

  // Leaves an empty log behind, so the next comparison sees only what came after this call.
  std::vector<std::string> TakeLog() { return std::exchange(log, {}); }

  std::vector<std::string> log;
  int layouts = 0;

 private:
  // Static because it runs for the base class's argument, before any member of Stage exists.
  static Config StageConfig() {
    Config config;
    config.nParams = 4;
    return config;
  }
  // Note("set", 0) gives "set 0".
  void Note(const char* what, int param) { log.push_back(what + std::string(" ") + std::to_string(param)); }
};

using Log = std::vector<std::string>;

// A control that writes down what it hears.
class Listener : public IControl {
 public:
  explicit Listener(const IRECT& bounds, Log& log, std::string name = "", int param = -1)
      : IControl(bounds, param), mLog(log), mName(std::move(name)) {}

  void OnMouseDown(float, float, const IMouseMod&) override { Note("down"); }
  void OnMouseUp(float, float, const IMouseMod&) override { Note("up"); }
  void OnMouseDrag(float, float, float dX, float dY, const IMouseMod&) override {
    // The casts cut towards zero: a drag by 2.7 and -0.4 is noted as "drag 2 0".
    Note("drag " + std::to_string(static_cast<int>(dX)) + " " + std::to_string(static_cast<int>(dY)));
  }
  void OnMouseDblClick(float, float, const IMouseMod&) override { Note("double"); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override {
    Note("over");
    IControl::OnMouseOver(x, y, mod);
  }
  void OnMouseOut() override {
    Note("out");
    IControl::OnMouseOut();
  }
  void OnMouseWheel(float, float, const IMouseMod&, float) override { Note("wheel"); }
  void OnTouchCancelled(float, float, const IMouseMod&) override { Note("cancelled"); }
  void OnPopupMenuSelection(IPopupMenu* menu, int) override {
    // A null menu means that nothing was chosen. It is passed on to whenChosen as well, so that
    // function has to expect null.
    Note(menu ? "chose " + menu->GetChosenItem()->GetText() : "chose nothing");
    if (whenChosen) whenChosen(menu);
  }
  bool WantsPopupMenuPreview() const override { return previews; }
  void OnPopupMenuPreview(IPopupMenu* menu, int) override {
    Note("preview " + menu->GetChosenItem()->GetText());
  }
  void OnPopupMenuPreviewCancel(int) override { Note("cancel preview"); }
  void OnTextEntryCompletion(const char* text, int) override {
    Note(text ? "text " + std::string(text) : "no text");
  }
  void Draw(IGraphics& g) override { g.FillRect(COLOR_GRAY, mRECT); }

  bool previews = false;
  std::function<void(IPopupMenu*)> whenChosen;

 private:
  void Note(const std::string& what) { mLog.push_back(mName.empty() ? what : mName + " " + what); }

  // Only a reference: the log has to outlive the control.
  Log& mLog;
  std::string mName;
};

}  // namespace iplug::igraphics
