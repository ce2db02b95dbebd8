#include <cstdio>

#include "support/decoding/decode_audio.h"
#include "support/measure.h"

// Give it sound files or films: it prints how fast each one loads.
int main(int count, char** paths) {
  for (int i = 1; i < count; ++i) {
    std::string error;
    const auto sample = LoadSampleBuffer(paths[i], KeepChannels::Mean, &error);
    if (!sample) {
      std::printf("%s\n", error.c_str());
      continue;
    }
    const double seconds = sample->frameCount / sample->sampleRate;
    const double time = Measure([&] { LoadSampleBuffer(paths[i], KeepChannels::Mean); });
    std::printf("%s: %.1f s of sound in %.1f ms, %.0f times real time\n", paths[i], seconds, time * 1e3,
                seconds / time);
  }
}
