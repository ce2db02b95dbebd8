#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

// Films of phones and televisions may be brighter than any paper, and redder than a screen. How they say so:
enum class Brightness {
  kOfScreens,
  kHlg,  // relative to the display
  kPq    // in candela, as in HDR10
};

// Brings such pictures to what a screen shows. The white of a page becomes the screen's; what is darker
// stays, what is brighter bends softly.
class BrightColours {
 public:
  // `wide`: red, green and blue are those of ITU-R BT.2020. Takes 5 ms.
  BrightColours(Brightness brightness, bool wide);

  using Planes = std::array<const uint16_t*, 3>;  // red, green and blue
  // To RGBA with 8 bits each, opaque.
  void Convert(const Planes& source, int count, uint8_t* target) const;

 private:
  typedef float Colour __attribute__((vector_size(16)));
  std::vector<Colour> mColours;
};
