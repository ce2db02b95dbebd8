#pragma once

#include <string>

namespace iplug::igraphics {

// A font file of this machine that can write the character; empty when there is none. Slow: ask once for
// each.
struct FontFile {
  std::string path;
  int index = 0;  // within the file
};
FontFile FindFontFor(char32_t character);

}  // namespace iplug::igraphics
