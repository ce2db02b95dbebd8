/*
 * Checks the size the main window opens with, on a first start from the screen alone and later
 * from the settings. Width and height are in units that scale turns into pixels.
 */
#include "app/window/main_window.h"

#include <gtest/gtest.h>

#include "instrument/core/settings.h"

namespace {

TEST(MainWindow, TheFirstOneCanBeReadAndFitsTheScreen) {
  // The tighter side sets the scale: 1040 / 1154 = 0.9012, 1024 / 1740 = 0.5885. For 700 the 0.607
  // is raised to 0.75 and the height becomes 700 / 0.75 = 933; a width of 1024 has no room for
  // that, as 1740 * 0.75 = 1305.
  const struct {
    int screenWidth, screenHeight;
    float factor, scale;
    int width, height;
  } cases[] = {{3840, 2160, 1, 1, 1740, 1154},
               {3840, 2115, 2, 1.8328f, 1740, 1154},
               {1920, 1040, 1, 0.9012f, 1740, 1154},
               {1366, 700, 1, 0.75f, 1740, 933},  // lower, since smaller letters couldn't be read
               {1024, 740, 1, 0.5885f, 1740, 1154}};
  for (const auto& c : cases) {
    const WindowSize size = FirstWindowSize(c.screenWidth, c.screenHeight, c.factor);
    EXPECT_NEAR(size.scale, c.scale, 0.001) << c.screenWidth;
    EXPECT_NEAR(size.width, c.width, 1) << c.screenWidth;
    EXPECT_NEAR(size.height, c.height, 1) << c.screenWidth;
  }
}

TEST(MainWindow, ALaterOneIsAsItWasUnlessTheScreenIsSmallerNow) {
  Settings settings;
  settings.width = 1500;
  settings.height = 900;
  settings.scale = 1;
  const WindowSize same = LastWindowSize(settings, 1920, 1080), smaller = LastWindowSize(settings, 1280, 720);
  EXPECT_EQ(same.width, 1500);
  // 130 more than the saved height.
  EXPECT_EQ(same.height, 1030);
  EXPECT_EQ(smaller.width, 1280);
  EXPECT_EQ(smaller.height, 720);
}

}  // namespace
