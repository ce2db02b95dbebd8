/*
 * Translates keycodes into keysyms, characters and virtual keys. Keyboard::Load copies the
 * server's table, Columns cuts out the row of one key, and KeysymOf picks a column by the
 * modifiers. From the keysym, CharacterOf finds the letter and VirtualKeyOf the key for shortcuts;
 * DeadKeys::Type holds an accent back until the next character. Load has to succeed once before
 * keys have a meaning: until then each row is empty and gives keysym 0.
 */
#include "framework/x11/keyboard.h"

#include <xcb/xcb.h>

#include <algorithm>
#include <string_view>

#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {
namespace {

// Older alphabets have numbers of their own: a page, and a place on it. Blanks have no letter.
struct Page {
  Keysym first;
  std::u32string_view letters;
};
// A letter's position is its keysym minus first, so each gap needs its blank: one too few would
// shift all that follow. For example, 0x6c1 - 0x6a1 is 32, which is the Cyrillic а.
constexpr Page kPages[] = {
    {0x1a1,
     U"Ą˘Ł ĽŚ  ŠŞŤŹ ŽŻ ą˛ł ľśˇ šşťź˝žżŔ  Ă ĹĆ Č Ę Ě  ĎĐŃŇ  Ő  ŘŮ Ű  Ţ ŕ  ă ĺć č ę ě  ďđńň  ő  řů ű  ţ˙"},
    {0x2a1,
     U"Ħ    Ĥ  İ ĞĴ    ħ    ĥ  ı ğĵ        ĊĈ              Ġ  Ĝ    ŬŜ      ċĉ              ġ  ĝ    ŭŝ"},
    {0x3a2, U"ĸŖ ĨĻ   ĒĢŦ      ŗ ĩļ   ēģŧŊ ŋĀ      Į    Ė  Ī ŅŌĶ     Ų   ŨŪ ā      į    ė  ī ņōķ     ų   ũū"},
    {0x6a1,
     U"ђѓёєѕіїјљњћќґўџ№ЂЃЁЄЅІЇЈЉЊЋЌҐЎЏюабцдефгхийклмнопярстужвьызшэщчъЮАБЦДЕФГХИЙКЛМНОПЯРСТУЖВЬЫЗШЭЩЧЪ"},
    {0x7a1, U"ΆΈΉΊΪ ΌΎΫ Ώ  ΅― άέήίϊΐόύϋΰώ     ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣ ΤΥΦΧΨΩ       αβγδεζηθικλμνξοπρσςτυφχψω"},
    {0xce0, U"אבגדהוזחטיךכלםמןנסעףפץצקרשת"},
};

// Each accent with the letters that take it, and what becomes of them.
struct Accent {
  Keysym key;
  char32_t alone;
  // Both run in parallel: the letter at one index becomes the joined one at the same index, so
  // they must be equally long.
  std::u32string_view letters, joined;
};
constexpr Accent kAccents[] = {
    {0xfe50, U'`', U"aeiounAEIOUN", U"àèìòùǹÀÈÌÒÙǸ"},
    {0xfe51, U'´', U"aeiouyclnrszACEILNORSUYZ", U"áéíóúýćĺńŕśźÁĆÉÍĹŃÓŔŚÚÝŹ"},
    {0xfe52, U'^', U"aeioucghjswyAEIOUCGHJSWY", U"âêîôûĉĝĥĵŝŵŷÂÊÎÔÛĈĜĤĴŜŴŶ"},
    {0xfe53, U'~', U"anoiuANOIU", U"ãñõĩũÃÑÕĨŨ"},
    {0xfe55, U'˘', U"aeigouAEIGOU", U"ăĕĭğŏŭĂĔĬĞŎŬ"},
    {0xfe56, U'˙', U"cegzCEGIZ", U"ċėġżĊĖĠİŻ"},
    {0xfe57, U'¨', U"aeiouyAEIOUY", U"äëïöüÿÄËÏÖÜŸ"},
    {0xfe58, U'°', U"auAU", U"åůÅŮ"},
    {0xfe59, U'˝', U"ouOU", U"őűŐŰ"},
    {0xfe5a, U'ˇ', U"cdelnrstzCDELNRSTZ", U"čďěľňřšťžČĎĚĽŇŘŠŤŽ"},
    {0xfe5b, U'¸', U"cstCST", U"çşţÇŞŢ"},
    {0xfe5c, U'˛', U"aeiuAEIU", U"ąęįųĄĘĮŲ"},
};

constexpr Keysym kKeypadFirst = 0xff95, kKeypadLast = 0xff9f;  // keys of the keypad that move the cursor

// Keycodes of the letters, where every keyboard has them.
constexpr struct {
  int first;
  std::string_view letters;
} kRows[] = {{24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};

// Keycode 39 is 1 past the row that starts at 38, hence 'S'. Codes between or beyond the rows give
// 0.
int LetterInPlace(int keycode) {
  for (const auto& [first, letters] : kRows) {
    const int at = keycode - first;
    if (at >= 0 && at < static_cast<int>(letters.size())) return letters[static_cast<size_t>(at)];
  }
  return 0;
}

// Small letters only, Latin and Cyrillic; 0xf7 is the division sign amid them. KeysymOf lets Caps
// Lock act on these alone, so it leaves digits and signs as they are.
bool IsLetter(char32_t c) {
  return (c >= 'a' && c <= 'z') || (c >= 0xe0 && c <= 0xfe && c != 0xf7) || (c >= 0x430 && c <= 0x45f);
}

}  // namespace

// Columns 0 and 1 are a key without and with Shift, 2 and 3 the same in the second layout, and the next four
// what AltGr adds to both.
Keysym KeysymOf(std::span<const Keysym> columns, uint16_t modifiers) {
  const bool shift = modifiers & XCB_MOD_MASK_SHIFT, caps = modifiers & XCB_MOD_MASK_LOCK,
             digits = modifiers & XCB_MOD_MASK_2, altGr = modifiers & XCB_MOD_MASK_5;
  const auto at = [&](size_t column) { return column < columns.size() ? columns[column] : 0; };
  // Bits 13 and 14 hold the number of the active layout. The second counts only if this key has
  // something there; otherwise the first one serves.
  size_t first = (modifiers >> 13 & 3) == 1 && at(2) ? 2 : 0;
  // Column 4 or 6. A key without an AltGr meaning keeps its usual one.
  if (altGr && at(first + 4)) first += 4;
  const Keysym plain = at(first), shifted = at(first + 1) ? at(first + 1) : plain;
  // Shift reverses Num Lock: either of them alone gives the shifted column, both together the
  // cursor key.
  if (plain >= kKeypadFirst && plain <= kKeypadLast) return digits != shift ? shifted : plain;
  const bool capital = caps && IsLetter(CharacterOf(plain));
  // Shift and Caps Lock cancel each other on a letter: either alone gives 'A', both give 'a'. On
  // '1' capital is false, so only Shift counts.
  return shift != capital ? shifted : plain;
}

char32_t CharacterOf(Keysym keysym) {
  if ((keysym >= 0x20 && keysym <= 0x7e) || (keysym >= 0xa0 && keysym <= 0xff)) return keysym;
  // Unicode characters are offset by 0x1000000: 0x10020ac is U+20AC.
  if (keysym >= 0x1000100 && keysym <= 0x110ffff) return keysym - 0x1000000;
  // The same offset fits them all: 0xffb0 becomes 0x30, the character '0'.
  if (keysym >= 0xffaa && keysym <= 0xffb9) return keysym - 0xff80;  // the keypad's digits and signs
  if (keysym == 0xffbd) return U'=';
  if (keysym == 0x20ac) return U'€';
  for (const auto& [first, letters] : kPages) {
    if (keysym < first || keysym >= first + letters.size()) continue;
    const char32_t letter = letters[keysym - first];
    return letter == U' ' ? 0 : letter;
  }
  return 0;
}

int VirtualKeyOf(Keysym keysym) {
  if (keysym >= 'a' && keysym <= 'z') return static_cast<int>(keysym) - 32;
  if ((keysym >= 'A' && keysym <= 'Z') || (keysym >= '0' && keysym <= '9')) return static_cast<int>(keysym);
  if (keysym >= 0xffbe && keysym <= 0xffc9) return kVK_F1 + static_cast<int>(keysym - 0xffbe);
  switch (keysym) {
    case 0xff08:
      return kVK_BACK;
    case 0xff09:
    case 0xfe20:  // with Shift
      return kVK_TAB;
    case 0xff0d:
    case 0xff8d:
      return kVK_RETURN;
    case 0xff1b:
      return kVK_ESCAPE;
    case ' ':
      return kVK_SPACE;
    case 0xff55:
    case 0xff9a:
      return kVK_PRIOR;
    case 0xff56:
    case 0xff9b:
      return kVK_NEXT;
    case 0xff50:
    case 0xff95:
      return kVK_HOME;
    case 0xff57:
    case 0xff9c:
      return kVK_END;
    case 0xff51:
    case 0xff96:
      return kVK_LEFT;
    case 0xff52:
    case 0xff97:
      return kVK_UP;
    case 0xff53:
    case 0xff98:
      return kVK_RIGHT;
    case 0xff54:
    case 0xff99:
      return kVK_DOWN;
    case 0xff63:
    case 0xff9e:
      return kVK_INSERT;
    case 0xffff:
    case 0xff9f:
      return kVK_DELETE;
    default:
      return 0;
  }
}

// No entry of kAccents has the key 0, so without a pending accent held is the end of the table.
std::u32string DeadKeys::Type(Keysym keysym) {
  const auto accentOf = [](Keysym key) {
    return std::find_if(std::begin(kAccents), std::end(kAccents),
                        [&](const Accent& a) { return a.key == key; });
  };
  const Accent* held = accentOf(mAccent);
  const Accent* next = accentOf(keysym);
  if (next != std::end(kAccents)) {
    // A different accent takes the place of the held one, which is then written alone.
    mAccent = mAccent == keysym ? 0 : keysym;  // twice writes it alone
    return held == std::end(kAccents) ? U"" : std::u32string(1, held->alone);
  }
  const char32_t letter = CharacterOf(keysym);
  // The accent stays pending here, so that an acute, then Shift, then E still gives É.
  if (letter == 0) return {};  // Shift and the like
  mAccent = 0;
  if (held == std::end(kAccents)) return std::u32string(1, letter);
  const size_t at = held->letters.find(letter);
  // After an acute, 'e' is found at index 1 and gives é.
  if (at != std::u32string_view::npos) return std::u32string(1, held->joined[at]);
  // A letter that doesn't take the accent follows it, so an acute and q write both. A blank yields
  // just the accent.
  return letter == U' ' ? std::u32string(1, held->alone) : std::u32string{held->alone, letter};
}

void Keyboard::Load(xcb_connection_t* connection) {
  const xcb_setup_t* setup = xcb_get_setup(connection);
  const auto count = static_cast<uint8_t>(setup->max_keycode - setup->min_keycode + 1);
  const auto cookie = xcb_get_keyboard_mapping(connection, setup->min_keycode, count);
  const Reply<xcb_get_keyboard_mapping_reply_t> reply(
      xcb_get_keyboard_mapping_reply(connection, cookie, nullptr));
  // The former table stays in use when the server doesn't answer.
  if (!reply) return;
  const xcb_keysym_t* keysyms = xcb_get_keyboard_mapping_keysyms(reply.get());
  // Copied, because the reply frees its memory at the end of this method.
  mTable.assign(keysyms, keysyms + xcb_get_keyboard_mapping_keysyms_length(reply.get()));
  mFirst = setup->min_keycode;
  mColumns = reply->keysyms_per_keycode;
}

std::span<const Keysym> Keyboard::Columns(uint8_t keycode) const {
  // With a first keycode of 8 and 7 columns, key 38 starts at 30 * 7 = 210. A key outside the
  // table gets an empty row, which KeysymOf reads as 0.
  const int at = (keycode - mFirst) * mColumns;
  if (at < 0 || at + mColumns > static_cast<int>(mTable.size())) return {};
  return std::span(mTable).subspan(static_cast<size_t>(at), static_cast<size_t>(mColumns));
}

IKeyPress Keyboard::KeyPress(uint8_t keycode, uint16_t modifiers) const {
  const Keysym keysym = At(keycode, modifiers);
  IKeyPress key;
  key.VK = VirtualKeyOf(keysym);
  // Lets shortcuts work in other alphabets: where keycode 38 writes ф, the key is still 'A'. Plain
  // ASCII signs without a virtual key keep 0.
  if (key.VK == 0 && CharacterOf(keysym) > 0x7f) key.VK = LetterInPlace(keycode);
  key.S = modifiers & XCB_MOD_MASK_SHIFT;
  key.C = modifiers & XCB_MOD_MASK_CONTROL;
  key.A = modifiers & XCB_MOD_MASK_1;
  return key;
}

}  // namespace iplug::igraphics::x11
