#pragma once

#include <functional>
#include <memory>
#include <string>

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

// An editor inside a host's window, with a line of its own to the display. It runs no loop and no thread:
// whoever runs the host's loop calls ReadEvents when the socket has something, and now and then besides.
//
// Keys belong to the host. Only while something here needs them (a text, a menu, a dialog) they come here.
class X11Window : public IWindow {
 public:
  static std::unique_ptr<IGraphics> MakeGraphics(Plugin* delegate, const IGraphics::Setup& setup);

  X11Window();
  ~X11Window() override;

  int Socket() const;  // -1 while closed
  void ReadEvents();
  // For what else needs keys, such as a card that Escape closes.
  void SetNeedsKeys(std::function<bool()> needs) { mNeedsKeys = std::move(needs); }
  std::pair<int, int> Size() const;         // in pixels
  std::pair<int, int> AllowedSize() const;  // the same, or the one that the host is being asked for
  bool CanResize() const;                   // what the host has to hear about that
  // The host has given the window this size. It ends what Resize has asked for.
  void TakeSize(int width, int height);

  bool Open(IGraphics& graphics, void* parent) override;  // the parent is a window's number
  void Close() override;
  void* Handle() override;  // likewise
  void Show(const Surface& picture, std::span<const PixelRect> parts) override;
  void Resize(int width, int height) override;  // asks the host
  Room RoomOnScreen() const override;
  float DesktopFactor() const override;
  void SetCursor(ECursor cursor) override;
  void HideCursor(bool hide, bool lock) override;
  std::string GetClipboardText() override;
  void SetClipboardText(const std::string& text) override;
  void StartTextInput(const PixelRect& where) override;
  void StopTextInput() override;
  bool OpenWithDesktop(const std::string& target) override;

 private:
  struct Parts;
  void AskForSize();

  std::function<bool()> mNeedsKeys;
  std::shared_ptr<Parts> mParts;  // null while closed
};

}  // namespace iplug::igraphics
