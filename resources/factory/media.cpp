#include "media.h"

#include <algorithm>
#include <cmath>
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

constexpr double kTurn = 2 * std::numbers::pi;

// --- A city at night: roofs are melodies, stars are bells.

std::string Skyline() {
  Random random(40);
  std::string svg =
      "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"1536\" height=\"768\" viewBox=\"0 0 1536 768\">\n"
      "<rect width=\"1536\" height=\"768\" fill=\"#05060f\"/>\n";
  const auto number = [](double x) { return std::to_string(static_cast<int>(std::lround(x))); };
  for (int i = 0; i < 90; ++i) {
    const double far = random.Uniform();
    svg += "<circle cx=\"" + number(1536 * random.Uniform()) + "\" cy=\"" +
           number(20 + 330 * random.Uniform()) + "\" r=\"" + number(1.6 + 2.5 * far * far) + "\" fill=\"#" +
           (i % 3 ? "cfd8ff" : "ffe2b0") + "\"/>\n";
  }
  svg += "<circle cx=\"1180\" cy=\"170\" r=\"62\" fill=\"#f6e7b4\"/>\n";
  for (double x = 0; x < 1536;) {
    const double width = 48 + 70 * random.Uniform(), height = 130 + 300 * random.Uniform();
    svg += "<rect x=\"" + number(x) + "\" y=\"" + number(768 - height) + "\" width=\"" + number(width - 6) +
           "\" height=\"" + number(height) + "\" fill=\"#1c2a5e\" stroke=\"#7fa2ff\" stroke-width=\"3\"/>\n";
    for (double y = 768 - height + 22; y < 740; y += 34) {
      if (random.Uniform() < 0.45)
        svg += "<rect x=\"" + number(x + 10 + (width - 34) * random.Uniform()) + "\" y=\"" + number(y) +
               "\" width=\"12\" height=\"14\" fill=\"#ffd27a\"/>\n";
    }
    x += width;
  }
  return svg + "</svg>\n";
}

std::string MakeSkyline(const fs::path& folder) {
  const fs::path picture = folder / "Night Skyline.svg", sample = folder / "Night Skyline.wav";
  std::string error;
  if (!WriteFile(picture, Skyline(), &error)) return error;
  ImageSampleParameters settings;
  settings.durationSeconds = 12;
  settings.lowNote = 48;
  settings.highNote = 108;
  settings.gridWidth = 1024;
  settings.gridHeight = 384;
  settings.contrast = 1.4f;
  settings.pitchClassMask = 0b001010010101;  // C, D, E, G, A
  ImageToSampleConverter converter;
  if (!converter.LoadImage(picture, error) || !converter.Synthesize(settings, error) ||
      !converter.WriteWav(sample, error))
    return error;
  return RememberImage(sample.string(), "Factory Samples/" + picture.filename().string(), &settings);
}

// --- A ball in a room: each wall has a note, and lights up when it is hit.

struct Hit {
  double at, x, y;
  int wall;
};
struct Ball {
  double x, y;
};

class Room {
 public:
  static constexpr double kSeconds = 6;
  static constexpr int kWidth = 480, kHeight = 320, kFps = 25;

  Room() {
    constexpr double kStep = 1.0 / 4000;
    double x = 0.041, y = 0.35, left = -0.93, down = 0.71;  // the first wall rings at once
    for (double t = 0; t < kSeconds; t += kStep) {
      mWay.push_back({x, y});
      x += left * kStep;
      y += down * kStep;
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
        if (t > 2.5) break;
        double sum = 0;
        for (const auto& [ratio, level, speed] :
             {std::tuple{1.0, 1.0, 2.4}, std::tuple{2.76, 0.5, 5.0}, std::tuple{5.4, 0.28, 11.0}})
          sum += level * std::exp(-speed * t) * std::sin(kTurn * hz * ratio * t);
        sound[i] += static_cast<float>(0.22 * std::min(t / 0.001, 1.0) * sum);
      }
    }
    for (size_t i = 0; i < 2000; ++i) sound[sound.size() - 1 - i] *= static_cast<float>(i) / 2000;
    return sound;
  }
  VelmoraVideoMedia::Frame Picture(int number) const {
    const double t = static_cast<double>(number) / kFps;
    VelmoraVideoMedia::Frame frame{kWidth, kHeight, t, std::vector<uint8_t>(size_t{4} * kWidth * kHeight)};
    double glow[4] = {};
    for (const Hit& hit : mHits)
      if (hit.at <= t) glow[hit.wall] = std::exp(-3.5 * (t - hit.at));
    constexpr double kColours[4][3] = {{1, 0.33, 0.47}, {0.26, 0.66, 1}, {1, 0.72, 0.24}, {0.35, 0.9, 0.55}};
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const double u = (x + 0.5) / kWidth, v = (y + 0.5) / kHeight;
        double colour[3] = {0.03, 0.035, 0.07};
        const double away[4] = {u, 1 - u, v, 1 - v};
        for (int wall = 0; wall < 4; ++wall) {
          const double light = (0.1 + glow[wall]) * std::exp(-14 * away[wall]);
          for (int c = 0; c < 3; ++c) colour[c] += light * kColours[wall][c];
        }
        for (int back = 0; back < 7; ++back) {  // the ball, and where it was
          const Ball ball = At(t - 0.03 * back);
          const double dx = (u - ball.x) * kWidth, dy = (v - ball.y) * kHeight;
          const double light = std::exp(-(dx * dx + dy * dy) / (back ? 90.0 : 160.0)) / (1 + 1.5 * back);
          for (int c = 0; c < 3; ++c) colour[c] += light * (c == 2 ? 0.85 : 1);
        }
        uint8_t* pixel = &frame.pixels[size_t{4} * (static_cast<size_t>(y) * kWidth + x)];
        for (int c = 0; c < 3; ++c)
          pixel[c] = static_cast<uint8_t>(std::lround(255 * std::clamp(colour[c], 0.0, 1.0)));
        pixel[3] = 255;
      }
    }
    return frame;
  }

 private:
  Ball At(double t) const {
    const double place = std::clamp(t / kSeconds, 0.0, 1.0) * static_cast<double>(mWay.size() - 1);
    return mWay[static_cast<size_t>(place)];
  }
  std::vector<Ball> mWay;
  std::vector<Hit> mHits;
};

std::string MakeGlassRoom(const fs::path& folder) {
  using VelmoraVideoMedia::AppendResult;
  const Room room;
  const std::vector<float> sound = room.Sound();
  std::string error;
  if (!WriteWav(folder / "Glass Room.wav", WavFormat::Pcm16, 1, kFactorySampleRate, sound.data(),
                sound.size(), &error))
    return error;
  const auto film = VelmoraVideoMedia::CreateWriter(folder / "Glass Room.mp4", Room::kWidth, Room::kHeight,
                                                    Room::kFps, kFactorySampleRate, 1, error);
  if (!film) return error;
  const int pictures = static_cast<int>(Room::kSeconds * Room::kFps);
  const int perPicture = kFactorySampleRate / Room::kFps;
  for (int i = 0; i < pictures; ++i) {
    const auto frame = room.Picture(i);
    const auto append = [&](auto&& call) {
      AppendResult result;
      while ((result = call()) == AppendResult::NotReady) {
      }
      return result == AppendResult::Accepted;
    };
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
  const std::string error = MakeSkyline(folder);
  return error.empty() ? MakeGlassRoom(folder) : error;
}
