/*
 * Makes factory samples in two ways. Pictures are drawn as SVG text, written to disk, read back by
 * the image converter and turned into WAV files. Films are summed up from simple lights, picture
 * by picture, and written with their sound as MP4, while the same sound goes beside them as WAV.
 * Both scenes offer MakeFilm the same constants and the same two calls, and each takes sound and
 * picture from one source, the recorded way of the ball or the curve of the day, so that eye and
 * ear agree. Problems travel upward as text, with an empty string for success.
 */
#include "media.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <vector>

#include "instrument/core/state/media_links.h"
#include "instrument/media/image_to_sample_converter.h"
#include "instrument/media/video_media.h"
#include "samples.h"
#include "support/files.h"
#include "support/random.h"
#include "support/wav_writer.h"

namespace fs = std::filesystem;

namespace {

// One full circle in radians, so that phases can be written as parts of a turn: 0.25 is a quarter.
constexpr double kTurn = 2 * std::numbers::pi;

// --- A city at night: roofs are melodies, stars are bells.

std::string Skyline() {
  // Each draw moves the sequence on, so an added or removed call changes all that is drawn after
  // it.
  Random random(40);
  std::string svg =
      "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"1536\" height=\"768\" viewBox=\"0 0 1536 768\">\n"
      "<rect width=\"1536\" height=\"768\" fill=\"#05060f\"/>\n";
  const auto number = [](double x) { return std::to_string(static_cast<int>(std::lround(x))); };
  for (int i = 0; i < 90; ++i) {
    // Its square makes small stars the common ones: at 0.5 the radius is 1.6 + 0.625, which rounds
    // to 2, and only draws above 0.87 reach 4.
    const double far = random.Uniform();
    svg += "<circle cx=\"" + number(1536 * random.Uniform()) + "\" cy=\"" +
           number(20 + 330 * random.Uniform()) + "\" r=\"" + number(1.6 + 2.5 * far * far) + "\" fill=\"#" +
           (i % 3 ? "cfd8ff" : "ffe2b0") + "\"/>\n";
  }
  svg += "<circle cx=\"1180\" cy=\"170\" r=\"62\" fill=\"#f6e7b4\"/>\n";
  // The header has no step: each roof moves x on by its own width of 48 or more. The last one may
  // run over the right edge, where the picture cuts it off.
  for (double x = 0; x < 1536;) {
    const double width = 48 + 70 * random.Uniform(), height = 130 + 300 * random.Uniform();
    svg += "<rect x=\"" + number(x) + "\" y=\"" + number(768 - height) + "\" width=\"" + number(width - 6) +
           "\" height=\"" + number(height) + "\" fill=\"#1c2a5e\" stroke=\"#7fa2ff\" stroke-width=\"3\"/>\n";
    // Only a lit window takes a second draw, for its place between 10 and width - 24. Being 12
    // wide, it ends inside the wall, which is width - 6 wide.
    for (double y = 768 - height + 22; y < 740; y += 34) {
      if (random.Uniform() < 0.45)
        svg += "<rect x=\"" + number(x + 10 + (width - 34) * random.Uniform()) + "\" y=\"" + number(y) +
               "\" width=\"12\" height=\"14\" fill=\"#ffd27a\"/>\n";
    }
    x += width;
  }
  return svg + "</svg>\n";
}

// --- Hills, one behind the other: each ridge is a voice that climbs and falls.

std::string Hills() {
  std::string svg =
      "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"1536\" height=\"768\" viewBox=\"0 0 1536 768\">\n"
      "<rect width=\"1536\" height=\"768\" fill=\"#04070c\"/>\n"
      "<circle cx=\"1010\" cy=\"120\" r=\"46\" fill=\"#ffd9a0\"/>\n";
  // SVG heights grow downward, so the wave is subtracted to lift the line. The two sines reach at
  // most 1.35 swings: the first ridge stays between 101.5 and 398.5. Length is the width of one
  // swell, start its phase in turns.
  const struct {
    double height, swing, length, start;
    const char* colour;
    double width;
  } ridges[] = {{250, 110, 760, 0.1, "#8fb7ff", 5},
                {370, 90, 540, 0.45, "#6fd3c0", 7},
                {490, 80, 900, 0.7, "#c58cff", 9},
                {600, 60, 620, 0.2, "#ff9a76", 12},
                {690, 30, 1200, 0.5, "#ffe08a", 14}};
  for (const auto& ridge : ridges) {
    svg += "<polyline fill=\"none\" stroke=\"" + std::string(ridge.colour) + "\" stroke-width=\"" +
           std::to_string(static_cast<int>(ridge.width)) + "\" points=\"";
    // At x = 0 the first ridge has sin(0.1 turn) + 0.35 * sin(0.2 turn) = 0.92, so its line begins
    // at 250 - 110 * 0.92, or 149. The last point, 1536, lies on the right edge.
    for (int x = 0; x <= 1536; x += 12) {
      const double wave = std::sin(kTurn * (x / ridge.length + ridge.start)) +
                          0.35 * std::sin(kTurn * (2.3 * x / ridge.length + 2 * ridge.start));
      svg += std::to_string(x) + "," +
             std::to_string(static_cast<int>(std::lround(ridge.height - ridge.swing * wave))) + " ";
    }
    svg += "\"/>\n";
  }
  return svg + "</svg>\n";
}

// --- Beads on strings: sixteen steps in a bar, a row for each drum.

std::string Beads() {
  std::string svg =
      "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"1536\" height=\"768\" viewBox=\"0 0 1536 768\">\n"
      "<rect width=\"1536\" height=\"768\" fill=\"#05050a\"/>\n";
  // Each pattern needs 16 characters, as the loop reads index 0 to 15 without looking for an end.
  const struct {
    const char* steps;  // larger beads are louder
    int y;
    const char* colour;
  } strings[] = {{"O.....o...O.....", 690, "#ff7b54"}, {"..o..o....o..o..", 560, "#ffd56b"},
                 {"....O.......O..o", 430, "#7bdff2"}, {"o..o..o..o..o.o.", 300, "#b2f7b0"},
                 {"..o...o...o...oo", 170, "#e0b0ff"}, {"O.......o.......", 70, "#ffffff"}};
  for (const auto& string : strings) {
    for (int step = 0; step < 16; ++step) {
      if (string.steps[step] == '.') continue;
      const bool large = string.steps[step] == 'O';
      // A bead that is cut off on its left begins at once, and dies away as it gets narrower.
      const int x = 96 * step + 2, length = large ? 84 : 52, half = large ? 30 : 18;
      // Sixteen steps of 96 fill the width of 1536. A large bead covers 2 to 86 of its step and a
      // small one 2 to 54, so neighbours keep a gap. Two curves lead from the flat left side to a
      // point on the right.
      svg += "<path fill=\"" + std::string(string.colour) + "\" d=\"M" + std::to_string(x) + " " +
             std::to_string(string.y - half) + " Q" + std::to_string(x + length / 3) + " " +
             std::to_string(string.y) + " " + std::to_string(x + length) + " " + std::to_string(string.y) +
             " Q" + std::to_string(x + length / 3) + " " + std::to_string(string.y) + " " +
             std::to_string(x) + " " + std::to_string(string.y + half) + " Z\"/>\n";
    }
  }
  return svg + "</svg>\n";
}

// The converter reads the picture from its file, so this has to be written first. The chain stops
// at the first step that fails, and files written by then stay where they are.
std::string MakePicture(const fs::path& folder, const std::string& name, const std::string& svg,
                        const ImageSampleParameters& settings) {
  const fs::path picture = folder / (name + ".svg"), sample = folder / (name + ".wav");
  std::string error;
  if (!WriteFile(picture, svg, &error)) return error;
  ImageToSampleConverter converter;
  if (!converter.LoadImage(picture, error) || !converter.Synthesize(settings, error) ||
      !converter.WriteWav(sample, error))
    return error;
  // What this gives back is passed on as the result, so any text from it counts as a failure. The
  // picture is named by its place under Factory Samples, not by the path of the folder.
  return RememberImage(sample.string(), "Factory Samples/" + picture.filename().string(), &settings);
}

std::string MakePictures(const fs::path& folder) {
  // Bit n stands for the note n semitones above C: here bits 0, 2, 4, 7 and 9.
  constexpr uint16_t kPentatonic = 0b001010010101;  // C, D, E, G, A
  ImageSampleParameters city;
  city.durationSeconds = 12;
  city.lowNote = 48;
  city.highNote = 108;
  city.gridWidth = 1024;
  city.gridHeight = 384;
  city.contrast = 1.4f;
  city.pitchClassMask = kPentatonic;
  // Grid and contrast come along with the copy, and beads later starts from hills in the same way,
  // keeping its interpretation. A change to city or hills therefore reaches the later ones, unless
  // they set that value themselves.
  ImageSampleParameters hills = city;
  hills.lowNote = 48;
  hills.highNote = 96;
  hills.pitchClassMask = 0b000010000001;  // C and G: so that chords of it stay clear
  hills.interpretation = 1;
  hills.durationSeconds = 7;
  hills.sampleRate = 22050;  // nothing in it is high
  ImageSampleParameters beads = hills;
  beads.sampleRate = city.sampleRate;
  beads.durationSeconds = 2;  // a bar at 120
  beads.pitchClassMask = city.pitchClassMask;
  beads.lowNote = 36;
  beads.highNote = 103;
  // The whole list is built before the loop looks at it: all three pictures are tried even if the
  // first fails, and the first message in this order is returned.
  for (const std::string& problem : {MakePicture(folder, "Night Skyline", Skyline(), city),
                                     MakePicture(folder, "Long Hills", Hills(), hills),
                                     MakePicture(folder, "Bead Loom", Beads(), beads)}) {
    if (!problem.empty()) return problem;
  }
  return "";
}

// --- Films are made of lights.

constexpr int kFps = 25;

// The product of one part for its column and one for its row: so nothing is worked out for each pixel.
struct Light {
  double level;
  // Red, green and blue. The light does not own them, so they must live until Shine returns.
  const double* colour;
  std::function<double(double u)> column;
  std::function<double(double v)> row;
};

// Starts each pixel from the dark colour and adds level * row * column * colour for each light.
// The columns are worked out once per picture: at 480 by 320 a light needs 480 + 320 = 800 calls,
// not 153600.
template <int kWidth, int kHeight>
VelmoraVideoMedia::Frame Shine(double seconds, const std::array<double, 3>& dark,
                               const std::vector<Light>& lights) {
  constexpr double kSeen = 1e-12;
  std::vector<std::array<double, kWidth>> columns(lights.size());
  for (size_t i = 0; i < lights.size(); ++i) {
    // The half takes the middle of the pixel, so u runs evenly between 0 and 1 without touching
    // either.
    for (int x = 0; x < kWidth; ++x) columns[i][x] = lights[i].column((x + 0.5) / kWidth);
  }
  VelmoraVideoMedia::Frame frame{kWidth, kHeight, seconds,
                                 std::vector<uint8_t>(size_t{4} * kWidth * kHeight)};
  uint8_t* pixel = frame.pixels.data();
  std::array<std::array<double, 3>, kWidth> line;
  for (int y = 0; y < kHeight; ++y) {
    line.fill(dark);
    for (size_t i = 0; i < lights.size(); ++i) {
      const double level = lights[i].level * lights[i].row((y + 0.5) / kHeight);
      // Spares the inner loop where a light adds nothing visible: for the ball, rows more than
      // about 66 pixels away. A negative level is passed over too, so lights can add but not
      // darken.
      if (level < kSeen) continue;
      for (int x = 0; x < kWidth; ++x) {
        for (int c = 0; c < 3; ++c) line[x][c] += level * columns[i][x] * lights[i].colour[c];
      }
    }
    // Lights may add up to more than 1, hence the clamp before the cast. The 0.5 rounds: a part of
    // 0.5 becomes 128, and 1 gives 255.5, cut to 255. The fourth byte is full opacity.
    for (const auto& colour : line) {
      for (const double part : colour)
        *pixel++ = static_cast<uint8_t>(255 * std::clamp(part, 0.0, 1.0) + 0.5);
      *pixel++ = 255;
    }
  }
  return frame;
}

// --- A ball in a room: each wall has a note, and lights up when it is hit.

struct Hit {
  double at, x, y;
  // 0 is left, 1 right, 2 top and 3 bottom. It also picks the note and the colour.
  int wall;
};
struct Ball {
  double x, y;
};

// The constructor plays the whole flight once and keeps it; Sound and Picture only read it, so a
// wall lights up when its note begins.
class Room {
 public:
  static constexpr double kSeconds = 6;
  static constexpr int kWidth = 480, kHeight = 320, kSampleRate = kFactorySampleRate;

