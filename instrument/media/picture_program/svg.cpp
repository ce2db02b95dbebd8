/*
 * Renders an SVG to RGBA pixels with librsvg and cairo. DecodeSvg checks the size, reads the text,
 * has it cleaned and loads what is left; Draw then finds the extent, renders on a cairo surface
 * and reorders the channels. Resolution and stylesheet have to be set before Draw, because they
 * affect both the measuring and the rendering. Each failure leaves a sentence in job.error.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

#include <librsvg/rsvg.h>

#include "instrument/media/picture_program/clean_drawing.h"
#include "instrument/media/picture_program/decode.h"
#include "instrument/media/pictures/shrinker.h"

namespace {

constexpr uint64_t kLargestFile = 32 << 20;

// The filters themselves are gone; what refers to them is drawn without.
constexpr std::string_view kStyle = "* { filter: none !important }";

struct Freer {
  void operator()(RsvgHandle* handle) const { g_object_unref(handle); }
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
  void operator()(cairo_t* context) const { cairo_destroy(context); }
};
template <class T>
using Owned = std::unique_ptr<T, Freer>;

// A drawing is as large as it says, else as its view box, else as what it draws.
struct Extent {
  double width = 0, height = 0;
  // True if the size is that of the drawn shapes, which needn't begin at 0, 0. Draw then renders
  // in another way.
  bool isMeasured = false;
};
Extent FindExtent(RsvgHandle* handle) {
  Extent extent;
  if (rsvg_handle_get_intrinsic_size_in_pixels(handle, &extent.width, &extent.height)) return extent;
  gboolean hasWidth, hasHeight, hasBox = FALSE;
  RsvgLength width, height;
  RsvgRectangle area{};
  rsvg_handle_get_intrinsic_dimensions(handle, &hasWidth, &width, &hasHeight, &height, &hasBox, &area);
  if (!hasBox) rsvg_handle_get_geometry_for_element(handle, nullptr, &area, nullptr, nullptr);
  return {area.width, area.height, !hasBox};
}

bool Draw(RsvgHandle* handle, Picture& picture) {
  const Extent extent = FindExtent(handle);
  // Written as a negated "all is well", so that NaN and infinity are refused along with zero and
  // negative sizes.
  if (!(std::isfinite(extent.width) && std::isfinite(extent.height) && extent.width > 0 && extent.height > 0))
    return false;
  // Shrinks but never enlarges: a drawing twice as wide as kLongestSide gets 0.5, a small one
  // stays at 1.
  const double scale = std::min(Shrinker::kLongestSide / std::max(extent.width, extent.height), 1.0);
  // Rounded up, so that 10.2 units get 11 pixels and the last part isn't cut off.
  picture.width = std::max(static_cast<int>(std::ceil(extent.width * scale)), 1);
  picture.height = std::max(static_cast<int>(std::ceil(extent.height * scale)), 1);
  // On failure cairo gives a surface in an error state, not null. The context takes that state
  // over, and cairo_status below reports it.
  const Owned<cairo_surface_t> surface(
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, picture.width, picture.height));
  const Owned<cairo_t> context(cairo_create(surface.get()));
  cairo_scale(context.get(), scale, scale);
  const RsvgRectangle viewport{0, 0, extent.width, extent.height};
  // Rendering as an element moves the measured area to the origin. Shapes from 50 to 150 on both
  // axes measure 100 x 100; rendered as a document, just their upper left quarter would be in
  // view.
  const bool drawn = extent.isMeasured
                         ? rsvg_handle_render_element(handle, context.get(), nullptr, &viewport, nullptr)
                         : rsvg_handle_render_document(handle, context.get(), &viewport, nullptr);
  if (!drawn || cairo_status(context.get()) != CAIRO_STATUS_SUCCESS) return false;
  // Cairo may hold back drawing until the flush, so it comes before the pixels are read.
  cairo_surface_flush(surface.get());
  const uint8_t* from = cairo_image_surface_get_data(surface.get());
  const int stride = cairo_image_surface_get_stride(surface.get());
  picture.pixels.resize(static_cast<size_t>(picture.width) * picture.height * 4);
  uint8_t* to = picture.pixels.data();
  for (int y = 0; y < picture.height; ++y, from += stride) {
    const auto* row = reinterpret_cast<const uint32_t*>(from);
    for (int x = 0; x < picture.width; ++x, to += 4) {
      // Cairo keeps a pixel as one number with alpha on top, and shifts read it alike in any byte
      // order. Colours stay multiplied by alpha: half transparent red, 0x80800000, becomes 128, 0,
      // 0, 128.
      to[0] = static_cast<uint8_t>(row[x] >> 16);
      to[1] = static_cast<uint8_t>(row[x] >> 8);
      to[2] = static_cast<uint8_t>(row[x]);
      to[3] = static_cast<uint8_t>(row[x] >> 24);
    }
  }
  return true;
}

}  // namespace

bool DecodeSvg(PictureJob& job) {
  const auto fail = [&](const char* text) {
    job.error = text;
    return false;
  };
  const uint64_t size = job.file.Size();
  // Checked before the text is allocated, since its length is that of the file.
  if (size < 1 || size > kLargestFile) return fail(kSvgTooLarge);
  std::string text(size, '\0');
  if (job.file.ReadAt(0, text.data(), size) != static_cast<int64_t>(size))
    return fail("The SVG file could not be read.");
  if (text.starts_with("\x1F\x8B")) return fail(kNoSvg);  // compressed, to any size
  text = CleanDrawing(text, job.error);
  if (text.empty()) return false;
  // Without an address of its own, a drawing can't name other files.
  const Owned<RsvgHandle> handle(
      rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), nullptr));
  if (!handle) return fail(kNoSvg);
  rsvg_handle_set_dpi(handle.get(), 96);
  const bool styled = rsvg_handle_set_stylesheet(handle.get(), reinterpret_cast<const guint8*>(kStyle.data()),
                                                 kStyle.size(), nullptr);
  return (styled && Draw(handle.get(), job.picture)) || fail(kNoSvg);
}
