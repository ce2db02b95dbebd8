#include "instrument/media/films/bright_colours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace {

constexpr double kWhite = 203;       // cd/m² of a white page
constexpr double kBrightest = 1000;  // of the display that HLG films are made for
constexpr double kScreenGamma = 2.4;
constexpr int kSide = 33;  // colours of each axis
constexpr int kRun = 128;  // pixels that are looked up together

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

// Of the tetrahedron that a colour lies in, and how much each of them counts.
struct Corners {
  int32_t places[4][kRun];
  float shares[4][kRun];
};

// Without a branch, and several pixels at once: grain lets each one take another way.
void Find(const uint16_t (&source)[3][kRun], Corners& corners) {
  constexpr int kSteps[] = {kSide * kSide, kSide, 1}, kBits = 11, kStep = (1 << kBits) - 1;
  for (int i = 0; i < kRun; ++i) {
    int32_t place = 0;
    // How far the colour reaches into its cell, above the step to the cell's other side.
    const auto reach = [&](int c) {
      const int32_t x = source[c][i] * (kSide - 1) + (source[c][i] >> 11);  // 65,535 ends the last cell
      place += (x >> 16) * kSteps[c];
      return (x & 0xffff) << kBits | kSteps[c];
    };
    const int32_t red = reach(0), green = reach(1), blue = reach(2);
    const int32_t more = std::max(red, green), less = std::min(red, green), rest = std::min(more, blue);
    const int32_t first = std::max(more, blue), second = std::max(rest, less), third = std::min(rest, less);
    const auto part = [](int32_t reach) { return static_cast<float>(reach >> kBits) * 0x1p-16f; };
    corners.places[0][i] = place;
    corners.places[1][i] = place + (first & kStep);
    corners.places[2][i] = place + (first & kStep) + (second & kStep);
    corners.places[3][i] = place + kSteps[0] + kSteps[1] + kSteps[2];
    corners.shares[0][i] = 1 - part(first);
    corners.shares[1][i] = part(first) - part(second);
    corners.shares[2][i] = part(second) - part(third);
    corners.shares[3][i] = part(third);
  }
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

void BrightColours::Convert(const Planes& source, int count, uint8_t* target) const {
  typedef int32_t Whole __attribute__((vector_size(16)));
  uint16_t numbers[3][kRun] = {};
  Corners corners;
  int32_t colours[4 * kRun] = {};
  uint8_t pixels[4 * kRun];
  for (int begin = 0; begin < count; begin += kRun) {
    const int run = std::min(kRun, count - begin);
    for (int c = 0; c < 3; ++c) std::copy_n(source[c] + begin, run, numbers[c]);
    Find(numbers, corners);
    for (int i = 0; i < run; ++i) {
      const auto corner = [&](int c) { return mColours[corners.places[c][i]] * corners.shares[c][i]; };
      const Colour colour = corner(0) + corner(1) + (corner(2) + corner(3)) + 0.5f;
      const Whole whole = __builtin_convertvector(colour, Whole);
      std::memcpy(&colours[4 * i], &whole, sizeof whole);
    }
    uint8_t* const to = run == kRun ? target + ptrdiff_t{4} * begin : pixels;
    for (int i = 0; i < 4 * kRun; ++i) to[i] = static_cast<uint8_t>(colours[i]);
    if (to == pixels) std::copy_n(pixels, 4 * run, target + ptrdiff_t{4} * begin);
  }
}