  Room() {
    constexpr double kStep = 1.0 / 4000;
    // The ball starts 0.001 from the edge at 0.04 and moves left by 0.93 / 4000 = 0.00023 a step,
    // so the fifth step, at t = 0.001, strikes wall 0.
    double x = 0.041, y = 0.35, left = -0.93, down = 0.71;  // the first wall rings at once
    for (double t = 0; t < kSeconds; t += kStep) {
      mWay.push_back({x, y});
      x += left * kStep;
      y += down * kStep;
      // Turns the speed round at a wall, but only while the ball still moves toward it. Without
      // the second test a ball that is slightly past the edge could be turned again on its way
      // back, and ring twice.
      const auto bounce = [&](double& place, double& speed, int wall) {
        if (place > 0.04 && place < 0.96) return;
        if ((place > 0.5) != (speed > 0)) return;
        mHits.push_back({t, x, y, wall + (place > 0.5)});
        speed = -speed;
      };
      bounce(x, left, 0);
      bounce(y, down, 2);
    }
  }
  // Struck glass: a note of the key's chord for each wall.
  std::vector<float> Sound() const {
    std::vector<float> sound(static_cast<size_t>(kSeconds * kFactorySampleRate));
    for (const Hit& hit : mHits) {
      constexpr double kNotes[] = {1, 1.5, 2, 3};
      const double hz = 261.6255653 * kNotes[hit.wall];
      const auto start = static_cast<size_t>(hit.at * kFactorySampleRate);
      for (size_t i = start; i < sound.size(); ++i) {
        const double t = static_cast<double>(i - start) / kFactorySampleRate;
        // By now the slowest partial has fallen to exp(-6), about 0.0025, so the cut is not heard.
        if (t > 2.5) break;
        double sum = 0;
        // Ratio, level and decay of three partials. The upper two are no whole multiples of the
        // note and die away sooner, as in struck glass.
        for (const auto& [ratio, level, speed] :
             {std::tuple{1.0, 1.0, 2.4}, std::tuple{2.76, 0.5, 5.0}, std::tuple{5.4, 0.28, 11.0}})
          sum += level * std::exp(-speed * t) * std::sin(kTurn * hz * ratio * t);
        sound[i] += static_cast<float>(0.22 * std::min(t / 0.001, 1.0) * sum);
      }
    }
    // Fades the last 2000 samples down to 0, since notes may still ring at the end and would break
    // off with a click.
    for (size_t i = 0; i < 2000; ++i) sound[sound.size() - 1 - i] *= static_cast<float>(i) / 2000;
    return sound;
  }
  VelmoraVideoMedia::Frame Picture(int number) const {
    const double t = static_cast<double>(number) / kFps;
    double glow[4] = {};
    // Hits are stored in order of time, so the latest one up to t overwrites the earlier ones for
    // its wall. After 0.2 seconds its glow is about half.
    for (const Hit& hit : mHits)
      if (hit.at <= t) glow[hit.wall] = std::exp(-3.5 * (t - hit.at));
    static constexpr double kColours[4][3] = {
        {1, 0.33, 0.47}, {0.26, 0.66, 1}, {1, 0.72, 0.24}, {0.35, 0.9, 0.55}};
    std::vector<Light> lights;
    const auto everywhere = [](double) { return 1.0; };
    for (int wall = 0; wall < 4; ++wall) {
      const auto near = [wall](double place) { return std::exp(-14 * (wall % 2 ? 1 - place : place)); };
      if (wall < 2) {
        lights.push_back({0.1 + glow[wall], kColours[wall], near, everywhere});
      } else {
        lights.push_back({0.1 + glow[wall], kColours[wall], everywhere, near});
      }
    }
    static constexpr double kBall[3] = {1, 1, 0.85};
    // The level falls from 1 to 0.4, 0.25 and at last 0.1. Distances are taken in pixels, and the
    // product of the two bells depends only on the squared distance from the middle, which makes
    // the light round.
    for (int back = 0; back < 7; ++back) {  // the ball, and where it was
      const Ball ball = At(t - 0.03 * back);
      const double size = back ? 90 : 160;
      const auto round = [size](double away) { return std::exp(-away * away / size); };
      lights.push_back({1 / (1 + 1.5 * back), kBall, [=](double u) { return round((u - ball.x) * kWidth); },
                        [=](double v) { return round((v - ball.y) * kHeight); }});
    }
    return Shine<kWidth, kHeight>(t, {0.03, 0.035, 0.07}, lights);
  }

