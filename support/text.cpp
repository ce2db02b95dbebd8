/*
 * Turns numbers into text and back, cuts and converts UTF-8, and makes and orders names, none of
 * it depending on the locale. Both number readers share one template that skips blanks and hands
 * back what it didn't read; WithoutNumber uses that remainder to tell whether a name's ending is
 * nothing but a number. FreeName builds on this and on CutUtf8. The functions keep nothing between
 * calls.
 */
#include "support/text.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <random>

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}
unsigned char Lower(char c) {
  return static_cast<unsigned char>(c >= 'A' && c <= 'Z' ? c + 32 : c);
}

template <class T>
std::optional<T> Read(std::string_view text, std::string_view* rest) {
  // In a text of nothing but blanks the search gives npos; the minimum turns that into the whole
  // length, and the empty rest then fails to parse.
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  // from_chars takes a minus but no plus. The plus of "+-5" stays, so that it fails instead of
  // being read as -5.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  T value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || !std::isfinite(static_cast<double>(value))) return std::nullopt;
  if (rest) *rest = text.substr(end - text.data());
  return value;
}

// A row of digits, taken off the text: its leading zeros are counted, the others are the result.
std::string_view TakeNumber(std::string_view& text, size_t& zeros) {
  // A plain "0" is counted as a leading zero and leaves an empty number, which is shorter than any
  // other and so comes first.
  zeros = 0;
  while (zeros < text.size() && text[zeros] == '0') ++zeros;
  size_t end = zeros;
  while (end < text.size() && IsDigit(text[end])) ++end;
  const std::string_view number = text.substr(zeros, end - zeros);
  text.remove_prefix(end);
  return number;
}

int Sign(int value) {
  return (value > 0) - (value < 0);
}

// "Lead 2" is "Lead" with the number 2; "Summer 1999" is a name of its own.
std::string_view WithoutNumber(std::string_view name, int& number) {
  const size_t blank = name.rfind(' ');
  number = 1;
  if (blank == std::string_view::npos || blank == 0 || !IsDigit(name.back()) || name[blank + 1] == '0')
    return name;
  std::string_view rest;
  const std::optional<int> found = ReadInteger(name.substr(blank + 1), &rest);
  // Only 2 to 99 count as numbering, and nothing may follow the digits: "Lead 2b" remains a whole
  // name.
  if (!found || !rest.empty() || *found < 2 || *found > 99) return name;
  number = *found;
  return name.substr(0, blank);
}

}  // namespace

std::string NumberText(double value) {
  char text[32];
  return {text, std::to_chars(text, text + sizeof(text), value, std::chars_format::general, 6).ptr};
}

std::string FixedText(double value, int decimals) {
  // At most a sign, 309 digits, a dot and 100 places are written, 411 characters, so the
  // conversion can't run out of room.
  char text[512];  // the largest number has 309 digits
  const int places = std::clamp(decimals, 0, 100);
  std::string result(text,
                     std::to_chars(text, text + sizeof(text), value, std::chars_format::fixed, places).ptr);
  const bool zero = result.find_first_not_of("-0.") == std::string::npos;
  if (zero && result[0] == '-') result.erase(0, 1);  // nobody wants to read "-0.0"
  return result;
}

std::optional<double> ReadNumber(std::string_view text, std::string_view* rest) {
  return Read<double>(text, rest);
}
std::optional<int> ReadInteger(std::string_view text, std::string_view* rest) {
  return Read<int>(text, rest);
}

std::string_view Trim(std::string_view text) {
  const size_t start = text.find_first_not_of(kBlanks);
  if (start == std::string_view::npos) return {};
  return text.substr(start, text.find_last_not_of(kBlanks) + 1 - start);
}

std::string LowerAscii(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = static_cast<char>(Lower(c));
  return result;
}

