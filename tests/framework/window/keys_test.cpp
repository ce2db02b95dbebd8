/*
 * Checks that KeyPressOf takes the virtual key from the letter that the layout writes, or from the
 * key's place when the letter is of another alphabet, and that place ignores the layout.
 */
#include "framework/window/keys.h"

#include <SDL.h>
#include <gtest/gtest.h>

namespace iplug::igraphics {
namespace {

TEST(Keys, LettersAreThoseOfTheKeyboardOrLieInTheirPlace) {
  const struct {
    SDL_Scancode place;
    SDL_Keycode letter;
    int vk;
  } kCases[] = {{SDL_SCANCODE_A, 'a', 'A'},
                {SDL_SCANCODE_Y, 'z', 'Z'},    // German
                {SDL_SCANCODE_A, 0x444, 'A'},  // Russian
                {SDL_SCANCODE_2, 0xE9, 0},     // French: a letter in the place of a digit
                {SDL_SCANCODE_UP, SDLK_UP, kVK_UP}};
  for (const auto& [place, letter, vk] : kCases) EXPECT_EQ(KeyPressOf({place, letter, 0, 0}, false).VK, vk);
}

TEST(Keys, TellTheirPlaces) {
  EXPECT_EQ(KeyPressOf({SDL_SCANCODE_Y, 'z', 0, 0}, false).place, 'Y');
  EXPECT_EQ(KeyPressOf({SDL_SCANCODE_W, ',', 0, 0}, false).place, 'W');
  // On the US layout this place holds no letter, so the s doesn't count.
  EXPECT_EQ(KeyPressOf({SDL_SCANCODE_SEMICOLON, 's', 0, 0}, false).place, 0);
}

}  // namespace
}  // namespace iplug::igraphics
