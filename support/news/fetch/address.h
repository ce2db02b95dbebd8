#pragma once

#include <algorithm>
#include <string>

// Starts with "http://" or "https://", in any case, and holds nothing that an address can't.
inline bool IsWebAddress(const std::string& text) {
  std::string scheme = text.substr(0, text.find("://"));
  std::transform(scheme.begin(), scheme.end(), scheme.begin(), [](char c) { return c | 0x20; });
  const bool isPlain = std::all_of(text.begin(), text.end(), [](char c) { return c > ' ' && c < 0x7F; });
  return isPlain && (scheme == "http" || scheme == "https") && text.size() > scheme.size() + 3;
}

// What a page or an answer from this link means by an address, which may be only the end of one.
inline std::string AddressFrom(const std::string& link, const std::string& source) {
  const size_t host = link.find("://");
  const size_t path =
      std::min(link.find_first_of("/?#", host == std::string::npos ? 0 : host + 3), link.size());
  if (source.find(':') < source.find_first_of("/?#")) return source;  // it has a scheme of its own
  if (source.starts_with("//")) return "https:" + source;
  if (source.starts_with("/")) return link.substr(0, path) + source;
  const std::string page = link.substr(0, link.find_first_of("?#", path));
  if (source.starts_with("?")) return page + source;
  const size_t folder = page.rfind('/');
  return (folder == std::string::npos || folder < path ? page + "/" : page.substr(0, folder + 1)) + source;
}
