#pragma once

#include <bitset>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "framework/graphics/graphics.h"
#include "framework/graphics/held_pointer.h"

struct SDL_Cursor;
struct SDL_Window;
union SDL_Event;

namespace iplug::igraphics {

// The program's window on the desktop. Its icon is "icon.png" among the resources.
class SdlWindow : public IWindow {
 public:
  static std::unique_ptr<IGraphics> MakeGraphics(Plugin* delegate, const IGraphics::Setup& setup,
                                                 std::string title);

  SdlWindow(std::string title, std::string icon) : mTitle(std::move(title)), mIcon(std::move(icon)) {}
  ~SdlWindow() override;

  // The window that an event is for; null when it is for none of ours.
  static SdlWindow* Of(const SDL_Event& event);
  void OnEvent(const SDL_Event& event);
  static void BringToFront(IGraphics& graphics);
  // Brings all windows back into the part of the screen that panels leave free, when there is less of it now.
  // Asks the desktop, so now and then will do.
  static void FollowScreens();
  static void ShowAlone(const char* title, const char* text);  // a message without any window of ours
  // The page that came with what was dropped last, if it came from a browser.
  static const std::string& DroppedPage();
  bool TakeCloseRequest() { return std::exchange(mWantsToClose, false); }

  bool Open(IGraphics& graphics, void* parent) override;
  void Close() override;
  void* Handle() override { return mWindow; }
  void Show(const Surface& picture, std::span<const PixelRect> parts) override;
  void Resize(int width, int height) override;
  void Maximize() override;
  bool IsMaximized() const override { return mIsMaximized && !IsFullScreen(); }
  Room RoomOnScreen() const override;
  float DesktopFactor() const override;
  bool SetFullScreen(bool on) override;
  void SetCursor(ECursor cursor) override;
  void HideCursor(bool hide, bool lock) override;
  std::string LetterAt(char place) const override;
  std::string GetClipboardText() override;
  void SetClipboardText(const std::string& text) override;
  void StartTextInput(const PixelRect& where) override;
  void StopTextInput() override;
  bool OpenWithDesktop(const std::string& target) override;

 private:
  bool IsFullScreen() const;
  bool FillsScreen() const { return mIsMaximized || IsFullScreen(); }
  void ShowIcon();
  void LimitSize();
  void Centre();
  void KeepOnScreen(int width, int height);
  void FollowScreen();
  int TitleBar() const;
  void OnWindowEvent(const SDL_Event& event);
  void OnMouseMotion(const SDL_Event& event);
  void OnFinger(const SDL_Event& event);
  void OnText(const char* text);
  void OnDrop(const SDL_Event& event);

  const std::string mTitle, mIcon;  // the icon's file
  SDL_Window* mWindow = nullptr;
  IGraphics* mGraphics = nullptr;
  std::map<ECursor, SDL_Cursor*> mCursors;
  ECursor mCursor = ECursor::Arrow;
  std::vector<std::string> mDropped;
  HeldPointer::Spot mPointer;  // as the last event told
  HeldPointer::Spot mLockedAt;
  HeldPointer mHeld;  // while it is locked
  bool mLocked = false;
  bool mTakesText = false;
  // A key that was pressed before a text field opened is still a note: it doesn't type when it repeats.
  std::bitset<512> mPlayed;
  bool mRepeatsNote = false;
  bool mWantsToClose = false;
  bool mIsPlaced = false, mIsCentred = false, mIsMaximized = false;
  Room mRoom;  // as it was when the window was last looked after, on this screen
  int mScreen = -1;
  bool mLeavesScreen = false;  // it filled the screen, and goes back to its own place
  struct {
    HeldPointer::Spot place;  // on the screen
    int titleBar = 0;         // its height; -1: the window has begun in full screen
    bool isMaximized = false;
  } mBefore;  // full screen
};

}  // namespace iplug::igraphics
