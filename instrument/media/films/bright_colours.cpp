#include "instrument/media/films/bright_colours.h"

#include <algorithm>
#include <array>
#include <cmath>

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

// Between the four corners of the tetrahedron that a colour lies in.
void BrightColours::Convert(const uint16_t* source, int count, uint8_t* target) const {
  constexpr float kScale = (kSide - 1) / 65535.0f;
  constexpr int kSteps[] = {kSide * kSide, kSide, 1};
  for (int i = 0; i < count; ++i, source += 4, target += 4) {
    float part[3];
    int place = 0;
    for (int c = 0; c < 3; ++c) {
      const float x = static_cast<float>(source[c]) * kScale;
      const int whole = std::min(static_cast<int>(x), kSide - 2);
      part[c] = x - static_cast<float>(whole);
      place += whole * kSteps[c];
    }
    int first = 0, second = 1, third = 2;  // by how far they reach into the cell
    if (part[first] < part[second]) std::swap(first, second);
    if (part[second] < part[third]) std::swap(second, third);
    if (part[first] < part[second]) std::swap(first, second);
    const Colour* corner = &mColours[static_cast<size_t>(place)];
    Colour colour = *corner * (1 - part[first]);
    corner += kSteps[first];
    colour += *corner * (part[first] - part[second]);
    corner += kSteps[second];
    colour += *corner * (part[second] - part[third]);
    corner += kSteps[third];
    colour += *corner * part[third] + 0.5f;
    for (int c = 0; c < 4; ++c) target[c] = static_cast<uint8_t>(colour[c]);
  }
}
