#pragma once

#include <cstdint>
#include <vector>

#include "instrument/media/films/film_output.h"

struct SwrContext;

// The AAC sound of a film that is being written. Its rates end at 96 kHz: others become the nearest one.
class SoundEncoder {
 public:
  SoundEncoder() = default;
  ~SoundEncoder();
  SoundEncoder(const SoundEncoder&) = delete;
  SoundEncoder& operator=(const SoundEncoder&) = delete;

  bool Open(double sampleRate, int channels, FilmOutput& output);
  // A gap before `start` is silent; what would begin before the end of what is there is left out.
  bool Encode(const float* samples, int64_t frames, int64_t start, FilmOutput& output);
  bool Finish(FilmOutput& output);

 private:
  bool Convert(const float* samples, int frames, FilmOutput& output);
  bool EncodeWaiting(int64_t fewest, FilmOutput& output);

  OwnedCodec mCodec;
  OwnedFrame mFrame;
  SwrContext* mConverter = nullptr;
  int mStream = -1;
  int mChannels = 0;
  int64_t mTaken = 0;    // frames that came in
  int64_t mEncoded = 0;  // frames that went out, at the film's rate
  std::vector<float> mClean;
  std::vector<float> mWaiting[2];  // for each channel
};
