#pragma once

#include <string>

namespace controls {

// What the player calls the macros. [UI thread]
class MacroServices {
 public:
  virtual ~MacroServices() = default;

  virtual const std::string& MacroName(int macro) const = 0;
  virtual void RenameMacro(int macro, const std::string& name) = 0;
};

}  // namespace controls
