#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

// Stereo sound on its way from one writing thread to one reading thread, with a tag for each frame (0 to 1,
// or -1 for none). Neither side waits or loses a buffer to the other. When the reader is late, the newest
// frames stay.
class AudioFIFO {
 public:
  // [any thread but the writer's] Empties it. Waits for a push or pop that runs at this moment, never the
  // other way round: a push that comes meanwhile gives false.
  void Init(uint64_t capacity);

  // [writer] False only before Init. One missing channel: left goes to both sides, right stays alone. The
  // tags run from start to end when `ramp` is set and both are valid.
  template <class T>
  bool TryPush(const T* left, const T* right, uint64_t frames, float startTag = -1, float endTag = -1,
               bool ramp = false);

  // [reader] Takes at most `maximum` of the oldest frames, as left, right, left, right ... Gives their
  // number.
  uint64_t PopAvailableInterleaved(std::vector<float>& samples, uint64_t maximum,
                                   std::vector<float>* tags = nullptr);

  // [any thread] Forgets what has been pushed so far.
  void Clear();

 private:
  struct Frame {
    std::atomic<float> left{0};
    std::atomic<float> right{0};
    std::atomic<float> tag{-1};
  };
  struct Storage {
    explicit Storage(uint64_t size) : capacity(size), frames(new Frame[size]) {}
    const uint64_t capacity;
    const std::unique_ptr<Frame[]> frames;
    // Counts of frames since the start; they only grow. The writer announces what it will overwrite before it
    // does so, and the reader drops what was overwritten under its hands.
    std::atomic<uint64_t> announced{0};
    std::atomic<uint64_t> written{0};
    std::atomic<uint64_t> forgotten{0};
    uint64_t read = 0;
  };
  // Holds the storage open for one side, so that Init doesn't free it.
  class Visit;

  std::unique_ptr<Storage> mStorage;
  std::atomic<Storage*> mOpen{nullptr};
  std::atomic<int> mVisitors{0};
};
