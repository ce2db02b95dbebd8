#pragma once

#include <memory>
#include <vector>

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

// A window without a screen, and the hands that play it: for tests, and for pictures of the editor. Time
// stands still until Advance. Positions are UI units. Draw once before clicking: controls may find out only
// then what lies where.
class HeadlessWindow : public IWindow {
 public:
  // With a clock that this window steps.
  static std::unique_ptr<IGraphics> MakeGraphics(Plugin* delegate, const IGraphics::Setup& setup);
  static HeadlessWindow& Of(IGraphics& graphics) { return static_cast<HeadlessWindow&>(graphics.Window()); }

  void MoveTo(float x, float y, IMouseMod mod = {});  // a drag while a button is held
  void Press(float x, float y, IMouseMod mod = {.L = true});
  void Release(IMouseMod mod = {.L = true});  // where the pointer is
  void Click(float x, float y, IMouseMod mod = {.L = true});
  void Click(const IControl& control) {
    Click(control.GetTargetRECT().MidX(), control.GetTargetRECT().MidY());
  }
  void Wheel(float x, float y, float delta, IMouseMod mod = {});
  bool Key(int vk, IKeyPress modifiers = {});  // pressed and let go
  void Type(const std::string& text);          // character by character
  void Advance(double seconds);                // with 60 frames a second

  // What was asked of the window.
  Surface shown;
  std::string clipboard;
  std::string keyboard = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";  // what is printed in the places of these letters
  std::vector<std::string> openedWithDesktop;
  ECursor cursor = ECursor::Arrow;
  bool cursorHidden = false, cursorLocked = false;
  bool takesText = false;
  int framesShown = 0;
  Room screen{1920, 1080};
  bool isMaximized = false;

  bool Open(IGraphics& graphics, void* parent) override;
  void Close() override { mOpen = false; }
  void Show(const Surface& picture, std::span<const PixelRect> parts) override;
  Room RoomOnScreen() const override { return screen; }
  void Maximize() override { isMaximized = true; }
  bool IsMaximized() const override { return isMaximized; }
  bool SetFullScreen(bool on) override;
  void SetCursor(ECursor c) override { cursor = c; }
  void HideCursor(bool hide, bool lock) override;
  std::string LetterAt(char place) const override { return {keyboard[static_cast<size_t>(place - 'A')]}; }
  std::string GetClipboardText() override { return clipboard; }
  void SetClipboardText(const std::string& text) override { clipboard = text; }
  void StartTextInput(const PixelRect&) override { takesText = true; }
  void StopTextInput() override { takesText = false; }
  bool OpenWithDesktop(const std::string& target) override;

 private:
  IGraphics* mGraphics = nullptr;
  double mNow = 1000;
  float mX = 0, mY = 0;          // of the hand
  float mHeldX = 0, mHeldY = 0;  // of the pointer while it is locked
  bool mOpen = false;
};

}  // namespace iplug::igraphics
