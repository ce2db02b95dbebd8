/*
 * Makes films from pictures that a function draws. MakeFilm lets it fill one reused frame, passes
 * that on with 1/25 s of sound, and closes both tracks before the file is finished. MakeFullFilm
 * supplies a moving pattern in blocks of 2 x 2 pixels.
 */
#pragma once

#include <cmath>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "instrument/media/video_media.h"

inline uint32_t EdgesEverywhere(int x, int y, int time) {  // of a moving picture
  const auto wave = [&](int a, int b) {
    return static_cast<uint32_t>(128 + 100 * std::sin((x * a + y * b + 40 * time) * 0.01));
  };
  // Each wave lies between 28 and 228, so no channel spills into the next. The mask changes in
  // fields of 64, which gives the lowest byte hard edges.
  return 0xFF000000u | wave(3, 1) << 16 | wave(-1, 4) << 8 | (wave(7, 5) & ((x ^ y) & 64 ? 255 : 40));
}

// With 25 pictures a second and a tone.
inline std::string MakeFilm(const std::string& path, int width, int height, int pictures,
                            const std::function<void(int picture, uint32_t* pixels)>& draw) {
  using namespace VelmoraVideoMedia;
  constexpr int kFps = 25, kSamples = 48000 / kFps;
  std::string error;
  const auto writer = CreateWriter(path, width, height, kFps, 48000, 1, error);
  Frame frame{width, height, 0, std::vector<uint8_t>(size_t{4} * width * height)};
  const std::vector<float> sound(kSamples, 0.1f);
  for (int n = 0; n < pictures; ++n) {
    draw(n, reinterpret_cast<uint32_t*>(frame.pixels.data()));
    // Offers the same picture again until the writer has room; any other result, an error too,
    // ends the wait.
    while (writer->AppendVideoFrame(frame, n, error) == AppendResult::NotReady) {
    }
    // Positions count samples: picture 3 starts at 5760.
    while (writer->AppendAudio(sound.data(), kSamples, int64_t{n} * kSamples, error) ==
           AppendResult::NotReady) {
    }
  }
  writer->MarkVideoFinished(error);
  writer->MarkAudioFinished(error);
  writer->Finish(error);
  return path;
}

// Six seconds of full size.
inline std::string MakeFullFilm(const std::string& path) {
  constexpr int kWidth = 1920, kHeight = 1080;
  return MakeFilm(path, kWidth, kHeight, 150, [](int n, uint32_t* pixel) {
    // The offsets reach one pixel right and down, which needs an even width and height.
    for (int y = 0; y < kHeight; y += 2)
      for (int x = 0; x < kWidth; x += 2)
        for (const int at : {0, 1, kWidth, kWidth + 1})
          pixel[y * kWidth + x + at] = EdgesEverywhere(x / 2, y / 2, n);
  });
}
