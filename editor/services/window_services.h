#pragma once

#include "blocks/window/window_size.h"

namespace editor {

enum class TopPanel { kFull, kCompact, kMinimal };

// The window itself, and how much room its panels take. [UI thread]
class WindowServices : public blocks::WindowSize {
 public:
  virtual bool IsFullScreen() const = 0;
  virtual void ToggleFullScreen() = 0;

  virtual TopPanel ShownTopPanel() const = 0;
  virtual void ShowTopPanel(TopPanel panel) = 0;
  virtual bool IsBottomCollapsed() const = 0;
  virtual void CollapseBottom(bool collapse) = 0;
};

}  // namespace editor
