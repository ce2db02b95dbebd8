#pragma once

namespace controls {

// What both products have in their header. By these numbers a layout finds its controls, help what it says of
// them, and a shell around the program both. They never change their meaning.
struct HeaderTag {
  enum : int {
    kNews = 7,
    kLogo = 14,
    kMacrosCard = 29,
    kPreset = 32,
    kMacroLink = 3000,  // and the next 7, as the following two
    kMacroName = 3100,
    kMacro = 3400,
    // On the macros' card, eight of each
    kCardMacro = 3600,
    kCardMacroLink = 3700,
    kCardMacroName = 3800,
  };
};

}  // namespace controls
