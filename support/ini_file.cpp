/*
 * Keeps a settings file as a list of raw lines and interprets them only when a key is looked up,
 * which is how comments and unknown lines survive an edit. Getters and setters share Find, which
 * gives either the key's line or the place for a new one. EditIniFile reads, edits and writes in
 * one go; nothing here locks the file against another writer in between.
 */
#include "support/ini_file.h"

#include <algorithm>

#include "support/files.h"
#include "support/text.h"

namespace {

constexpr uint64_t kLargestFile = 4 << 20;

// The value, if the line has this key.
std::optional<std::string_view> ValueOf(std::string_view line, std::string_view key) {
  // Only the first equals sign divides: "a=b=c" is the key "a" with the value "b=c".
  const size_t equals = line.find('=');
  if (equals == std::string_view::npos || Trim(line.substr(0, equals)) != key) return std::nullopt;
  return Trim(line.substr(equals + 1));
}

}  // namespace

std::optional<std::string_view> IniFile::SectionName(std::string_view line) {
  line = Trim(line);
  const size_t end = line.find(']');
  if (line.empty() || line[0] != '[' || end == std::string_view::npos) return std::nullopt;
  return line.substr(1, end - 1);
}

IniFile IniFile::FromText(std::string_view text) {
  IniFile file;
  while (!text.empty()) {
    // Without a line feed at the end, the rest of the text is the last line. ToText ends each line
    // with a line feed, so "a\r\nb" comes back as "a\nb\n".
    const size_t end = text.find('\n');
    std::string_view line = text.substr(0, end);
    if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
    file.mLines.emplace_back(line);
    text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  }
  return file;
}

std::string IniFile::ToText() const {
  std::string text;
  for (const std::string& line : mLines) text += line + "\n";
  return text;
}

// Walks through all lines and stops at the first match. Otherwise place.line ends up behind the
// last line of the section that isn't blank: with "[a]", "x=1", "", "[b]", a new key of "a" goes
// to index 2, before the blank line. A section that appears twice is searched in both parts, and a
// new key goes into the later one.
IniFile::Place IniFile::Find(std::string_view section, std::string_view key) const {
  Place place{mLines.size(), false, section.empty()};
  bool inside = section.empty();  // keys above the first section belong to the empty one
  if (inside) place.line = 0;
  for (size_t i = 0; i < mLines.size(); ++i) {
    if (const auto name = SectionName(mLines[i])) {
      inside = *name == section;
      if (inside) place.sectionFound = true;
    } else if (inside && ValueOf(mLines[i], key)) {
      return {i, true, true};
    }
    if (inside && !Trim(mLines[i]).empty()) place.line = i + 1;  // blank lines stay between sections
  }
  return place;
}

std::optional<std::string> IniFile::GetText(std::string_view section, std::string_view key) const {
  const Place place = Find(section, key);
  if (!place.found) return std::nullopt;
  // Find sets `found` only where ValueOf matched this line and key, so there is a value to take.
  return std::string(*ValueOf(mLines[place.line], key));
}

std::optional<int> IniFile::GetInteger(std::string_view section, std::string_view key) const {
  const auto text = GetText(section, key);
  return text ? ReadInteger(*text) : std::nullopt;
}

void IniFile::SetText(std::string_view section, std::string_view key, std::string_view value) {
  std::string line = std::string(key) + "=" + std::string(value);
  // A line break in a value would become a line of its own at the next reading, perhaps another
  // key or section.
  std::replace_if(
      line.begin(), line.end(), [](char c) { return c == '\n' || c == '\r' || c == '\0'; }, ' ');
  const Place place = Find(section, key);
  if (place.found) {
    mLines[place.line] = std::move(line);
    return;
  }
  if (!place.sectionFound) {
    mLines.push_back("[" + std::string(section) + "]");
    mLines.push_back(std::move(line));
    return;
  }
  mLines.insert(mLines.begin() + static_cast<std::ptrdiff_t>(place.line), std::move(line));
}

void IniFile::SetInteger(std::string_view section, std::string_view key, long long value) {
  SetText(section, key, std::to_string(value));
}

void IniFile::SetNumber(std::string_view section, std::string_view key, double value) {
  SetText(section, key, NumberText(value));
}

bool ReadIniFile(const std::filesystem::path& path, IniFile& file, std::string* error) {
  std::string text;
  std::error_code status;
  // Only a file that surely isn't there counts as empty. When the status can't be told, ReadFile
  // runs and its failure is passed on, so that EditIniFile doesn't write over settings it couldn't
  // read.
  const bool missing = std::filesystem::status(path, status).type() == std::filesystem::file_type::not_found;
  if (!missing && !ReadFile(path, kLargestFile, text, error)) return false;
  file = IniFile::FromText(text);
  return true;
}

bool EditIniFile(const std::filesystem::path& path, const std::function<void(IniFile&)>& edit,
                 std::string* error) {
  IniFile file;
  if (!ReadIniFile(path, file, error)) return false;
  const std::vector<std::string> before = file.Lines();
  edit(file);
  // Lines are compared, not bytes: a file that differs only in its line ends isn't written again.
  return file.Lines() == before || WriteFile(path, file.ToText(), error);
}
