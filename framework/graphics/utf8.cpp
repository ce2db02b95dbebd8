/*
 * Decodes and encodes UTF-8. Counting, finding positions and repairing text all step through
 * TakeCharacter, so they agree on what one character is, even among stray bytes.
 */
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {

char32_t TakeCharacter(std::string_view& text) {
  constexpr char32_t kStray = 0xFFFD;
  const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  const unsigned lead = byte(0);
  // 0x80 to 0xBF only continue a character, and 0xC0 and 0xC1 could only begin needlessly long
  // forms, so neither may lead.
  const size_t length = lead < 0x80   ? 1
                        : lead < 0xC2 ? 0
                        : lead < 0xE0 ? 2
                        : lead < 0xF0 ? 3
                        : lead < 0xF5 ? 4
                                      : 0;
  if (length == 1) {
    text.remove_prefix(1);
    return lead;
  }
  if (length == 0 || text.size() < length) {
    text.remove_prefix(1);
    return kStray;
  }
  // Keeps the lead's payload bits: 0x1F for two bytes, 0x0F for three, 0x07 for four. C3 A9 gives
  // 3, then 3 << 6 | 0x29, which is 0xE9.
  char32_t character = lead & (0xFFu >> (length + 1));
  for (size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) {
      // Only the lead is dropped, since the byte that didn't fit may begin a character itself.
      text.remove_prefix(1);
      return kStray;
    }
    character = character << 6 | (byte(i) & 0x3F);
  }
  const bool tooLong = (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
  // Also refuses surrogates and forms longer than needed, such as E0 80 80 for zero.
  if (tooLong || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) {
    text.remove_prefix(1);
    return kStray;
  }
  text.remove_prefix(length);
  return character;
}

int CountCharacters(std::string_view text) {
  int count = 0;
  for (; !text.empty(); ++count) TakeCharacter(text);
  return count;
}

size_t BytePosition(std::string_view text, int character) {
  const size_t size = text.size();
  for (; character > 0 && !text.empty(); --character) TakeCharacter(text);
  return size - text.size();
}

void AppendCharacter(std::string& text, char32_t c) {
  const auto add = [&](char32_t byte) { text += static_cast<char>(byte); };
  if (c < 0x80) {
    add(c);
  } else if (c < 0x800) {
    add(0xC0 | c >> 6);
    add(0x80 | (c & 0x3F));
  } else if (c < 0x10000) {
    add(0xE0 | c >> 12);
    add(0x80 | (c >> 6 & 0x3F));
    add(0x80 | (c & 0x3F));
  } else {
    add(0xF0 | c >> 18);
    add(0x80 | (c >> 12 & 0x3F));
    add(0x80 | (c >> 6 & 0x3F));
    add(0x80 | (c & 0x3F));
  }
}

std::string ValidText(std::string_view text) {
  std::string valid;
  valid.reserve(text.size());
  while (!text.empty()) AppendCharacter(valid, TakeCharacter(text));
  return valid;
}

std::string GetTruncatedItemText(std::string_view text, int maximum) {
  if (CountCharacters(text) <= maximum) return std::string(text);
  // With a maximum of 10, seven characters stay in front of the dots.
  return std::string(text.substr(0, BytePosition(text, maximum - 3))) + "...";
}

}  // namespace iplug::igraphics