 private:
  // The clamp matters for the trail: in the first pictures t - 0.03 * back is below 0, and those
  // lights wait at the start.
  Ball At(double t) const {
    const double place = std::clamp(t / kSeconds, 0.0, 1.0) * static_cast<double>(mWay.size() - 1);
    return mWay[static_cast<size_t>(place)];
  }
  std::vector<Ball> mWay;
  std::vector<Hit> mHits;
};

// --- A lighthouse through a day and a night: the wheel turns the sun.

class Coast {
 public:
  static constexpr double kSeconds = 6;
  static constexpr int kWidth = 256, kHeight = 160, kSampleRate = 22050;  // nothing in it is high

  // Five tones that open with the sun, and close again. At night only the plain ones are left.
  std::vector<float> Sound() const {
    // Brightness is worked out once for each piece. The frame count is rounded down to whole
    // pieces, so the inner loop never passes the end of sum.
    constexpr size_t kPiece = 64;  // frames
    const auto frames = static_cast<size_t>(kSeconds * kFactorySampleRate) / kPiece * kPiece;
    std::vector<double> sum(frames);
    Random random(41);
    for (const double tone : {0.5, 1.0, 1.5, 2.0, 2.5}) {
      for (int k = 1; k <= 14; ++k) {
        const double hz = 261.6255653 * tone * k * (1 + 0.0006 * random.Bipolar()), turn = random.Uniform();
        // Multiplying by this number turns the oscillator by one frame, which replaces a sine call
        // per sample. Both new parts below are built from the old value before it is replaced.
        const std::complex<double> step = std::polar(1.0, kTurn * hz / kFactorySampleRate);
        std::complex<double> now = std::polar(1.0, kTurn * turn);
        double level = 0;
        for (size_t i = 0; i < frames; i += kPiece) {
          const double day = Day(static_cast<double>(i) / kFactorySampleRate);
          // The filter opens from 330 Hz at night to 4530 Hz at noon. A partial at 1046 Hz keeps
          // about 0.09 of its strength at night and 0.95 at noon.
          const double bright = hz / (330 + 4200 * day * day);
          const bool sleeps = tone == 1.5 || tone == 2.5;
          const double wanted = std::pow(k, -0.8) / (1 + std::fabs(tone - 1)) / (1 + bright * bright) *
                                (sleeps ? day : 0.5 + 0.5 * day);
          for (size_t j = i; j < i + kPiece; ++j) {
            // Follows the wanted level gradually, about 73 percent of the way within one piece, so
            // that the steps between pieces do not click.
            level += 0.02 * (wanted - level);
            sum[j] += level * now.real();
            now = {now.real() * step.real() - now.imag() * step.imag(),
                   now.real() * step.imag() + now.imag() * step.real()};
          }
        }
      }
    }
    double loudest = 0;
    for (const double x : sum) loudest = std::max(loudest, std::fabs(x));
    std::vector<float> sound(static_cast<size_t>(kSeconds * kFactorySampleRate));
    for (size_t i = 0; i < frames; ++i) {
      // Ramps over 500 frames at both ends, with the first and last frame at 0. Samples beyond the
      // whole pieces keep the 0 that the vector began with.
      const double edge = std::min(static_cast<double>(std::min(i, frames - 1 - i)) / 500, 1.0);
      sound[i] = static_cast<float>(0.85 * edge * sum[i] / loudest);
    }
    return sound;
  }
  VelmoraVideoMedia::Frame Picture(int number) const {
    static constexpr double kSky[3] = {0.35, 0.62, 1}, kDusk[3] = {1, 0.42, 0.2}, kSun[3] = {1, 0.86, 0.5},
                            kLamp[3] = {1, 0.95, 0.7}, kTower[3] = {0.5, 0.5, 0.55};
    constexpr double kHorizon = 0.72, kTowerX = 0.78, kLampY = 0.4;
    const double t = static_cast<double>(number) / kFps, day = Day(t);
    // The sun crosses from 0.1 to 0.9. Its height is 0.84 at night, below the horizon at 0.72, and
    // 0.14 at noon.
    const double sunX = 0.1 + 0.8 * t / kSeconds, sunY = kHorizon + 0.12 - 0.7 * day;
    const double beam = std::cos(kTurn * t / 1.5);  // round four times
    const auto bell = [](double centre, double width) {
      return [=](double x) { return std::exp(-(x - centre) * (x - centre) / (width * width)); };
    };
    const auto everywhere = [](double) { return 1.0; };
    // The dusk is strongest at day = 1/3 and gone at 0 and from 2/3 on, so it comes twice, morning
    // and evening. The sign of beam picks the side of the tower that is lit. Functions that refer
    // to locals are used up by Shine before those end.
    const std::vector<Light> lights = {
        {0.75 * day, kSky, everywhere, [&](double v) { return (v < kHorizon ? 1 : 0.35) * (0.5 + 0.5 * v); }},
        {0.8 * std::max(1 - std::fabs(3 * day - 1), 0.0), kDusk, bell(sunX, 0.5), bell(kHorizon, 0.16)},
        {1.2, kSun, bell(sunX, 0.035), [&](double v) { return v < kHorizon ? bell(sunY, 0.05)(v) : 0; }},
        {0.35 * day, kSun, bell(sunX, 0.05), [&](double v) { return v < kHorizon ? 0 : 1.5 - v; }},
        {0.35 + 0.3 * day, kTower, bell(kTowerX, 0.012),
         [&](double v) { return v > kLampY && v < kHorizon + 0.03 ? 1 : 0; }},
        {1.3 * (1 - day), kLamp, bell(kTowerX, 0.02), bell(kLampY, 0.03)},
        {0.5 * (1 - day) * std::fabs(beam), kLamp,
         [&](double u) { return (u < kTowerX) == (beam < 0) ? std::exp(-2.5 * std::fabs(u - kTowerX)) : 0; },
         bell(kLampY, 0.035)}};
    return Shine<kWidth, kHeight>(t, {0.02, 0.03, 0.07}, lights);
  }

