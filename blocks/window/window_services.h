#pragma once

namespace editor {

enum class TopPanel { kFull, kCompact, kMinimal };

// The window itself: its size, its scale, and how much room its panels take. Whatever changes is remembered
// for the next start. [UI thread]
class WindowServices {
 public:
  virtual ~WindowServices() = default;

  virtual float Scale() const = 0;  // pixels per unit
  // Keeps the size in units, as far as the screen has room for it.
  virtual void SetScale(float scale) = 0;
  virtual void SetSize(int width, int height) = 0;  // UI units
  virtual bool IsFullScreen() const = 0;
  virtual void ToggleFullScreen() = 0;

  virtual TopPanel ShownTopPanel() const = 0;
  virtual void ShowTopPanel(TopPanel panel) = 0;
  virtual bool IsBottomCollapsed() const = 0;
  virtual void CollapseBottom(bool collapse) = 0;

  // What the window's corner is being dragged to; 0 while it isn't.
  int draggedWidth = 0, draggedHeight = 0;
};

}  // namespace editor
