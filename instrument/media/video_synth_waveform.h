#pragma once

#include <array>
#include <atomic>
#include <cstdint>

// What an oscilloscope trace of one sound is drawn from. One thread writes (that of the sound), any others
// look; nobody waits. Positions count samples since the ring was made.
class VideoSynthWaveformBuffer {
 public:
  static constexpr int kColumns = 2048;
  static constexpr float kSlowest = 0.05f, kFastest = 20;  // speeds: columns for each sample

  struct Column {
    float min, max;
  };
  // From the oldest column to the newest; those from before the sound began are 0.
  struct Snapshot {
    std::array<Column, kColumns> columns{};
    uint64_t columnPosition = 0;  // of the newest column, counted in columns
    uint64_t writePosition = 0;
    bool synced = false;  // the newest column is the start of a wave
  };
  // What is shown at the moment. It glides on for as long as no sound arrives.
  struct DisplayState {
    Snapshot snapshot;
    uint64_t readFrom = 0;
    uint64_t lastWritePosition = 0;
    double lastReadTime = -1, lastTime = -1;  // seconds
    double carry = 0;                         // parts of a column that still have to move
    bool scrolling = false;
  };

  VideoSynthWaveformBuffer() = default;
  VideoSynthWaveformBuffer(const VideoSynthWaveformBuffer&) = delete;
  VideoSynthWaveformBuffer& operator=(const VideoSynthWaveformBuffer&) = delete;

  // [the writing thread] Without a left channel it is silent. The ages tell how many samples before the end
  // the last two waves of the sound began; -1 when that isn't known.
  template <class T>
  void Write(const T* left, const T* right, int count, float speed, double latestCycleAge,
             double previousCycleAge);
  // [the writing thread] Takes over what another one has got since the last time. Nobody writes there
  // meanwhile.
  void Follow(const VideoSynthWaveformBuffer& other);

  // The last samples, none from before `fromPosition`. With `sync` and where possible, a wave begins at the
  // newest column, so that a steady tone stands still. A speed that makes no sense is that of the last Write.
  // False, and the snapshot stays as it was, when something was written meanwhile.
  bool Read(Snapshot& snapshot, uint64_t fromPosition, bool sync, float speed) const;
  // To be called for each picture; `now` in seconds.
  void UpdateDisplay(DisplayState& state, double now, double sampleRate, int blockFrames, float speed) const;

 private:
  static constexpr uint64_t kSize = 65536;
  struct View;

  // Odd while something is being written. What is written after that is released, what is read before the
  // counter is looked at again is acquired, so a reader that saw anything new finds the counter changed.
  std::atomic<uint64_t> mSequence{0};
  std::atomic<uint64_t> mWritePosition{0};
  std::atomic<float> mSpeed{1};
  std::atomic<double> mLatestCycleStart{-1}, mPreviousCycleStart{-1};
  std::array<std::atomic<int16_t>, kSize> mEntries{};
};

// The sounds that can be seen side by side.
struct VideoSynthWaves {
  static constexpr int kBlocks = 8, kTracks = 16;
  std::array<VideoSynthWaveformBuffer, kBlocks> blocks;
  std::array<VideoSynthWaveformBuffer, kTracks> tracks;

  void Follow(const VideoSynthWaves& others) {
    for (int b = 0; b < kBlocks; ++b) blocks[b].Follow(others.blocks[b]);
    for (int t = 0; t < kTracks; ++t) tracks[t].Follow(others.tracks[t]);
  }
};

// The value between two samples, without tones that weren't there. Takes 32 samples; `fraction` of the way
// from the 16th to the 17th, below 1.
namespace VideoWaveformInterpolation {
constexpr int kTaps = 32;
float Interpolate(const float* samples, float fraction);
}  // namespace VideoWaveformInterpolation
