/*
 * Carries UTF-8 text into the host's fixed arrays and back, and closes each text it writes with a
 * zero inside the array, whose size must be at least one.
 */
#include "framework/vst3/interface.h"

#include <cstring>

#include "framework/graphics/utf8.h"

namespace iplug::vst3 {

using igraphics::AppendCharacter;
using igraphics::TakeCharacter;

void WriteText(std::string_view text, int16_t* target, size_t size) {
  size_t at = 0;
  while (!text.empty()) {
    const char32_t c = TakeCharacter(text);
    // One unit stays free for the zero: with four units and two taken, a pair no longer fits.
    if (at + (c > 0xffff ? 2 : 1) >= size) break;
    if (c > 0xffff) {
      // U+1F600 becomes 0xD83D, 0xDE00.
      target[at++] = static_cast<int16_t>(0xd800 + ((c - 0x10000) >> 10));
      target[at++] = static_cast<int16_t>(0xdc00 + (c & 0x3ff));
    } else {
      target[at++] = static_cast<int16_t>(c);
    }
  }
  target[at] = 0;
}

std::string ReadText(const int16_t* text, size_t size) {
  std::string result;
  for (size_t i = 0; i < size && text[i] != 0; ++i) {
    char32_t c = static_cast<uint16_t>(text[i]);
    if (c >= 0xd800 && c < 0xdc00 && i + 1 < size && (text[i + 1] & 0xfc00) == 0xdc00)
      c = 0x10000 + ((c & 0x3ff) << 10) + (static_cast<uint16_t>(text[++i]) & 0x3ff);
    AppendCharacter(result, c);
  }
  return result;
}

void WriteText(std::string_view text, char* target, size_t size) {
  // A cut moves back while the first byte left out continues a character, so a two-byte character
  // with one byte of room is dropped whole.
  size_t length = std::min(text.size(), size - 1);
  while (length > 0 && length < text.size() && (text[length] & 0xC0) == 0x80) --length;
  std::memcpy(target, text.data(), length);
  target[length] = 0;
}

}  // namespace iplug::vst3
