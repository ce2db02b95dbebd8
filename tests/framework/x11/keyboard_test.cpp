/*
 * Checks what keys write and which paths a list of dropped addresses yields, with plain values and
 * no window. DeadKeys remembers an accent from one Type call to the next, so the order of those
 * calls matters.
 */
#include "framework/x11/keyboard.h"

#include <gtest/gtest.h>
#include <xcb/xproto.h>

#include "framework/x11/drop_target.h"
#include "framework/x11/work_area.h"

using namespace iplug;
using namespace iplug::igraphics;
using namespace iplug::igraphics::x11;

namespace {

constexpr uint16_t kShift = XCB_MOD_MASK_SHIFT, kCaps = XCB_MOD_MASK_LOCK, kDigits = XCB_MOD_MASK_2,
                   kAltGr = XCB_MOD_MASK_5, kSecondLayout = 1 << 13;

TEST(Keyboard, WritesWhatIsPrintedOnTheKeys) {
  // The entries come in pairs, without and with Shift: two for the first layout, two for the
  // second, then AltGr. Caps Lock works on the letter but not on the digit, and Shift undoes it.
  const Keysym q[] = {'q', 'Q', 0x6ca, 0x6ea, '@', 0, 0, 0};  // German and Russian, AltGr writes @
  const Keysym one[] = {'1', '!'}, keypadSeven[] = {0xff95, 0xffb7};
  const struct {
    std::span<const Keysym> key;
    uint16_t held;
    char32_t character;
  } cases[] = {{q, 0, U'q'},
               {q, kShift, U'Q'},
               {q, kCaps, U'Q'},
               {q, kShift | kCaps, U'q'},
               {q, kAltGr, U'@'},
               {q, kSecondLayout, U'й'},
               {q, kSecondLayout | kShift, U'Й'},
               {one, kCaps, U'1'},
               {one, kShift, U'!'},
               {keypadSeven, kDigits, U'7'},
               {keypadSeven, 0, 0}};
  for (const auto& [key, held, character] : cases)
    EXPECT_EQ(CharacterOf(KeysymOf(key, held)), character) << key[0] << " with " << held;
}

TEST(Keyboard, KnowsTheLettersOfOtherAlphabets) {
  // 0x100011b is 0x1000000 plus the code point 0x11b. Return, 0xff0d, writes no character and
  // gives 0.
  const std::pair<Keysym, char32_t> cases[] = {
      {0x1b1, U'ą'}, {0x1fe, U'ţ'}, {0x2fe, U'ŝ'}, {0x3fe, U'ū'},     {0x6df, U'Ъ' + 32},
      {0x7f9, U'ω'}, {0xcfa, U'ת'}, {0xe4, U'ä'},  {0x100011b, U'ě'}, {0xff0d, 0}};
  for (const auto& [key, letter] : cases) EXPECT_EQ(CharacterOf(key), letter) << std::hex << key;
}

TEST(Keyboard, AccentsWaitForTheirLetter) {
  constexpr Keysym kCircumflex = 0xfe52, kShiftKey = 0xffe1;
  DeadKeys keys;
  EXPECT_EQ(keys.Type(kCircumflex), U"");
  // A key that writes nothing leaves the accent waiting.
  EXPECT_EQ(keys.Type(kShiftKey), U"");
  EXPECT_EQ(keys.Type('E'), U"Ê");
  EXPECT_EQ(keys.Type('E'), U"E");
  keys.Type(kCircumflex);
  EXPECT_EQ(keys.Type(' '), U"^");
  keys.Type(kCircumflex);
  // No single character joins these two, so they come one after the other. The same accent twice
  // writes one and ends the wait.
  EXPECT_EQ(keys.Type('x'), U"^x");
  keys.Type(kCircumflex);
  EXPECT_EQ(keys.Type(kCircumflex), U"^");
  EXPECT_EQ(keys.Type('a'), U"a");
}

TEST(DroppedPaths, AreLocalFilesAndLinks) {
  // A percent sign without two hex digits stays, the name of the machine is dropped, and links
  // keep their escapes.
  const std::vector<std::string> expected = {"/home/me/Drum loop.wav", "/tmp/50%", "/x", "https://a.b/c%20d"};
  EXPECT_EQ(DroppedPaths("# files\r\nfile:///home/me/Drum%20loop.wav\r\nfile://machine/tmp/50%\r\n"
                         "file:/x\r\nmailto:me\r\nhttps://a.b/c%20d\r\n"),
            expected);
}

}  // namespace
