#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "framework/graphics/paint_list.h"
#include "framework/graphics/style.h"

namespace iplug::igraphics {

// The fonts of one context, with every glyph that was drawn lately. Widths come from the fonts' own measures
// and grow evenly with the size; letters stand on quarters of a pixel, their heights on whole ones.
class FontBook {
 public:
  explicit FontBook(std::string folder);
  ~FontBook();

  bool Load(FontId id, const std::string& file);  // a name in the folder, or a path
  bool Knows(FontId id) const;

  float Width(FontId font, float size, std::string_view text) const;  // in the unit of the size
  // From the middle of a line to the baseline, so that capitals stand in the middle.
  static constexpr float kBaselineBelowMiddle = 0.356f;
  static constexpr float kBaselineBelowTop = 0.86f;

  // Paints at once, or with the list if there is one.
  struct Target {
    PaintList* list;
    raster::Target raster;
  };
  // x, y: where the baseline begins. Returns the pixels that the text covers, clipped or not.
  PixelRect Draw(const Target& target, FontId font, float size, std::string_view text, float x, float y,
                 float angle, IColor color);

 private:
  struct Face;
  struct Size;
  struct Cache;
  std::unique_ptr<Cache> mCache;
  std::string mFolder;
};

}  // namespace iplug::igraphics
