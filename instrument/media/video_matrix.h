#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "instrument/media/video_media.h"
#include "instrument/media/video_synth_waveform.h"

// What the video synth looks like, in the window and in films: a field for each source.

struct MatrixColour {
  uint8_t red, green, blue;
};
inline constexpr MatrixColour kMatrixGround{7, 10, 18}, kMatrixCentre{35, 52, 65};
inline constexpr MatrixColour kBlockTrace{65, 220, 200}, kTrackTrace{100, 185, 245};

// Fields of one picture, row by row. Those of the last row share its width.
std::vector<VelmoraVideoMedia::MatrixCell> MatrixCells(int count, int width, int height);
void ClearMatrix(VelmoraVideoMedia::Frame& canvas);

// Draws the trace of a sound, and the line of silence behind it, over what is there. Lines have a width in
// pixels. Keeps its memory from one trace to the next. One thread at a time.
class TracePainter {
 public:
  void Draw(VelmoraVideoMedia::Frame& canvas, const VelmoraVideoMedia::MatrixCell& cell,
            const VideoSynthWaveformBuffer::Snapshot& wave, MatrixColour colour, float lineWidth);

 private:
  // How far up and down a shape reaches. Rows count from the top.
  struct Span {
    float top, bottom;
  };
  static constexpr int kStrip = 16;  // columns of pixels that are drawn together
  using Covers = std::array<float, kStrip>;

  void FindSpans(const VideoSynthWaveformBuffer::Snapshot& wave, int width, int height);
  void Widen(float lineWidth);
  void DrawStrip(VelmoraVideoMedia::Frame& canvas, const VelmoraVideoMedia::MatrixCell& cell, int left,
                 MatrixColour colour);

  std::vector<Span> mSpans,
      mWide;                   // of the bare line, and of the drawn one; several for each column of pixels
  std::vector<Covers> mCover;  // of a strip, as differences from row to row; all 0 between two strips
};
