/*
 * Lets cairo decode a picture, then paints it onto a Surface, which converts whatever format it
 * had.
 */
#include "framework/graphics/png.h"

#include <cairo.h>

namespace iplug::igraphics {

Surface ReadPNG(const std::string& path) {
  cairo_surface_t* file = cairo_image_surface_create_from_png(path.c_str());
  Surface surface;
  // On failure cairo returns an error surface, never null, so the destroy below needs no check.
  if (cairo_surface_status(file) == CAIRO_STATUS_SUCCESS) {
    surface = Surface(cairo_image_surface_get_width(file), cairo_image_surface_get_height(file));
  }
  if (surface) {
    cairo_t* cairo = cairo_create(surface.Cairo());
    cairo_set_source_surface(cairo, file, 0, 0);
    cairo_paint(cairo);
    cairo_destroy(cairo);
  }
  cairo_surface_destroy(file);
  return surface;
}

}  // namespace iplug::igraphics
