#pragma once

#include <span>
#include <string>

#include "framework/graphics/events.h"
#include "framework/graphics/pixels.h"

namespace iplug::igraphics {

class IGraphics;

// What the drawing context asks of the window that shows it. It has no event loop of its own: whoever runs
// the window tells the context of events and of time that has passed. [UI thread]
class IWindow {
 public:
  virtual ~IWindow() = default;

  // From now on, and until Close, the window tells `graphics` what happens. `parent` is a host's window or
  // null.
  virtual bool Open(IGraphics& graphics, void* parent) = 0;
  virtual void Close() = 0;
  virtual void* Handle() { return nullptr; }  // the platform's window, for GetMonitorWorkArea and the like

  // Shows these parts of the picture, which has the size of the window's inside.
  virtual void Show(const Surface& picture, std::span<const PixelRect> parts) = 0;
  virtual void Resize(int width, int height) {}       // in pixels
  virtual void Maximize() {}                          // if there is a desktop that can
  virtual bool IsMaximized() const { return false; }  // it keeps its size until somebody restores it
  virtual float ScreenScale() const { return 1; }
  struct Room {
    int width = 0, height = 0;
  };
  // The most that the window's inside can measure on its screen, in pixels; 0 when nobody knows.
  virtual Room RoomOnScreen() const { return {}; }
  virtual float DesktopFactor() const { return 1; }  // how much larger than usual everything is drawn there
  // The window hears of its new size as of any other. False when it isn't in full screen now.
  virtual bool SetFullScreen(bool on) { return false; }

  virtual void SetCursor(ECursor cursor) {}
  // While locked, the pointer stays where it is, and its movements keep coming without limit.
  virtual void HideCursor(bool hide, bool lock) {}
  // What is printed on the key that lies in the place of this letter; empty when it has no letter.
  virtual std::string LetterAt(char place) const { return {place}; }
  virtual std::string GetClipboardText() { return {}; }
  virtual void SetClipboardText(const std::string& text) {}
  // Between these, typing arrives as text: an input method may take part. Both may be called repeatedly.
  virtual void StartTextInput(const PixelRect& where) {}
  virtual void StopTextInput() {}
  virtual bool OpenWithDesktop(const std::string& target) { return false; }  // an address or a folder
};

}  // namespace iplug::igraphics
