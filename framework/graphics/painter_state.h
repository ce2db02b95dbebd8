#pragma once

#include <cairo.h>

#include <unordered_map>
#include <vector>

#include "framework/graphics/font_book.h"
#include "framework/graphics/paint_list.h"
#include "framework/graphics/painter.h"

// What the sources of Painter share; nobody else includes this.
namespace iplug::igraphics {

inline constexpr PixelRect kEverywhere{-1 << 24, -1 << 24, 1 << 24, 1 << 24};

// A place to draw into. All of them cut their pixels from one grid, that of the whole window.
struct DrawTarget {
  Surface* surface = nullptr;
  cairo_t* cairo = nullptr;         // made when a path first needs it
  int x = 0, y = 0;                 // of the surface's first pixel
  PixelRect frame;                  // what may change, on the surface
  PixelRect region;                 // of it, what the control may change
  PixelRect clip;                   // the region, cut by the control
  PixelRect ownClip = kEverywhere;  // what the control asked for
  bool cairoClipped = false;
  PixelRect covered;  // what was touched since BeginControl, as if there were no region

  void Release();
};

struct OpenLayer {
  ILayerPtr layer;
  DrawTarget below;  // the one that goes on after it
};

struct StoredImage {
  Surface pixels;
  int flags = 0;
};

struct IBitmap::Pixels {
  Surface surface;
  std::string name;
  int states = 1;
  // The last size it was shown at, since shrinking well is slow.
  Surface fitted;
  int fittedState = -1;
};

// What DrawShared has drawn before.
struct SharedDrawing {
  Painter::SharedPaint paint = nullptr;
  int variant = 0;
  float width = 0, height = 0, scale = 0;
  ILayerPtr layer;
};

struct Painter::State {
  explicit State(std::string folder) : resources(folder), fonts(folder + "/fonts") {}

  std::string resources;
  FontBook fonts;
  PaintList list;  // of the frame; layers are painted at once
  float scale = 1;
  DrawTarget target;
  std::vector<OpenLayer> layers;
  cairo_matrix_t transform;
  std::vector<cairo_matrix_t> savedTransforms;
  std::unordered_map<int, StoredImage> images;
  int lastImage = 0;
  std::vector<SharedDrawing> shared;                                          // the latest at the end
  std::unordered_map<std::string, std::shared_ptr<IBitmap::Pixels>> bitmaps;  // null: missing

  raster::Target Raster() const { return {target.surface, target.clip}; }
  // Pixels of the target's surface. What lies further away than any screen stays countable.
  float X(float x) const { return Near(x * scale - static_cast<float>(target.x)); }
  float Y(float y) const { return Near(y * scale - static_cast<float>(target.y)); }
  static float Near(float pixels) { return std::clamp(pixels, -1e6f, 1e6f); }
  void Touch(const PixelRect& part);  // pixels of the target's surface
  // Paints inside this part by paint(raster target), now or when the frame is finished.
  template <class Paint>
  void Put(const PixelRect& part, const Paint& paint) {
    Touch(part);
    if (layers.empty()) {
      list.Add(part, target.clip, paint);
    } else {
      paint(Raster());
    }
  }
  template <class Paint>
  void Put(float l, float t, float r, float b, const Paint& paint) {
    Put(Around(l, t, r, b), paint);
  }
  static PixelRect Around(float l, float t, float r, float b);
  // For whoever paints by other means: what was put down before is painted first.
  raster::Target Direct() {
    if (layers.empty()) list.Run();
    return Raster();
  }
  // Straight edges on whole pixels; thinner than one, the box keeps its width and lies inside one pixel.
  raster::Box Snapped(const IRECT& r) const;
  cairo_t* Cairo();  // with clip and transform; null when there is nothing to draw into
  void ResetTransform();
};

}  // namespace iplug::igraphics
