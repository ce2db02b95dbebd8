#include "instrument/media/films/bright_colours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace {

constexpr double kWhite = 203;       // cd/m² of a white page
constexpr double kBrightest = 1000;  // of the display that HLG films are made for
constexpr double kScreenGamma = 2.4;

// 0 to 1 of the film's numbers to cd/m².
double LightOfPq(double x) {
  constexpr double m1 = 0.1593017578125, m2 = 78.84375, c1 = 0.8359375, c2 = 18.8515625, c3 = 18.6875;
  const double root = std::pow(x, 1 / m2);
  return 10000 * std::pow(std::max(root - c1, 0.0) / (c2 - c3 * root), 1 / m1);
}
// To the light in front of the camera, of which 1 is the most.
double SceneOfHlg(double x) {
  constexpr double a = 0.17883277, b = 0.28466892, c = 0.55991073;
  return x <= 0.5 ? x * x / 3 : (std::exp((x - c) / a) + b) / 12;
}

// Softly below the screen's most.
double Bend(double x) {
  constexpr double kKnee = 0.9;
  const double above = x - kKnee, room = 1 - kKnee;
  return above <= 0 ? x : kKnee + room * above / (above + room);
}

using Rgb = std::array<double, 3>;

// Of a page's white; for HLG films still in front of the camera.
double LightOf(Brightness brightness, double number) {
  return brightness == Brightness::kPq ? LightOfPq(number) / kWhite : SceneOfHlg(number);
}
// What a display makes of it.
void Display(Rgb& scene) {
  const double luminance = 0.2627 * scene[0] + 0.678 * scene[1] + 0.0593 * scene[2];
  const double display = kBrightest / kWhite * std::pow(luminance, 0.2);
  for (double& x : scene) x *= display;
}

// From the primaries of BT.2020 to those of screens.
Rgb ToScreen(const Rgb& wide) {
  return {1.6605 * wide[0] - 0.5876 * wide[1] - 0.0728 * wide[2],
          -0.1246 * wide[0] + 1.1329 * wide[1] - 0.0083 * wide[2],
          -0.0182 * wide[0] - 0.1006 * wide[1] + 1.1187 * wide[2]};
}

}  // namespace

BrightColours::BrightColours(Brightness brightness, bool wide) {
  mColours.reserve(kSide * kSide * kSide);
  double lights[kSide];
  for (int i = 0; i < kSide; ++i) lights[i] = LightOf(brightness, static_cast<double>(i) / (kSide - 1));
  for (const double red : lights) {
    for (const double green : lights) {
      for (const double blue : lights) {
        Rgb numbers{red, green, blue};
        if (brightness == Brightness::kHlg) Display(numbers);
        if (wide) numbers = ToScreen(numbers);
        for (double& x : numbers) x = std::pow(std::max(x, 0.0), 1 / kScreenGamma);
        // All three by the same measure, or bright red turns yellow.
        const double most = std::max({numbers[0], numbers[1], numbers[2], 1e-9});
        const double measure = 255 * Bend(most) / most;
        Colour colour{0, 0, 0, 255};
        for (int c = 0; c < 3; ++c) colour[c] = static_cast<float>(measure * numbers[c]);
        mColours.push_back(colour);
      }
    }
  }
}

// Between the four corners of the tetrahedron that a colour lies in. Without a branch: grain lets each pixel
// take another way through the table.
void BrightColours::Convert(const Planes& source, int count, uint8_t* target) const {
  constexpr uint32_t kSteps[] = {kSide * kSide, kSide, 1};
  constexpr float kWhole = 1 << 16;
  typedef int32_t Whole __attribute__((vector_size(16)));
  typedef int16_t Short __attribute__((vector_size(8)));
  typedef uint8_t Pixel __attribute__((vector_size(4)));
  for (int i = 0; i < count; ++i, target += 4) {
    uint32_t place = 0;
    // How far the colour reaches into its cell, above the step to the cell's other side.
    const auto reach = [&](int c) {
      const uint32_t x = source[c][i] * (kSide - 1u) + (source[c][i] >> 11);  // 65,535 ends the last cell
      place += (x >> 16) * kSteps[c];
      return x << 16 | kSteps[c];
    };
    uint32_t first = reach(0), second = reach(1), third = reach(2);
    const auto sort = [](uint32_t& more, uint32_t& less) {
      const uint32_t change = (more ^ less) & (0u - static_cast<uint32_t>(more < less));
      more ^= change;
      less ^= change;
    };
    sort(first, second);
    sort(second, third);
    sort(first, second);
    const auto part = [](uint32_t reach) { return static_cast<float>(static_cast<int>(reach >> 16)); };
    const Colour* corner = &mColours[place];
    Colour colour = *corner * (kWhole - part(first));
    corner += first & 0xffff;
    colour += *corner * (part(first) - part(second));
    corner += second & 0xffff;
    colour += *corner * (part(second) - part(third));
    corner += third & 0xffff;
    colour += *corner * part(third);
    const Whole whole = __builtin_convertvector(colour * (1 / kWhole) + 0.5f, Whole);
    const Pixel pixel = __builtin_convertvector(__builtin_convertvector(whole, Short), Pixel);
    std::memcpy(target, &pixel, sizeof pixel);
  }
}
