#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8. Numbers use the dot, whatever the user's language.

// As short as six digits allow: "1740", "0.5", "1e-07".
std::string NumberText(double value);
std::string FixedText(double value, int decimals);

// The number at the start of the text, behind blanks; what follows it goes to `rest`. Nothing when there is
// none, or none that is finite and fits.
std::optional<double> ReadNumber(std::string_view text, std::string_view* rest = nullptr);
std::optional<int> ReadInteger(std::string_view text, std::string_view* rest = nullptr);

// Without blanks, tabs and line ends at both sides.
std::string_view Trim(std::string_view text);
// Only A to Z change, so names compare alike everywhere.
std::string LowerAscii(std::string_view text);

// The longest beginning of at most so many bytes that doesn't end within a character.
std::string_view CutUtf8(std::string_view text, size_t bytes);
// Text from a file that doesn't tell its alphabet: what is no UTF-8 is read as Latin-1.
std::string ToUtf8(std::string_view text);

// The wanted name, or the first one with a number that isn't taken: "Lead", "Lead 2", "Lead 3". Never longer
// than `longest` bytes.
std::string FreeName(std::string_view wanted, const std::function<bool(const std::string&)>& isTaken,
                     size_t longest = std::string::npos);

// The order in which people look for names: "Bass 2" before "Bass 10", capitals like small letters.
// -1, 0 or 1; 0 only for equal texts.
int NaturalCompare(std::string_view a, std::string_view b);

// Those that a message can hold, one a line, and how many more there are.
std::string FirstOf(const std::vector<std::string>& sentences);

// A new random identifier, as in "3f2504e0-4f89-41d3-9a0c-0305e82c3301".
std::string NewUuid();
