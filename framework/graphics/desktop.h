#pragma once

#include <string>

namespace iplug::igraphics {

// Opens an address or a folder with the program that the user's desktop has for it.
bool OpenWithDesktop(const std::string& target);

}  // namespace iplug::igraphics
