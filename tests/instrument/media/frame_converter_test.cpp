/*
 * Converts a picture of known 10 bit HLG colours at two sizes and compares it with what
 * BrightColours makes of the same colours, one pixel at a time. NumbersOf feeds both the picture
 * and the expectation, so the two sides can't drift apart. A difference of one step in a byte is
 * allowed for rounding.
 */
#include "instrument/media/films/frame_converter.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>

extern "C" {
#include <libavutil/frame.h>
}

namespace {

constexpr int kWhite = 1023;

// What a film holds in a row: each has another red.
std::array<int, 3> NumbersOf(int row, int rows) {
  return {kWhite * row / rows, 300, 100};
}

OwnedFrame BrightPicture(int width, int height) {
  OwnedFrame picture(av_frame_alloc());
  picture->width = width;
  picture->height = height;
  picture->format = AV_PIX_FMT_GBRP10;
  picture->color_trc = AVCOL_TRC_ARIB_STD_B67;
  picture->color_primaries = AVCOL_PRI_BT2020;
  av_frame_get_buffer(picture.get(), 0);
  constexpr int kPlanes[] = {2, 0, 1};  // of red, green and blue
  for (int y = 0; y < height; ++y) {
    for (int c = 0; c < 3; ++c) {
      const int plane = kPlanes[c];
      // linesize counts bytes and may be more than the width needs, so the offset is added before
      // the cast to 16 bit numbers.
      auto* row = reinterpret_cast<uint16_t*>(picture->data[plane] + ptrdiff_t{y} * picture->linesize[plane]);
      std::fill_n(row, width, static_cast<uint16_t>(NumbersOf(y, height)[static_cast<size_t>(c)]));
    }
  }
  return picture;
}

TEST(FrameConverter, ABrightPictureHasItsColoursInEachRowHoweverManyShareTheWork) {
  const BrightColours colours(Brightness::kHlg, true);
  for (const auto& [width, height] : {std::pair(66, 38), std::pair(1922, 1082)}) {
    SCOPED_TRACE(width);
    FrameConverter converter(width, height, kUpright);
    VelmoraVideoMedia::Frame frame;
    ASSERT_TRUE(converter.Convert(*BrightPicture(width, height), frame));
    ASSERT_EQ(frame.pixels.size(), size_t{4} * width * height);
    int worst = 0;
    for (int y = 0; y < height; ++y) {
      uint16_t source[3];
      // Spreads 10 bits over 16: 300 becomes 300 * 65535 / 1023 = 19218.
      for (size_t c = 0; c < 3; ++c)
        source[c] = static_cast<uint16_t>(NumbersOf(y, height)[c] * 65535 / kWhite);
      uint8_t expected[4];
      colours.Convert({source, source + 1, source + 2}, 1, expected);
      // A row has a single colour, so its ends speak for it; 66 and 1922 both leave two pixels
      // over after blocks of 64.
      for (const int x : {0, width - 1}) {
        const uint8_t* pixel = &frame.pixels[size_t{4} * (static_cast<size_t>(y) * width + x)];
        for (int c = 0; c < 4; ++c) worst = std::max(worst, std::abs(pixel[c] - expected[c]));
      }
    }
    EXPECT_LE(worst, 1);
  }
}

}  // namespace