 private:
  static double Day(double t) { return 0.5 - 0.5 * std::cos(kTurn * t / kSeconds); }  // 1 at noon
};

// A film and its sound, the latter also as a sample.
template <class Scene>
std::string MakeFilm(const Scene& scene, const fs::path& folder, const std::string& name) {
  using VelmoraVideoMedia::AppendResult;
  const std::vector<float> sound = scene.Sound();
  // Keeps one sample in kStep without a filter, so a scene with a lower rate must hold nothing
  // above half of it: Coast reaches about 2.5 * 14 * 261.6 = 9157 Hz, under 11025. The factory
  // rate should be a whole multiple of the scene's.
  constexpr auto kStep = static_cast<size_t>(kFactorySampleRate / Scene::kSampleRate);
  std::vector<float> sample;
  for (size_t i = 0; i < sound.size(); i += kStep) sample.push_back(sound[i]);
  std::string error;
  if (!WriteWav(folder / (name + ".wav"), WavFormat::Pcm16, 1, Scene::kSampleRate, sample.data(),
                sample.size(), &error))
    return error;
  const auto film = VelmoraVideoMedia::CreateWriter(folder / (name + ".mp4"), Scene::kWidth, Scene::kHeight,
                                                    kFps, kFactorySampleRate, 1, error);
  if (!film) return error;
  const int pictures = static_cast<int>(Scene::kSeconds * kFps);
  // 150 pictures with this many samples each never need more than the six seconds in sound, so the
  // slices below stay inside it.
  const int perPicture = kFactorySampleRate / kFps;
  for (int i = 0; i < pictures; ++i) {
    const auto frame = scene.Picture(i);
    // Repeats the same call for as long as the writer is not ready, so nothing is skipped or put
    // out of order. Any other answer but Accepted ends the film.
    const auto append = [&](auto&& call) {
      AppendResult result;
      while ((result = call()) == AppendResult::NotReady) {
      }
      return result == AppendResult::Accepted;
    };
    // Each picture is followed by its own slice of sound, so the two streams grow side by side.
    if (!append([&] { return film->AppendVideoFrame(frame, i, error); }) || !append([&] {
          return film->AppendAudio(&sound[static_cast<size_t>(i * perPicture)], perPicture, i * perPicture,
                                   error);
        }))
      return error;
  }
  film->MarkVideoFinished(error);
  film->MarkAudioFinished(error);
  return film->Finish(error) ? "" : error;
}

}  // namespace

std::string MakeFactoryMedia(const fs::path& folder) {
  // As with the pictures, everything is tried before the first message is looked for.
  for (const std::string& problem : {MakePictures(folder), MakeFilm(Room(), folder, "Glass Room"),
                                     MakeFilm(Coast(), folder, "Turning Coast")}) {
    if (!problem.empty()) return problem;
  }
  return "";
}
