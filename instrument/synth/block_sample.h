#pragma once

#include <atomic>
#include <memory>
#include <string>

struct SampleBuffer;

// Where a block's sample came from, and the film or picture that belongs to it. Paths are UTF-8.
struct SampleSource {
  std::string samplePath;  // empty without a sample
  std::string videoPath;
  double videoStart = 0.0, videoEnd = 1.0;  // the part of the film that the sample covers
  std::string imagePath;
  bool sampleMissing = false;  // the file could not be read
};

// The sample that a block plays. Any thread may read and replace the buffer; a buffer itself never changes
// once it is here. The generation grows with every replacement, so that voices notice.
struct BlockSample : SampleSource {
  std::atomic<std::shared_ptr<const SampleBuffer>> sampleBuffer;
  std::atomic<int> sampleGeneration{0};

  void Replace(std::shared_ptr<const SampleBuffer> buffer) {
    sampleBuffer.store(std::move(buffer));
    sampleGeneration.fetch_add(1);
  }
};
