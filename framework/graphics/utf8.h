#pragma once

#include <string>
#include <string_view>

namespace iplug::igraphics {

// Takes the next character from the front of a text that isn't empty. A byte that is no part of one counts as
// a character of its own, U+FFFD.
char32_t TakeCharacter(std::string_view& text);

int CountCharacters(std::string_view text);
// Byte position of the n-th character; the text's size when there are fewer.
size_t BytePosition(std::string_view text, int character);
void AppendCharacter(std::string& text, char32_t character);
// The same text with every stray byte replaced, so that it can be shown and edited.
std::string ValidText(std::string_view text);
// At most `maximum` characters: longer texts end in "..." within them.
std::string GetTruncatedItemText(std::string_view text, int maximum);

}  // namespace iplug::igraphics
