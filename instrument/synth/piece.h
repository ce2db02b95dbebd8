#pragma once

// Blocks render in pieces, cut at fixed places of the running sample count, so that the length of a buffer
// can't be heard. All rows of a piece hold one float per frame.
inline constexpr int kPieceFrames = 128;
inline constexpr int kNumSynthBlocks = 8;

// The room behind the last frame lets loops over groups of frames begin anywhere.
struct alignas(32) Row {
  float v[kPieceFrames + 8];

  operator float*() { return v; }
  operator const float*() const { return v; }
};

struct SongClock {
  double beat = 0;  // of the first frame
  double tempo = 120;
  bool running = false;
  double wrapped = 0;  // beats that loops have taken back since the start

  // A clock that never runs backwards at the end of a loop.
  double RunningBeat() const { return beat + wrapped; }
  double BeatsPerSecond() const { return tempo > 10 ? tempo / 60 : 2; }
};