std::string_view CutUtf8(std::string_view text, size_t bytes) {
  if (text.size() <= bytes) return text;
  const auto continues = [&](size_t at) { return (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80; };
  // The cut moves only when the first byte left out continues a character, and then back to where
  // that character starts: "aé" has 3 bytes, and cut to 2 it becomes "a". Three steps are enough,
  // as a character has at most 4 bytes.
  size_t end = bytes;
  while (end > 0 && bytes - end < 3 && continues(end)) --end;
  return text.substr(0, continues(end) ? bytes : end);  // no such text at all: any cut will do
}

std::string ToUtf8(std::string_view text) {
  bool isUtf8 = true;
  for (size_t at = 0; at < text.size() && isUtf8;) {
    const int ones = std::countl_one(static_cast<uint8_t>(text[at++]));
    // The leading one bits give the length of a character: none for ASCII, 2 to 4 for a longer
    // one. Exactly one marks a continuation byte, which can't come first.
    isUtf8 = ones != 1 && ones <= 4;
    for (int i = 1; i < ones && isUtf8; ++i, ++at)
      isUtf8 = at < text.size() && std::countl_one(static_cast<uint8_t>(text[at])) == 1;
  }
  if (isUtf8) return std::string(text);
  std::string result;
  for (const char c : text) {
    const auto code = static_cast<uint8_t>(c);
    // Latin-1 codes are the first 256 of Unicode, so two bytes hold any of the upper half: 0xE9
    // becomes 0xC3 0xA9.
    if (code >= 0x80) result += static_cast<char>(0xC0 | code >> 6);
    result += static_cast<char>(code < 0x80 ? code : 0x80 | (code & 0x3F));
  }
  return result;
}

std::string FreeName(std::string_view wanted, const std::function<bool(const std::string&)>& isTaken,
                     size_t longest) {
  std::string name(CutUtf8(wanted, longest));
  int number = 1;
  // Counting goes on from a number that the name already has: when "Lead 2" is taken, "Lead 3" is
  // tried next, not "Lead 2 2".
  const std::string base(WithoutNumber(name, number));
  while (isTaken(name)) {
    const std::string ending = " " + std::to_string(++number);
    // The base gives way to the ending: with 6 bytes allowed, "Lead 9" is followed by "Lea 10".
    name = std::string(CutUtf8(base, longest - std::min(longest, ending.size()))) + ending;
  }
  return name;
}

int NaturalCompare(std::string_view a, std::string_view b) {
  std::string_view restA = a, restB = b;
  int zeros = 0;  // "a1" before "a01", if nothing else tells them apart
  while (!restA.empty() && !restB.empty()) {
    if (IsDigit(restA[0]) && IsDigit(restB[0])) {
      size_t zerosA, zerosB;
      const std::string_view numberA = TakeNumber(restA, zerosA), numberB = TakeNumber(restB, zerosB);
      // Without leading zeros the longer row of digits is the larger number, and rows of equal
      // length compare as text. Nothing is converted, so no number is too long.
      if (numberA.size() != numberB.size()) return numberA.size() > numberB.size() ? 1 : -1;
      if (const int order = numberA.compare(numberB)) return Sign(order);
      if (zeros == 0) zeros = (zerosA > zerosB) - (zerosA < zerosB);
    } else {
      if (const int order = Lower(restA[0]) - Lower(restB[0])) return Sign(order);
      restA.remove_prefix(1);
      restB.remove_prefix(1);
    }
  }
  if (restA.empty() != restB.empty()) return restB.empty() ? 1 : -1;
  // Texts that differ only in capitals get here as equals; comparing their bytes keeps 0 for
  // identical ones.
  return zeros ? zeros : Sign(a.compare(b));
}

std::string FirstOf(const std::vector<std::string>& sentences) {
  constexpr size_t kMost = 5;
  std::string text;
  for (size_t i = 0; i < std::min(sentences.size(), kMost); ++i) text += (i ? "\n" : "") + sentences[i];
  if (sentences.size() > kMost) text += "\nAnd " + std::to_string(sentences.size() - kMost) + " more.";
  return text;
}

std::string NewUuid() {
  static constexpr char kHex[] = "0123456789abcdef";
  std::random_device random;
  std::string text = "xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx";
  for (char& c : text) {
    if (c == 'x') c = kHex[random() % 16];
    if (c == 'y') c = kHex[8 + random() % 4];
  }
  return text;
}
