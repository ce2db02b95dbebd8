#pragma once

#include <cairo.h>

#include <unordered_map>
#include <vector>

#include "framework/graphics/font_book.h"
#include "framework/graphics/paint_list.h"
#include "framework/graphics/painter.h"
#include "framework/graphics/path_picture.h"

// What the sources of Painter share; nobody else includes this.
namespace iplug::igraphics {

inline constexpr PixelRect kEverywhere{-1 << 24, -1 << 24, 1 << 24, 1 << 24};

// A place to draw into. All of them cut their pixels from one grid, that of the whole window.
struct DrawTarget {
  Surface* surface = nullptr;
  cairo_t* cairo = nullptr;         // holds the path; made when one begins
  int x = 0, y = 0;                 // of the surface's first pixel
  PixelRect frame;                  // what may change, on the surface
  PixelRect region;                 // of it, what the control may change
  PixelRect clip;                   // the region, cut by the control
  PixelRect ownClip = kEverywhere;  // what the control asked for
  PixelRect covered;                // what was touched since BeginControl, as if there were no region

  void Release();
};

struct OpenLayer {
  ILayerPtr layer;
  DrawTarget below;  // the one that goes on after it
  uint64_t trace;    // likewise
};

struct StoredImage {
  Surface pixels;
  int flags = 0;
  uint64_t version = 0;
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

// Sums up what is painted, so that two pictures can be compared without looking at pixels. Places count from
// the control's own, in parts of a pixel that nobody sees.
class PaintTrace {
 public:
  void Begin(const PixelRect& place) {
    mPlace = place;
    mSum = 1;
  }
  uint64_t Sum() const { return mSum; }
  void SetSum(uint64_t sum) { mSum = sum; }

  template <class Whole>
  requires std::is_integral_v<Whole>
  void Add(Whole number) {
    mSum = (mSum ^ static_cast<uint64_t>(number)) * 0x9E3779B97F4A7C15u;
    mSum ^= mSum >> 29;
  }
  void Add(float length) { Add(std::llround(std::clamp(length, -1e6f, 1e6f) * 64)); }
  void Add(IColor c) { Add(uint32_t{c.A} << 24 | uint32_t{c.R} << 16 | uint32_t{c.G} << 8 | c.B); }
  void Add(const Shade& c) {
    Add(c.top);
    Add(c.bottom);
  }
  void Add(const PixelRect& part) {
    AddSpot(static_cast<float>(part.l), static_cast<float>(part.t));
    Add(part.W());
    Add(part.H());
  }
  void AddSpot(float x, float y) {
    Add(x - static_cast<float>(mPlace.l));
    Add(y - static_cast<float>(mPlace.t));
  }
  void Add(std::string_view text) { Add(std::hash<std::string_view>()(text)); }

 private:
  PixelRect mPlace;
  uint64_t mSum = 1;
};

struct Spot {
  float x, y;
};

struct Painter::State {
  explicit State(std::string folder) : resources(folder), fonts(folder + "/fonts") {}

  std::string resources;
  FontBook fonts;
  PaintList list;  // of the frame; layers are painted at once
  PaintTrace trace;
  PathPictures pathPictures;
  uint64_t lastNumber = 0;  // of layers and versions of images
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
  // Paints inside this part by paint(raster target), now or when the frame is finished. `looks` is all that
  // the picture depends on.
  template <class Paint, class... Looks>
  void Put(const PixelRect& part, const Paint& paint, const Looks&... looks) {
    static constexpr char kKind = 0;  // of this way to paint
    trace.Add(reinterpret_cast<uintptr_t>(&kKind));
    trace.Add(part);
    (Note(looks), ...);
    Touch(part);
    if (layers.empty()) {
      list.Add(part, target.clip, paint);
    } else if (!target.clip.Empty()) {
      paint(Raster());
    }
  }
  template <class Paint, class... Looks>
  void Put(const raster::Box& box, const Paint& paint, const Looks&... looks) {
    Put(Around(box.l, box.t, box.r, box.b), paint, Spot{box.l, box.t}, Spot{box.r, box.b}, looks...);
  }
  void Note(const Spot& spot) { trace.AddSpot(spot.x, spot.y); }
  template <class Look>
  void Note(const Look& look) {
    trace.Add(look);
  }
  static PixelRect Around(float l, float t, float r, float b);
  // For whoever paints by other means: what was put down before is painted first.
  raster::Target Direct() {
    if (layers.empty()) list.Run();
    return Raster();
  }
  // Straight edges on whole pixels; thinner than one, the box keeps its width and lies inside one pixel.
  raster::Box Snapped(const IRECT& r) const;
  cairo_t* Cairo();  // with the transform; null when there is nothing to draw into
  void ResetTransform();
};

}  // namespace iplug::igraphics
