/*
 * Shortens a text to a width by a binary search over measured candidates, cutting between
 * characters and not within their bytes.
 */
#include "framework/graphics/fitted_text.h"

#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

constexpr const char* kRest = "\u2026";

// The most characters that fit, of those that `cut` makes.
template <class Cut>
std::string Longest(const Painter& g, const IText& style, std::string_view text, float width, Cut&& cut) {
  if (g.TextWidth(style, text) <= width) return std::string(text);
  // `fits` is the best count so far, `tooMany` one that is too wide. If nothing fits, cut(0) is
  // returned: the ellipsis alone, even where that is too wide as well.
  int fits = 0, tooMany = CountCharacters(text);
  while (tooMany - fits > 1) {
    const int count = (fits + tooMany) / 2;
    (g.TextWidth(style, cut(count)) <= width ? fits : tooMany) = count;
  }
  return cut(fits);
}

}  // namespace

std::string FittedStart(const Painter& g, const IText& style, std::string_view text, float width) {
  return Longest(g, style, text, width, [&](int count) {
    std::string start(text.substr(0, BytePosition(text, count)));
    while (start.ends_with(' ')) start.pop_back();
    return start + kRest;
  });
}

std::string FittedEnd(const Painter& g, const IText& style, std::string_view text, float width) {
  const int all = CountCharacters(text);
  return Longest(g, style, text, width, [&](int count) {
    // With 10 characters and a count of 3, the first 7 are skipped.
    return kRest + std::string(text.substr(BytePosition(text, all - count)));
  });
}

}  // namespace iplug::igraphics
