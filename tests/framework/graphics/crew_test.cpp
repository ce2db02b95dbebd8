#include "framework/graphics/crew.h"

#include <gtest/gtest.h>

#include <new>

namespace iplug::igraphics {
namespace {

// A picture that finds no memory costs a frame, and never the program around the editor.
TEST(Crew, WhatAPieceThrowsReachesTheCallerOnceAllHaveEnded) {
  Crew crew;
  for (int i = 0; i < 300; ++i) {
    std::atomic<int> inside{0};
    const auto fail = [&](int) {
      ++inside;
      std::this_thread::yield();
      --inside;
      throw std::bad_alloc();
    };
    EXPECT_THROW(crew.Do(50, fail), std::bad_alloc);
    EXPECT_EQ(inside, 0);
  }
  std::atomic<int> done = 0;
  for (const int count : {0, 1, 50}) crew.Do(count, [&](int) { ++done; });
  EXPECT_EQ(done, 51);
}

}  // namespace
}  // namespace iplug::igraphics
