#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// A screen of its own for the tests, with real pointer and keys. X's headers stay out of here: their macros
// get along with nobody.
class XServer {
 public:
  XServer();  // sets DISPLAY
  ~XServer();

  static constexpr int kWidth = 1280, kHeight = 900;

  bool IsUp() const { return mDisplay; }
  bool FindWindow();  // the one that is open now; false: none is
  void UseWindow(unsigned long window) { mWindow = window; }
  void FocusWindow(bool focus);
  unsigned long Focused() const;  // the window that gets the keys
  void ResizeWindow(int width, int height);
  void MaximizeWindow();       // as a desktop does: it fills the screen, and says so
  void HideWindow(bool hide);  // as when it is minimized
  void LeaveRoom(int left, int top, int width, int height);  // between the desktop's panels
  std::pair<int, int> WindowSize() const;
  std::pair<int, int> WindowPlace() const;
  void CloseWindow();              // by its close box
  void MovePointer(int x, int y);  // within the window
  void MovePointerBy(int x, int y);
  std::pair<int, int> PointerPlace() const;  // likewise
  void* Root() const;                        // the screen's own window, as a parent
  void Button(int button, bool down);
  void Key(unsigned long keysym, bool down);
  // Drags these over the window, then drops them; a browser has a page too. Goes on with every Pump.
  void DragFiles(const std::string& uris, const std::string& page = "");
  bool Pump(bool drop);                                     // true when the window has taken them
  std::vector<uint32_t> Screenshot(int width, int height);  // of the window, without alpha

 private:
  void* mDisplay = nullptr;
  unsigned long mWindow = 0;
  int mProcess = 0;
  unsigned long mSource = 0;
  std::string mDragged, mDraggedPage;
  bool mAccepted = false, mDroppedIt = false;
};
