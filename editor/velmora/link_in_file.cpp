/*
 * Gets the web address out of a small shortcut file. LinkInFile picks by ending and first bytes
 * which of three readers runs: for lines of key and value, for XML, or for the binary list. Each
 * returns an empty text when it finds nothing, and IsLink has the last word on what they find.
 */
#include <optional>

#include "editor/velmora/outside_files.h"
#include "support/files.h"
#include "support/text.h"

namespace editor {
namespace {

// The value of the first line "URL=...", in any spelling.
std::string LinkInLines(std::string_view text) {
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    // One more than the line drops its break; the minimum keeps a last line without one from
    // passing the end.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    const size_t equals = line.find('=');
    if (equals != std::string_view::npos && LowerAscii(Trim(line.substr(0, equals))) == "url")
      return std::string(Trim(line.substr(equals + 1)));
  }
  return {};
}

std::string LinkInXml(std::string_view text) {
  constexpr std::string_view kKey = "<key>URL</key>", kStart = "<string>";
  const size_t key = text.find(kKey);
  // Without the key, the first string of the file is taken.
  const size_t start = text.find(kStart, key == std::string_view::npos ? 0 : key);
  if (start == std::string_view::npos) return {};
  text.remove_prefix(start + kStart.size());
  std::string link(Trim(text.substr(0, text.find('<'))));
  for (const char* ampersand : {"&amp;", "&#38;"}) {  // nothing else of an address is escaped
    const std::string_view escaped = ampersand;
    // Stepping past the new '&' keeps it from being read again, so an address that was escaped
    // twice is unescaped once.
    for (size_t at = 0; (at = link.find(escaped, at)) != std::string::npos; ++at)
      link.replace(at, escaped.size(), 1, '&');
  }
  return link;
}

// Texts lie one behind the other, each with a mark that tells its length: the key "URL", then its value.
std::string LinkInBinaryList(std::string_view text) {
  constexpr std::string_view kKey = "\x53URL";
  const size_t key = text.find(kKey);
  if (key == std::string_view::npos) return {};
  text.remove_prefix(key + kKey.size());
  // Past the end it gives 0, which fails the checks of the mark and the size.
  const auto take = [&] {
    const auto byte = static_cast<uint8_t>(text.empty() ? 0 : text[0]);
    text.remove_prefix(std::min<size_t>(1, text.size()));
    return byte;
  };
  constexpr uint8_t kText = 0x50, kLong = 15, kOneByte = 0x10, kTwoBytes = 0x11;
  const uint8_t mark = take();
  if ((mark & 0xF0) != kText) return {};
  size_t length = mark & 0x0F;
  if (length == kLong) {
    const uint8_t size = take();
    if (size != kOneByte && size != kTwoBytes) return {};
    // The high byte comes first: 0x01 and 0x2C make 300.
    length = take();
    if (size == kTwoBytes) length = length << 8 | take();
  }
  // A length beyond the end is cut by substr to what is left.
  return std::string(text.substr(0, length));
}

}  // namespace

std::string LinkInFile(const std::string& path) {
  constexpr uint64_t kLargest = 1 << 16;
  std::string text;
  const std::string name = LowerAscii(path);
  const bool isList = name.ends_with(".webloc");
  if ((!isList && !name.ends_with(".url") && !name.ends_with(".desktop")) || !ReadFile(path, kLargest, text))
    return {};
  const std::string link = text.starts_with("bplist") ? LinkInBinaryList(text)
                           : isList                   ? LinkInXml(text)
                                                      : LinkInLines(text);
  return IsLink(link) ? link : std::string();
}

}  // namespace editor
