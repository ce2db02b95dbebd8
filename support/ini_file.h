#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Settings as lines "key=value" under "[section]". Several writers share such a file: each changes its own
// keys, and every other line stays as it is, comments and all.
class IniFile {
 public:
  static IniFile FromText(std::string_view text);
  std::string ToText() const;
  const std::vector<std::string>& Lines() const { return mLines; }
  // "[audio]" is "audio"; nothing for other lines.
  static std::optional<std::string_view> SectionName(std::string_view line);

  // The first such key of the section; nothing when it is missing or holds no number.
  std::optional<std::string> GetText(std::string_view section, std::string_view key) const;
  std::optional<int> GetInteger(std::string_view section, std::string_view key) const;

  // In place, or behind the section's last line. Line ends in the text become blanks.
  void SetText(std::string_view section, std::string_view key, std::string_view value);
  void SetInteger(std::string_view section, std::string_view key, long long value);
  void SetNumber(std::string_view section, std::string_view key, double value);

 private:
  struct Place {
    size_t line;  // of the key, else where it would go
    bool found;
    bool sectionFound;
  };
  Place Find(std::string_view section, std::string_view key) const;

  std::vector<std::string> mLines;
};

// A missing file reads as an empty one.
bool ReadIniFile(const std::filesystem::path& path, IniFile& file, std::string* error = nullptr);
// Reads the file as it is now, lets `edit` change it, and writes it safely if anything changed. A file that
// is there but can't be read is left alone.
bool EditIniFile(const std::filesystem::path& path, const std::function<void(IniFile&)>& edit,
                 std::string* error = nullptr);
